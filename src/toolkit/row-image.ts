import './row-image.css';
import { cssUrl } from '../base/dom.ts';

/** The picture at the left of a row. */
export interface RowImage {
  /** Its address. */
  img: string;
  /** "user": people have circles. */
  cls?: string;
  /** The picture is a stencil: a dark sign on a tile that `style` colours. */
  mask?: boolean;
  style?: Partial<CSSStyleDeclaration>;
}

/** Draws it, and answers the element: an `img`, or the tile of a stencil. */
export function drawRowImage(container: HTMLElement, image: string | RowImage): HTMLElement {
  const { img, cls = '', mask = false, style = {} } = typeof image === 'string' ? { img: image } : image;
  const el = document.createElement(mask ? 'div' : 'img');
  el.className = `image ${cls}`.trim();
  Object.assign(el.style, style);
  if (el instanceof HTMLImageElement) {
    el.alt = '';
    el.src = img;
  } else {
    const sign = document.createElement('div');
    sign.className = 'mask';
    sign.style.maskImage = cssUrl(img);
    el.append(sign);
  }
  container.append(el);
  return el;
}
