/*
 * Makes a definition list from a record of sums, one pair of name and value for each key. setStats
 * builds the whole markup anew on each call.
 */
import { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { text } from '../core/texts.ts';
import { writeWhole } from '../stats/chart.ts';

const ERRORS = ['SERVER_ERRORS', 'CLIENT_ERRORS'];

/** Sums, each in a box of its own: errors last, and in red when there are any. */
export class StatsBoxes extends Component {
  override tag = 'dl' as const;
  override cls = 'ux-statboxes';

  setStats(sums: Record<string, number>): void {
    const names = Object.keys(sums);
    // UNIQUE_USERS, JOINED_USERS, NEW_ITEMS come out as NEW_ITEMS, JOINED_USERS, UNIQUE_USERS; the
    // errors keep the order of their keys.
    const others = names.filter((name) => !ERRORS.includes(name)).reverse();
    const errors = names.filter((name) => ERRORS.includes(name));
    this.setHTML(
      markup`${[...others, ...errors].map((name) => {
        const isAlarming = ERRORS.includes(name) && Number(sums[name]) > 0;
        return markup`<div class="statBox ${isAlarming && 'alarming'}">
          <dt>${text(`superUser.stats.${name}`)}</dt><dd>${writeWhole(sums[name] || 0)}</dd></div>`;
      })}`,
    );
  }
}
