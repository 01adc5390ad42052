import { cssUrl } from '../base/dom.ts';
import { cancelGestures, type GestureEvent } from '../base/gestures.ts';
import { isShortcut } from '../base/keyboard-taps.ts';
import type { AnyRecord } from '../base/record.ts';
import { dispatch } from '../base/registry.ts';
import type { Scroller } from '../base/scroller.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { SwipeButton } from '../model/list-records.ts';

/** What swiping needs of the list that it belongs to. */
interface SwipeList<R extends AnyRecord> {
  el: HTMLElement;
  scroller: Scroller;
  getNode(record: R): HTMLElement | undefined;
  getRecord(element: Element): R | undefined;
  later(ms: number, fn: () => void): () => void;
}

/** The row whose buttons are open. */
export interface SwipedRow<R extends AnyRecord> {
  record: R;
  row: HTMLElement;
  content: HTMLElement;
  buttons: HTMLElement;
}

const TRIGGER_WIDTH = 60;
const BUTTON_WIDTH = 70;
const DURATION = 300;

/** Buttons that stand behind the right end of a row. At most one row of a list is open. */
export class ListSwipe<R extends AnyRecord = AnyRecord> {
  swipeEl?: SwipedRow<R>;
  /** Besides "more". */
  maxSwipeButtonsShown = 1;
  private drag?: { swiped: SwipedRow<R>; from: number };

  constructor(private readonly list: SwipeList<R>) {}

  /** The list has another width; called before rows are drawn. */
  measure(): void {
    const width = this.list.el.clientWidth;
    this.maxSwipeButtonsShown = Math.max(1, Math.floor(width / (2 * BUTTON_WIDTH) - 1));
  }

  /** Chooses the buttons that the record's row has room for. */
  prepare({ data }: R): void {
    const buttons: SwipeButton[] | undefined = data.swipeConfig;
    if (!buttons) return;
    const { maxSwipeButtonsShown: limit } = this;
    data.swipeButtonsRight = buttons.length > limit ? [this.createMore(), ...buttons.slice(-limit)] : buttons;
  }

  private createMore(): SwipeButton {
    const icon = getImageUrl('Button_more.png');
    return { name: 'more', text: text('more'), icon, cls: 'ux-list-button-more' };
  }

  /** Tells of a row that has just been drawn whether there are buttons behind it. */
  describe(row: HTMLElement, { data }: R): void {
    if (!data.swipeButtonsRight?.length) return;
    row.ariaKeyShortcuts = 'ArrowRight';
    const indicator = row.querySelector<HTMLElement>('.ux-list-button-swipeIndicator');
    if (!indicator) return;
    indicator.ariaLabel = text('more');
    // By keyboard, the arrow keys do the same.
    indicator.tabIndex = -1;
  }

  // ------------------------------------------------------------------------------------------------ the finger

  onSwipe(event: GestureEvent): void {
    if (isTabletMode()) return;
    const record = this.list.getRecord(event.target as Element);
    if (this.swipeEl && this.swipeEl.record !== record) {
      this.hideSwipeEl();
      return;
    }
    const swiped = this.swipeEl ?? this.find(record);
    if (!swiped || (!this.swipeEl && event.direction === 'right')) return;
    this.list.scroller.disable();
    const opened = this.swipeEl ? getWidth(swiped) : 0;
    this.setSwipeEl(swiped);
    this.drag = { swiped, from: event.pageX + opened };
    swiped.row.classList.add('x-swiping');
  }

  onDrag(event: GestureEvent): void {
    if (!this.drag) return;
    event.preventDefault();
    const { swiped, from } = this.drag;
    place(swiped, Math.max(0, from - event.pageX));
  }

  onDragEnd(event: GestureEvent): void {
    if (!this.drag) return;
    const { swiped } = this.drag;
    this.drag = undefined;
    swiped.row.classList.remove('x-swiping');
    this.list.scroller.enable();
    if (event.startX - event.pageX > TRIGGER_WIDTH) this.showSwipeEl();
    else this.hideSwipeEl();
    // Neither a tap nor a scroll follows.
    cancelGestures();
  }

  // ---------------------------------------------------------------------------------------------- open and close

  private find(record?: R): SwipedRow<R> | undefined {
    const row = record && this.list.getNode(record);
    const content = row?.querySelector<HTMLElement>('.ux-standard-list-item-wrapper');
    const buttons = row && createButtons(row, record.data.swipeButtonsRight);
    return record && row && content && buttons ? { record, row, content, buttons } : undefined;
  }

