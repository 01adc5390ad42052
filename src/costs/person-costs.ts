/*
 * Shows one member's part in an item's costs: sums by kind on top, the entries that concern him
 * below. The member comes from viewConfig.data, the entries come from the shared store
 * CostsDetails. When the item fires UpdatedCosts, the store is marked as changed and refreshList
 * fills the list again, then draws the sums from the same store. The sums component has to exist
 * before the list, which carries it as its top element.
 */
import './person-costs.css';
import { type Code, sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { MemberList } from '../components/member-list.ts';
import { getFormattedSplit } from '../core/numbers.ts';
import { text, writeLabel } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { BOOKING_COST, type CostsDetailsModel, MOVEMENT_COST } from '../model/cost.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { drawCostRow } from './cost-row.ts';
import { CostScreen } from './cost-screen.ts';
import { CostsDetails } from './costs-details.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemCostsDetails: ViewItemCostsDetails;
  }
}

/** What an item's costs mean for one member: each entry, and how much of which kind. */
export class ViewItemCostsDetails extends CostScreen {
  override layout = 'fit' as const;
  declare list: MemberList<CostsDetailsModel>;
  declare viewConfig: CostScreen['viewConfig'] & { data: { userCode: Code }; fromPeriod?: Date };
  private sums!: Component;

  private get userCode(): Code {
    return this.viewConfig.data.userCode;
  }

  private get userName(): string {
    // A member the tree doesn't know leaves the lower title line empty.
    return lookup('TreeStore').getUser(this.userCode)?.name ?? '';
  }

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.addButton],
        titleTop: writeLabel(this.getItem().name, text('item.costs.title')),
        titleBottom: this.userName,
      }),
    );
    this.listenTo(this.getItem(), 'UpdatedCosts', () => this.onCostsUpdated());
    sendEventTracking({ page: 'itemCostsDetails' });
  }

  override initComponentContent(): void {
    this.sums = Component.create({ cls: 'costSums' });
    this.list = MemberList.create<MemberList<CostsDetailsModel>>({
      screen: this,
      store: CostsDetails,
      concerns,
      memory: 'vexa.com.app.config.costsDetails.selection',
      cls: 'ux-list ux-standard-list recordOverview',
      emptyText: text('item.costs.list.noItems'),
      emptyAction: this.addButton,
      itemTpl: (_data, cost) => drawCostRow(cost, this.getItem(), this.userCode),
      topElement: this.sums,
      open: (cost) => this.openEntry(cost.data),
    });
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.list.filter.showHints();
  }

  onCostsUpdated(): void {
    CostsDetails.setDataChanged();
    this.refreshList();
  }

  override refreshList(): void {
    // An update can come before initComponentContent has made the list, as the listener is set in
    // initComponent, or after the screen has gone.
    if (this.isGone || !this.list) return;
    const hasCosts = this.list.fill();
    // Without entries the sums are hidden and not drawn again, so the hidden component keeps its
    // old markup.
    this.sums.setVisible(hasCosts, false);
    if (hasCosts) this.sums.setHTML(this.drawSums());
  }

  /** What the person really bears, by kind, without what is still to come. */
  private drawSums() {
    const item = this.getItem();
    // Adds up the member's real value of the entries of one kind. An entry that carries a
    // costsIntervalCode is skipped: with values 10, 5 and 20, the last with such a code, the sum
    // is 15.
    const sum = (kind: number): number =>
      CostsDetails.rawData.items
        .filter(({ data }) => data.costType === kind && !data.costsIntervalCode)
        .reduce((total, cost) => total + cost.getRealCostsValue(this.userCode), 0);
    const kinds = [
      { kind: GROUP_EXPENSE, title: 'item.costs.title', icon: 'iconMoney' },
      { kind: BOOKING_COST, title: 'bookings', icon: 'iconTime' },
      { kind: MOVEMENT_COST, title: item.hasMotorHours() ? 'item.motorhours' : 'item.movement', icon: 'iconTrack' },
    ];
    // A kind whose sum is 0 draws nothing, be it without entries or with entries that cancel out,
    // such as 12 and -12.
    return markup`${kinds.map(({ kind, title, icon }) => {
      const value = sum(kind);
      if (value === 0) return '';
      return markup`<div class="costSum"><div class="costSumTitle">${text(title)}</div><div class="costSumValue listInfoBox"><span class="icon ${icon}"></span><span>${getFormattedSplit(value, { precision: 2 })}</span></div></div>`;
    })}`;
  }

  override onAddIntervalCostsAction(): void {
    this.setActiveElement(null, '', this.list?.scroller);
    super.onAddIntervalCostsAction();
  }
}

/**
 * Decides whether an entry belongs in a member's list: it is enough that he is in split or, where
 * there is one, in splitReceiver. With split [1, 2] and splitReceiver [3] the entry shows for 1, 2
 * and 3, but not for 4.
 */
function concerns({ data }: CostsDetailsModel, userCode: Code | undefined): boolean {
  return [...data.split, ...(data.splitReceiver ?? [])].some((code) => sameCode(code, userCode));
}

registerView('panelItemCostsDetails', ViewItemCostsDetails);
