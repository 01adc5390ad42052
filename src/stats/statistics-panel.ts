import './statistics-panel.css';
import { today } from '../base/clock.ts';
import { Component } from '../base/component.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { openView, type ViewName } from '../base/views.ts';
import { App } from '../core/app.ts';
import { addDays, getNiceTime, getSimpleTime, startOfDay } from '../core/dates.ts';
import { logInfo } from '../core/log.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton, createBarButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { PullRefreshPlugin } from '../toolkit/pull-refresh.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { loadCharts } from './charts.ts';
import { createRangeSheet, DEFAULT_DAYS, describeRange } from './range-sheet.ts';
import type { Grouping, Selection } from './series.ts';

/** The chosen time stays chosen on the way to details and back. */
export interface StatisticsConfig extends ViewConfig, Partial<Selection> {
  grouped?: Grouping;
}

/** Days are written without their date when there are more. */
const MANY_DAYS = 100;
/** The wait mask is seen first. */
const RECALCULATION_DELAY = 250;

/**
 * Figures of a time that the user chooses. A subclass adds its boxes, loads its figures, calls `showStatistics` when
 * they are there, and says in `renderStatistics` how they are drawn.
 */
export abstract class ViewStatistics extends Panel {
  static override showRendered = false;
  override cls = 'panelStatistics';
  override scroll: 'vertical' | false = 'vertical';
  override autoRemoveWaiting = false;
  declare viewConfig: StatisticsConfig;
  /** The user chooses the time, and it is said which one is shown. */
  displayRange = true;
  /** Pulling asks the service again. */
  refreshable = true;
  /** Something is drawn that has to be loaded first. */
  hasCharts = true;
  /** The days to choose from begin with this one. */
  fromDate = startOfDay(addDays(today(), -DEFAULT_DAYS));
  lastRefreshTime?: Date;

  private bar!: Toolbar;
  private readonly range = Component.create({ cls: 'fromToInfo' });
  private readonly notice = Component.create({ cls: 'statisticsNotice', role: 'status', hidden: true });
  private pullRefresh?: PullRefreshPlugin;
  private waitsForCharts = false;
  private hasFigures = false;

  /** The large line of the title bar. */
  protected abstract getTitle(): string;
  /** Loads the figures; `all`: also those that are here already. `done` runs in any case. */
  protected abstract refreshStatistics(done?: () => void, all?: boolean): void;
  /** Draws the figures of the chosen time. */
  protected abstract renderStatistics(): void;

  protected override initComponent(): void {
    super.initComponent();
    const { displayRange, viewConfig } = this;
    viewConfig.selectionFrom ??= startOfDay(addDays(today(), -DEFAULT_DAYS));
    viewConfig.selectionTo ??= startOfDay(today());
    this.bar = Toolbar.create({
      left: [createBackButton(() => this.onBackAction())],
      right: displayRange
        ? [createBarButton('buttonSettings.png', text('settings'), () => this.showOptions(), 'options')]
        : [],
      titleTop: text('app.name'),
      titleBottom: this.getTitle(),
      additionalItems: displayRange ? [this.range] : [],
    });
    this.addDocked(this.bar);
    this.listenTo(App, 'resume', () => this.onResume());
    sendEventTracking({ page: 'Statistics' });
  }

  override initComponentContent(): void {
    this.insert(0, this.notice);
    if (this.refreshable) {
      this.pullRefresh = new PullRefreshPlugin({ refreshFn: (done) => this.refreshStatistics(done) });
      this.pullRefresh.init(this);
    }
    if (this.hasCharts) {
      this.checkCharts();
      this.listenTo(App, 'online', () => this.checkCharts());
    }
    super.initComponentContent();
  }

  /** What couldn't be drawn is drawn as soon as that works. */
  private async checkCharts(): Promise<void> {
    const isThere = await loadCharts();
    if (this.isDestroyed) return;
    const wasMissing = this.waitsForCharts;
    this.waitsForCharts = !isThere;
    if (!isThere) this.notify(text('view.statistics.offline'));
    else if (wasMissing && this.hasFigures) this.showStatistics();
  }

  private notify(message: string): void {
    this.notice.setHTML(message);
    this.notice.show(false);
    this.setWaiting(false);
  }

  /** The figures are there, or still the ones from before: the screen shows them. */
  protected showStatistics(): void {
    this.hasFigures = true;
    if (this.waitsForCharts) this.checkCharts();
    else this.notice.hide(false);
    this.drawStatistics();
    this.onResume();
    this.setWaiting(false);
  }

  /** What an older client has stored may be something else. */
  protected tryToShow(show: () => void): boolean {
    try {
      show();
      return true;
    } catch (error) {
      logInfo('The stored figures cannot be drawn', String(error));
      return false;
    }
  }

  /** Whether the figures that are there reach back to the first day that is chosen. */
  protected get reachesBack(): boolean {
    return true;
  }

  /** The figures didn't come. Those from before stay. */
  protected onLoadFailed(): void {
    this.notify(text('general.server.error.text'));
  }

  /** Below a box: leads to a screen that tells more about the chosen time. */
  protected createDetailsRow(id: string, label: string, view: ViewName): FieldSet {
    const row = TextFieldOption.create({
      id,
      label,
      image: { img: getImageUrl('statistics.png'), mask: true },
      hasNarrow: true,
      handler: () => {
        this.setActiveElement(id);
        openView(view, this.viewConfig);
      },
    });
    return FieldSet.create({ items: [row] });
  }

  private drawStatistics(): void {
    // Nothing is shown from before the first day.
    if (this.selection.selectionFrom < this.fromDate) this.viewConfig.selectionFrom = this.fromDate;
    this.updateFromToInfo();
    this.renderStatistics();
    this.doComponentLayout();
  }

  // ------------------------------------------------------------------------------------------------- the title

  override onMinutesTicker(): void {
    this.onResume();
  }

  /** Says how old the figures are. */
  onResume(): void {
    if (!this.lastRefreshTime) return;
    const refreshed = text('view.statistics.refreshed', [getNiceTime(this.lastRefreshTime, undefined, 1, true)]);
    this.bar.setTitle({ top: refreshed, bottom: this.getTitle() });
    this.pullRefresh?.updateRefreshDate(refreshed);
  }

  private updateFromToInfo(): void {
    if (this.displayRange) this.range.setHTML(describeRange(this.selection));
  }

  // ---------------------------------------------------------------------------------------------- the chosen time

  get selection(): Selection {
    return this.viewConfig as Selection;
  }

  protected writeDay(day: Date): string {
    const { selectionFrom, selectionTo } = this.selection;
    const isLong = selectionTo > addDays(selectionFrom, MANY_DAYS);
    return getSimpleTime(day, { time: false, week: false, writtenMonth: true, date: !isLong });
  }

  /** What is chosen here is drawn when the user says so. */
  private showOptions(): void {
    const sheet = createRangeSheet(this.viewConfig as Required<StatisticsConfig>, this.fromDate, {
      recalculate: () => this.recalculate(),
      reload: () => {
        this.setWaiting(true);
        this.refreshStatistics(undefined, true);
      },
    });
    this.own(() => sheet.destroy());
    sheet.show();
  }

  /** What isn't there is asked for. */
  private recalculate(): void {
    this.setWaiting(true);
    if (!this.hasFigures || !this.reachesBack) {
      this.refreshStatistics();
      return;
    }
    this.later(RECALCULATION_DELAY, () => {
      this.drawStatistics();
      this.setWaiting(false);
    });
  }
}
