import { cssUrl } from '../../base/dom.ts';
import { setContent } from '../../base/markup.ts';
import { textMarkup } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';

/** Where an element is and how it gets there. Places are moved with `translate`, so that class-driven dances go on. */
export type Styles = Partial<
  Record<'left' | 'opacity' | 'rotate' | 'scale' | 'top' | 'transition' | 'translate' | 'transformOrigin', string>
>;

export interface Size {
  width: number;
  height: number;
}

/** An element of the stage. Its classes are the names that the timeline finds it by; one with "anim" waits unseen. */
export interface Piece {
  cls: string;
  /** A key of the text table. */
  text?: string;
  /** The name of a picture, which fits into its element. */
  picture?: string;
  size?: { width: number; height?: number };
  style?: Styles;
  items?: Piece[];
}

/** The natural size of a picture and of the group that it belongs to. */
interface Measures extends Size {
  totalWidth?: number;
  /** The part of the free height that it may take, when others stand above or below it. */
  share?: number;
  maxHeight: number;
}

/** Beside a group of pictures, on both sides together. */
const MARGIN = 40;

/** What a step puts its pieces on: a column in the middle of the screen. */
export class Stage {
  readonly el = document.createElement('div');

  constructor() {
    this.el.className = 'container show anim';
  }

  fillAnimContainer(...pieces: Piece[]): void {
    this.el.replaceChildren(...pieces.map(build));
  }

  /** Without a class, the piece comes first. */
  insertAfter(piece: Piece, cls?: string): void {
    if (cls) [...this.el.children].find((item) => item.classList.contains(cls))?.after(build(piece));
    else this.el.prepend(build(piece));
  }

  /** All that waits to be shown, in its order on the page. */
  getElements(): HTMLElement[] {
    return [...this.el.querySelectorAll<HTMLElement>('.anim')];
  }

  /** The addresses of all pictures on it. */
  getPictures(): string[] {
    return [...this.el.querySelectorAll<HTMLElement>('[data-image]')].map((el) => el.dataset.image as string);
  }

  /** What the pieces of a fixed height leave. */
  getMaxFreeHeight(): number {
    const fixed = [...this.el.querySelectorAll<HTMLElement>(':scope > .fixedHeight')];
    return fixed.reduce((free, el) => {
      const { marginTop, marginBottom } = getComputedStyle(el);
      return free - el.offsetHeight - Number.parseFloat(marginTop) - Number.parseFloat(marginBottom);
    }, this.el.offsetHeight);
  }

  getFreeWidth(): number {
    return this.el.offsetWidth - MARGIN;
  }

  /** As large as a picture can be beside the others of its group. */
  getHeightRatio({ width, height, totalWidth = width, share = 1, maxHeight }: Measures): Size {
    const freeHeight = share * this.getMaxFreeHeight();
    const scale = Math.min(freeHeight / height, maxHeight / height, this.getFreeWidth() / totalWidth);
    return { width: width * scale, height: height * scale };
  }
}

/** A point of the circle around (radius, radius). The angle counts clockwise from the top. */
export function getCircleXY(angle: number, radius: number): { left: string; top: string } {
  const radians = ((angle - 90) * Math.PI) / 180;
  return { left: `${radius + radius * Math.cos(radians)}px`, top: `${radius + radius * Math.sin(radians)}px` };
}

function build({ cls, text, picture, size, style, items = [] }: Piece): HTMLElement {
  const el = document.createElement('div');
  el.className = cls;
  if (text) setContent(el, textMarkup(text));
  if (picture) {
    el.classList.add('picture');
    el.dataset.image = getImageUrl(picture);
    el.style.backgroundImage = cssUrl(el.dataset.image);
  }
  if (size) el.style.width = `${size.width}px`;
  if (size?.height) el.style.height = `${size.height}px`;
  Object.assign(el.style, style);
  el.append(...items.map(build));
  return el;
}
