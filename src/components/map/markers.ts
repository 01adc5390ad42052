import './markers.css';
import type { Code } from '../../base/code.ts';
import { createDiv, cssUrl } from '../../base/dom.ts';
import { endSignal } from '../../base/end-signal.ts';
import { type GestureEvent, listenToTaps, makeTappable } from '../../base/gestures.ts';
import { markup, setContent } from '../../base/markup.ts';
import { getFirstLetter } from '../../core/helpers.ts';
import { getImageUrl } from '../../core/urls.ts';
import type { Position } from '../../model/location.ts';
import { findUser } from '../../model/people.ts';
import type { InteractiveMap, MapMarker } from './interactive-map.ts';

/** Markers that are drawn here and not loaded: they are there without a connection, too. */
const DRAWN: Record<string, string> = { 'maps_marker.png': 'person', 'maps_marker_red.png': 'item' };

/** Copied for each marker: a map can have thousands. */
const drawnPin = createDiv('mapPin');
setContent(
  drawnPin,
  markup`<svg viewBox="0 0 50 50" aria-hidden="true"><path d="M25 47.5C25 47.5 9.5 31.5 9.5 18.5a15.5 15.5 0 0 1 31 0C40.5 31.5 25 47.5 25 47.5z"/><circle cx="25" cy="18.5" r="6"/></svg>`,
);

/** The usual marker, whose tip is the place: blue for people, red for items, or one of the client's other pictures. */
export function createPin(file = 'maps_marker.png'): HTMLElement {
  const kind = DRAWN[file];
  if (kind) {
    const pin = drawnPin.cloneNode(true) as HTMLElement;
    pin.classList.add(kind);
    return pin;
  }
  const pin = createDiv('mapPin');
  pin.style.backgroundImage = cssUrl(getImageUrl(file));
  return pin;
}

/** What a tap on a marker does. It is a control then, and reached by keyboard. */
export function onMarkerTap(el: HTMLElement, signal: AbortSignal, handler: () => void): void {
  makeTappable(el);
  const singletap = (event: GestureEvent): void => {
    event.stopEvent();
    handler();
  };
  listenToTaps(el, 'region', { singletap }, signal);
  // The map would take it for a tap beside the marker.
  el.addEventListener('click', (event) => event.stopPropagation(), { signal });
}

export interface CustomMarkerOptions {
  id?: Code;
  /** Address of a picture, or whose picture it is. */
  picture?: string;
  userCode?: Code;
  /** Accessible name. */
  label?: string;
  additionalClasses?: string;
  click?: (id: Code | undefined, el: HTMLElement) => void;
}

const PING_DELAY = 10;

/** A marker that shows a picture. A ring spreads from it when it comes and when it has moved. */
export class CustomMarker {
  readonly el: HTMLElement;
  private readonly marker: MapMarker;
  private readonly end = new AbortController();

  constructor(map: InteractiveMap, position: Position, { id, click, ...options }: CustomMarkerOptions) {
    const picture = options.picture ?? findUser(options.userCode)?.getPicture();
    this.el = createPictureMarker(picture, options.additionalClasses);
    if (options.userCode !== undefined) this.el.classList.add('user');
    else if (!picture && options.label) {
      const letter = markup`<span class="itemLetter">${getFirstLetter(options.label)}</span>`;
      setContent(this.el.querySelector('.imageContainer') as HTMLElement, letter);
    }
    if (id !== undefined) this.el.id = `customMarkerId_${id}`;
    if (options.label) this.el.ariaLabel = options.label;
    if (click) onMarkerTap(this.el, this.end.signal, () => click(id, this.el));
    this.marker = map.addMarker({ position, el: this.el });
    this.ping();
  }

  private ping(): void {
    this.el.classList.remove('startPing');
    setTimeout(() => this.el.classList.add('startPing'), PING_DELAY);
  }

  getPosition(): Position {
    return this.marker.getPosition();
  }

  setPosition(position: Position): void {
    this.marker.setPosition(position);
    this.ping();
  }

  showInfo(content: HTMLElement): void {
    this.marker.showInfo(content);
  }

  remove(): void {
    endSignal(this.end);
    this.marker.remove();
  }
}

/** Somebody's or something's picture with a tip below it. */
export function createPictureMarker(picture: string | undefined, pictureClasses = ''): HTMLElement {
  const marker = createDiv('customMarker');
  const frame = createDiv('imageContainer');
  if (picture) {
    const img = document.createElement('img');
    img.className = pictureClasses;
    img.alt = '';
    img.src = picture;
    frame.append(img);
  }
  const tip = createDiv('anchorwrapper x-anchor-bottom');
  tip.append(createDiv('anchor'));
  marker.append(tip, frame, createDiv('pingAnim'));
  return marker;
}
