/*
 * Lists the trips that concern one member in a balance period and opens the form of the one that
 * is tapped. MemberList does the filling from the store MovementDetails; this screen supplies the
 * row, the test for shared trips and what a tap does. When TreeStore reports changed trips of the
 * item, the store is marked as changed and the list filled again. Trips can be added only from the
 * user's own list.
 */
import type { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import type { Markup, MarkupValue } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { MemberList } from '../components/member-list.ts';
import { drawMemberRow, drawNote, getMemberPicture } from '../components/member-row.ts';
import { App } from '../core/app.ts';
import { getSimpleTime } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import type { MovementDetailsModel } from '../model/movement.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { MovementScreen, writeDistance, writeKind } from './movement-screen.ts';
import { MovementDetails } from './movements-details.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemMovementDetails: ViewItemMovementDetails;
  }
}

/** The trips of one member in a balance period, and those that he shares. */
export class ViewItemMovementDetails extends MovementScreen {
  override layout = 'fit' as const;
  declare list: MemberList<MovementDetailsModel>;
  declare viewConfig: MovementScreen['viewConfig'] & { data: { userCode: Code }; fromPeriod?: Date };
  /**
   * Made in initComponent, before the content, since both the title bar and the empty list use
   * this one button.
   */
  private addButton!: Button;

  private get isMine(): boolean {
    return sameCode(this.viewConfig.data.userCode, App.config.myUserCode);
  }

  protected override initComponent(): void {
    super.initComponent();
    const item = this.getItem();
    this.addButton = createBarButton('buttonPlus.png', writeKind(item, '.form.add.title'), () =>
      this.onAddIntervalCostsAction(),
    );
    // In the list of another member the second argument is false, and the bar gets no button.
    this.addTitleBar(writeKind(item), this.isMine && this.addButton);
    this.listenTo(lookup('TreeStore'), 'AppStoreItemMovementChanged', (items) => this.updateItemMovement(items));
    sendEventTracking({ page: 'itemMovementDetails' });
  }

  override initComponentContent(): void {
    this.list = MemberList.create<MemberList<MovementDetailsModel>>({
      screen: this,
      store: MovementDetails,
      concerns: isSharedBy,
      memory: 'vexa.com.app.config.movementDetails.selection',
      emptyText: text('item.movement.list.noItems'),
      emptyAction: this.isMine ? this.addButton : undefined,
      // The listed member is passed on because the costs in a row are his share, not that of the
      // user who is looking.
      itemTpl: (_data, movement) => drawRow(movement, this.getItem(), this.viewConfig.data.userCode),
      open: (movement) => this.openMovement(movement),
    });
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.list.filter.showHints();
  }

  // ---------------------------------------------------------------------------------------------- what is listed

  updateItemMovement(items: readonly Item[]): void {
    // The report can be about other items; those don't cause a refill.
    if (!items.some((item) => this.isAbout(item))) return;
    // Comes before the refill: refreshList by itself doesn't tell the store that its trips are out
    // of date.
    MovementDetails.setDataChanged();
    this.refreshList();
  }

  refreshList(): void {
    // The listener is set up before the list exists, so a report may come too early as well as
    // after the screen has gone.
    if (!this.isGone) this.list?.fill();
  }

  // ---------------------------------------------------------------------------------------------------------- taps

  private openMovement(movement: MovementDetailsModel): void {
    // Nested in the way that editForm of the controller takes it apart. There it is decided
    // whether the form is disabled, which it is for trips that somebody else has entered.
    const config = { viewConfig: { data: movement.data, itemObject: this.getItem() } };
    dispatch({ controller: 'controllerMovement', action: 'editForm', config, history: this.getHistory() });
  }

  private onAddIntervalCostsAction(): void {
    this.setActiveElement(null, '', this.list?.scroller);
    this.addMovement();
  }
}

/**
 * Counts everybody in the split, whether or not he entered the trip himself.
 */
function isSharedBy({ data }: MovementDetailsModel, userCode: Code | undefined): boolean {
  return data.split.some((code) => sameCode(code, userCode));
}

/**
 * The title is the whole distance and the value an equal part of it: 30 split among 3 people shows
 * 30 and 10. An empty split counts as one person, which avoids a division by zero. The user code
 * -1 gets no picture.
 */
function drawRow({ data }: MovementDetailsModel, item: Item, listedUser: Code): Markup {
  const { userCode, distance, split } = data;
  return drawMemberRow({
    picture: Number(userCode) === -1 ? '' : getMemberPicture(userCode),
    title: writeDistance(distance, item),
    value: writeDistance(distance / (split.length || 1), item),
    lines: [drawNote(data, App.config.myUserCode), drawDetails(data, listedUser)],
  });
}

/** When, with how many, and what it cost the person whose list it is. */
function drawDetails(data: MovementDetailsModel['data'], listedUser: Code): MarkupValue {
  const { createTime, split, costsPer, splitExplaination } = data;
  // Without costs this is 0, and without an entry for the listed member undefined; both leave the
  // amount out of the row.
  const share = costsPer ? splitExplaination?.split[listedUser]?.realCosts : 0;
  // Parts that don't apply stay in the array as empty values. The number of people is given from
  // two upwards.
  return [
    createTime && getSimpleTime(createTime),
    split.length > 1 && InlineInfo.getMarkup({ type: 'people', value: split.length, nbsp: true }),
    share ? InlineInfo.getMarkup({ type: 'money', value: share, nbsp: true }) : '',
  ];
}

registerView('panelItemMovementDetails', ViewItemMovementDetails);
