/*
 * Shows where an item is and how far each member went with it, in the current period or a closed
 * one. One class serves both views: a tap on a closed period opens the second view with that
 * period's sums in its viewConfig, and a tap on a member opens his trips. Rows, total and headings
 * all come from refreshList, which hands the item and its sums to the store. It runs once when the
 * content is built and again whenever the item reports UpdatedMovements.
 */
import './item-position.css';
import type { Code } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import { type GroupHeading, Store } from '../base/store.ts';
import { openView, registerView } from '../base/views.ts';
import { explainParts } from '../components/part-hints.ts';
import { createArchiveHeader } from '../components/record-headers.ts';
import { createUsageRows, drawUsageRow, UsageModel } from '../components/usage-rows.ts';
import { App } from '../core/app.ts';
import { writeAmount } from '../core/numbers.ts';
import { countText, text, writeLabel } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import type { LoggedMovement } from '../model/logged-movement.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { List } from '../toolkit/list.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { MovementScreen, writeDistance, writeKind } from './movement-screen.ts';
import { PositionBlock } from './position-block.ts';
import { TrackingRow } from './tracking-row.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemPosition: PanelItemPosition;
    panelItemPositionSub: PanelItemPosition;
  }
}

type Period = ReturnType<LoggedMovement['getNewest']>;

class DistanceModel extends UsageModel<Period> {}

/** Who has gone how far with an item. */
class StoreMovement extends Store<DistanceModel> {
  override model = DistanceModel;
  /**
   * Not set on creation: refreshList has to assign it before it loads rows, as the headings are
   * written with it.
   */
  itemObject!: Item;
  /** How far all went together. */
  total = 0;

  /**
   * The order of the checks decides: a member who is both deleted and invited stands under the
   * deleted ones. Whoever is left comes under the heading that carries the total.
   */
  override getGroupString({ data }: DistanceModel): GroupHeading {
    if (data.kind === 'archive') return text('archived');
    const item = this.itemObject;
    if (data.userDeleted) return writeKind(item, '.deleted.users.total');
    if (data.userInvited) return writeKind(item, '.inactive.users.total');
    return markup`${writeKind(item, '.total')} <span class="groupTotal">${writeDistance(this.total, item)}</span>`;
  }
}

/** Where an item is, and how far each member went with it: now, or in a closed period. */
export class PanelItemPosition extends MovementScreen {
  override layout = 'fit' as const;
  declare list: List<DistanceModel>;
  declare viewConfig: MovementScreen['viewConfig'] & {
    /**
     * Present only on the screen of a closed period. Without it the header with position and entry
     * rows is built, and the newest period is shown.
     */
    movementsPerPerson?: Period;
    fromPeriod?: Date;
    toPeriod?: Date;
  };
  private readonly store = StoreMovement.create();
  /**
   * Stays undefined in a closed period, and where trips are off and the user isn't tracking. Then
   * refreshList has nowhere to put the row for adding a trip, and none appears.
   */
  private fields?: FieldSet;
  private addRow?: TextFieldOption;

  protected override initComponent(): void {
    super.initComponent();
    this.addTitleBar(text('item.edit.location'));
    // This can fire before initComponentContent has made the list; refreshList returns early in
    // that case.
    this.listenTo(this.getItem(), 'UpdatedMovements', () => this.refreshList());
    sendEventTracking({ page: 'itemMovement' });
  }

