/*
 * Builds the start screen for looking after the service: figures for a chosen period above a list
 * of rows that lead to other screens. Control runs through refreshView, which draws the stored
 * figures or asks the service, and both ways end in draw. The pressed button says which period is
 * wanted, `shownPeriod` which one is drawn, and the two can differ while a request is open. Below
 * the class is the search that the screen for waiting items gets from its row.
 */
import './super-user.css';
import { Button } from '../base/button.ts';
import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import { hasView, openViewByName, registerView, type ViewOptions } from '../base/views.ts';
import { createAppHeader } from '../components/app-header.ts';
import { getCategory } from '../components/categories/categories.ts';
import { getSimpleTime } from '../core/dates.ts';
import { logInfo } from '../core/log.ts';
import type { AppDataAnswer, DailyStatistics, ItemToApprove, StatisticsPeriod } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text } from '../core/texts.ts';
import { getUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { PullRefreshPlugin } from '../toolkit/pull-refresh.ts';
import { SegmentedButton } from '../toolkit/segmented-button.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { StatsLineChart } from './activity-line.ts';
import { showLocations } from './lists/locations-map.ts';
import { askAboutService } from './service-answers.ts';
import { StatsBoxes } from './stat-boxes.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSuperUser: ViewSuperUser;
  }
}

/**
 * One entry for all periods: the last figures that were wanted replace the others, and the period
 * in them decides which button is pressed on the next opening.
 */
const KEY = 'vexa.com.app.daylyStats';
const PERIODS: StatisticsPeriod[] = ['today', '24hours', 'thismonth', '30days'];
const REFRESH_DELAY = 2000;

/**
 * A tap opens `view` or calls `open`. `viewConfig` is a function so that each tap gets a new
 * object, made only then.
 */
interface Row {
  id: string;
  label: string;
  view?: string;
  viewConfig?: () => object;
  options?: ViewOptions;
  /** Takes the place of a screen. */
  open?: (row: TextFieldOption) => void;
}

/** What those can look at who look after the service. A row shows when there is a screen behind it. */
const ROWS: Row[] = [
  { id: 'toggleItemApproval', label: 'superUser.itemsToApprove', view: 'panelItemApproval', viewConfig: approveItems },
  {
    id: 'toggleAds',
    label: 'profile.promo',
    view: 'panelPromotionList',
    viewConfig: () => ({ superUser: true }),
  },
  { id: 'toggleItemActivity', label: 'superUser.itemActivity', view: 'panelItemActivity' },
  { id: 'toggleUserActivity', label: 'superUser.userActivity', view: 'panelUserActivity' },
  { id: 'toggleDebug', label: 'superUser.debug', view: 'panelDebug', options: {} },
  { id: 'toggleAppStatistics', label: 'superUser.statistics', view: 'panelAppStatistics' },
  { id: 'toggleKorvaltaOverview', label: 'superUser.overview', view: 'panelKorvaltaOverview' },
  { id: 'toggleAppLocations', label: 'superUser.locations', open: showLocations },
  { id: 'toggleErrors', label: 'superUser.errors', view: 'panelErrorStatistics' },
  { id: 'toggleAnalytics', label: 'superUser.analytics', view: 'panelActivity' },
  { id: 'toggleLink', label: 'superUser.linking', view: 'panelLinking' },
];

