/*
 * Gives the screens on an item's figures their common course: build the boxes, show what the
 * device has, or else load. Each way ends in `showFigures`, which sets `stats`, `members` and
 * `fromDate` before it has the subclass draw. The shown figures stay in `viewConfig.figures`,
 * where a refresh finds them and judges their age. The drawing helpers further down read the same
 * state, so they work only once figures have been set.
 */
import { now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { Component } from '../base/component.ts';
import type { MarkupValue } from '../base/markup.ts';
import { setContent } from '../base/markup.ts';
import { App } from '../core/app.ts';
import { addDays, getNiceTime, parseDate, startOfDay } from '../core/dates.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { writeAmount } from '../core/numbers.ts';
import type { ItemStatistics } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { ChartSeries } from './chart.ts';
import { paintMarks } from './color-mark.ts';
import { getStoredFigures, loadFigures, type StoredFigures } from './item-figures.ts';
import { type BookingFigures, completeGroupArray } from './item-series.ts';
import { _sortUsers, getUserDataHTML, getUserDataObject, type StatisticsMember } from './members.ts';
import type { StatisticsBox } from './statistics-box.ts';
import { type StatisticsConfig, ViewStatistics } from './statistics-panel.ts';

/** So long figures count as new: pulling shows them again. */
const NEW = 30_000;
/**
 * In milliseconds. A refresh that asks for nothing still waits this long before it shows the
 * figures and calls `done`.
 */
const REUSE_DELAY = 3000;

/** What the screens with an item's figures have in common: they load them, or show those that the device has. */
export abstract class ItemStatisticsScreen extends ViewStatistics {
  /**
   * `declare` makes this a type only. A real field would be set to undefined after the base
   * constructor and lose what that one had stored.
   */
  declare viewConfig: StatisticsConfig & { itemObject: Item; figures?: StoredFigures };
  /**
   * Unset until the first `showFigures`, whatever the type says.
   */
  protected stats!: ItemStatistics;
  /** Those who have a part in the figures. */
  protected members: StatisticsMember[] = [];
  /** Names the members' colours, where charts have them. */
  protected legend?: Component;

  protected override getTitle(): string {
    return text('item.edit.statistics');
  }

  /**
   * Called once, before there are any figures: implementations may use `viewConfig`, but not
   * `stats` or `members`.
   */
  protected abstract createBoxes(): Component[];

  override initComponentContent(): void {
    const { name, itemCode } = this.viewConfig.itemObject;
    this.add(Component.create({ tag: 'h1', html: name }), ...this.createBoxes());
    if (this.legend) this.addDocked(this.legend);
    super.initComponentContent();
    // Figures handed over by the opener go before stored ones. Neither is checked for age here, so
    // a screen that can draw them sends no request.
    const figures = this.viewConfig.figures ?? getStoredFigures(itemCode as Code);
    if (figures && this.tryToShow(() => this.showFigures(figures))) return;
    // `showFigures` notes the figures before it draws them. If they stayed after a failed attempt,
    // the refresh could take them for new and show them again, and a failed load would go
    // unreported.
    this.viewConfig.figures = undefined;
    this.refreshStatistics();
  }

  /**
   * `done` is called after reuse, after a load and after a failed load, but not if the screen was
   * destroyed while loading.
   */
  protected override refreshStatistics(done?: () => void): void {
    const { figures, itemObject } = this.viewConfig;
    const isDemo = checkDemo(true);
    // Figures 10 seconds old are shown again, those 40 seconds old are loaded anew. In the demo
    // the age does not matter.
    if (figures && (isDemo || now() - figures.refreshDate < NEW)) {
      this.later(REUSE_DELAY, () => {
        // The demo keeps its figures but gets a new date, so the refresh time moves on.
        this.showFigures(isDemo ? { ...figures, refreshDate: now() } : figures);
        done?.();
      });
      return;
    }
    loadFigures(itemObject.itemCode as Code, (loaded) => {
      // By now `loadFigures` has stored a good answer, so the next screen can still use it.
      if (this.isDestroyed) return;
      // If loading fails while older figures are on display, they stay and nothing is reported.
      if (loaded) this.showFigures(loaded);
      else if (!figures) this.onLoadFailed();
      done?.();
    });
  }

  /**
   * The order matters: the start date is worked out from `stats`, the legend from `members`, and
   * `showStatistics` comes last because it needs them all.
   */
  private showFigures(figures: StoredFigures): void {
    this.viewConfig.figures = figures;
    this.stats = figures.statistics;
    this.lastRefreshTime = new Date(figures.refreshDate);
    this.members = _sortUsers(this.stats.itemUsers);
    this.fromDate = this._getItemStatisticsStartDate();
    if (this.legend) {
      setContent(this.legend.el, this.members.map(getUserDataHTML));
      paintMarks(this.legend.el);
    }
    this.showStatistics();
  }

  protected getCreateTime(): Date {
    return readServerTime(this.stats.itemCreateTime)!;
  }

  /** The item's first day or that of its first cost; yesterday at the latest, so that there are two days. */
  private _getItemStatisticsStartDate(): Date {
    // Taken as the earliest cost, so the list has to come in order of date. It is undefined for an
    // item without costs.
    const first = this.stats.itemTotalCosts[0];
    const days = [this.getCreateTime(), first && parseDate(first.date, 'Y-m-d'), addDays(new Date(now()), -1)];
    // What is no date is dropped first, as a single undefined would make the minimum NaN. Created
    // on 15 March, first cost on 10 March, today the 20th: the 10th wins over the 15th and 19th,
    // and its midnight is returned.
    return startOfDay(new Date(Math.min(...days.filter((day) => day instanceof Date).map(Number))));
  }

  // --------------------------------------------------------------------------------------- what several screens show

  protected hasModule(name: 'hasBookings' | 'hasCosts'): boolean {
    return App.config.superUser || this.viewConfig.itemObject.isOn(name);
  }

  /**
   * Unused time is counted by day and never below zero, so overlapping bookings can make the pie
   * larger than the selection: two bookings of the same full day give 48 hours used and 0 unused.
   */
  protected showUse(box: StatisticsBox, { total, unusedTime }: BookingFigures): void {
    const piece = (name: string, color: string, value: number): ChartSeries => ({
      name: text(name),
      color,
      values: [value],
      texts: [writeDuration(value)],
    });
    const series = [
      piece('item.statistics.itemTotalUseage.gauge', 'var(--kv-booking)', total),
      piece('item.statistics.itemTotalUseagePerUser.unused', 'var(--kv-surface-sunken)', unusedTime),
    ];
    box.setChart(total + unusedTime > 0 ? { kind: 'pie', labels: [], series, hasLegend: true } : undefined);
  }

  /**
   * Adds up everybody in the sums, members or not. A cost of 90 shared by three saves each of them
   * 60, so it shows 90 paid and 180 saved.
   */
  protected showSavings(box: StatisticsBox): void {
    const sums = [...completeGroupArray(this.stats.itemTotalCosts, this.selection).values()];
    const labels = ['item.statistics.itemTotalCosts.totalCosts', 'item.statistics.itemTotalCosts.totalSavings'].map(
      (key) => text(key),
    );
    const total = sums.reduce((sum, each) => sum + each.total, 0);
    const savings = sums.reduce((sum, each) => sum + each.savings, 0);
    // Two series with a null in each other's place give two columns, each with its own colour and
    // name.
    const series: ChartSeries[] = [
      { name: labels[0]!, color: 'var(--kv-costs)', values: [total, null], texts: [this.writeAmount(total), ''] },
      {
        name: labels[1]!,
        color: 'var(--kv-green-strong)',
        values: [null, savings],
        texts: ['', this.writeAmount(savings)],
      },
    ];
    box.setChart(sums.length > 0 ? { kind: 'column', labels, series, axis: { min: 0 } } : undefined);
  }

  protected writeAmount(value: number): string {
    return writeAmount(value, this.viewConfig.itemObject.getConfig('valueCurrency') as Code);
  }

  protected labelOf(userCode: Code): MarkupValue {
    return getUserDataHTML(getUserDataObject(this.members, userCode));
  }
}

/** In two units at most. */
export function writeDuration(milliseconds: number): string {
  // The duration is passed as the span from the epoch to that many milliseconds later. An empty
  // answer becomes '0'.
  return getNiceTime(new Date(milliseconds), new Date(0), 2) || '0';
}
