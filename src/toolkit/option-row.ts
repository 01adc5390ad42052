import './option-row.css';
import type { Config } from '../base/component.ts';
import { addDiv } from '../base/dom.ts';
import { type GestureEvent, listenToTaps, makeTappable } from '../base/gestures.ts';
import { type Markup, type MarkupValue, setContent } from '../base/markup.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { removeFocus } from '../core/focus.ts';
import { logDebug } from '../core/log.ts';
import { Field } from './field.ts';
import { drawRowImage, type RowImage } from './row-image.ts';
import { type ToggleEvents, ToggleField } from './toggle.ts';

/** An on/off toggle at the right of a row. */
export interface RowToggle {
  value: 0 | 1;
  handler?: (...change: ToggleEvents['change']) => void;
  /** Further options of the toggle, such as its `id`, or `data` for the handler. */
  viewConfig?: Config<ToggleField>;
}

/** The pressed look is seen before the handler keeps the page busy. */
const HANDLER_DELAY = 50;
const FADE_TIME = 50;

/**
 * The row that settings, forms and option sheets are made of: a label with an optional picture, a value at the
 * right, a toggle, a count, an arrow. Subclasses say what a tap does.
 */
export class OptionRow extends Field {
  /** The text at the right. */
  override value: MarkupValue = '';
  /** What `getValue` answers: any kind of value; the text when there is none. */
  hiddenValue: unknown = undefined;
  /** The pressed look goes as soon as the handler has run; otherwise whoever showed the next screen removes it. */
  autoRemoveClick = false;
  /** Milliseconds that a finger rests on the row before it looks pressed. */
  tapDelay = 250;
  /** An arrow says that the row leads on. */
  hasNarrow = false;
  image?: string | RowImage;
  /** Stands in place of a picture. */
  imageHTML?: Markup;
  /** A taller row with the label on a line of its own. */
  big = false;
  subLabel: MarkupValue = '';
  /** A plain button: the label in the middle, no value. */
  override centered = false;
  highlight = false;
  noForm = false;
  clickedCls = '';
  newsIndicator: number | string = 0;
  toggle?: RowToggle;
  /** Without it the row doesn't react to the finger. */
  hasListeners = true;
  toggleField?: ToggleField;

  private titleEl!: HTMLElement;
  protected labelEl!: HTMLElement;
  private valueEl!: HTMLElement;
  private newsEl!: HTMLElement;
  private imageEl?: HTMLElement;
  private indicator!: HTMLElement;
  private spinner?: HTMLElement;
  private cancelPressed?: () => void;
  /** From a tap until its handler has run. */
  private isTapping = false;

  protected override initComponent(): void {
    super.initComponent();
    this.hiddenValue ??= this.value;
    this.addCls('textFieldOption', this.big || this.subLabel ? 'big' : '', this.highlight ? 'highlight' : '');
    this.addCls(this.centered ? 'centered' : '', this.noForm ? '' : 'listFormField');
    this.indicator = addDiv(
      this.el,
      `clickedIndicator ${this.ui === 'decline' ? 'ux-background-decline' : this.clickedCls}`,
    );
    this.buildTitle(addDiv(this.el, 'x-form-field-container title'));
    this.valueEl = addDiv(addDiv(this.el, 'x-field-clear-container flex displayValue'), 'value');
    this.valueEl.parentElement?.classList.toggle('x-hidden-display', this.centered);
    this.newsEl = addDiv(addDiv(this.el, 'x-field-clear-container newsIndicatorContainer'), 'newsIndicator3');
    this.setNewsIndicator(this.newsIndicator);
    if (this.toggle) this.buildToggle(this.toggle);
    if (this.hasNarrow) addDiv(addDiv(this.el, 'x-field-clear-container option_narrow_container'), 'option_narrow');
    setContent(this.valueEl, this.value);
    if (this.hasListeners) this.listenToFinger();
  }

  private buildTitle(title: HTMLElement): void {
    this.titleEl = title;
    this.drawImage(this.image);
    const isBig = Boolean(this.big || this.subLabel);
    const holder = isBig ? addDiv(title, 'textFieldOptionLines') : title;
    this.labelEl = addDiv(holder, `${isBig ? '' : 'x-input-text'} textFieldOptionText ellipsis_container`.trim());
    setContent(this.labelEl, this.label);
    if (this.subLabel) setContent(addDiv(holder, 'textFieldOptionText subLabel'), this.subLabel);
  }

  protected drawImage(image: string | RowImage | undefined): void {
    this.image = image;
    this.titleEl.querySelector(':scope > .imageContainer')?.remove();
    this.imageEl = undefined;
    this.el.classList.toggle('hasImage', Boolean(image || this.imageHTML));
    if (!image && !this.imageHTML) return;
    const container = document.createElement('div');
    container.className = 'imageContainer x-field-clear-container';
    this.titleEl.prepend(container);
    if (this.imageHTML) setContent(container, this.imageHTML);
    else if (image) this.imageEl = drawRowImage(container, image);
  }

