import { Component, type ComponentEvents } from '../base/component.ts';
import { text } from '../core/texts.ts';

export interface SearchFieldEvents extends ComponentEvents {
  /** The text is another one, whoever typed, pasted or spoke it. */
  input: [field: SearchField, text: string];
  /** Enter, or the search key of a phone's keyboard. */
  action: [field: SearchField, text: string];
  /** The icon in the field has emptied it. */
  clear: [field: SearchField];
  blur: [field: SearchField];
}

/** Takes what a list is searched for. */
export class SearchField extends Component {
  declare readonly Events: SearchFieldEvents;
  override baseCls = 'ux-input-search';
  override cls = 'x-field-search';
  value = '';
  readonly input = document.createElement('input');
  private readonly clearIcon = document.createElement('button');

  protected override initComponent(): void {
    super.initComponent();
    const { input, clearIcon } = this;
    input.type = 'search';
    input.enterKeyHint = 'search';
    input.autocomplete = 'off';
    input.placeholder = text('search');
    input.setAttribute('aria-label', text('search'));
    clearIcon.type = 'button';
    clearIcon.className = 'x-field-clear';
    clearIcon.setAttribute('aria-label', text('delete'));
    this.el.append(input, clearIcon);
    this.setValue(this.value);
    this.listen(input, 'input', () => {
      this.updateClearIcon();
      this.fireEvent('input', this, this.getValue());
    });
    this.listen(input, 'keydown', ({ key, isComposing }) => {
      if (key === 'Enter' && !isComposing) this.fireEvent('action', this, this.getValue());
    });
    this.listen(input, 'blur', () => this.fireEvent('blur', this));
    // With the finger still on it, the field would lose the focus and the keyboard would close.
    this.listen(clearIcon, 'pointerdown', (event) => event.preventDefault());
    this.listen(clearIcon, 'click', () => {
      if (input.readOnly) return;
      this.setValue('');
      this.fireEvent('clear', this);
    });
  }

  getValue(): string {
    return this.input.value;
  }

  setValue(value: string): void {
    this.input.value = value;
    this.updateClearIcon();
  }

  private updateClearIcon(): void {
    this.clearIcon.classList.toggle('x-hidden-visibility', this.input.value === '');
  }

  focus(): void {
    this.input.focus({ preventScroll: true });
  }

  blur(): void {
    this.input.blur();
  }

  /** A field that isn't enabled shows its text and takes none. */
  setEnabled(enabled: boolean): void {
    this.input.readOnly = !enabled;
  }
}
