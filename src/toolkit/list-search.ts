import { isMotionReduced } from '../base/animation.ts';
import { Button } from '../base/button.ts';
import type { Container } from '../base/container.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { getVisibleHeight, isShown, pageBox } from '../base/dom.ts';
import { overlayChanges } from '../base/floating.ts';
import type { AnyRecord } from '../base/record.ts';
import type { Scroller } from '../base/scroller.ts';
import type { Store, StoreFilter } from '../base/store.ts';
import { BaseToolbar } from '../base/toolbar.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import { SearchField } from './search-field.ts';

/** Settings of a list's search bar. */
export interface SearchFieldConfig {
  /** The index bar shows only with at least so many records; 0: always. */
  indexLimit?: number;
  /** The bar stays when the rows scroll. */
  searchBarFixed?: boolean;
  /** The text to begin with. Together with `fixedOnFocus`, the list opens in full-screen search. */
  value?: string;
  /** Searches while typing; otherwise on Enter, and without a search button also when the field is left. */
  fireOnChange?: boolean;
  /** Milliseconds without a key before a search while typing runs. */
  searchDelayOnInput?: number;
  /** A button beside the field, except on phones. */
  hasSearchButton?: boolean;
  /** false: the search button works for an empty text too. */
  disableButtonOnEmptyInput?: boolean;
  /** Takes the place of the list's own filter. */
  onInputFunction?: (text: string) => void;
  /** The bar is scrolled out of view at first, and never stands half open. */
  hideSearchBar?: boolean;
  /** A tap on the field opens full-screen search. */
  fixedOnFocus?: boolean;
  /** false: a list that opens in full-screen search leaves its field locked. */
  enabled?: boolean;
  /** There is always enough content to scroll the bar away. */
  fixedHeaderHeightPadding?: boolean;
  cls?: string;
  ui?: string;
  /** After the cancel button has done its work. */
  onCancel?: () => void;
  /** Answers false to keep a tap on the field from opening full-screen search. */
  onSearchFieldBeforeTap?: () => unknown;
  /** Runs in place of the search when the field is emptied by its icon. */
  onClearIconTap?: () => void;
  /** false: the field doesn't take the focus then. */
  onClearIconTapFocus?: boolean;
}

/** What the search needs of the list that it belongs to. */
interface SearchedList<R extends AnyRecord> {
  el: HTMLElement;
  store: Store<R>;
  scroller: Scroller;
  updateScrollView(): void;
  /** Puts the search bar into the strip that stays, or back among the elements above the rows. */
  placeSearchBar(bar: Container, fixed: boolean): void;
}

const MOVE_TIME = 300;

/** The search bar of a list: it filters the rows or hands the text on, and can take the list to full screen. */
export class ListSearch<R extends AnyRecord = AnyRecord> {
  readonly field: SearchField;
  readonly bar: Container;
  isShownInFullscreen = false;
  private readonly button?: Button;
  private readonly typing = new DelayedTask();
  private lastText?: string;

  constructor(
    private readonly list: SearchedList<R>,
    private readonly config: SearchFieldConfig,
  ) {
    const { cls = '', value = '', ui = 'gray' } = config;
    this.lastText = value;
    this.field = SearchField.create({ cls, value, onClear: () => this.onClear() });
    this.field.setEnabled(!config.fixedOnFocus);
    const cancel = Button.create({
      text: text('cancel'),
      ui: 'plain',
      cls: 'buttonCancel',
      handler: () => this.onCancel(),
    });
    this.bar = BaseToolbar.create({ ui, items: [this.field, cancel] });
    if (config.hasSearchButton && !App.config.deviceType.includes('phone')) {
      this.button = Button.create({ text: text('search'), cls: 'buttonSearch', handler: () => this.search() });
      this.bar.add(this.button);
      this.updateButton();
    }
    this.listen();
  }

  private listen(): void {
    const { field, config } = this;
    const { fireOnChange } = config;
    field.addListener('keyup', () => this.onInput());
    field.addListener('change', () => fireOnChange && this.searchAnew());
    field.addListener('action', () => !fireOnChange && this.searchAnew());
    field.addListener('blur', () => {
      if (!fireOnChange && !this.button && !this.isShownInFullscreen) this.searchAnew();
    });
    this.bar.listen(field.el, 'tap', (event) => {
      // The field moves away, so the browser's late click would give the focus to something else.
      if (this.onFieldTap()) event.preventDefault();
    });
    // Whoever comes by keyboard begins to type.
    this.bar.listen(field.input, 'keydown', ({ key }) => {
      if (field.input.readOnly && (key === 'Enter' || key.length === 1)) this.onFieldTap();
    });
    for (const part of [window, visualViewport]) if (part) this.bar.listen(part, 'resize', () => this.fillPage());
    this.bar.own(() => this.typing.cancel());
  }

  private onInput(): void {
    this.updateButton();
    const { fireOnChange, searchDelayOnInput } = this.config;
    if (!fireOnChange) return;
    if (searchDelayOnInput) this.typing.delay(searchDelayOnInput, () => this.searchAnew());
    else this.searchAnew();
  }

