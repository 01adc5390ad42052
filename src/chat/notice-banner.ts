import '../toolkit/glyphs.css';
import './notice-banner.css';
import { Component } from '../base/component.ts';
import { Draggable } from '../base/draggable.ts';
import { listenToTaps } from '../base/gestures.ts';
import { type MarkupValue, markup, setContent } from '../base/markup.ts';
import { text } from '../core/texts.ts';

/** "cancel": closed, dragged away, or left alone. */
export type NoticeAnswer = 'show' | 'cancel';

export interface Notice {
  pic?: string;
  title?: MarkupValue;
  msg?: MarkupValue;
  returnFn: (answer: NoticeAnswer) => void;
}

const SHOWN_FOR = 5000;
/** Pixels from which on a drag sends it away. */
const DRAGGED_AWAY = 10;

/** A card that tells of something. It never takes the focus from what somebody is doing. */
export class InAppNotification extends Component {
  override baseCls = 'inAppNotification';
  override role = 'status';
  override hidden = true;
  private notice?: Notice;
  private drag!: Draggable;
  private stopTimer = (): void => {};

  protected override initComponent(): void {
    super.initComponent();
    this.drag = Draggable.create(this.el, { direction: 'vertical', updateBoundaryOnTouchStart: false });
    this.own(() => this.drag.destroy());
    const onTap = ({ target }: Event): void =>
      this.answer((target as Element).closest('.noticeClose') ? 'cancel' : 'show');
    listenToTaps(this.el, 'move', { tap: onTap }, this.signal);
    this.listen(this.el, 'mousedown', (event) => event.preventDefault());
    this.listenTo(this.drag, 'offsetchange', (_drag, { y }) => {
      this.el.style.opacity = String(1 + y / this.el.offsetHeight);
    });
    this.listenTo(this.drag, 'dragend', ({ offset }) => {
      if (offset.y < -DRAGGED_AWAY) this.answer('cancel');
      else this.drag.setOffset({ x: 0, y: 0 }, true);
    });
    this.listenTo(this.drag, 'animationEnd', () => {
      if (!this.notice) this.hide(false);
    });
  }

  announce(notice: Notice): void {
    this.notice = notice;
    // Only what the browser has seen hidden comes anew.
    void this.el.offsetHeight;
    this.show(false);
    this.draw(notice);
    this.drag.offsetBoundary = { left: 0, right: 0, top: -this.el.offsetHeight, bottom: 0 };
    this.drag.setOffset(this.getPlaceAbove()).setOffset({ x: 0, y: 0 }, true);
    this.stopTimer = this.later(SHOWN_FOR, () => this.answer('cancel'));
  }

  private getPlaceAbove = () => ({ x: 0, y: -this.el.offsetHeight });

  private draw({ pic, title, msg }: Notice): void {
    setContent(
      this.el,
      markup`<button type="button" class="noticeText">${pic && markup`<img src="${pic}" alt="">`}<span>${
        title && markup`<span class="noticeTitle">${title}</span>`
      }${msg && markup`<span class="noticeMessage">${msg}</span>`}</span></button>
      <button type="button" class="noticeClose" aria-label="${text('abort')}"><span class="x-field-clear"></span></button>`,
    );
  }

  private answer(answer: NoticeAnswer): void {
    const { notice } = this;
    if (!notice) return;
    this.notice = undefined;
    this.stopTimer();
    try {
      notice.returnFn(answer);
    } finally {
      this.leave();
    }
  }

  private leave(): void {
    const above = this.getPlaceAbove();
    // In a hidden page it hasn't come down yet.
    if (this.drag.offset.y === above.y) this.hide(false);
    else this.drag.setOffset(above, true);
  }
}
