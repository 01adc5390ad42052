import './log-screen.css';
import { Button } from '../../base/button.ts';
import { markup } from '../../base/markup.ts';
import { registerView } from '../../base/views.ts';
import type { ModelDebug } from '../../core/log.ts';
import { text } from '../../core/texts.ts';
import { createBackButton } from '../../toolkit/bar-button.ts';
import { List } from '../../toolkit/list.ts';
import { Panel } from '../../toolkit/panel.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { logItemTracking, writeTime } from './trip-log.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemTracking: ViewItemTracking;
  }
}

/** For developers: the log of the trips that are recorded here. */
export class ViewItemTracking extends Panel {
  override layout = 'fit' as const;

  protected override initComponent(): void {
    super.initComponent();
    const clear = Button.create({
      text: 'Clear logs',
      ui: 'confirm',
      handler: () => logItemTracking.clearStore(),
    });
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
      store: logItemTracking,
      cls: 'ux-list ux-standard-list tripLog',
      emptyText: text('no.items.found'),
      itemTpl: ({ type, dateTime, message }) => markup`<div class="ux-standard-list-item-wrapper">
        <div class="ux-standard-list-content"><div class="ux-standard-list-line">
          <div class="ux-standard-list-title">${type}</div>
          <div class="ux-standard-list-value">${writeTime(dateTime)}</div>
        </div><div class="ux-standard-list-text">${message}</div></div></div>`,
    });
    this.add(list);
    super.initComponentContent();
  }
}

registerView('panelItemTracking', ViewItemTracking);
