import './carousel.css';
import type { Component } from '../base/component.ts';
import type { GestureEvent } from '../base/gestures.ts';
import { type PanelEvents, PanelLifecycle } from '../base/panel-lifecycle.ts';
import { text } from '../core/texts.ts';

type CardSwitch = [carousel: Carousel, card: Component, oldCard: Component | undefined, index: number, animated: boolean];

export interface CarouselEvents extends PanelEvents {
  /** A veto keeps the card. */
  beforecardswitch: CardSwitch;
  cardswitch: CardSwitch;
}

const MOVE_DURATION = 300;
/** Cards that are further away than this aren't drawn. */
const REACH = 2;
/** Pixels in a millisecond from which on a short push is enough. */
const PUSH_SPEED = 0.3;

/** Cards side by side or one below the other, one of them in view; finger, mouse and keys move to the next. */
export class Carousel extends PanelLifecycle {
  declare readonly Events: CarouselEvents;
  override bodyCls = 'x-carousel-body';
  override backgroundNoForm = true;
  direction: 'horizontal' | 'vertical' = 'horizontal';
  /** Dots that show how many cards there are. */
  indicator = true;
  /** Whether the finger moves the cards. */
  draggable = true;
  /** The card in view; at first it may be given by its index. */
  activeItem?: Component | number;

  private dots = document.createElement('div');
  /** By how much the finger has moved the cards. */
  private dragged = 0;
  private lastDrag = { time: 0, position: 0, speed: 0 };
  private isDragging = false;
  private endSwitch?: () => void;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('x-carousel', `x-carousel-${this.direction}`);
    const { activeItem = 0 } = this;
    this.activeItem = typeof activeItem === 'number' ? (this.items[activeItem] ?? this.items[0]) : activeItem;
    this.dots.className = 'x-carousel-indicator';
    this.dots.tabIndex = 0;
    this.dots.role = 'slider';
    this.dots.ariaLabel = text('pictures');
    this.el.append(this.dots);
    this.listen(this.dots, 'tap', (event) => this.onIndicatorTap(event));
    this.listen(this.el, 'keydown', (event) => this.onKey(event));
    this.listen(this.body, 'dragstart', (event) => this.onDrag(event));
    this.listen(this.body, 'drag', (event) => this.onDrag(event));
    this.listen(this.body, 'dragend', (event) => this.onDragEnd(event));
    this.updateCardPositions(false);
  }
}
