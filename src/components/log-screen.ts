/*
 * Shows a log store as a list under a title bar with a back button and a button that clears it. A
 * subclass supplies the store; the list is bound to it, so lines that are added or removed there
 * reach the screen without further code here. The bar is made in initComponent, the list only in
 * initComponentContent.
 */
import './log-screen.css';
import { Button } from '../base/button.ts';
import { markup } from '../base/markup.ts';
import type { Store } from '../base/store.ts';
import { formatDate, SERVER_FORMAT } from '../core/dates.ts';
import type { ModelDebug } from '../core/log.ts';
import { text } from '../core/texts.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/** For developers: the lines of a log, the oldest first. New ones appear as they come. */
export abstract class LogScreen extends Panel {
  override layout = 'fit' as const;
  /**
   * Has to be there by the time initComponentContent runs, which hands it to the list.
   */
  protected abstract readonly log: Store<ModelDebug>;

  protected override initComponent(): void {
    super.initComponent();
    const clear = Button.create({ text: 'Clear logs', ui: 'confirm', handler: () => this.onClearLogsAction() });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [clear],
        titleTop: 'Korvalta',
        titleBottom: 'Logs',
      }),
    );
  }

  override initComponentContent(): void {
    const list = List.create<List<ModelDebug>>({
      store: this.log,
      cls: 'ux-list ux-standard-list logLines',
      emptyText: text('no.items.found'),
      deferEmptyText: false,
      // A line without a time keeps its place for it, left empty.
      itemTpl: ({ type, dateTime, message }) => markup`<div class="ux-standard-list-item-wrapper">
        <div class="ux-standard-list-content"><div class="ux-standard-list-line">
          <div class="ux-standard-list-title">${type}</div>
          <div class="ux-standard-list-value">${dateTime ? formatDate(dateTime, SERVER_FORMAT) : ''}</div>
        </div><div class="ux-standard-list-text">${message}</div></div></div>`,
    });
    this.add(list);
    super.initComponentContent();
  }

  onClearLogsAction(): void {
    // Empties the store itself, not just this view of it, so the lines are gone for whatever else
    // reads it.
    this.log.removeAll();
  }
}