  private onClear(): void {
    const { onClearIconTap, onClearIconTapFocus, fireOnChange } = this.config;
    if (onClearIconTapFocus !== false) this.field.focus();
    this.updateButton();
    if (onClearIconTap) onClearIconTap();
    else if (fireOnChange) this.searchAnew();
  }

  private updateButton(): void {
    if (this.config.disableButtonOnEmptyInput !== false) this.button?.setDisabled(this.field.getValue() === '');
  }

  /** Answers whether the list goes to full screen. */
  private onFieldTap(): boolean {
    if (this.config.onSearchFieldBeforeTap?.() === false) return false;
    if (!this.config.fixedOnFocus || this.isShownInFullscreen) return false;
    this.showFullScreen();
    return true;
  }

  // ---------------------------------------------------------------------------------------------------- search

  private searchAnew(): void {
    if (this.field.getValue() !== this.lastText) this.search();
  }

  /** The last search came to nothing: the same text can be searched for again. */
  forget(): void {
    this.lastText = undefined;
  }

  search(): void {
    this.typing.cancel();
    const searched = this.field.getValue();
    this.lastText = searched;
    this.list.scroller.scrollTo({ y: 0 });
    if (this.config.onInputFunction) this.config.onInputFunction(searched);
    else if (!this.filter(searched)) return;
    this.list.updateScrollView();
  }

  /** Answers false when the text ends in a blank or holds two: then the next word is still to come. */
  private filter(searched: string): boolean {
    const words = searched === '' ? [] : searched.toLowerCase().split(' ');
    if (words.includes('')) return false;
    const { store } = this.list;
    const filter = passes(words);
    if ('changeFilter' in store) (store as FilteredStore<R>).changeFilter(filter);
    else store.filterBy(filter);
    return true;
  }

  // ----------------------------------------------------------------------------------------------- full screen

  /** The list covers the whole screen, with the search bar at its upper edge. */
  showFullScreen(animate = true, focus = true, enable = true): void {
    if (this.isShownInFullscreen) return;
    this.isShownInFullscreen = true;
    const { list, field, bar } = this;
    const { el } = list;
    const distance = pageBox(el).top;
    // Rows move up when the bar leaves the place above them.
    if (!this.config.searchBarFixed) list.scroller.scrollBy({ y: -bar.el.offsetHeight });
    list.placeSearchBar(bar, true);
    el.classList.add('fullscreen-scroller');
    el.parentElement?.classList.add('x-list-overflow');
    this.fillPage();
    field.setEnabled(enable);
    // A phone opens its keyboard only while the tap is being handled.
    if (focus) field.focus();
    if (animate) moveFrom(el, distance);
    list.updateScrollView();
    overlayChanges.fireEvent('change');
  }

  removeFullScreen(): void {
    if (!this.isShownInFullscreen) return;
    this.isShownInFullscreen = false;
    const { list, field, bar, config } = this;
    const { el } = list;
    const hadFocus = el.contains(document.activeElement);
    field.setValue('');
    this.updateButton();
    this.searchAnew();
    field.setEnabled(!config.fixedOnFocus);
    field.blur();
    const distance = pageBox(el).top;
    el.style.top = '';
    el.style.height = '';
    el.classList.remove('fullscreen-scroller');
    el.parentElement?.classList.remove('x-list-overflow');
    list.placeSearchBar(bar, Boolean(config.searchBarFixed));
    // A phone's keyboard has to go, but who uses real keys goes on from here.
    el.tabIndex = -1;
    if (hadFocus) el.focus({ preventScroll: true });
    list.scroller.scrollTo({ y: 0 });
    moveFrom(el, distance - pageBox(el).top);
    list.updateScrollView();
    overlayChanges.fireEvent('change');
  }

  /** All that a keyboard leaves of the page, also when its window has changed. */
  private fillPage(): void {
    const { el } = this.list;
    if (!this.isShownInFullscreen || !isShown(el)) return;
    el.style.top = '';
    // It may still be on its way.
    const moved = new DOMMatrix(getComputedStyle(el).transform).f;
    el.style.top = `${moved - pageBox(el).top}px`;
    el.style.height = `${getVisibleHeight()}px`;
  }

  onCancel(): void {
    this.removeFullScreen();
    this.config.onCancel?.();
  }
}

type FilteredStore<R extends AnyRecord> = Store<R> & { changeFilter(filter: StoreFilter<R>): void };

/** One word is looked for in the first value of a record, several ones in all of its values. */
function passes(words: string[]): StoreFilter {
  return ({ data }) => {
    const values = Object.values(data).map((value) => (value ? String(value).toLowerCase() : ''));
    if (words.length === 1) return values[0]?.includes(words[0]!) ?? false;
    return words.every((word) => values.some((value) => value.includes(word)));
  };
}

/** Lets it slide to its new place from the one that it had, so many pixels away. */
function moveFrom(el: HTMLElement, distance: number): void {
  const duration = isMotionReduced() ? 1 : MOVE_TIME;
  el.animate([{ transform: `translateY(${distance}px)` }, { transform: 'none' }], { duration, easing: 'ease-out' });
}
