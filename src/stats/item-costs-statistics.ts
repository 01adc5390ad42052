/*
 * Fills a screen with four boxes on an item's costs: paid against saved, the course over time, the
 * share of each member and what is still to come. The base class puts the loaded figures into
 * `stats` and `members` and has them drawn afterwards, so the methods here only read them. What
 * has been paid is cut to `selection`, while future costs are taken whole. A box without data gets
 * `undefined` as its chart.
 */
import { sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { type MarkupValue, markup } from '../base/markup.ts';
import { registerView } from '../base/views.ts';
import type { CountedCost } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { ItemStatisticsScreen } from './item-screen.ts';
import { completeCostsArray, completeGroupArray } from './item-series.ts';
import { getUserDataHTML, getUserDataObject } from './members.ts';
import { createBox, type StatisticsLine } from './statistics-box.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemCostsStatistics: ViewItemCostsStatistics;
  }
}

const LONGEST_LABEL = 30;

/** What an item costs, who pays it, and what comes next. */
export class ViewItemCostsStatistics extends ItemStatisticsScreen {
  protected override legend = Component.create({ cls: 'statisticsLegend' });
  /**
   * `createBoxes` reads these fields, so `initComponentContent` must not run from a base
   * constructor: they would still be undefined there.
   */
  private readonly overview = createBox('itemTotalCosts.totalCosts', 240);
  private readonly overTime = createBox('itemTotalCosts', 200);
  private readonly perMember = createBox('itemTotalCostsPerUser', 240);
  private readonly future = createBox('itemFutureTotalCosts', 240);

  protected override createBoxes(): Component[] {
    return [this.overview, this.overTime, this.perMember, this.future];
  }

  protected override renderStatistics(): void {
    this.showSavings(this.overview);
    this.showOverTime();
    this.showMembers();
    this.showFuture();
  }

  /**
   * The first two figures and the extremes concern the selection alone, but the curves start from
   * what was paid before it.
   */
  private showOverTime(): void {
    const figures = completeCostsArray(this.stats.itemTotalCosts, this.selection, this.members);
    const { count, total, highestCosts, smallestCosts, days, paid } = figures;
    const line = (name: string, value: MarkupValue, cost?: CountedCost): StatisticsLine => [
      markup`${text(`item.statistics.itemTotalCosts.${name}`)} ${cost && this.labelOf(cost.userCode)}`,
      value,
    ];
    const noCosts = text('item.statistics.itemTotalCosts.noCosts');
    const write = (cost?: CountedCost): string => (cost ? this.writeAmount(cost.value) : noCosts);
    // `count` is checked before the division, as 0 / 0 would be written as NaN.
    this.overTime.setLines([
      line('total', count),
      line('totalCosts', total === 0 ? noCosts : this.writeAmount(total)),
      line('highest', write(highestCosts), highestCosts),
      line('smallest', write(smallestCosts), smallestCosts),
      line('avarage', count === 0 ? '0' : this.writeAmount(total / count)),
    ]);
    // The entry is there for each member because `completeCostsArray` makes one for every user it
    // is given, paid or not. Its `total` is a running sum: 50 paid before the selection and 90 on
    // its first day give 140 from that day on.
    const series = this.members.map((member) => ({ ...member, values: paid.get(String(member.userCode))!.total }));
    const labels = days.map((day) => this.writeDay(day));
    this.overTime.setChart(count > 0 ? { kind: 'area', labels, series, axis: { min: 0 }, total: 'last' } : undefined);
  }

  /**
   * Lines and pie come from the same `series`, so they agree in order and content. A member
   * without costs in the selection has no entry in `sums`, counts as 0 and is left out of both.
   */
  private showMembers(): void {
    const sums = completeGroupArray(this.stats.itemTotalCosts, this.selection);
    const series = this.members.flatMap((member) => {
      const total = sums.get(String(member.userCode))?.total ?? 0;
      return total === 0 ? [] : [{ ...member, values: [total], texts: [this.writeAmount(total)] }];
    });
    this.perMember.setLines(series.map((member) => [getUserDataHTML(member), member.texts[0]]));
    this.perMember.setChart(series.length > 0 ? { kind: 'pie', labels: [], series, reactsToTouch: true } : undefined);
  }

  /**
   * Turns the list of costs into a table: payers are the columns, each cost is a series. With 10
   * and 20 for Mia and 5 for Ben the lines say 30 and 5, and the series are [10, 0], [20, 0] and
   * [0, 5].
   */
  private showFuture(): void {
    const costs = this.stats.itemTotalFutureCosts;
    const payers = this.members
      .map((member) => {
        const own = costs.filter(({ userCode }) => sameCode(userCode, member.userCode));
        return { member, sum: own.reduce((sum, { value }) => sum + value, 0) };
      })
      .filter(({ sum }) => sum !== 0);
    // The total adds up the payers below it, not the raw list, so it matches the lines under it.
    this.future.setLines([
      [
        text('item.statistics.itemFutureTotalCosts.total'),
        this.writeAmount(payers.reduce((total, { sum }) => total + sum, 0)),
      ],
      ...payers.map(({ member, sum }): StatisticsLine => [getUserDataHTML(member), this.writeAmount(sum)]),
    ]);
    // `values` must follow the order of `payers`, since `labels` is made from the same list.
    const series = costs.map(({ userCode, value, info }) => {
      const values = payers.map(({ member }) => (sameCode(member.userCode, userCode) ? value : 0));
      return {
        name: cutString(info || text('noDescription'), LONGEST_LABEL),
        color: getUserDataObject(this.members, userCode).color,
        values,
        texts: values.map((each) => this.writeAmount(each)),
      };
    });
    const labels = payers.map(({ member }) => member.name);
    const axis = { min: 0 };
    this.future.setChart(payers.length > 0 ? { kind: 'column', labels, series, axis, reactsToTouch: true } : undefined);
  }
}

/** A longer text ends in dots. */
function cutString(source: string, length: number): string {
  return source.length < length ? source : `${source.slice(0, length)}...`;
}

// Happens on import. The name has to be the key declared in `Views`, and `ViewItemStatistics`
// hands it to its details row.
registerView('panelItemCostsStatistics', ViewItemCostsStatistics);
