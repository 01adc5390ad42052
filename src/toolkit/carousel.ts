import './carousel.css';
import type { Component } from '../base/component.ts';
import type { GestureEvent } from '../base/gestures.ts';
import { isShortcut } from '../base/keyboard-taps.ts';
import { type PanelEvents, PanelLifecycle } from '../base/panel-lifecycle.ts';

type CardSwitch = [
  carousel: Carousel,
  card: Component,
  oldCard: Component | undefined,
  index: number,
  animated: boolean,
];

export interface CarouselEvents extends PanelEvents {
  /** A veto keeps the card. */
  beforecardswitch: CardSwitch;
  cardswitch: CardSwitch;
}

const MOVE_DURATION = 300;
/** Cards that are further away than this aren't drawn. */
const REACH = 2;
/** A push of so many pixels in a millisecond needn't be long. */
const PUSH_SPEED = 0.3;
/** A finger that has rested for so many milliseconds doesn't push any more. */
const REST = 100;

/** Cards in a row, one of them in view; finger, mouse and keys move on to the next. */
export class Carousel extends PanelLifecycle {
  declare readonly Events: CarouselEvents;
  override bodyCls = 'x-carousel-body';
  override backgroundNoForm = true;
  override role = 'group';
  direction: 'horizontal' | 'vertical' = 'horizontal';
  /** Dots below the cards show which one it is. */
  indicator = true;
  /** Whether the finger moves the cards. */
  draggable = true;
  /** The card in view; the first one may be given by its index. */
  activeItem?: Component | number;

  private dots = document.createElement('div');
  /** How far the finger has moved the cards, and how fast they were at the end. */
  private drag?: { distance: number; time: number; speed: number };
  private endSwitch?: () => void;

  protected override initComponent(): void {
    const { activeItem = 0 } = this;
    super.initComponent();
    this.activeItem = typeof activeItem === 'number' ? (this.items[activeItem] ?? this.items[0]) : activeItem;
    this.addCls('x-carousel', `x-carousel-${this.direction}`);
    this.dots.className = 'x-carousel-indicator';
    this.dots.ariaHidden = 'true';
    this.el.append(this.dots);
    this.listen(this.dots, 'tap', (event) => this.onIndicatorTap(event));
    this.listen(this.el, 'keydown', (event) => this.onKey(event));
    this.listen(this.body, 'dragstart', (event) => this.onDragStart(event));
    this.listen(this.body, 'drag', (event) => this.drag && this.onDrag(event));
    this.listen(this.body, 'dragend', (event) => this.onDragEnd(event));
    this.updateCardPositions(false);
  }

  protected override afterRender(): void {
    super.afterRender();
    this.getActiveItem()?.fireEvent('activate', this.getActiveItem());
  }

  // ------------------------------------------------------------------------------------------------- the cards

  getActiveItem(): Component | undefined {
    return typeof this.activeItem === 'object' ? this.activeItem : undefined;
  }

  /** How many cards there are from the one in view to another. */
  getCardIndexOffset(card: Component): number {
    const active = this.getActiveItem();
    return this.items.indexOf(card) - (active ? this.items.indexOf(active) : 0);
  }

  isCardInRange(card: Component): boolean {
    return this.items.includes(card) && Math.abs(this.getCardIndexOffset(card)) <= REACH;
  }

  /** Pixels from the start of the carousel to a card. */
  getCardOffset(card: Component): number {
    return this.getCardIndexOffset(card) * this.getLength() + (this.drag?.distance ?? 0);
  }

  private getLength(): number {
    return this.direction === 'horizontal' ? this.body.offsetWidth : this.body.offsetHeight;
  }

  /** Puts every card in its place; only the one in view and its neighbours are seen to move. */
  updateCardPositions(animate: boolean): void {
    const axis = this.direction === 'horizontal' ? 'X' : 'Y';
    for (const card of this.items) {
      const { el } = card;
      const index = this.getCardIndexOffset(card);
      el.classList.add('x-card');
      el.classList.toggle('x-hidden-display', !this.isCardInRange(card));
      el.classList.toggle('x-card-moving', animate && Math.abs(index) <= 1);
      el.style.transform = `translate${axis}(calc(${index * 100}% + ${this.drag?.distance ?? 0}px))`;
      el.inert = index !== 0;
    }
    this.drawIndicator();
  }

  /** Moves to a card that isn't far away. */
  scrollToCard(card: Component, animate = true): void {
    this.drag = undefined;
    if (this.isCardInRange(card)) this.switchTo(card, animate);
    this.updateCardPositions(animate);
  }

  /** Shows any of the cards; one that is far away is there at once. */
  setActiveItem(item: Component | number, animate = false): void {
    const card = typeof item === 'number' ? this.items[item] : item;
    if (!card) return;
    const isNear = this.isCardInRange(card);
    this.drag = undefined;
    this.switchTo(card, animate && isNear);
    this.updateCardPositions(animate && isNear);
  }

