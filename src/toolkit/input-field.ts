/*
 * Wraps a native input or text area into a form row with a label, a clear icon and a counter of
 * remaining characters. The written text is the source of the value: subclasses translate it with
 * read() and write(), and the stored value is refreshed from it after typing, setting or emptying.
 * Focus and blur frame an edit: the value is remembered at the start and compared at the end to
 * decide on a change event. Setup has to create the input first, since the later steps and
 * getValue() rely on it.
 */
import './input-field.css';
import type { ComponentEvents } from '../base/component.ts';
import { type MarkupValue, setContent } from '../base/markup.ts';
import { registered } from '../base/registry.ts';
import { text } from '../core/texts.ts';
import { createFieldId, Field } from './field.ts';
import { keepAboveKeyboard } from './keyboard-shift.ts';

export interface InputFieldEvents<V> extends ComponentEvents {
  focus: [field: InputField<V>, event: Event];
  blur: [field: InputField<V>, event: Event];
  /** A key is let go, or the text has changed without one: pasted, dictated, filled in by the browser. */
  keyup: [field: InputField<V>, event: Event];
  /** Enter, or the last key of a phone's keyboard. */
  action: [field: InputField<V>, event: Event];
  /** The user leaves another value than there was, or empties the field by its icon. */
  change: [field: InputField<V>, value: V, startValue: V];
}

type TextInput = HTMLInputElement | HTMLTextAreaElement;

/** A field that is typed into. Subclasses say what the text means. */
export abstract class InputField<V> extends Field {
  declare readonly Events: InputFieldEvents<V>;
  placeHolder = '';
  required = false;
  readOnly = false;
  maxLength?: number;
  /** While the field has the focus, it says how many characters are left. */
  showMaxLengthIndicator = true;
  useClearIcon = true;
  /** true is "on"; a name such as "current-password" tells password managers more. */
  autoComplete?: boolean | AutoFill;
  autoCapitalize?: boolean;
  autoCorrect?: boolean;
  tabIndex = 0;

  input!: TextInput;
  isFocused = false;
  /** The value when the field got the focus. */
  startValue?: V;

  private labelEl?: HTMLLabelElement;
  private clearIcon?: HTMLButtonElement;
  private counter?: HTMLElement;
  /**
   * Does nothing until the first focus puts a real one here. It isn't reset after a blur, so
   * destroying the field may call the same function again.
   */
  private endShift = (): void => {};
  /**
   * Tells typed input from pasted or dictated input, which comes without a key held down.
   */
  private isKeyDown = false;
  private isEnterDown = false;

  /** What the text in the input means, and how a value is written there. */
  protected abstract read(written: string): V;
  /**
   * Has to give text that read() understands, because setValue() keeps what is read back and not
   * what it was given.
   */
  protected abstract write(value: V): string;

  protected createInput(): TextInput {
    return document.createElement('input');
  }

  protected override initComponent(): void {
    super.initComponent();
    this.input = this.createInput();
    this.describeInput();
    this.buildContent();
    // Comes after the content is built, so that the icon and the counter start out right.
    this.setValue(this.value as V);
    // Read back instead of copied, so that it has the same form as later values: a number field
    // given "12" starts with 12.
    this.originalValue = this.getValue();
    this.listenToInput();
  }

  private describeInput(): void {
    const { input, autoComplete, autoCorrect } = this;
    input.id = createFieldId();
    input.name = this.name;
    input.classList.add('x-input');
    input.placeholder = this.placeHolder;
    input.required = this.required;
    input.readOnly = this.readOnly;
    input.disabled = this.disabled;
    input.tabIndex = this.tabIndex;
    if (this.maxLength !== undefined) input.maxLength = this.maxLength;
    if (typeof autoComplete === 'string') input.autocomplete = autoComplete;
    else if (autoComplete !== undefined) input.autocomplete = autoComplete ? 'on' : 'off';
    if (this.autoCapitalize !== undefined) input.autocapitalize = this.autoCapitalize ? 'on' : 'off';
    // Without a setting, the browser's own defaults for correction and spell checking stay.
    if (autoCorrect === undefined) return;
    input.setAttribute('autocorrect', autoCorrect ? 'on' : 'off');
    input.spellcheck = autoCorrect;
  }

  private buildContent(): void {
    const { input } = this;
    if (this.label) {
      this.labelEl = document.createElement('label');
      this.labelEl.className = 'x-form-label';
      this.labelEl.htmlFor = input.id;
      this.setLabel(this.label);
      this.el.append(this.labelEl);
    }
    // A field without a visible label is named by its placeholder; null leaves the attribute off
    // if that is empty as well.
    if (!this.label || this.ariaLabel) input.ariaLabel = this.ariaLabel || this.placeHolder || null;
    const container = add(this.el, 'x-form-field-container');
    container.append(input);
    if (this.useClearIcon) this.buildClearIcon();
    if (this.maxLength === undefined || !this.showMaxLengthIndicator) return;
    const holder = add(this.el, 'x-field-maxlength-container x-hidden-display');
    this.counter = add(holder, 'x-field-maxlength');
  }

  setLabel(label: MarkupValue): void {
    this.label = label;
    if (this.labelEl) setContent(this.labelEl, label);
  }