/** Where those start who look after the service. */
export class ViewSuperUser extends Panel {
  override cls = 'superUserScreen';
  override scroll = 'vertical' as const;
  override hasMenuToolbar = true;
  readonly dailyActivity = StatsLineChart.create();
  readonly dailyStats = StatsBoxes.create();
  private statsPeriod!: SegmentedButton;
  private shownPeriod?: StatisticsPeriod;
  private pullRefresh!: PullRefreshPlugin;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(Toolbar.create({ titleBottom: text('superUser.title') }));
    sendEventTracking({ page: 'about' });
  }

  override initComponentContent(): void {
    this.statsPeriod = SegmentedButton.create({
      items: PERIODS.map((id) => Button.create({ id, text: text(`superUser.period.${id}`), flex: 1 })),
    });
    this.statsPeriod.addListener(
      'toggle',
      (_control, _button, pressed) => pressed && this.refreshView(undefined, true),
    );
    // A row without `view`, such as the one for locations, stays in any case. The others are
    // checked as the screen is built, so a view must be registered by then.
    const rows = ROWS.filter(({ view }) => !view || hasView(view)).map((row) => this.createRow(row));
    this.add(
      createAppHeader(),
      this.statsPeriod,
      this.dailyActivity,
      this.dailyStats,
      FieldSet.create({ items: rows }),
    );
    // Must be there before refreshView below: stored figures are drawn at once, and draw sets the
    // date on it. Otherwise draw would throw, and showStored would take the copy for broken and
    // remove it.
    this.pullRefresh = new PullRefreshPlugin({ refreshFn: (done) => this.refreshView(done), delay: REFRESH_DELAY });
    this.pullRefresh.init(this);
    super.initComponentContent();
    this.refreshView();
  }

  /** Shows the figures that the device has. Others are asked for when there are none, or the user wants new ones. */
  refreshView(done?: () => void, force = false): void {
    // Opening the screen gives neither `done` nor `force` and takes the stored figures if it can;
    // a pull brings `done`, a pressed period `force`, and both ask the service.
    if (!done && !force && this.showStored()) return;
    // Nothing is pressed on a first opening without stored figures, so 24hours is asked for. Its
    // answer then counts as wanted as long as no other period has been pressed.
    const period = (this.statsPeriod.pressedButton?.id ?? '24hours') as StatisticsPeriod;
    const wait = done ? undefined : { target: this.dailyActivity };
    const params = { action: 'daylyStats', period };
    askAboutService<DailyStatistics>(
      params,
      ({ success, statistics }) => {
        // Another period may have been chosen meanwhile.
        const isWanted = this.isDestroyed || (this.statsPeriod.pressedButton?.id ?? period) === period;
        // A screen that is gone still stores its figures for the next opening, but nothing on it
        // may be touched after this.
        if (isWanted && success && statistics) StoreLocalStorage.setItem(KEY, statistics);
        if (this.isDestroyed) return;
        if (isWanted && success && statistics) this.draw(statistics);
        else if (isWanted) this.showFailure();
        // Also called after a failure or for an unwanted answer, so that the pull comes to its
        // end.
        done?.();
      },
      { wait },
    );
  }

  /** What was shown before is still there. */
  private showFailure(): void {
    // The button goes back to the period that is drawn: with this month on the screen, a failed
    // 24hours presses this month again.
    if (this.shownPeriod) this.statsPeriod.setPressed(this.shownPeriod, true, true);
    else this.dailyActivity.showFailure();
  }

  private showStored(): boolean {
    try {
      const stored = StoreLocalStorage.getItem<DailyStatistics>(KEY);
      if (stored) this.draw(stored);
      return stored !== undefined;
    } catch (error) {
      logInfo('The stored figures cannot be drawn', String(error));
      // A copy that can't be drawn would fail again on each opening. The false that follows makes
      // refreshView ask the service instead.
      StoreLocalStorage.removeItem(KEY);
      return false;
    }
  }

  private draw({ period, minDate, maxDate, charts }: DailyStatistics): void {
    this.shownPeriod = period;
    // This must not set off `toggle` as a press does, or the listener would ask the service again.
    this.statsPeriod.setPressed(period, true, true);
    this.dailyActivity.groupedBy = period === 'thismonth' || period === '30days' ? 'hour' : 'minute';
    this.dailyActivity.setStats(charts.appActivity, minDate, maxDate);
    this.dailyStats.setStats(charts.dailyStats);
    // Takes the time of the figures, so a stored copy shows its own age and not the time of the
    // opening.
    this.pullRefresh.updateRefreshDate(text('refreshed', [getSimpleTime(readServerTime(maxDate)!)]));
  }

  /**
   * Options of a row replace the default as a whole: the empty ones of toggleDebug leave
   * `showRendered` out.
   */
  private createRow({ id, label, view, viewConfig, options = { showRendered: false }, open }: Row): Component {
    return TextFieldOption.create({
      id,
      label: text(label),
      hasNarrow: true,
      autoRemoveClick: open !== undefined,
      handler: (row) => {
        this.setActiveElement(id);
        if (view) openViewByName(view, viewConfig?.(), options);
        open?.(row);
      },
    });
  }
}

/** The screen that shows the items searches them by itself. */
function approveItems(): object {
  return {
    approvalType: 'approveItem',
    hasSyncButton: true,
    title: { bottom: text('item.approval.title') },
    searchFn: searchItemsToApprove,
  };
}

/** Waiting items as rows, with complete addresses of their pictures. */
export interface ItemsToApprove extends Pick<AppDataAnswer, 'success' | 'hasMore'> {
  itemsToApprove?: (ItemToApprove & { titleImage: string })[];
}

function searchItemsToApprove(callback: (answer: ItemsToApprove) => void): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'appData',
    params: { action: 'getItemsToApprove' },
    callbackFunction: (answer) => {
      const { success, hasMore, itemsToApprove } = answer as AppDataAnswer;
      // Without items the rows stay undefined, and an item without a picture keeps its empty value
      // instead of getting an address.
      const rows = itemsToApprove?.map((item) => ({
        ...item,
        picture: item.picture && getUrl(item.picture, true),
        titleImage: getCategory(item.category).image,
      }));
      callback({ success, hasMore, itemsToApprove: rows });
    },
  });
}

registerView('panelSuperUser', ViewSuperUser);
