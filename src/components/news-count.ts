import { type Markup, markup } from '../base/markup.ts';
import { text } from '../core/texts.ts';

/** How much is new in a row, in a coloured disc. A screen reader says what the number counts. Nothing for 0. */
export function drawNewsCount(count: number): Markup | false {
  return (
    count > 0 &&
    markup`<span class="newsIndicator" role="img" aria-label="${text('news.count', [count])}">${count}</span>`
  );
}