  next(): void {
    this.step(1);
  }

  prev(): void {
    this.step(-1);
  }

  private step(distance: 1 | -1): void {
    const card = this.getNeighbour(distance);
    if (card) this.scrollToCard(card);
  }

  private getNeighbour(distance: number): Component | undefined {
    return this.items.find((card) => this.getCardIndexOffset(card) === distance);
  }

  private switchTo(card: Component, animated: boolean): void {
    const oldCard = this.getActiveItem();
    const index = this.items.indexOf(card);
    if (card === oldCard || !this.onBeforeCardSwitch(card, oldCard, index, animated)) return;
    this.endSwitch?.();
    this.activeItem = card;
    const end = (): void => {
      cancel?.();
      this.endSwitch = undefined;
      this.onTransitionEnd(card, oldCard, index, animated);
    };
    this.endSwitch = end;
    const cancel = animated ? this.later(MOVE_DURATION, end) : undefined;
    if (!animated) end();
  }

  /** Answers false to stay where it is. */
  protected onBeforeCardSwitch(card: Component, oldCard: Component | undefined, index: number, animated: boolean) {
    return this.fireEvent('beforecardswitch', this, card, oldCard, index, animated);
  }

  protected onTransitionEnd(card: Component, oldCard: Component | undefined, index: number, animated: boolean): void {
    card.fireEvent('activate', card);
    oldCard?.fireEvent('deactivate', oldCard);
    this.fireEvent('cardswitch', this, card, oldCard, index, animated);
  }

  override insert(index: number, ...cards: Component[]): void {
    super.insert(index, ...cards);
    this.activeItem ??= this.items[0];
    if (this.dots.parentElement) this.updateCardPositions(false);
  }

  override detach(card: Component): void {
    const index = this.items.indexOf(card);
    super.detach(card);
    if (this.isDestroyed || index < 0) return;
    if (card === this.activeItem) this.activeItem = this.items[index] ?? this.items.at(-1);
    this.updateCardPositions(false);
  }

  // ------------------------------------------------------------------------------------------------- the user

  private onDragStart(event: GestureEvent): void {
    const isSideways = Math.abs(event.deltaX) > Math.abs(event.deltaY);
    const isOurs = this.draggable && this.items.length > 1 && isSideways === (this.direction === 'horizontal');
    if (event.taken || !isOurs) return;
    event.preventDefault();
    this.onDrag(event);
  }

  private onDrag(event: GestureEvent): void {
    const distance = this.hold(this.direction === 'horizontal' ? event.deltaX : event.deltaY);
    const { distance: before = 0, time = event.time } = this.drag ?? {};
    this.drag = { distance, time: event.time, speed: (distance - before) / Math.max(1, event.time - time) };
    this.updateCardPositions(false);
  }

  /** Where no card follows, the last one moves half as far as the finger. */
  private hold(distance: number): number {
    return this.getNeighbour(-Math.sign(distance)) ? distance : distance / 2;
  }

  private onDragEnd(event: GestureEvent): void {
    if (!this.drag) return;
    const { distance, time, speed } = this.drag;
    this.drag = undefined;
    const isPushed = event.time - time < REST && Math.abs(speed) >= PUSH_SPEED && speed * distance > 0;
    const isFar = Math.abs(distance) > this.getLength() / 2;
    const card = !event.cancelled && (isPushed || isFar) ? this.getNeighbour(-Math.sign(distance)) : undefined;
    if (card) this.scrollToCard(card);
    else this.updateCardPositions(true);
  }

  private onKey(event: KeyboardEvent): void {
    const [back, forth] = this.direction === 'horizontal' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    const isTyping = (event.target as Element).matches('input, textarea, [role="slider"]');
    if (event.defaultPrevented || isShortcut(event) || isTyping || (event.key !== back && event.key !== forth)) return;
    event.preventDefault();
    this.step(event.key === forth ? 1 : -1);
  }

  /** A tap beside the dot of the card in view moves that way. */
  private onIndicatorTap(event: GestureEvent): void {
    const dot = this.dots.querySelector('.active')?.getBoundingClientRect();
    if (!dot) return;
    const isAfter =
      this.direction === 'horizontal' ? event.pageX > dot.right + scrollX : event.pageY > dot.bottom + scrollY;
    this.step(isAfter ? 1 : -1);
  }

  private drawIndicator(): void {
    const active = this.getActiveItem();
    const { length } = this.items;
    this.dots.replaceChildren(
      ...this.items.map((card) => {
        const dot = document.createElement('span');
        dot.classList.toggle('active', card === active);
        return dot;
      }),
    );
    this.dots.classList.toggle('x-hidden-display', !this.indicator || length < 2);
    this.el.tabIndex = length > 1 ? 0 : -1;
    const place = length > 1 && active ? `${this.items.indexOf(active) + 1} / ${length}` : '';
    this.el.ariaLabel = `${this.ariaLabel} ${place}`.trim() || null;
  }
}
