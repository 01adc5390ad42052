import type { Anim } from '../base/animation.ts';
import type { CardPanel } from '../base/cards.ts';
import type { PanelLifecycle, ViewConfig } from '../base/panel-lifecycle.ts';
import type { Wait } from '../net/request.ts';

/** What a screen is made with: its `viewConfig`, and fields of its class. */
export interface ScreenConfig {
  viewConfig?: ViewConfig;
  /** false: the screen is made anew every time. */
  id?: false;
  fullscreen?: boolean;
  hideOnMaskTap?: boolean;
  [field: string]: unknown;
}

/** How any code shows a screen. */
export interface ViewRequest {
  view: string;
  /** A function is asked each time, so that an entry of the history can work it out when it is replayed. */
  config?: ScreenConfig | (() => ScreenConfig);
  /** Handed to the screen on every show. */
  data?: unknown;
  anim?: Anim | false;
  /** How to come back; without a `view`, or with just `true`, it is the screen shown now. */
  history?: HistoryEntry | boolean;
  /** The screen is made anew when it is shown already. */
  force?: boolean;
  /** false: the content comes when the screen has arrived. */
  showRendered?: boolean;
  /** false: no mask until then. */
  showWait?: boolean;
  /** A mask until the screen has arrived. */
  wait?: Wait;
  onShow?: (screen: PanelLifecycle) => void;
  onViewReady?: (screen: PanelLifecycle) => void;
  onViewActivated?: (screen: PanelLifecycle) => void;
  /** false: hints and questions stay. */
  abortDisplayedMessages?: boolean;
  targetContainer?: CardPanel;
  /** Milliseconds before the screen is switched in. */
  delay?: number;

  /** Written by the view controller. */
  viewObject?: PanelLifecycle;
}

/**
 * How to come back to a screen that was left. The `viewConfig` is the very object that the screen has, so what it
 * writes there later is replayed.
 */
export interface HistoryEntry extends Partial<Omit<ViewRequest, 'history'>> {
  /** Another action than showing a screen, with its arguments beside it. */
  controller?: string;
  action?: string;
  /** Runs in place of any action. */
  fn?: () => void;
  /** Answers the entry to replay in place of this one. */
  hOFn?: (entry: HistoryEntry) => HistoryEntry;
  [argument: string]: unknown;
}
