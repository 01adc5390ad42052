/*
 * Shows how many errors clients and server had, as two charts, above a list of the single errors
 * sorted by how often they occurred. The charts are the top element of that list, so the list is
 * the one item of the screen. When figures are there, renderStatistics redraws both charts and
 * reloads the store from the same answer and for the same chosen period.
 */
import './error-statistics.css';
import { today } from '../base/clock.ts';
import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { type Markup, markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { Store } from '../base/store.ts';
import { registerView } from '../base/views.ts';
import { startOfDay } from '../core/dates.ts';
import type { ErrorStatistics } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { writeWhole } from '../stats/chart.ts';
import { completeGroupArray2, type GroupedText } from '../stats/series.ts';
import { List } from '../toolkit/list.ts';
import { createServiceBox } from './app-screen.ts';
import { nameError } from './reported-events.ts';
import { type Chosen, createDeviceColumns } from './service-columns.ts';
import { ServiceStatisticsScreen } from './service-screen.ts';

declare module '../base/views.ts' {
  interface Views {
    panelErrorStatistics: ViewErrorStatistics;
  }
}

/**
 * Adds nothing to DataRecord but the type of its fields, so that store and list know what a row
 * holds.
 */
class ErrorRecord extends DataRecord<GroupedText> {}

/** How many errors there were, by the kind of client, and which ones most often. */
export class ViewErrorStatistics extends ServiceStatisticsScreen<ErrorStatistics> {
  override cls = 'errorStatistics';
  /**
   * The list takes up the whole panel through the fit layout, so the panel itself does not scroll.
   */
  override scroll = false as const;
  override layout = 'fit' as const;
  override refreshable = false;
  protected override readonly action = 'errorStatistics';
  protected override readonly storageKey = 'vexa.com.app.errorStats';
  /**
   * With declare there is no field at run time. A plain declaration may set the member to
   * undefined after the base constructor has run.
   */
  declare list: List<ErrorRecord>;
  private readonly clientErrors = createServiceBox('dailyClientErrors');
  private readonly serverErrors = createServiceBox('dailyServerErrors');

  protected override initComponent(): void {
    // Set before the base class begins its own set-up, so that it finds a start there. A start
    // that was passed in is kept, otherwise the period begins with today.
    this.viewConfig.selectionFrom ??= startOfDay(today());
    super.initComponent();
  }

  protected override getTitle(): string {
    return text('superUser.errors');
  }

  protected override createContent(): Component[] {
    this.list = List.create<List<ErrorRecord>>({
      store: Store.create<Store<ErrorRecord>>({ model: ErrorRecord }),
      cls: 'ux-list ux-standard-list',
      emptyText: text('no.items.found'),
      topElement: Container.create({ cls: 'errorCharts', items: [this.clientErrors, this.serverErrors] }),
      itemTpl: drawError,
    });
    return [this.list];
  }

  protected override renderStatistics(): void {
    const { charts, groupedErrors } = this.stats;
    const chosen = this.viewConfig as Chosen;
    // A chart that the answer does not contain counts as one without rows.
    this.clientErrors.setChart(createDeviceColumns(charts.dailyClientErrors ?? [], chosen, { hasPrognosis: true }));
    this.serverErrors.setChart(createDeviceColumns(charts.dailyServerErrors ?? [], chosen, { hasPrognosis: true }));
    const errors = completeGroupArray2(groupedErrors, chosen);
    // The highest count comes first: 3, 12 and 7 end up as 12, 7 and 3.
    this.list.store.loadRecords(errors.sort((one, other) => other.count - one.count));
  }
}

/**
 * The text is renamed because the module imports a function called text. A type for which
 * nameError has no name is shown as it is.
 */
function drawError({ text: message, type, count }: GroupedText): Markup {
  return markup`<div class="ux-standard-list-item-wrapper"><div class="ux-standard-list-content">
    <div class="ux-standard-list-title">${nameError(String(type)) ?? String(type)}</div>
    <div class="ux-standard-list-text">${message}</div>
  </div><div class="ux-standard-list-infoTop">${writeWhole(count)}</div></div>`;
}

registerView('panelErrorStatistics', ViewErrorStatistics);
