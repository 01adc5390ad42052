import './pull-refresh.css';
import { today } from '../base/clock.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { makeTappable } from '../base/gestures.ts';
import { type MarkupValue, setContent } from '../base/markup.ts';
import type { Observable } from '../base/observable.ts';
import type { Scroller } from '../base/scroller.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { getSimpleTime } from '../core/dates.ts';
import { text } from '../core/texts.ts';

export interface PullRefreshOptions {
  /** Gets what it calls when the refresh has finished, and the plug-in. */
  refreshFn: (done: () => void, plugin: PullRefreshPlugin) => void;
  /** Milliseconds between the pull and the call. */
  delay?: number;
}

const STAGES = 12;
const FREE_WAY = 5;
const CLOSING_DELAY = 500;

/** Content that is pulled down far enough is loaded again. The ring above it fills up on the way. */
export class PullRefreshPlugin {
  private readonly el = document.createElement('div');
  private readonly stageEl = document.createElement('div');
  private readonly updatedEl = document.createElement('div');
  private readonly timer = new DelayedTask();
  private scroller!: Scroller;
  private isLoading = false;
  /** This pull has had its refresh: the next one begins when the content has gone back. */
  private isAnswered = false;

  constructor(private readonly options: PullRefreshOptions) {}

  /** For a list or a panel that scrolls. */
  init(host: Observable & { scroller?: Scroller }): void {
    this.scroller = host.scroller!;
    this.build();
    this.scroller.el.prepend(this.el);
    this.scroller.addListener('scroll', (_scroller, { y }) => this.onPull(-y));
    // By keyboard, the place above the content opens while it has the focus.
    this.el.addEventListener('focus', () => this.el.matches(':focus-visible') && this.setOpen(true));
    this.el.addEventListener('blur', () => !this.isLoading && this.setOpen(false));
    this.el.addEventListener('tap', () => this.refresh());
    host.own(() => this.timer.cancel());
  }

  private build(): void {
    this.el.className = 'x-list-pullrefresh';
    makeTappable(this.el);
    setContent(this.stageEl, spinnerMarkup());
    const wrap = document.createElement('div');
    wrap.className = 'x-list-pullrefresh-wrap';
    this.updatedEl.className = 'x-list-pullrefresh-updated';
    wrap.append(this.updatedEl);
    this.el.append(this.stageEl, wrap);
    this.updateRefreshDate(text('refreshed', [getSimpleTime(today())]));
    this.showStage(1);
  }

  /** Says when the content was loaded last. */
  updateRefreshDate(date: MarkupValue): void {
    setContent(this.updatedEl, date);
  }

  private onPull(distance: number): void {
    if (distance < FREE_WAY) this.isAnswered = false;
    if (this.isLoading || this.isAnswered) return;
    const step = this.el.offsetHeight / STAGES;
    const stage = distance < FREE_WAY ? 1 : Math.max(1, Math.floor((distance - FREE_WAY) / step));
    this.isAnswered = stage >= STAGES;
    if (this.isAnswered) this.refresh();
    else this.showStage(stage);
  }

  private showStage(stage: number): void {
    this.stageEl.className = `pullStage pullStage${stage}`;
    this.stageEl.style.setProperty('--stage', String(stage));
  }

  private refresh(): void {
    if (this.isLoading) return;
    this.isLoading = true;
    this.stageEl.className = '';
    this.el.classList.add('x-list-pullrefresh-loading');
    this.setOpen(true);
    const { refreshFn, delay = 0 } = this.options;
    this.timer.delay(delay, () => refreshFn(() => this.onLoadComplete(), this));
  }

  /** The refresh has finished. */
  onLoadComplete(): void {
    if (!this.isLoading || this.timer.pending) return;
    this.timer.delay(CLOSING_DELAY, () => {
      this.isLoading = false;
      this.el.classList.remove('x-list-pullrefresh-loading');
      this.showStage(1);
      this.setOpen(false);
    });
  }

  private setOpen(open: boolean): void {
    this.scroller.pulledHeight = open ? this.el.offsetHeight : 0;
    this.scroller.updateBoundary(true);
    if (open && !this.scroller.isDragging) this.scroller.scrollTo({ y: -this.el.offsetHeight }, true);
  }
}
