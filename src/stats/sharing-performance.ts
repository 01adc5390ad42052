/*
 * Shows a user's sharing level on a barometer, his position, and the cost sums of the user who is
 * logged in. The level and position are loaded once, when the content is built, and kept in
 * `performance`; `showStatistics` of the base class then leads to `renderStatistics`. The cost
 * sums come from the local store instead, whoever the screen is about. Importing the module
 * registers the view.
 */
import './sharing-performance.css';
import { now } from '../base/clock.ts';
import { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { drawBalanceBox } from '../components/balance-box.ts';
import { getNiceTime, parseDate } from '../core/dates.ts';
import type { SharingPerformance, UserDataAnswer } from '../core/protocol.ts';
import { text, textMarkup } from '../core/texts.ts';
import { myKey } from '../model/people.ts';
import type { User } from '../model/user.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { ViewStatistics } from './statistics-panel.ts';

/**
 * Makes the name known to the type checker only; `registerView` at the end does the rest at run
 * time.
 */
declare module '../base/views.ts' {
  interface Views {
    panelSharingPerformance: ViewSharingPerformance;
  }
}

export interface SharingPerformanceConfig extends ViewConfig {
  /** Somebody else, for those who look after the service: his `userCode`. */
  extraParams?: object;
  /**
   * Only gives its name to the title, and only together with `extraParams`.
   */
  userObject?: User;
}

/**
 * Milliseconds that `countUp` takes.
 */
const COUNTING_TIME = 1000;

/** How actively somebody shares, and what sharing has brought the user himself. */
export class ViewSharingPerformance extends ViewStatistics {
  declare viewConfig: ViewStatistics['viewConfig'] & SharingPerformanceConfig;
  /**
   * These three switch off parts of the base class: the settings button with the line of days,
   * pulling to refresh, and waiting for the charts to load.
   */
  override displayRange = false;
  override refreshable = false;
  override hasCharts = false;
  /**
   * Set before `showStatistics` is called, because `renderStatistics` reads it unchecked.
   */
  private performance!: SharingPerformance;
  private readonly costs = Component.create({ cls: 'myBalance' });
  private readonly barometer = Component.create({ cls: 'barometer', role: 'meter' });
  private readonly position = Component.create({ cls: 'sharingPosition' });

  protected override getTitle(): string {
    const { extraParams, userObject } = this.viewConfig;
    return (extraParams && userObject?.name) || text('mySharingPerformance');
  }

  override initComponentContent(): void {
    this.add(
      this.costs,
      FieldSet.create({
        title: text('my.sharing.performance.barometer.title'),
        questionMark: () => this.onQuestionPerformance(),
        items: [this.barometer, this.position],
      }),
    );
    super.initComponentContent();
    // Comes last, so that the boxes and the notice that tells of a failure are in place.
    this.refreshStatistics();
  }

  onQuestionPerformance(): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm' },
      messages: { title: { text: text('mySharingPerformance.title') }, text: textMarkup('mySharingPerformance.text') },
    });
  }

  /**
   * Takes neither `done` nor `all`: the base class passes them only from pulling and from the
   * options, which are both switched off here. `action` follows the spread, so `extraParams`
   * cannot replace it.
   */
  protected override refreshStatistics(): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'userData',
      params: { ...this.viewConfig.extraParams, action: 'statistics' },
      callbackFunction: (answer) => {
        // The answer may come after the screen has been left.
        if (this.isDestroyed) return;
        const { success, statistics } = answer as UserDataAnswer;
        if (!success || !statistics) {
          this.onLoadFailed();
          return;
        }
        this.performance = statistics.performanceMax;
        this.showStatistics();
      },
    });
  }

  protected override renderStatistics(): void {
    this.costs.setHTML(drawCosts());
    const { levelToday, positionToday, level, position, date } = this.performance;
    const { el } = this.barometer;
    el.ariaLabel = text('my.sharing.performance.barometer.title');
    el.ariaValueMin = '0';
    el.ariaValueMax = '100';
    el.ariaValueNow = String(levelToday);
    // The elements must exist before they are looked up below. Drawing again replaces them, which
    // also ends a count still running on the old ones.
    this.barometer.setHTML(markup`<b></b><div><i></i></div>`);
    el.querySelector('i')!.style.width = `${levelToday}%`;
    countUp(el.querySelector('b')!, levelToday);
    // Without a `date` there is no `since`, and `best` is left out of the list below.
    const since = date && getNiceTime(parseDate(date, 'Y-m-d'), undefined, 1, true, { nowRange: 24 * 60 * 60 * 1000 });
    const best = markup`<dt>${text('my.sharing.performance.position.championship.ever')}</dt>
      <dd>${text('my.sharing.performance.position.championship.ever.text', [level, position, since])}</dd>`;
    // The text changes every ten points: a level of 47 takes the one ending in 4, and 100 takes
    // the one ending in 10.
    this.position.setHTML(markup`<dl>
      <dt>${text('my.sharing.performance.position.title')}</dt>
      <dd>${text(`my.sharing.performance.position${Math.floor(levelToday / 10)}`)}</dd>
      <dt>${text('my.sharing.performance.position.championship')}</dt><dd class="place"></dd>
      ${since && best}</dl>`);
    countUp(this.position.el.querySelector('.place')!, positionToday);
  }
}

/** The user's own sums over all his items, whatever their currencies. */
function drawCosts(): ReturnType<typeof drawBalanceBox> {
  // Items count only when both the invitation and the request are accepted, and each with its
  // newest period alone.
  const items = lookup('TreeStore').itemList.filter((item) => item.invitation_accepted && item.request_accepted);
  const periods = items.map((item) => item.getCostsPerPersonAsObject().getNewest());
  const add = (name: 'totalMyUser' | 'totalMyUserSavings' | 'totalMyUserFullCosts'): number =>
    periods.reduce((sum, period) => sum + period[name], 0);
  const savings = add('totalMyUserSavings');
  // An item whose newest period doesn't list the user adds 0 to the balance. With no items all
  // sums are 0.
  return drawBalanceBox({
    balance: periods.reduce((sum, { users }) => sum + (users[myKey()]?.openBalance ?? 0), 0),
    valueSplitValue: add('totalMyUser'),
    savings,
    savingsSubValue: savings,
    totalFullCosts: add('totalMyUserFullCosts'),
  });
}

/** The number runs up to its value. */
function countUp(el: Element, value: number): void {
  const start = now();
  const step = (): void => {
    // Capped at 1, so that a late frame ends exactly on the rounded value.
    const share = Math.min(1, (now() - start) / COUNTING_TIME);
    el.textContent = String(Math.round(value * (1 - (1 - share) ** 3)));
    if (share < 1 && el.isConnected) requestAnimationFrame(step);
  };
  // The first step runs at once, so the element isn't empty until the next frame.
  step();
}

registerView('panelSharingPerformance', ViewSharingPerformance);
