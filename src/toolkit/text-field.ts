import { InputField } from './input-field.ts';

type InputType = 'text' | 'search' | 'url' | 'email' | 'password' | 'tel';

/** What isn't prose is taken as it is typed. */
const LITERAL: InputType[] = ['url', 'email', 'password', 'tel'];

/** One line of text, an address or a password. */
export class TextField extends InputField<string> {
  override value = '';
  inputType: InputType = 'text';

  protected override createInput(): HTMLInputElement | HTMLTextAreaElement {
    const input = document.createElement('input');
    input.type = this.inputType;
    if (this.inputType === 'search') input.enterKeyHint = 'search';
    if (LITERAL.includes(this.inputType)) {
      this.autoCapitalize ??= false;
      this.autoCorrect ??= false;
    }
    return input;
  }

  protected override read(written: string): string {
    return written;
  }

  protected override write(value: string | null | undefined): string {
    return value ?? '';
  }
}