  private buildToggle({ value, handler, viewConfig }: RowToggle): void {
    this.toggleField = ToggleField.create({
      ariaLabel: this.labelEl.textContent ?? '',
      ...viewConfig,
      baseCls: '',
      value,
      disabled: this.disabled || viewConfig?.disabled,
    });
    this.toggleField.owner = this;
    this.toggleField.addCls('x-field-toggle');
    if (handler) this.toggleField.addListener('change', handler);
    addDiv(addDiv(this.el, 'x-field-clear-container'), 'toggle').append(this.toggleField.el);
  }

  /** Whether a tap does anything. */
  protected hasHandler(): boolean {
    return false;
  }

  protected runHandler(): void {}

  // ---------------------------------------------------------------------------------------------------- the finger

  private listenToFinger(): void {
    // A control must not hold another one, so a row with a toggle is pressed by its title.
    if (this.hasHandler()) makeTappable(this.toggle ? (this.labelEl.parentElement as HTMLElement) : this.el);
    const isOnToggle = (event: Event): boolean => this.toggleField?.el.contains(event.target as Node) === true;
    listenToTaps(
      this.el,
      'move',
      {
        tapstart: (event) => isOnToggle(event) || this.onTapStart(),
        tapcancel: () => this.onTapCancel(),
        tap: () => this.cancelPressed?.(),
        singletap: (event) => isOnToggle(event) || this.onSingleTap(event),
        doubletap: () => logDebug(`onDoubleTap(): isTaping: ${this.isTapping}`),
      },
      this.signal,
    );
  }

  private onTapStart(): void {
    if (!this.isUsable() || !this.hasHandler()) return;
    this.cancelPressed?.();
    this.cancelPressed = this.later(this.tapDelay, () => this.setClicked());
  }

  private onTapCancel(): void {
    this.cancelPressed?.();
    if (this.isUsable()) this.removeClicked(true);
  }

  protected onSingleTap(event: GestureEvent): void {
    event.stopPropagation();
    if (!this.isUsable() || this.isTapping || !this.hasHandler()) return;
    this.isTapping = true;
    removeFocus();
    this.setClicked();
    event.preventDefault();
    this.later(HANDLER_DELAY, () => this.callHandler());
  }

  callHandler(): void {
    this.isTapping = false;
    this.cancelPressed?.();
    this.runHandler();
    if (this.autoRemoveClick) this.removeClicked(true);
  }

  setClicked(): void {
    if (this.isUsable()) this.addCls('fieldClicked');
  }

  removeClicked(atOnce = false): void {
    if (atOnce) {
      this.removeCls('fieldClicked');
      return;
    }
    this.indicator.style.opacity = '0';
    this.later(FADE_TIME, () => {
      this.removeCls('fieldClicked');
      this.indicator.style.opacity = '';
    });
  }

  // ------------------------------------------------------------------------------------------------------ its values

  override getValue(): unknown {
    return this.hiddenValue;
  }

  /** Shows a text. The hidden value becomes the given one, the text when it is null, and nothing when left out. */
  override setValue(value: MarkupValue, hiddenValue?: unknown): this {
    this.value = value;
    this.hiddenValue = hiddenValue === null ? value : hiddenValue;
    setContent(this.valueEl, value);
    return this;
  }

  setLabel(label: MarkupValue): this {
    this.label = label;
    setContent(this.labelEl, label);
    if (this.spinner) this.labelEl.append(this.spinner);
    return this;
  }

  setText(label: MarkupValue): this {
    return this.setLabel(label);
  }

  /** 0 and nothing take the bubble away. */
  setNewsIndicator(count: number | string): this {
    const isEmpty = count === '' || Number(count) === 0;
    this.newsIndicator = count;
    this.newsEl.textContent = isEmpty ? '' : String(count);
    this.newsEl.parentElement?.classList.toggle('x-hidden-display', isEmpty);
    return this;
  }

  /** Another picture. A row that stands in the page without one keeps having none. */
  setImage(address: string): this {
    if (!this.rendered) {
      this.drawImage(address);
      return this;
    }
    if (!(this.imageEl instanceof HTMLImageElement)) return this;
    this.image = address;
    if (address) this.imageEl.src = address;
    this.imageEl.parentElement?.classList.toggle('x-hidden-display', !address);
    this.el.classList.toggle('hasImage', Boolean(address));
    return this;
  }

  /** While the row is busy, it is disabled and a spinner turns beside the label. */
  setLoading(on: boolean): this {
    if (!this.rendered) return this;
    if (!this.spinner) {
      const holder = document.createElement('template');
      setContent(holder, spinnerMarkup(true));
      this.spinner = holder.content.firstElementChild as HTMLElement;
      this.labelEl.append(this.spinner);
    }
    this.spinner.classList.toggle('x-hidden-display', !on);
    this.setDisabled(on);
    return this;
  }

  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    this.toggleField?.setDisabled(disabled);
  }

  override markRendered(): void {
    this.toggleField?.markRendered();
    super.markRendered();
  }

  protected override onDestroy(): void {
    this.toggleField?.destroy();
    super.onDestroy();
  }
}

/** The row whose tap runs a handler. */
export class TextFieldOption extends OptionRow {
  handler?: (row: this) => void;

  protected override hasHandler(): boolean {
    return this.handler !== undefined;
  }

  protected override runHandler(): void {
    this.handler?.(this);
  }
}