  override initComponentContent(): void {
    this.list = List.create<List<DistanceModel>>({
      store: this.store,
      grouped: true,
      cls: 'ux-list ux-standard-list recordOverview',
      itemTpl: (row) =>
        drawUsageRow(
          row,
          (total) => writeDistance(total, this.getItem()),
          (period) => this.countMovements(period),
        ),
      topElement: this.viewConfig.movementsPerPerson ? createArchiveHeader(this.viewConfig) : this.createHeader(),
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    // Has to follow the assignment of the list, without which refreshList does nothing and the
    // screen would begin empty.
    this.refreshList();
    super.initComponentContent();
  }

  private createHeader(): Component {
    const item = this.getItem();
    const header = Container.create({ cls: 'itemPositionTop' });
    if (item.isOn('hasLocation')) header.add(PositionBlock.create({ getItem: () => this.getItem() }));
    // The user's own running recording keeps these rows there even if trips have been switched off
    // for the item.
    if (item.isOn('hasMovement') || item.isTracking(App.config.myUserCode)) {
      this.fields = FieldSet.create();
      // Rows that stand together have one height.
      const big = item.isOn('hasMovementCounter');
      if (!item.hasMotorHours()) this.fields.add(TrackingRow.create({ getItem: () => this.getItem(), big }));
      header.add(this.fields);
    }
    return header;
  }

  /**
   * The counter's reading is written into the row when it is built, so a new reading appears only
   * because refreshList makes the row anew.
   */
  private createAddRow(): TextFieldOption {
    const item = this.getItem();
    const counter = writeAmount(item.getConfig('valueMovementCounter'));
    return TextFieldOption.create({
      cls: 'addMovement',
      label: writeKind(item, '.form.add.title'),
      subLabel: item.isOn('hasMovementCounter')
        ? writeLabel(text('item.config.valueMovementCounter.label'), counter)
        : '',
      image: { img: getImageUrl('Button_track.png'), mask: true, style: { background: 'var(--kv-location)' } },
      hasNarrow: true,
      autoRemoveClick: true,
      handler: () => this.onAddMovement(),
    });
  }

  // ------------------------------------------------------------------------------------------------- what it shows

  refreshList(): void {
    if (this.isGone || !this.list) return;
    const item = this.getItem();
    // An item without trips shows just its header; rows loaded earlier are left as they are.
    if (!item.isOn('hasMovement')) return;
    // Without this each refresh would leave one more row for adding a trip in the header.
    this.addRow?.destroy();
    this.addRow = this.createAddRow();
    this.fields?.add(this.addRow);
    const sums = item.getMovementPerPersonAsObject();
    // A closed period was handed over when the screen opened, so its sums are renewed from the
    // item's present ones. For the current period the result is empty, and the newest sums give
    // the total.
    const closed = sums.renewClosed(this.viewConfig.movementsPerPerson, this.viewConfig.fromPeriod);
    // Item and total go in before the rows, because getGroupString reads both from the store.
    this.store.itemObject = item;
    this.store.total = (closed ?? sums.getNewest()).totalAllUsers;
    this.store.loadRecords(createUsageRows(item, sums, closed));
  }

  /**
   * Needs only the number of trips in the period; the item decides whether they are called trips
   * or motor hours.
   */
  private countMovements({ movements: { length } }: Period): string {
    const kind = this.getItem().hasMotorHours() ? 'motorhours' : 'movement';
    return countText(length, `${kind}.count.single`, `${kind}.count.multi`);
  }

  // ---------------------------------------------------------------------------------------------------------- taps

  private onAddMovement(): void {
    this.setActiveElement(null, '', this.list.scroller);
    this.addMovement();
  }

  private onItemtapAction(index: number): void {
    // An index without a record is ignored.
    const row = this.store.getAt(index)?.data;
    if (!row) return;
    this.setActiveElement(index, '', this.list.scroller);
    if (row.kind === 'archive') {
      // The row's fields get the names under which the opened screen reads them from its
      // viewConfig.
      const { period: movementsPerPerson, from: fromPeriod, to: toPeriod } = row;
      openView('panelItemPositionSub', { itemObject: this.getItem(), movementsPerPerson, fromPeriod, toPeriod });
    } else {
      const data = { userCode: row.userCode as Code };
      // The start of the period goes along, so that a member tapped in a closed period isn't
      // opened without it. On the current screen it is undefined.
      openView('panelItemMovementDetails', {
        itemObject: this.getItem(),
        data,
        fromPeriod: this.viewConfig.fromPeriod,
      });
    }
  }

  // ---------------------------------------------------------------------------------------------------------- hints

  override onViewActivated(): void {
    super.onViewActivated();
    // Switched off while the user was in a form that leads back here.
    if (!this.getItem().hasPositionOrTrips(App.config.myUserCode)) {
      // Leaving ends the method: the hints below would explain parts of a screen that is just
      // being closed.
      this.onBackAction();
      return;
    }
    const usesMotor = this.getItem().hasMotorHours();
    const [unit, add] = usesMotor
      ? ['item.motorhours', 'item.position.motorhours.info']
      : ['item.movement', 'item.position.movement.info'];
    // Each hint finds its part by the selector, so a class such as addMovement in createAddRow
    // can't be renamed without changing it here.
    explainParts(this, [
      ['item.edit.location', 'item.position.info', '.positionBlock'],
      ['item.movement', 'item.position.movement.recording.info', '.trackingRow'],
      [unit, add, '.addMovement', 'item.position.movement.info'],
      ['item.active.title', 'item.active.info', '.activeItem'],
      ['archived', 'item.archived.info', '.archivedItem'],
    ]);
  }
}

registerView('panelItemPosition', PanelItemPosition);
registerView('panelItemPositionSub', PanelItemPosition);
