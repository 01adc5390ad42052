/*
 * Frames a group of child components with an optional header above and instructions below. The
 * children live in a native field set, the body, while the header and the instructions are its
 * siblings and are built only when a setter first needs them. The setters can be called again
 * later and then reuse the elements they made. Whenever children come, go, show or hide, the mark
 * on the last visible one is worked out anew.
 */
import './field-set.css';
import { Container } from '../base/container.ts';
import { mask, unmask } from '../base/dom.ts';
import { type MarkupValue, markup, setContent } from '../base/markup.ts';
import { text } from '../core/texts.ts';

/** A group of fields or option rows, with a title and a help button above them and an explanation below. */
export class FieldSet extends Container {
  override baseCls = 'x-form-fieldset';
  title: MarkupValue = '';
  /** Explanation below the fields. */
  instructions: MarkupValue = '';
  /** What the help button in the header does. */
  questionMark?: (fieldSet: this) => void;
  body!: HTMLFieldSetElement;

  private header?: HTMLElement;
  private titleEl?: HTMLElement;
  private questionMarkEl?: HTMLElement;
  private instructionsEl?: HTMLElement;

  protected override initComponent(): void {
    // A native field set disables the inputs in it.
    this.body = document.createElement('fieldset');
    this.body.className = 'x-form-fieldset-body';
    this.el.append(this.body);
    this.addCls('x-ux-form-fieldset');
    // The body is in place before this call, so that `getTargetEl` already answers with it.
    super.initComponent();
    // A help button alone still gets a title element. Its blank is trimmed away in `setTitle`, so
    // the header counts as lone and the body gets no label.
    if (this.title || this.questionMark) this.setTitle(this.title || markup`&nbsp;`);
    if (this.questionMark) this.setQuestionMark(this.questionMark);
    if (this.instructions) this.setInstructions(this.instructions);
    this.setDisabled(this.disabled);
  }

  override getTargetEl(): HTMLElement {
    // Until `initComponent` has made the body, the component's own element stands in.
    return this.body ?? this.el;
  }

  override insert(index: number, ...items: Container['items']): void {
    super.insert(index, ...items);
    // Hiding the last item has to pass the mark on to the one before it, so each inserted item
    // reports its changes.
    for (const item of items)
      item.addListener({ show: () => this.handleLastVisible(), hide: () => this.handleLastVisible() });
    this.handleLastVisible();
  }

  override detach(child: Container['items'][number]): void {
    super.detach(child);
    this.handleLastVisible();
  }

  /** The last field that is shown has no line below it. */
  handleLastVisible(): void {
    // With three items of which the third is hidden, the second gets the class. If all are hidden,
    // `last` is undefined and no item keeps it.
    const last = this.items.findLast((item) => !item.hidden);
    for (const item of this.items) item.el.classList.toggle('fieldSet-lastVisible', item === last);
  }

  setHeader(): this {
    if (this.header) return this;
    this.header = document.createElement('div');
    this.header.className = 'x-form-fieldset-header';
    // Goes in front of the body, even when the header is first needed long after the start.
    this.el.prepend(this.header);
    return this;
  }

  setTitle(title: MarkupValue): this {
    this.title = title;
    this.setHeader();
    if (!this.titleEl) {
      this.titleEl = document.createElement('div');
      this.titleEl.className = 'x-form-fieldset-title';
      // Put first, so the title precedes the help button whichever of the two was set earlier.
      this.header?.prepend(this.titleEl);
    }
    setContent(this.titleEl, title);
    const written = this.titleEl.textContent?.trim();
    // The title is a plain `div`, so its text is repeated as the name of the group; null takes the
    // attribute away.
    this.body.ariaLabel = written || null;
    this.header?.classList.toggle('isLone', !written);
    return this;
  }

  setQuestionMark(questionMark: (fieldSet: this) => void): this {
    // Stored before the early return: a second call swaps the function, and the existing listener
    // reads the field at each tap.
    this.questionMark = questionMark;
    this.setHeader();
    if (this.questionMarkEl) return this;
    this.questionMarkEl = document.createElement('button');
    this.questionMarkEl.className = 'x-form-fieldset-questionMark';
    // Without this type, a button inside a form would submit it.
    this.questionMarkEl.setAttribute('type', 'button');
    this.questionMarkEl.ariaLabel = text('help');
    setContent(
      this.questionMarkEl,
      markup`<span class="x-field-clear-container"><span class="x-field-clear x-field-question"></span></span>`,
    );
    this.listen(this.questionMarkEl, 'tap', (event) => {
      event.stopEvent();
      this.questionMark?.(this);
    });
    this.header?.append(this.questionMarkEl);
    return this;
  }

  setInstructions(instructions: MarkupValue): this {
    this.instructions = instructions;
    if (!this.instructionsEl) {
      this.instructionsEl = document.createElement('div');
      this.instructionsEl.className = 'x-form-fieldset-instructions';
      this.el.append(this.instructionsEl);
    }
    setContent(this.instructionsEl, instructions);
    return this;
  }

  /** Covers the fields, so that they can still be read. */
  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    // Before the body exists there is nothing to cover; `initComponent` ends with another call
    // that catches up.
    if (!this.body) return;
    this.body.disabled = disabled;
    // Only the body is masked here, not the header or the instructions beside it.
    if (disabled) mask(this.body);
    else unmask(this.body);
  }
}
