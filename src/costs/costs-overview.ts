/*
 * Shows the balances of an item's members, either as they are now, with the user's own balance,
 * the newest cost and the archive, or for one closed period handed over in viewConfig. refreshList
 * is the centre: it reads the sums from the item, gives the store what its headings need, has the
 * header drawn and loads the rows. Changes of the item or of its balance lead back to it, while
 * the minute ticker renews just the header. Taps lead on to a member's costs, a closed period, the
 * pay-off or the form of the newest cost.
 */
import './costs-overview.css';
import { MINUTE } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { makeTappable } from '../base/gestures.ts';
import { type Markup, markup } from '../base/markup.ts';
import type { ActiveElement } from '../base/panel-lifecycle.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { type GroupHeading, Store } from '../base/store.ts';
import { openView, registerView } from '../base/views.ts';
import { drawBalanceBox } from '../components/balance-box.ts';
import { drawBalance } from '../components/balance-change.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { drawMemberRow, getMemberName, getMemberPicture } from '../components/member-row.ts';
import { explainParts } from '../components/part-hints.ts';
import { createArchiveHeader } from '../components/record-headers.ts';
import type { ArchiveRow } from '../components/usage-rows.ts';
import { App } from '../core/app.ts';
import { getNiceTime } from '../core/dates.ts';
import { writeDaysUntil } from '../core/lengths.ts';
import { writeAmount } from '../core/numbers.ts';
import { toDeviceTime } from '../core/server-time.ts';
import { countText, text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { CostsDetailsModel } from '../model/cost.ts';
import { List } from '../toolkit/list.ts';
import { drawNewestCost } from './cost-row.ts';
import { CostScreen } from './cost-screen.ts';
import {
  createMemberRows,
  createOverviewRows,
  listMembers,
  type MemberRow,
  type OverviewRow,
  type Period,
} from './overview-rows.ts';

declare module '../base/views.ts' {
  // Makes both names known to openView with their type. They share a class, and viewConfig tells
  // which of the two kinds of screen it becomes.
  interface Views {
    panelItemCosts: ViewItemCosts;
    panelItemCostsSub: ViewItemCosts;
  }
}

class CostsModel extends DataRecord<OverviewRow> {}

/**
 * The rows of the overview under their headings. total and currency have to be set before rows are
 * loaded, because a heading is written from them.
 */
class Costs extends Store<CostsModel> {
  override model = CostsModel;
  /** What all have paid in the period. */
  total = 0;
  currency?: Code;

  /**
   * Archive rows form one group by their kind; the others bring their group along.
   */
  override getGroupId({ data }: CostsModel): string {
    return data.kind === 'archive' ? data.kind : data.group;
  }

  override getGroupString({ data }: CostsModel): GroupHeading {
    if (data.kind === 'archive') return text('archived');
    if (data.group === 'deletedRecords') return text('item.expenses.deleted.users.total');
    if (data.group === 'inactiveRecords') return text('item.expenses.inactive.users.total');
    // Whatever is neither archive, deleted nor inactive stands under the total of the period.
    const total = writeAmount(this.total, this.currency);
    return markup`${text('item.expenses.total')} <span class="groupTotal">${total}</span>`;
  }
}

/**
 * Milliseconds between a balance change and the redraw it causes.
 */
const BALANCE_DELAY = 1000;
const HIGHLIGHT_TIME = 500;

/** Where the members of an item stand with each other: now, or at the end of a closed period. */
export class ViewItemCosts extends CostScreen {
  override layout = 'fit' as const;
  declare list: List<CostsModel>;
  declare viewConfig: CostScreen['viewConfig'] & { dataPerPerson?: Period; fromPeriod?: Date; toPeriod?: Date };
  /**
   * Belongs to this screen alone, so an overview and a closed period opened from it don't
   * overwrite each other's rows and total.
   */
  private readonly store = Costs.create();
  /**
   * The two boxes exist just on the overview, since a closed period gets the archive header
   * instead. Code that both kinds of screen run has to check for them.
   */
  private balanceBox!: Component;
  private newestBox!: Component;
  private newestCost?: CostsDetailsModel;

  /**
   * The base has to run first, as it creates the addButton that goes into the title bar. It also
   * calls refreshList, which returns at once because there is no list yet.
   */
  protected override initComponent(): void {
    super.initComponent();
    this.addTitleBar(text('item.costs.title'), this.addButton);
    const refresh = new DelayedTask(() => this.refreshList());
    // A redraw that is still pending is cancelled along with the screen.
    this.own(() => refresh.cancel());
    this.listenTo(this.getItem(), 'BalanceChange', () => refresh.delay(BALANCE_DELAY));
    sendEventTracking({ page: 'itemCosts' });
  }

  override initComponentContent(): void {
    this.list = List.create<List<CostsModel>>({
      store: this.store,
      grouped: true,
      cls: 'ux-list ux-standard-list recordOverview',
      itemTpl: drawRow,
      emptyAction: this.addButton,
      topElement: this.viewConfig.dataPerPerson ? createArchiveHeader(this.viewConfig) : this.createHeader(),
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    // The first real filling. It needs both the list and, on the overview, the boxes that
    // createHeader made.
    this.refreshList();
    super.initComponentContent();
  }

  private createHeader(): Component {
    this.balanceBox = Component.create({ cls: 'myBalance' });
    this.newestBox = Component.create({ cls: 'newestItem' });
    for (const { el } of [this.balanceBox, this.newestBox]) makeTappable(el);
    this.listen(this.balanceBox.el, 'singletap', (event) => {
      event.stopEvent();
      // Remembered under a name instead of a row index, since the box is no row of the store.
      // hightlightListNode looks for this name on the way back.
      this.setActiveElement('myBalance', this.viewName, this.list.scroller);
      this.showUserCosts(App.config.myUserCode as Code);
    });
    this.listen(this.newestBox.el, 'singletap', (event) => {
      event.stopEvent();
      this.openFirstBooking();
    });
    return Container.create({ items: [this.balanceBox, this.newestBox] });
  }

  override onViewActivated(): void {
    super.onViewActivated();
    // The selectors have to match the classes that the drawing code sets, such as activeItem in
    // drawMember, archivedItem in drawPeriod and newestItem in createHeader.
    explainParts(this, [
      ['item.costs.title', 'app.demo.viewItemCosts1.msg'],
      ['item.costs.yourBalance', 'app.demo.viewItemCosts3.msg', '.totalBalance'],
      ['app.demo.viewItemCosts2.title', 'app.demo.viewItemCosts2.msg', '.totalValue'],
      ['app.demo.viewItemCosts4.title', 'app.demo.viewItemCosts4.msg', '.totalSavings'],
      ['item.costs.title', 'item.costs.newestItem.info', '.newestItem'],
      ['item.active.title', 'item.active.costs.info', '.activeItem'],
      ['archived', 'item.archived.info', '.archivedItem'],
      ['app.demo.viewItemCosts5.title', 'app.demo.viewItemCosts5.msg', this.addButton],
    ]);
  }

  // ------------------------------------------------------------------------------------------------- what it shows

  override refreshList(): void {
    // Reached without a list while the base sets up the screen, and possibly late, once the screen
    // is gone.
    if (this.isGone || !this.list) return;
    const item = this.getItem();
    const { myUserCode } = App.config;
    const sums = item.getCostsPerPersonAsObject();
    // The period handed over when the screen opened may be outdated by a changed cost, so it is
    // renewed from the current sums. If that gives nothing, as on the overview, the newest period
    // is shown.
    const closed = sums.renewClosed(this.viewConfig.dataPerPerson, this.viewConfig.fromPeriod);
    const period = closed ?? sums.getNewest();
    this.store.total = period.totalAllUsers;
    this.store.currency = item.getConfig('valueCurrency');
    // This has to come before the empty text is chosen, because refreshHeader sets newestCost.
    if (!closed) this.refreshHeader();
    // Who must not know the others has no rows, but may have expenses.
    this.list.emptyText = closed || this.newestCost ? '' : text('item.costs.list.noItems');
    // The anonymized case is checked first, so that it also covers closed periods. Those list
    // members only, while the overview rows may include the pay-off and the archive.
    if (item.isAnonymized()) this.store.loadRecords([]);
    else if (closed) this.store.loadRecords(createMemberRows(listMembers(closed, myUserCode)));
    else this.store.loadRecords(createOverviewRows(sums, myUserCode));
  }

  refreshHeader(): void {
    const item = this.getItem();
    const { myUserCode } = App.config;
    // The user may have no sums in this period. Balance and split value then count as 0, and
    // savings and full costs stay undefined.
    const mine = item.getCostsPerPersonAsObject().getNewest().users[myUserCode as Code];
    const { openBalance = 0, savings, fullCosts, totalSplitValue = 0 } = mine ?? {};
    this.balanceBox.setHTML(
      drawBalanceBox({
        balance: openBalance,
        savings,
        totalFullCosts: fullCosts,
        valueSplitValue: totalSplitValue,
        currency: item.getConfig('valueCurrency'),
        picture: lookup('TreeStore').getUser(myUserCode)?.getPicture(),
        hasArrow: true,
      }),
    );
    // Kept for the tap on the box and for the empty text. Without a newest cost the box is hidden
    // instead of showing an old one.
    this.newestCost = this.findNewestCost();
    this.newestBox.setVisible(this.newestCost !== undefined, false);
    if (this.newestCost) this.newestBox.setHTML(drawNewestCost(this.newestCost, item, describe(this.newestCost)));
  }

  /** Who must not know the others sees only what concerns him. */
  private findNewestCost(): CostsDetailsModel | undefined {
    const item = this.getItem();
    const isMe = (userCode: Code): boolean => sameCode(userCode, App.config.myUserCode);
    // The costs are taken to be in order, newest first, so the first match is the newest. For user
    // 1, a cost that 2 paid for [2, 3] is passed over, one for [1, 2] is found.
    const { costs } = item.getAllCosts().getNewest();
    if (!item.isAnonymized()) return costs[0];
    return costs.find(({ data }) => isMe(data.userCode) || data.split.some(isMe));
  }

  /** The time that has passed moves on. */
  override onMinutesTicker(): void {
    // The ticker reaches closed periods too, and these have no header to refresh.
    if (this.balanceBox && !this.isGone) this.refreshHeader();
  }

  // ------------------------------------------------------------------------------------------------------ taps

  private onItemtapAction(index: number): void {
    const row = this.store.getAt(index)?.data;
    if (!row) return;
    // The pay-off row is deselected and left before setActiveElement, so it isn't remembered as
    // the place to return to.
    if (row.kind === 'transfer') {
      this.list.getSelectionModel().deselectAll();
      dispatch({ controller: 'controllerCosts', action: 'showPayOff', itemCode: this.getItem().itemCode as Code });
      return;
    }
    // Remembered before the next view opens, so that this row can be highlighted on return.
    this.setActiveElement(index, '', this.list.scroller);
    if (row.kind === 'member') this.showUserCosts(row.userCode);
    else this.showPeriod(row);
  }

  /**
   * Opens this same class under its second name. dataPerPerson turns it into a closed period, and
   * fromPeriod lets it find that period again after changes.
   */
  private showPeriod({ from, to, period }: ArchiveRow<Period>): void {
    openView('panelItemCostsSub', {
      itemObject: this.getItem(),
      dataPerPerson: period,
      fromPeriod: from,
      toPeriod: to,
    });
  }

  /**
   * Passes the start of a closed period on, so the details cover the period in which the member
   * was tapped. On the overview it is undefined.
   */
  showUserCosts(userCode: Code): void {
    openView('panelItemCostsDetails', {
      itemObject: this.getItem(),
      data: { userCode },
      fromPeriod: this.viewConfig.fromPeriod,
    });
  }

  private openFirstBooking(): void {
    // Clears what an earlier tap left, so no row is highlighted after the form of this cost.
    this.viewConfig.activeElement = undefined;
    if (this.newestCost) this.openEntry(this.newestCost.data);
  }

  /** Shows what the screen was left by. */
  override hightlightListNode(element: ActiveElement): void {
    if (element.activeId !== 'myBalance') {
      this.list.highLightListEl(element);
      return;
    }
    this.list.scroller.updateBoundary();
    this.list.scroller.scrollTo({ y: element.scrollPosition ?? 0 });
    // The box is outside the list's rows, so it is marked by hand and the mark is taken off after
    // HIGHLIGHT_TIME, half a second.
    this.balanceBox.addCls('x-clicked');
    this.balanceBox.later(HIGHLIGHT_TIME, () => this.balanceBox.removeCls('x-clicked'));
  }
}

/** Who paid, and how long ago; of a recurring cost, when it is due next. */
function describe(cost: CostsDetailsModel): Markup {
  const { userCode, costsIntervalCode, modifyTime, offlineId } = cost.data;
  const name = sameCode(userCode, App.config.myUserCode) ? text('you') : cost.getUserName();
  const due = costsIntervalCode && cost.isInterval() ? cost.getNextExecution() : undefined;
  // A stored cost has the server's time, a waiting one that of this device. With a device ten
  // minutes slow, a cost saved just now would otherwise lie ten minutes ahead.
  const saved = modifyTime && !offlineId ? toDeviceTime(modifyTime) : modifyTime;
  // A due date wins over the time of saving. MINUTE is the span within which the time still reads
  // as now.
  const time = due ? writeDaysUntil(due) : getNiceTime(saved, undefined, 1, true, { nowRange: MINUTE });
  return markup`<b>${name}</b> ${time}`;
}

/**
 * Once members and archive are dealt with, the transfer row is the kind that remains. A new kind
 * of row needs its own branch before it.
 */
function drawRow(row: OverviewRow): Markup {
  if (row.kind === 'member') return drawMember(row);
  if (row.kind === 'archive') return drawPeriod(row);
  return markup`<div class="transferRow">${text('item.cost.transer.title')}</div>`;
}

function drawMember({ userCode, balance, totalSplitValue }: MemberRow): Markup {
  return drawMemberRow({
    cls: 'activeItem',
    picture: getMemberPicture(userCode),
    title: getMemberName(userCode),
    value: drawBalance(balance),
    lines: [InlineInfo.getMarkup({ type: 'money', value: totalSplitValue, hideOnNull: true, hideOnMinus: true })],
  });
}

/**
 * A closed period stands in the archive with the number of its costs and what they came to,
 * without a picture or a balance.
 */
function drawPeriod({ period: { costs, totalAllUsers } }: ArchiveRow<Period>): Markup {
  return drawMemberRow({
    cls: 'archivedItem',
    title: countText(costs.length, 'costs.count.single', 'costs.count.multi'),
    value: '',
    lines: [InlineInfo.getMarkup({ type: 'money', value: totalAllUsers })],
  });
}

// Two names for one class, so a closed period can be opened from the overview as a view of its
// own.
registerView('panelItemCosts', ViewItemCosts);
registerView('panelItemCostsSub', ViewItemCosts);
