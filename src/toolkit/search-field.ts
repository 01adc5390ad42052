import { text } from '../core/texts.ts';
import { TextField } from './text-field.ts';

/** Takes what a list is searched for. */
export class SearchField extends TextField {
  override baseCls = 'ux-input-search';
  override inputType = 'search' as const;
  override autoComplete = false;
  override placeHolder = text('search');
  /** Runs when the icon in the field has emptied it. */
  onClear?: () => void;

  override onClearIconTap(): void {
    if (!this.isUsable()) return;
    this.setValue('');
    this.onClear?.();
  }

  /** A field that isn't enabled shows its text and takes none. */
  setEnabled(enabled: boolean): void {
    this.readOnly = !enabled;
    this.input.readOnly = !enabled;
    this.setValue(this.getValue());
  }
}
