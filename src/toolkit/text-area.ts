import { TextField } from './text-field.ts';

/** Several lines of text. The field grows with them, and scrolls by itself from a number of lines on. */
export class TextAreaField extends TextField {
  override useClearIcon = false;
  maxRows?: number;
  /** Older browsers have to be told how high the text is. */
  private readonly growsByItself = CSS.supports('field-sizing', 'content');

  protected override createInput(): HTMLTextAreaElement {
    const input = document.createElement('textarea');
    this.addCls('x-field-textarea');
    if (this.maxRows) {
      input.style.setProperty('--rows', String(this.maxRows));
    }
    input.rows = 1;
    if (!this.growsByItself) this.followWidth(input);
    // Line breaks don't count: room for them comes before they do.
    this.listen(input, 'beforeinput', ({ inputType, data, dataTransfer }) => {
      const added = inputType === 'insertLineBreak' ? '\n' : (data ?? dataTransfer?.getData('text/plain') ?? '');
      const { value, selectionStart, selectionEnd } = input;
      const kept = value.slice(0, selectionStart) + value.slice(selectionEnd);
      this.makeRoom(kept + this.fit(added, kept));
    });
    return input;
  }

  /** Lines break elsewhere then. */
  private followWidth(input: HTMLTextAreaElement): void {
    let width = 0;
    const observer = new ResizeObserver(() => {
      if (input.clientWidth === width) return;
      width = input.clientWidth;
      requestAnimationFrame(() => this.fitText());
    });
    observer.observe(input);
    this.own(() => observer.disconnect());
  }

  private fitText(): void {
    if (this.growsByItself) return;
    const { style } = this.input;
    style.height = 'auto';
    style.height = `${this.input.scrollHeight}px`;
  }

  /** What there is room for. Line breaks behind it will never be in the field, so they make no room. */
  private fit(added: string, kept: string): string {
    if (this.maxLength === undefined) return added;
    const room = this.maxLength - kept.length + countBreaks(kept);
    const tooMuch = [...added.matchAll(/[^\r\n]/g)][Math.max(0, room)];
    return added.slice(0, tooMuch?.index);
  }

  private makeRoom(text: string): void {
    if (this.maxLength !== undefined) this.input.maxLength = this.maxLength + countBreaks(text);
  }

  override setValue(value: string): this {
    super.setValue(value);
    this.makeRoom(this.input.value);
    this.fitText();
    return this;
  }

  protected override onInput(event: Event): void {
    this.makeRoom(this.input.value);
    this.fitText();
    super.onInput(event);
  }

  /** Enter is text. */
  protected override onEnter(): void {}
}

function countBreaks(text: string): number {
  return text.match(/\r\n?|\n/g)?.length ?? 0;
}
