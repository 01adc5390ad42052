import { now, today } from '../base/clock.ts';
import type { Component } from '../base/component.ts';
import { writeDate } from '../core/date-format.ts';
import { parseDate, startOfDay } from '../core/dates.ts';
import type { ServiceStatistics } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { type StatisticsConfig, ViewStatistics } from '../stats/statistics-panel.ts';
import { askAboutService } from './service-answers.ts';

/** Figures as they have come, with those that have come later, and when that was. */
export interface Copy<Statistics> {
  statistics: Statistics;
  refreshDate: number;
  /** "Y-m-d": it has none from before. Without it, it has all. */
  firstDay?: string;
}

type Figures = Pick<ServiceStatistics, 'minDate' | 'maxDate'> & { charts: object };

/**
 * What the screens with figures of the whole service have in common. They show those that the device has, and ask the
 * service only for what has happened since.
 */
export abstract class ServiceStatisticsScreen<S extends Figures = ServiceStatistics> extends ViewStatistics {
  declare viewConfig: StatisticsConfig & { copy?: Copy<S> };
  /** What the service is asked for, and where the device keeps it. */
  protected abstract readonly action: string;
  protected abstract readonly storageKey: string;
  /** The service tells only what is new. */
  protected readonly canAddUp: boolean = true;

  protected get stats(): S {
    return this.viewConfig.copy!.statistics;
  }

  protected override initComponent(): void {
    const day = startOfDay(today());
    this.viewConfig.selectionFrom ??= new Date(day.getFullYear(), day.getMonth(), 1);
    this.viewConfig.selectionTo ??= day;
    this.viewConfig.grouped ??= 'Y-m-d';
    super.initComponent();
  }

  protected abstract createContent(): Component[];

  override initComponentContent(): void {
    this.add(...this.createContent());
    super.initComponentContent();
    this.viewConfig.copy ??= StoreLocalStorage.getItem<Copy<S>>(this.storageKey);
    if (this.reachesBack && this.tryToShow(() => this.showCopy())) return;
    this.viewConfig.copy = undefined;
    this.refreshStatistics();
  }

  /** Nobody waits for a whole year of a large service who looks at a month of it. */
  protected override get reachesBack(): boolean {
    const { copy } = this.viewConfig;
    return copy !== undefined && (!this.canAddUp || (copy.firstDay ?? '') <= this.firstChosenDay);
  }

  private get firstChosenDay(): string {
    return writeDate(this.selection.selectionFrom, 'Y-m-d');
  }

  private showCopy(): void {
    this.lastRefreshTime = new Date(this.viewConfig.copy!.refreshDate);
    this.fromDate = startOfDay(parseDate(this.stats.minDate)!);
    this.showStatistics();
  }

  protected override refreshStatistics(done?: () => void, all = false): void {
    StoreLocalStorage.removeItem(this.storageKey);
    const held = all || !this.reachesBack ? undefined : this.viewConfig.copy;
    const fromDate = held?.statistics.maxDate ?? '';
    const firstDay = held ? (held.firstDay ?? '') : this.firstChosenDay;
    const params = { action: this.action, ...(this.canAddUp && { fromDate, firstDay }) };
    askAboutService<S>(
      params,
      ({ success, statistics }) => {
        if (this.isDestroyed) return;
        if (success && statistics) this.take(statistics, firstDay, held);
        else this.onLoadFailed();
        done?.();
      },
      { blockRequests: true },
    );
  }

  /** Adds it to the copy that it was asked for, or begins a new one. */
  private take(newer: S, firstDay: string, held?: Copy<S>): void {
    // What an earlier answer has brought already must not count twice.
    if (held && held !== this.viewConfig.copy) return;
    const statistics = held && this.canAddUp ? this.mergeData(held.statistics, newer) : newer;
    this.viewConfig.copy = { statistics, refreshDate: now(), firstDay };
    StoreLocalStorage.setItem(this.storageKey, this.viewConfig.copy);
    // Earlier days may have been chosen meanwhile.
    if (this.reachesBack) this.showCopy();
    else this.refreshStatistics();
  }

  /** Adds the rows of a newer answer. */
  protected mergeData(held: S, newer: S): S {
    const lists = held.charts as ServiceStatistics['charts'];
    const charts = Object.entries(newer.charts).map(([name, rows]) => [name, [...(lists[name] ?? []), ...rows]]);
    return { ...held, maxDate: newer.maxDate, charts: { ...lists, ...Object.fromEntries(charts) } };
  }
}
