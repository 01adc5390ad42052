import './text-spacer.css';
import { markup, setContent } from '../base/markup.ts';
import { Field } from './field.ts';

/** A word between two lines, such as "or" between two ways to log in. The class "bright" is for dark ground. */
export class TextSpacer extends Field {
  override baseCls = 'ux-text-spacer';
  text = '';

  protected override initComponent(): void {
    super.initComponent();
    const line = (side: string) => markup`<span class="${side} space">
      <span class="flexEl"></span><span class="lineEl lineElTop"></span>
      <span class="lineEl lineElBottom"></span><span class="flexEl"></span>
    </span>`;
    setContent(this.el, markup`${line('leftSpace')}<span class="text">${this.text}</span>${line('rightSpace')}`);
  }
}
