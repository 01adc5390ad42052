import './color-mark.css';
import { type Markup, markup } from '../base/markup.ts';

/** A small block in the colour that something has in charts. `paintMarks` colours it: markup carries no styles. */
export function colorMark(color: string): Markup {
  return markup`<i class="colorMark" data-color="${color}"></i>`;
}

export function paintMarks(element: HTMLElement): void {
  for (const mark of element.querySelectorAll<HTMLElement>('.colorMark')) {
    mark.style.background = mark.dataset.color ?? '';
  }
}
