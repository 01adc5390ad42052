import './spinner.css';
import { type Markup, markup } from './markup.ts';

/**
 * A turning ring of four quarters, one for each kind of record. The small one, half a ring in the colour of the
 * text, stands in a line of text or in a button.
 */
export function spinnerMarkup(small = false): Markup {
  return markup`<span class="x-loading-spinner ${small && 'x-small-loading-spinner'}" aria-hidden="true"><span class="x-loading-top"></span><span class="x-loading-right"></span><span class="x-loading-bottom"></span><span class="x-loading-left"></span></span>`;
}