  private buildClearIcon(): void {
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'x-field-clear-container x-hidden-visibility';
    button.ariaLabel = text('deleteEntry');
    // Keeps the icon out of the Tab order, so that Tab goes from field to field.
    button.tabIndex = -1;
    add(button, 'x-field-clear');
    this.el.append(button);
    this.clearIcon = button;
    // With the finger still on it, the field would lose the focus and the keyboard would close.
    this.listen(button, 'pointerdown', (event) => event.preventDefault());
    this.listen(button, 'tap', (event) => {
      event.stopEvent();
      this.onClearIconTap();
    });
  }

  private listenToInput(): void {
    const { input } = this;
    // The screen around takes the focus away on a tap beside its fields.
    this.listen(this.el, 'tap', (event) => {
      if (!this.isFocused) event.stopPropagation();
    });
    // A click on the label or the space around the input focuses it too; one on the input itself
    // is left to the browser.
    this.listen(this.el, 'click', ({ target }) => {
      if (target !== input) this.focus();
    });
    this.listen(input, 'focus', (event) => this.onFocus(event));
    this.listen(input, 'blur', (event) => this.onBlur(event));
    this.listen(input, 'input', (event) => this.onInput(event));
    this.listen(input, 'keydown', (event) => {
      this.isKeyDown = true;
      // An Enter that confirms a composed word, as in Japanese input, doesn't count as leaving the
      // field.
      this.isEnterDown = event.key === 'Enter' && !event.isComposing;
    });
    this.listen(input, 'keyup', (event) => this.onKeyUp(event));
  }

  protected onInput(event: Event): void {
    this.value = this.getValue();
    this.updateClearIcon();
    this.updateLengthCounter();
    // While a key is down, its release fires "keyup", so firing here as well would report one
    // keystroke twice.
    if (!this.isKeyDown) this.fireEvent('keyup', this, event);
  }

  protected onKeyUp(event: KeyboardEvent): void {
    this.isKeyDown = false;
    this.fireEvent('keyup', this, event);
    // Acts on release, and on condition that Enter was also pressed in this input. An Enter
    // pressed elsewhere that moved the focus here has no effect.
    if (this.isEnterDown) this.onEnter(event);
    this.isEnterDown = false;
  }

  protected onEnter(event: Event): void {
    // The blur event runs within this call, so "change" and "blur" are fired before "action".
    this.blur();
    this.fireEvent('action', this, event);
  }

  private onFocus(event: Event): void {
    if (this.isFocused) return;
    this.isFocused = true;
    this.startValue = this.getValue();
    this.counter?.parentElement?.classList.remove('x-hidden-display');
    this.endShift = keepAboveKeyboard(this);
    registered('viewport')?.disableMenuTrigger();
    this.fireEvent('focus', this, event);
  }

  protected onBlur(event: Event): void {
    if (!this.isFocused) return;
    this.isFocused = false;
    // If the focus leaves while a key is held, its release goes elsewhere. Left at true, the flag
    // would silence a later paste.
    this.isKeyDown = false;
    this.counter?.parentElement?.classList.add('x-hidden-display');
    this.endShift();
    registered('viewport')?.enableMenuTrigger();
    const value = this.getValue();
    const { startValue } = this;
    // Compared as text, with null and undefined equal to an empty string: going from undefined to
    // null is no change, but from undefined to 0 is one.
    if (String(value ?? '') !== String(startValue ?? '')) this.fireEvent('change', this, value, startValue);
    this.fireEvent('blur', this, event);
  }

  override getValue(): V {
    return this.read(this.input.value);
  }

  /**
   * Fires no event; "change" is for what the user does. The limit isn't applied to the value
   * either.
   */
  override setValue(value: V): this {
    this.input.value = this.write(value);
    this.value = this.getValue();
    this.updateClearIcon();
    this.updateLengthCounter();
    return this;
  }

  onClearIconTap(): void {
    if (!this.isUsable()) return;
    // Outside an edit the remembered start value is missing or from an earlier visit, so the
    // current value is taken.
    const startValue = this.isFocused ? this.startValue : this.getValue();
    this.input.value = '';
    this.value = this.getValue();
    this.updateClearIcon();
    this.updateLengthCounter();
    // Fired directly because a field without the focus gets no blur that could report it.
    this.fireEvent('change', this, this.value, startValue);
  }

  private updateClearIcon(): void {
    this.clearIcon?.classList.toggle('x-hidden-visibility', this.input.value === '' || this.readOnly);
  }

  updateLengthCounter(): void {
    // Goes below zero for a text longer than the limit: 5 allowed and 8 written gives -3.
    if (this.counter) this.counter.textContent = String((this.maxLength ?? 0) - this.input.value.length);
  }

  focus(): void {
    this.input.focus();
  }

  blur(): void {
    this.input.blur();
  }

  /** Marks the whole text, so that typing takes its place. */
  select(): void {
    this.input.select();
  }

  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    // May be called before the input exists; describeInput() then copies the disabled state.
    if (this.input) this.input.disabled = disabled;
  }

  protected override onDestroy(): void {
    // A field destroyed during an edit may get no blur, so the shift for the keyboard is ended
    // here.
    this.endShift();
    super.onDestroy();
  }
}

function add(parent: HTMLElement, cls: string): HTMLElement {
  const el = document.createElement('span');
  // Replaces the whole attribute, so several classes can be given, separated by spaces.
  el.className = cls;
  parent.append(el);
  return el;
}
