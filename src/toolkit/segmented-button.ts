import './segmented-button.css';
import type { Button } from '../base/button.ts';
import type { ComponentEvents } from '../base/component.ts';
import { Container } from '../base/container.ts';

export interface SegmentedButtonEvents extends ComponentEvents {
  /** A segment is pressed or released. Pressing the pressed one again tells so again. */
  toggle: [control: SegmentedButton, button: Button, pressed: boolean];
}

/** Buttons side by side, of which one is pressed, or several. */
export class SegmentedButton extends Container {
  declare readonly Events: SegmentedButtonEvents;
  override baseCls = 'x-segmentedbutton';
  override role = 'group';
  override items: Button[] = [];
  allowMultiple = false;
  /** A tap releases a pressed segment. */
  allowDepress = false;
  pressedCls = 'x-segment-pressed';
  /** The pressed one, or those when several may be. */
  pressedButton?: Button;
  pressedButtons: Button[] = [];

  protected override initComponent(): void {
    super.initComponent();
    const pressed = this.allowMultiple ? this.pressedButtons : [this.pressedButton];
    this.pressedButton = undefined;
    this.pressedButtons = [];
    for (const button of pressed) if (button) this.setPressed(button, true, true);
  }

  override insert(index: number, ...buttons: Button[]): void {
    super.insert(index, ...buttons);
    for (const button of buttons) {
      button.el.ariaPressed = 'false';
      button.addListener('tap', () => this.onTap(button));
    }
  }

  private onTap(button: Button): void {
    if (!this.disabled) this.setPressed(button, this.allowDepress ? undefined : true);
  }

  isPressed(button: Button): boolean {
    return button.el.ariaPressed === 'true';
  }

  /**
   * Presses or releases a segment, given as itself, by its id or by its index; without a flag it changes. What
   * isn't a usable segment releases the pressed one.
   */
  setPressed(segment: Button | string | number, pressed?: boolean, suppressEvents = false): void {
    const button = this.items.find((item, index) => item === segment || item.id === segment || index === segment);
    if (!button || button.disabled) {
      if (!this.allowMultiple && this.pressedButton) this.mark(this.pressedButton, false, false);
      return;
    }
    const isPressed = pressed ?? !this.isPressed(button);
    if (isPressed && !this.allowMultiple && this.pressedButton && this.pressedButton !== button) {
      this.mark(this.pressedButton, false, suppressEvents);
    }
    if (isPressed || this.isPressed(button)) this.mark(button, isPressed, suppressEvents);
  }

  private mark(button: Button, pressed: boolean, suppressEvents: boolean): void {
    button.el.ariaPressed = String(pressed);
    button.el.classList.toggle(this.pressedCls, pressed);
    this.pressedButtons = this.items.filter((item) => this.isPressed(item));
    this.pressedButton = this.allowMultiple ? undefined : this.pressedButtons.at(-1);
    if (!suppressEvents) this.fireEvent('toggle', this, button, pressed);
  }
}
