/*
 * Lists the queued costs in groups and lets the user send them all, open one or give one up. The
 * rows come from the OfflineItems store, which is loaded once the list listens to it. A tap looks
 * for the period that holds the entry: if there is one, the costs view opens at that entry,
 * otherwise a dialog offers to drop it from offlineQueue. The button at the bottom hands the
 * sending to the store and shows only while there are rows.
 */
import './offline-items.css';
import { Button } from '../base/button.ts';
import { Container } from '../base/container.ts';
import { type Markup, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { drawItemPicture } from '../components/member-row.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { findPeriod, OfflineItems, type OfflineItemsModel } from '../net/offline-items.ts';
import { offlineQueue } from '../net/offline-queue.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/**
 * Merges the name into the Views interface, which ties it to this class for the type checker.
 */
declare module '../base/views.ts' {
  interface Views {
    panelOfflineItems: ViewOfflineItems;
  }
}

/** The costs that wait for a connection, and a button that sends them at once. */
export class ViewOfflineItems extends Panel {
  override cls = 'kv-kind-costs';
  override layout = 'fit' as const;
  declare list: List<OfflineItemsModel>;
  private syncButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: text('offline.items.title'),
        titleBottom: text('item.costs.title'),
      }),
    );
    sendEventTracking({ page: 'offlineItems' });
  }

  override initComponentContent(): void {
    this.syncButton = Button.create({
      text: text('offline.items.sync'),
      ui: 'confirm',
      cls: 'kv-button-big',
      handler: () => this.onSyncAction(),
    });
    // Created before the list, because the list's refresh listener shows or hides this bar.
    const bar = Container.create({ dock: 'bottom', cls: 'offlineItemsBar', items: [this.syncButton] });
    this.addDocked(bar);
    this.list = List.create<List<OfflineItemsModel>>({
      store: OfflineItems,
      grouped: true,
      cls: 'ux-list ux-standard-list',
      emptyText: text('no.data.title'),
      deferEmptyText: false,
      itemTpl: drawRow,
      listeners: { refresh: () => bar.setVisible(OfflineItems.getCount() > 0) },
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemTapAction(index));
    this.add(this.list);
    // Comes after the list and its listeners are set up, so that the refresh of this first load
    // already decides whether the bar is visible.
    OfflineItems.loadItems();
    super.initComponentContent();
  }

  /**
   * The button shows its loading state until the store calls back. The view may be destroyed by
   * then, and its button must not be touched any more.
   */
  private onSyncAction(): void {
    this.syncButton.setLoading(true);
    OfflineItems.syncItems(() => {
      if (!this.isDestroyed) this.syncButton.setLoading(false);
    });
  }

  /** Opens the user's costs of the item, where the entry can be changed. One that isn't there can only be given up. */
  private onItemTapAction(index: number): void {
    // The row may have no record any more, or the item may be unknown on this device. In both
    // cases the tap does nothing.
    const entry = OfflineItems.getAt(index)?.data;
    const itemObject = lookup('TreeStore').getItem(entry?.itemCode);
    if (!entry || !itemObject) return;
    const period = findPeriod(entry);
    if (!period) {
      // No view opens for this row, so it must not stay selected behind the dialog.
      this.list.getSelectionModel().deselectAll();
      offerToDrop(entry);
      return;
    }
    this.setActiveElement(index, '', this.list.scroller);
    setActiveItemCode(entry.itemCode);
    // The entry is looked up by its offlineId, since a new cost that waits has no code of its own
    // from the service: the queue holds it with costsCode -1.
    openView('panelItemCostsDetails', {
      itemObject,
      data: { userCode: App.config.myUserCode! },
      fromPeriod: period.from,
      activeElement: { byId: 'offlineId', activeId: entry.offlineId },
    });
  }
}

/** The change of a cost that somebody else has deleted meanwhile, or a deletion that isn't sent yet. */
function offerToDrop({ offlineId, info, value, status }: OfflineItemsModel['data']): void {
  // With the info "Ferry" the name is "Ferry", a comma and the amount. An empty info is filtered
  // out, so the amount then stands alone without a leading comma.
  const name = [info, writeAmount(value)].filter(Boolean).join(', ');
  // The queue is read when the user answers, not when the dialog opens. If the entry has left the
  // queue by then, the filter finds nothing to drop.
  const drop = (): void => offlineQueue.drop(offlineQueue.getAll().filter((entry) => entry.offlineId === offlineId));
  alert({
    ui: 'decline',
    title: status,
    msg: text('item.costs.offline.gone.text', [name]),
    returnFunction: {
      textYes: text('item.costs.offline.refused.drop'),
      clsYes: 'alertText',
      fn: (answer) => answer === 'yes' && drop(),
    },
  });
}

/**
 * The line for the info is left out when there is none, while the status has a line in each row.
 */
function drawRow({ name, picture, status, info, value }: OfflineItemsModel['data']): Markup {
  return markup`<div class="ux-standard-list-item-wrapper">
    ${drawItemPicture(picture, name)}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div>
        <div class="ux-standard-list-value">${writeAmount(value)}</div></div>
      ${info && markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${info}</div></div>`}
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${status}</div></div>
    </div><div class="option_narrow"></div></div>`;
}

registerView('panelOfflineItems', ViewOfflineItems);
