import { now, today } from '../base/clock.ts';
import type { Component } from '../base/component.ts';
import { writeDate } from '../core/date-format.ts';
import { parseDate, startOfDay } from '../core/dates.ts';
import { logInfo } from '../core/log.ts';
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
    if (!this.reachesBack || !this.tryToShow()) this.refreshStatistics();
  }

  /** Nobody waits for a whole year of a large service who looks at a month of it. */
  protected override get reachesBack(): boolean {
    const { copy } = this.viewConfig;
    return copy !== undefined && (!this.canAddUp || (copy.firstDay ?? '') <= this.firstChosenDay);
  }

  private get firstChosenDay(): string {
    return writeDate(this.selection.selectionFrom, 'Y-m-d');
  }

  /** What an older client has stored may be something else. */
  private tryToShow(): boolean {
    try {
      this.showCopy();
      return true;
    } catch (error) {
      logInfo('The stored figures cannot be drawn', String(error));
      this.viewConfig.copy = undefined;
      return false;
    }
  }

  private showCopy(): void {
    this.lastRefreshTime = new Date(this.viewConfig.copy!.refreshDate);
    this.fromDate = startOfDay(parseDate(this.stats.minDate)!);
    this.showStatistics();
  }

  protected override refreshStatistics(done?: () => void, all = false): void {
    const { viewConfig } = this;
    if (all || !this.reachesBack) viewConfig.copy = undefined;
    StoreLocalStorage.removeItem(this.storageKey);
    const fromDate = this.getEnd();
    const firstDay = viewConfig.copy ? (viewConfig.copy.firstDay ?? '') : this.firstChosenDay;
    const params = { action: this.action, ...(this.canAddUp && { fromDate, firstDay }) };
    askAboutService<S>(
      params,
      ({ success, statistics }) => {
        if (this.isDestroyed) return;
        // What an earlier answer has brought already must not count twice.
        if (success && statistics && fromDate === this.getEnd()) {
          this.take(statistics, firstDay);
          // Earlier days may have been chosen meanwhile.
          if (this.reachesBack) this.showCopy();
          else this.refreshStatistics();
        } else if (!viewConfig.copy) this.onLoadFailed();
        done?.();
      },
      { blockRequests: true },
    );
  }

  /** Up to where the copy reaches. */
  private getEnd(): string {
    return this.viewConfig.copy?.statistics.maxDate ?? '';
  }

  private take(newer: S, firstDay: string): void {
    const held = this.canAddUp ? this.viewConfig.copy?.statistics : undefined;
    const copy = { statistics: held ? this.mergeData(held, newer) : newer, refreshDate: now(), firstDay };
    this.viewConfig.copy = copy;
    StoreLocalStorage.setItem(this.storageKey, copy);
  }

  /** Adds the rows of a newer answer. */
  protected mergeData(held: S, newer: S): S {
    const lists = held.charts as ServiceStatistics['charts'];
    const charts = Object.entries(newer.charts).map(([name, rows]) => [name, [...(lists[name] ?? []), ...rows]]);
    return { ...held, maxDate: newer.maxDate, charts: { ...lists, ...Object.fromEntries(charts) } };
  }
}
