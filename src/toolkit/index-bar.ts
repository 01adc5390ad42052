/*
 * Draws a vertical strip of keys and turns a finger's position or the arrow keys into one chosen
 * key. Both ways end in choose(), which remembers the active index, updates what screen readers
 * are told and fires "index". Because it ignores the key that is already active, a finger sliding
 * within one letter fires a single event.
 */
import { Component, type ComponentEvents } from '../base/component.ts';
import type { GestureEvent } from '../base/gestures.ts';
import { text } from '../core/texts.ts';

export interface IndexBarEvents extends ComponentEvents {
  /** A letter, or "search". */
  index: [bar: IndexBar, key: string];
}

const SEARCH = 'search';

/** Letters at the edge of a grouped list: a finger that slides along them moves the list to their groups. */
export class IndexBar extends Component {
  declare readonly Events: IndexBarEvents;
  override baseCls = 'x-indexbar';
  override role = 'slider';
  override ariaLabel = 'A–Z';
  hasSearchField = false;
  letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];
  private keys: string[] = [];
  /**
   * -1 means that nothing has been chosen yet, so the first ArrowDown leads to index 0.
   */
  private active = -1;

  protected override initComponent(): void {
    super.initComponent();
    // The search key, if there is one, takes index 0 and moves each letter down by one.
    this.keys = this.hasSearchField ? [SEARCH, ...this.letters] : this.letters;
    this.el.append(...this.keys.map(drawKey));
    this.el.tabIndex = 0;
    this.el.setAttribute('aria-orientation', 'vertical');
    this.el.setAttribute('aria-valuemin', '0');
    this.el.setAttribute('aria-valuemax', String(this.keys.length - 1));
    this.listen(this.el, 'fingerdown', (event) => this.follow(event));
    this.listen(this.el, 'fingermove', (event) => this.follow(event));
    // The finger is ours: the list doesn't scroll with it, and no row is tapped.
    this.listen(this.el, 'dragstart', (event) => event.preventDefault());
    this.listen(this.el, 'keydown', (event) => this.onKeyDown(event));
  }

  private follow({ pageY }: GestureEvent): void {
    const { top, height } = this.el.getBoundingClientRect();
    // pageY counts from the top of the page but the rectangle from the window, hence scrollY. With
    // 26 keys on a bar 520 high, a finger 65 below its top gives 3.25, so index 3, "D".
    const place = Math.floor(((pageY - scrollY - top) / height) * this.keys.length);
    // A finger may slide past either end; it then keeps the first or last key.
    this.choose(Math.max(0, Math.min(this.keys.length - 1, place)));
  }

  private onKeyDown(event: KeyboardEvent): void {
    const last = this.keys.length - 1;
    // Other keys give undefined and go on untouched, so Tab still leaves the bar.
    const next = { ArrowUp: this.active - 1, ArrowDown: this.active + 1, Home: 0, End: last }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    // Handlers further out would otherwise react to the same key.
    event.stopPropagation();
    this.choose(Math.max(0, Math.min(last, next)));
  }

  private choose(index: number): void {
    const key = this.keys[index]!;
    if (index === this.active) return;
    this.active = index;
    this.el.setAttribute('aria-valuenow', String(index));
    // Screen readers get the letter, or the translated word for search, rather than a bare index.
    this.el.setAttribute('aria-valuetext', key === SEARCH ? text('search') : key);
    this.fireEvent('index', this, key);
  }
}

function drawKey(key: string): HTMLElement {
  const el = document.createElement('div');
  el.className = key === SEARCH ? 'x-indexbar-item x-ux-indexbarSearch' : 'x-indexbar-item';
  if (key !== SEARCH) el.textContent = key;
  return el;
}