  /** What stands over the rows makes room for the buttons. */
  private setSwipeEl(swipeEl?: SwipedRow<R>): void {
    this.swipeEl = swipeEl;
    this.list.el.classList.toggle('x-list-swiped', swipeEl !== undefined);
  }

  /** Opens the buttons of a record; those of the open row are closed. */
  doSwipe(record?: R, duration = DURATION): void {
    const open = this.swipeEl;
    if (!record) return;
    this.hideSwipeEl();
    if (open?.record === record) return;
    this.setSwipeEl(this.find(record));
    this.showSwipeEl(duration);
  }

  private showSwipeEl(duration = DURATION): void {
    const { swipeEl } = this;
    if (!swipeEl) return;
    swipeEl.row.style.setProperty('--swipe-time', `${duration}ms`);
    swipeEl.row.classList.add('swiped');
    place(swipeEl, getWidth(swipeEl));
  }

  /** The rows may be drawn anew while the finger still moves one of them. */
  hideSwipeEl(): void {
    const { swipeEl } = this;
    if (this.drag) this.list.scroller.enable();
    this.drag = undefined;
    if (!swipeEl) return;
    this.setSwipeEl();
    const { row } = swipeEl;
    row.classList.remove('x-swiping', 'swiped');
    row.style.removeProperty('--swipe-time');
    place(swipeEl, 0);
  }

  /** With the keyboard the buttons are reached from their row, and left for it. */
  onKeyDown(event: KeyboardEvent): void {
    if (isShortcut(event)) return;
    const target = event.target as HTMLElement;
    const record = this.list.getRecord(target);
    const isRow = target.matches('.x-list-item');
    if (isRow && event.key === 'ArrowRight' && record && record !== this.swipeEl?.record) this.doSwipe(record);
    if (!record || record !== this.swipeEl?.record) return;
    const { row, buttons } = this.swipeEl;
    const stops = [row, ...buttons.children] as HTMLElement[];
    const index = isRow ? 0 : stops.indexOf(target);
    const next = { ArrowRight: index + 1, ArrowLeft: index - 1, Escape: 0 }[event.key];
    if (next === undefined || index < 0) return;
    event.preventDefault();
    event.stopPropagation();
    stops[next]?.focus({ preventScroll: true });
    if (next <= 0) this.hideSwipeEl();
  }

  /** The buttons that the row has no room for. */
  showMore({ data }: R, choose: (name: string) => void): void {
    const hidden = (data.swipeConfig as SwipeButton[]).slice(0, -this.maxSwipeButtonsShown);
    const elements = hidden.map(({ name, text }) => ({
      text,
      ui: name === 'delete' ? 'decline' : undefined,
      handler: () => choose(name),
    }));
    dispatch({
      controller: 'controllerViews',
      action: 'showOptionSheet',
      config: { elements, cancel: true, hideOnMaskTap: true },
    });
  }
}

/** The buttons of a row are made when they are wanted: most rows are never swiped. */
function createButtons(row: HTMLElement, buttons: SwipeButton[] = []): HTMLElement | undefined {
  row.querySelector('.ux-standard-list-button-wrapper')?.remove();
  if (buttons.length === 0) return undefined;
  const wrapper = document.createElement('div');
  wrapper.className = 'ux-standard-list-button-wrapper';
  wrapper.append(...buttons.map(drawButton));
  row.querySelector('.x-list-item-body')?.append(wrapper);
  // Now that it is there without any width, it can grow.
  wrapper.getBoundingClientRect();
  return wrapper;
}

function drawButton({ name, text, icon, style, cls }: SwipeButton): HTMLElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = `ux-list-button ${cls ?? ''}`.trim();
  button.setAttribute('name', name);
  if (style) button.style.background = style.background;
  if (icon) {
    const picture = document.createElement('div');
    picture.className = 'icon';
    picture.style.maskImage = cssUrl(icon);
    button.append(picture);
  }
  const label = document.createElement('div');
  label.className = 'text';
  label.textContent = text;
  button.append(label);
  return button;
}

function getWidth({ buttons }: SwipedRow<AnyRecord>): number {
  return buttons.children.length * BUTTON_WIDTH;
}

function place({ content, buttons }: SwipedRow<AnyRecord>, distance: number): void {
  content.style.transform = distance ? `translateX(${-distance}px)` : '';
  buttons.style.width = distance ? `${distance}px` : '';
}

function isTabletMode(): boolean {
  return document.body.classList.contains('x-tabletmode');
}
