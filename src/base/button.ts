import './button.css';
import { Component, type ComponentEvents } from './component.ts';
import { cssUrl } from './dom.ts';
import { type GestureEvent, listenToTaps } from './gestures.ts';
import { type MarkupValue, setContent } from './markup.ts';
import { isRegistered, lookup } from './registry.ts';
import { spinnerMarkup } from './spinner.ts';

export interface ButtonEvents extends ComponentEvents {
  /** A veto stops the tap. */
  beforetap: [button: Button, event: GestureEvent];
  tap: [button: Button, event: GestureEvent];
}

/** The pressed look is seen to go before the handler keeps the page busy. */
const HANDLER_DELAY = 10;
const PRESSED_DELAY = 100;

/** A button with a text, an icon or both. Its looks (`ui`): "confirm", "decline", "plain", or none of them. */
export class Button extends Component {
  declare readonly Events: ButtonEvents;
  override tag: keyof HTMLElementTagNameMap = 'button';
  override baseCls = 'kv-button';
  /** What a bar finds the button by. */
  name = '';
  text: MarkupValue = '';
  /** Address of a picture. */
  icon = '';
  /** The picture is a stencil for the colour of the text. */
  iconMask = false;
  iconAlign: 'left' | 'right' | 'top' | 'bottom' = 'left';
  badgeText: string | number = '';
  handler?: (button: this, event: GestureEvent) => void;
  pressedCls = 'x-button-pressed';
  /** Milliseconds until the pressed look, or true for the usual delay. */
  pressedDelay: boolean | number = false;
  /** The pressed look stays after the tap. */
  preventCancel = false;
  /** Whether what lies around the button hears that a tap begins. */
  bubbleEvents = true;

  private label = document.createElement('span');
  private iconEl?: HTMLElement;
  private badgeEl?: HTMLElement;
  private spinner?: HTMLElement;
  private cancelPressed?: () => void;
  private isTapped = false;

  protected override initComponent(): void {
    super.initComponent();
    this.el.setAttribute('type', 'button');
    this.label.className = 'x-button-label';
    this.el.append(this.label);
    setContent(this.label, this.text);
    this.setIcon(this.icon);
    this.setBadge(this.badgeText);
    listenToTaps(
      this.el,
      'move',
      {
        tapstart: (event) => this.onTapStart(event),
        tapcancel: () => this.onTapCancel(),
        tap: (event) => this.onPress(event),
      },
      this.signal,
    );
  }

  protected onTapStart(event: GestureEvent): void {
    if (!this.bubbleEvents) event.stopEvent();
    if (this.disabled) return;
    const press = (): void => this.addCls(this.pressedCls);
    const delay = this.pressedDelay === true ? PRESSED_DELAY : Number(this.pressedDelay);
    if (delay > 0) this.cancelPressed = this.later(delay, press);
    else press();
  }

  protected onTapCancel(): void {
    this.cancelPressed?.();
    this.removeCls(this.pressedCls);
  }

  protected onPress(event: GestureEvent): void {
    // The tap before this one may be about to make it busy.
    if (this.disabled || this.isTapped || !this.fireEvent('beforetap', this, event)) return;
    event.stopEvent();
    this.isTapped = true;
    this.later(HANDLER_DELAY, () => {
      this.isTapped = false;
      if (!this.preventCancel) this.onTapCancel();
      if (isRegistered('screenServices')) lookup('screenServices').removeFocus();
      this.handler?.(this, event);
      this.fireEvent('tap', this, event);
    });
  }

  setText(text: MarkupValue): this {
    this.text = text;
    setContent(this.label, text);
    return this;
  }

  setIcon(address: string): this {
    this.icon = address;
    this.iconEl?.remove();
    this.iconEl = undefined;
    this.el.dataset.icon = address && this.iconAlign;
    if (!address) return this;
    this.iconEl = document.createElement('span');
    this.iconEl.className = this.iconMask ? 'x-button-icon x-icon-mask' : 'x-button-icon';
    this.iconEl.style[this.iconMask ? 'maskImage' : 'backgroundImage'] = cssUrl(address);
    this.label.before(this.iconEl);
    return this;
  }

  /** Shows a count at the corner of the button; an empty one takes it away. */
  setBadge(text: string | number): this {
    this.badgeText = text;
    this.badgeEl?.remove();
    this.badgeEl = undefined;
    if (text === '') return this;
    this.badgeEl = document.createElement('span');
    this.badgeEl.className = 'x-badge';
    this.badgeEl.textContent = String(text);
    this.el.append(this.badgeEl);
    return this;
  }

  /** Its picture turns while what it has begun goes on. */
  setTurning(on: boolean): void {
    this.el.classList.toggle('rotate', on);
    this.setDisabled(on);
  }

  /** While it is busy, a spinner stands in place of the text. Afterwards the button is enabled. */
  setLoading(on: boolean): this {
    if (on && !this.spinner) {
      const holder = document.createElement('template');
      setContent(holder, spinnerMarkup(true));
      this.spinner = holder.content.firstElementChild as HTMLElement;
      this.el.append(this.spinner);
    }
    this.spinner?.classList.toggle('x-hidden-display', !on);
    this.el.classList.toggle('x-button-loading', on);
    this.el.ariaBusy = on ? 'true' : null;
    this.setDisabled(on);
    return this;
  }
}
