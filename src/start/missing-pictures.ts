import './missing-pictures.css';
import { App } from '../core/app.ts';

const MISSING = 'x-missing';

/**
 * A picture that can't be loaded leaves its place empty, without the browser's sign for it, and comes when the
 * connection is back.
 */
export function watchPictures(): void {
  const mark = ({ type, target }: Event): void => {
    if (target instanceof HTMLImageElement) target.classList.toggle(MISSING, type === 'error');
  };
  for (const type of ['error', 'load']) document.addEventListener(type, mark, { capture: true });
  App.addListener('online', () => {
    for (const picture of document.querySelectorAll<HTMLImageElement>(`img.${MISSING}`)) {
      picture.setAttribute('src', picture.src);
    }
  });
}
