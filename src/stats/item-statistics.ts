/*
 * Shows an item at a glance: its age and members, its activity, and, where the modules are on, its
 * use and costs. Loading, storing and the two module charts come from the base class; this one
 * picks the boxes and fills them from `stats`, `selection` and `members`. The use and costs boxes
 * each carry a row that leads to a panel with details.
 */
import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import { registerView, type ViewName } from '../base/views.ts';
import { App } from '../core/app.ts';
import { formatDate, getNiceTime } from '../core/dates.ts';
import { getDemoConfig } from '../core/hints.ts';
import { text } from '../core/texts.ts';
import { ItemStatisticsScreen } from './item-screen.ts';
import { completeBookingsArray } from './item-series.ts';
import { completeDateArray2 } from './series.ts';
import { createBox, StatisticsBox } from './statistics-box.ts';

/**
 * Adds the name for the type checker only; the call at the end of the file registers the class at
 * run time.
 */
declare module '../base/views.ts' {
  interface Views {
    panelStatistics: ViewItemStatistics;
  }
}

/** How much happens with an item, how much it is used and what it costs. Details of both are a tap away. */
export class ViewItemStatistics extends ItemStatisticsScreen {
  private readonly general = StatisticsBox.create();
  private readonly activity = createBox('itemActivity', 120);
  private readonly use = createBox('itemTotalUseage', 240);
  private readonly costs = createBox('itemTotalCosts.totalCosts', 240);

  protected override createBoxes(): Component[] {
    const boxes: Component[] = [this.general, this.activity];
    // Adds a row to a box that lives as long as the screen, so a second call of `createBoxes`
    // would double it.
    const addBox = (box: StatisticsBox, id: string, subject: string, view: ViewName): void => {
      box.add(this.createDetailsRow(id, text(`item.statistics.${subject}.details`), view));
      boxes.push(box);
    };
    // The same checks stand in `renderStatistics`. A box left out here still exists as a field,
    // but is neither on the screen nor filled.
    if (this.hasModule('hasBookings'))
      addBox(this.use, 'itemStatisticsBookings', 'booking', 'panelItemBookingStatistics');
    if (this.hasModule('hasCosts')) addBox(this.costs, 'itemStatisticsCosts', 'expenses', 'panelItemCostsStatistics');
    return boxes;
  }

  override onViewActivated(): void {
    super.onViewActivated();
    // A truthy answer for this key leaves the instructions out.
    if (getDemoConfig('viewStatistics', '2.0')) return;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('item.statistics.instructions.title') },
        text: text('item.statistics.instructions.msg'),
      },
    });
  }

  protected override renderStatistics(): void {
    const { stats, selection, members } = this;
    // Whoever has left stays in `members` and thus in the charts, but is not counted here.
    const present = stats.itemUsers.filter(({ hasData, hasLeft }) => hasData && !hasLeft);
    const created = this.getCreateTime();
    const age = getNiceTime(created, undefined, 2, true);
    this.general.setLines([
      [text('item.statistics.item.createTime'), `${formatDate(created, App.config.formatDate)} (${age})`],
      [text('item.statistics.item.userTotal'), present.length],
    ]);
    // Labels and values are both taken from this one list, so they stay in step.
    const days = completeDateArray2(stats.itemActivity, selection).stats;
    const name = text('item.statistics.itemActivity.title');
    this.activity.setChart({
      kind: 'line',
      labels: days.map(({ date }) => this.writeDay(date)),
      series: [{ name, color: 'var(--kv-dark-gray-light)', values: days.map(({ value }) => value) }],
      axis: { min: 0 },
    });
    if (this.hasModule('hasBookings')) {
      // Works on `members`, not `present`, so bookings of those who have left still count as use.
      this.showUse(this.use, completeBookingsArray(stats.itemBookings, selection, members));
    }
    if (this.hasModule('hasCosts')) this.showSavings(this.costs);
  }
}

// The name has to match the key declared in `Views` above.
registerView('panelStatistics', ViewItemStatistics);
