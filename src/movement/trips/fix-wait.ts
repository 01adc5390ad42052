import { now } from '../../base/clock.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { dispatch } from '../../base/registry.ts';
import { alert } from '../../core/alert.ts';
import { PermissionHelper } from '../../core/permissions.ts';
import { text } from '../../core/texts.ts';
import type { FloatingPanel } from '../../toolkit/floating-panel.ts';
import { type Fix, GOOD } from './accuracy.ts';
import { readFix, type TripRun } from './trip-run.ts';

const PAUSE = 1000;
/** How long the user sees at least that his position is looked for, and then that it was found. */
const SEARCH_TIME = 2000;
const SUCCESS_TIME = 1000;

/** Looks for the first accurate position of a trip while the user waits. */
export class FixWait {
  private box?: FloatingPanel;
  private startTime = now();
  private isOver = false;
  private readonly next = new DelayedTask();
  /** What comes when the user has seen it. */
  private onHidden: (() => void)[] = [];

  constructor(
    private readonly run: TripRun,
    private readonly onEnd: (isFound: boolean) => void,
  ) {}

  start(): void {
    // Who goes on after a search in vain has another whole one.
    Object.assign(this.run.trackingStory, { status: 'init', initRequestCount: 0 });
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('item.tracking.initialize.title') },
        text: text('item.tracking.initialize.text'),
        // Hints can wait.
        force: true,
        hideOnMaskTap: false,
        buttonConfig: { name: 'abort', text: text('abort') },
        onCreateCallback: (panel) => this.begin(panel as FloatingPanel),
      },
    });
  }

  private begin(box: FloatingPanel): void {
    if (this.isOver) {
      box.hide(true);
      return;
    }
    this.box = box;
    this.startTime = now();
    // By its button, or by the way back
    box.addListener('hide', () => {
      this.box = undefined;
      this.abort();
    });
    this.search();
  }

  private search(): void {
    readFix((fix) => {
      if (!this.isOver) this.judge(fix);
    });
  }

  private judge(fix?: Fix): void {
    const story = this.run.trackingStory;
    const { maxInitializeAccuratePositionRequests: most } = this.run.limits;
    // A trip that goes on may have found it by itself, when the user came back from another app.
    if (story.latestGeo || (fix && this.run.rate(fix) === GOOD)) {
      this.next.delay(now() - this.startTime > SEARCH_TIME ? 0 : PAUSE, () => this.succeed());
    } else if (!fix) {
      story.initRequestCount = most;
      this.end(false);
      PermissionHelper.showPermissionDeniedMessage({ preset: 'location' });
    } else if (story.initRequestCount < most) {
      story.initRequestCount++;
      this.next.delay(PAUSE, () => this.search());
    } else {
      this.end(false);
      const key = 'item.tracking.record.position.unavailable';
      alert({ ui: 'decline', title: text(`${key}.title`), msg: text(`${key}.text`) });
    }
  }

  private succeed(): void {
    this.isOver = true;
    this.startTime = now();
    this.box?.setText(text('item.position.record.starting'));
    this.box?.getButton('abort')?.setLoading(true);
    this.onEnd(true);
  }

  /** Runs when the box is gone. */
  finish(callback: () => void): void {
    if (!this.box) {
      callback();
      return;
    }
    this.onHidden.push(callback);
    if (this.next.pending) return;
    this.next.delay(now() - this.startTime > SUCCESS_TIME ? 0 : SUCCESS_TIME, () => {
      this.box?.hide(true);
      this.box = undefined;
      for (const next of this.onHidden.splice(0)) next();
    });
  }

  abort(): void {
    if (this.isOver) return;
    this.run.trackingStory.status = 'abort';
    this.end(false);
  }

  /** Nobody wants to know any more. */
  cancel(): void {
    this.isOver = true;
    this.next.cancel();
    this.box?.hide(true);
  }

  private end(isFound: boolean): void {
    this.cancel();
    this.onEnd(isFound);
  }
}
