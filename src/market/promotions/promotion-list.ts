/*
 * Shows promotions and publicly offered or wished items in one grouped, searchable list. Each
 * loading replaces the rows of a shared store; ordinary users also get rows that stand for making
 * something new. A tap on such a row opens the matching form, while a tap on a real one opens a
 * sheet whose options depend on its status and on who looks. Status changes go through the ads
 * controller, and a successful one loads the list again instead of altering the row in place.
 */
import './promotion-list.css';
import { slideLeft } from '../../base/animation.ts';
import type { Code } from '../../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../../base/markup.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { openView, registerView } from '../../base/views.ts';
import { showItemPreview } from '../../components/item-preview/show-item-preview.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { getSimpleTime } from '../../core/dates.ts';
import type { PromotionAnswer, PromotionRow, PromotionStatus } from '../../core/protocol.ts';
import { getConfig } from '../../core/settings.ts';
import { text } from '../../core/texts.ts';
import { getImageUrl, getUrl } from '../../core/urls.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { stores } from '../../model/list-stores.ts';
import {
  ACTIVE,
  AD,
  DECLINED,
  DELETED,
  IN_REVIEW,
  type ModelPromotionList,
  PAUSED,
  PROMOTED_ITEM,
} from '../../model/promotion.ts';
import { showProfile } from '../../shell/open-profile.ts';
import type { OptionSheetButton } from '../../shell/option-sheet.ts';
import type { HistoryEntry } from '../../shell/view-request.ts';
import { createBackButton, createBarButton } from '../../toolkit/bar-button.ts';
import { List } from '../../toolkit/list.ts';
import { Panel } from '../../toolkit/panel.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { requestPromotions } from './promotion-request.ts';
import { readLink } from './row-record.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelPromotionList: PromotionList;
  }
}

/**
 * The plain data of a stored row. Title rows share this type but lack most of its fields, so code
 * that draws or reads rows has to cope with missing values.
 */
type Row = ModelPromotionList['data'];

/** What the user advertises, and what he shares or wishes for publicly; for super users that of everybody. */
export class PromotionList extends Panel {
  override cls = 'promotionList';
  override layout = 'fit' as const;
  override autoRemoveWaiting = false;
  declare viewConfig: Panel['viewConfig'] & { superUser?: boolean };
  declare list: List<ModelPromotionList>;
  /**
   * Belongs to the application and not to this view, so its rows and its filter outlast the list.
   * Opening has to clean up both.
   */
  private readonly store = stores.promotionList;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [createBarButton('my_location.png', text('promo.list.reporting.title'), () => this.showLocations())],
        titleBottom: text('promo.list.promo.title'),
      }),
    );
    sendEventTracking({ page: 'promotionList' });
  }

  override initComponentContent(): void {
    // Rows of an earlier opening, perhaps those of everybody, would otherwise be visible until the
    // answer arrives.
    this.store.removeAll();
    this.list = List.create<List<ModelPromotionList>>({
      store: this.store,
      grouped: true,
      cls: 'ux-list ux-standard-list',
      emptyText: text('no.items.found'),
      deferEmptyText: false,
      itemTpl: drawRow,
      hasSearchField: true,
      searchFieldConfig: {
        searchBarFixed: true,
        fireOnChange: true,
        onInputFunction: (searched) => this.onSearchFieldInput(searched),
      },
    });
    // The index refers to the rows as the store currently shows them, filtered ones left out, and
    // onItemtapAction looks it up there.
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    super.initComponentContent();
  }

  override onViewReady(): void {
    // A filter from an earlier search would still hide rows while the search field is empty again.
    // It is removed before the rows are asked for.
    this.store.clearFilter(true);
    super.onViewReady();
    this.search();
  }

  /**
   * Serves the first loading as well as the refresh after a status change.
   */
  search(): void {
    const { superUser } = this.viewConfig;
    const show = ({ success, searchResults = [] }: PromotionAnswer): void => {
      // Super users get no rows for new entries, since their list is about what others have made.
      // After a failure the old rows stay, but the waiting state ends in both cases.
      if (success) this.store.loadRecords([...searchResults.map(toSorted), ...(superUser ? [] : createTitleRows())]);
      this.setWaiting(false);
    };
    // The last argument lets the request find out whether this view is still the one being looked
    // at.
    requestPromotions({ action: 'search', all: superUser ? 1 : 0 }, show, () => !this.isLeft);
  }

  /** Only rows with these very characters stay; what stands for something new comes back with the next loading. */
  onSearchFieldInput(searched: string): void {
    // getRowText returns small letters, so the searched words must be lowered too: "Bike" finds
    // "my old bike".
    const wanted = searched.toLowerCase();
    // The first condition holds for an empty search as well: all real rows return then, but the
    // title rows stay hidden.
    this.store.filterBy(({ data }) => !data.isTitleEl && getRowText(data).includes(wanted));
    this.list.scroller.scrollTo({ y: 0 });
  }

  // --------------------------------------------------------------------------------------------------------- taps

  onItemtapAction(index: number): void {
    // The store can have been reloaded or filtered since the row was drawn; an index without a row
    // is ignored.
    const row = this.store.getAt(index)?.data;
    if (!row) return;
    this.setActiveElement(index, '', this.list.scroller);
    // Real rows get the option sheet. Title rows carry just enough to tell which form they open:
    // the type for a promotion, and WISH to part wishes from shared items.
    if (!row.isTitleEl) this.changePromotion(row);
    else if (row.TYPE_CD === AD) this.onAddPromotionAction();
    else this.addItem(row.WISH ? 'shareWish' : 'sharePublic');
  }

  onAddPromotionAction(): void {
    openView('panelPromotion', { isNew: true }, { history: this.getWayBack() });
  }

  private addItem(name: 'shareWish' | 'sharePublic'): void {
    lookup('controllerItemForm').newForm({ preDefined: { name }, anim: slideLeft, history: this.getWayBack() });
  }

  private getWayBack(): HistoryEntry {
    // A copy, so that the entry from getHistory stays as it is. The ways out of this list that
    // take a history entry use this one.
    return { ...this.getHistory(), showRendered: false };
  }

  changePromotion(row: Row): void {
    // Cancelling the sheet leads nowhere, so the tapped row would stay marked without this.
    const deselect = (): void => this.list.getSelectionModel().deselectAll();
    const elements = this.createOptions(row);
    const config = { cancel: true, elements, onCancelAction: deselect };
    dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config });
  }

  /**
   * Builds the sheet from top to bottom, so the order of the pushes is the order on the screen. An
   * owner's paused promotion gives delete, edit, preview, positions and activate; the same row
   * gives an administrator delete, decline, back to review, profile, edit, preview and positions.
   */
  private createOptions(row: Row): OptionSheetButton[] {
    const { STATUS_CD: status } = row;
    const isAdministrator = this.viewConfig.superUser === true;
    const change = (key: string, next: PromotionStatus, ui?: string): OptionSheetButton => {
      return { text: text(key), ui, handler: () => this.onChangeStatus(row, next) };
    };
    const options = [change('promo.add.delete.label', DELETED, 'decline')];
    if (isAdministrator) {
      // A state that the row already has isn't offered again.
      if (status !== DECLINED) options.push(change('item.approval.button.decline', DECLINED, 'decline'));
      if (status !== IN_REVIEW) options.push(change('promo.list.status.2', IN_REVIEW, 'decline'));
      options.push({ text: text('item.messages.profile'), handler: () => this.onShowProfile(row.USER_CD) });
    }
    options.push(
      { text: text('promo.list.status.edit'), handler: () => this.openPromotion(row) },
      { text: text('preview'), handler: () => this.previewPromotion(row) },
      { text: text('promo.list.show.positions'), handler: () => this.showLocations(row) },
    );
    const isUndecided = status === IN_REVIEW || status === DECLINED;
    // Approving leads to paused and not to active: it is left to the owner to activate the
    // promotion, where his limit is checked. An owner gets no status choice while his promotion is
    // in review or declined.
    if (isAdministrator && isUndecided) options.push(change('item.approval.button.approve', PAUSED));
    else if (!isAdministrator && status === PAUSED) options.push(change('promo.list.status.activate', ACTIVE));
    else if (!isAdministrator && status === ACTIVE) options.push(change('promo.list.status.pause', PAUSED));
    return options;
  }

  openPromotion(row: Row): void {
    // Only promotions have the form of their own; everything else in the list is an item.
    if (row.TYPE_CD === AD) this.editPromotion(row);
    else this.openPublicItem(row);
  }

  editPromotion(promoObject: Row): void {
    const { superUser } = this.viewConfig;
    const history = this.getWayBack();
    dispatch({ controller: 'controllerAds', action: 'editPromotion', promoObject, superUser, history });
  }

  /** One that the user isn't a member of can only be looked at. */
  openPublicItem({ ITEM_CD }: Row): void {
    const itemObject = lookup('TreeStore').getItem(ITEM_CD);
    if (itemObject) openView('panelItem', { itemObject }, { history: this.getWayBack() });
    else showItemPreview(ITEM_CD);
  }

  previewPromotion(promoObject: Row): void {
    dispatch({ controller: 'controllerAds', action: 'showPreview', promoObject, history: this.getWayBack() });
  }

  onShowProfile(userObject: Code): void {
    showProfile(userObject, this.getWayBack());
  }

  showLocations(row?: Row): void {
    const { superUser } = this.viewConfig;
    // Called without a row by the button in the toolbar; the code is undefined then, and no single
    // promotion is singled out.
    dispatch({ controller: 'controllerAds', action: 'showLocations', superUser, promoCode: row?.AD_CD });
  }

  onChangeStatus({ TYPE_CD, AD_CD: promoCode }: Row, status: PromotionStatus): void {
    // The limit concerns promotions that are to become active. Shared items and wishes, and any
    // other change, pass without it.
    if (status === ACTIVE && TYPE_CD === AD && !this.checkLimit()) return;
    const callback = ({ success }: { success: boolean }): void => {
      // The answer may come after the view is gone, and a new search would then work on a
      // destroyed list.
      if (success && !this.isDestroyed) this.search();
    };
    dispatch({ controller: 'controllerAds', action: 'changeStatus', promoCode, status, callback });
  }

  /** Whether one more promotion may be active. */
  checkLimit(): boolean {
    if (App.config.superUser) return true;
    // A missing setting counts as zero, and zero switches the limit off altogether, even if the
    // user has a number of his own.
    const general = Number(getConfig('promotionLimit') ?? 0);
    // A user's own limit can only raise the general one. With 3 in general and 5 for the user the
    // limit is 5: a fifth promotion may be activated while four are active, a sixth may not.
    const limit = Math.max(general, Number(App.config.userConfig?.promoLimit ?? 0));
    if (general <= 0 || this.store.getCountActivePromotions() < limit) return true;
    alert({
      ui: 'decline',
      title: text('promo.list.promotionLitmit.title'),
      msg: text('promo.list.promotionLitmit.text', [limit]),
    });
    return false;
  }
}

// --------------------------------------------------------------------------------------------------------- the rows

/** Wishes come last, promotions first. */
function getGroup({ WISH, TYPE_CD }: Pick<PromotionRow, 'WISH' | 'TYPE_CD'>): number {
  // WISH is tested first, because a wish has the type of an ordinary item and would otherwise land
  // in the middle group.
  if (WISH) return 0;
  return TYPE_CD === AD ? 2 : 1;
}

/**
 * Joins group and time into one text to sort by. The group has a single digit and stands in front,
 * so the time decides only within a group.
 */
function toSorted(row: PromotionRow): PromotionRow & { sorter: string } {
  return { ...row, sorter: `${getGroup(row)}_${row.LAST_SHOWED}` };
}

/** What can be made stands above what there is: as if it was shown just now. */
function createTitleRows(): object[] {
  // Cuts the ISO time to 19 characters and puts a space for the T, which leaves the date and the
  // time to the second. It has to compare as text with the times of the real rows.
  const time = new Date().toISOString().slice(0, 19).replace('T', ' ');
  const rows = [
    { TYPE_CD: AD, TITLE: text('promo.list.promo.new') },
    { TYPE_CD: PROMOTED_ITEM, TITLE: text('promo.list.public.new') },
    { TYPE_CD: PROMOTED_ITEM, WISH: 1, TITLE: text('app.wishlist.newWish') },
  ] as const;
  // The first two rows have no WISH, so a zero is put in before the row is spread; the wish row
  // overrides it. The groups come out as 2, 1 and 0, one new entry at the head of each.
  return rows.map((row) => ({ ...row, isTitleEl: true, sorter: `${getGroup({ WISH: 0, ...row })}_${time}` }));
}

/**
 * Gathers what a search looks through. Promotions add the button's text, the target and the words
 * from their link; for items these are undefined and drop out, which leaves the title.
 */
function getRowText(row: Row): string {
  const { click, text: words } = row.TYPE_CD === AD ? readLink(row) : {};
  return [row.TITLE, click?.button?.text, click?.target, words?.value].filter(Boolean).join(' ').toLowerCase();
}

function drawRow(row: Row): Markup {
  const { isTitleEl, TITLE, LAST_SHOWED, AD_SHOWED: shown, AD_TAPPED: tapped } = row;
  const time = LAST_SHOWED && getSimpleTime(LAST_SHOWED, { yesterdayTime: true });
  // Guards the division: a row that was not shown yet, or a title row without counts, gives 0.
  // With 30 shown and 7 tapped it is 23%.
  const rate = shown > 0 ? Math.round((tapped / shown) * 100) : 0;
  const counts = `${text('promo.list.showed')} ${shown}, ${text('promo.list.tapped')} ${tapped} (${rate}%)`;
  // Title rows get neither status nor counts, so the text with their undefined numbers is built
  // but not drawn.
  const lines = isTitleEl ? [] : [drawStatus(row), markup`<div class="ux-standard-list-text">${counts}</div>`];
  return markup`<div class="ux-standard-list-item-wrapper">
    ${drawPicture(row)}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${TITLE}</div>
        <div class="ux-standard-list-time">${time}</div></div>
      ${lines.map((line) => markup`<div class="ux-standard-list-line">${line}</div>`)}
    </div><div class="option_narrow"></div></div>`;
}

function drawPicture({ REFERENCE, TYPE_CD }: Row): Markup {
  // Promotions and items keep their small pictures in different folders. A row without a picture,
  // as the title rows are, shows the plus sign.
  const folder = TYPE_CD === AD ? 'kvi/ad/small/' : 'kvi/item/small/';
  const address = REFERENCE ? getUrl(folder + encodeURIComponent(REFERENCE)) : getImageUrl('bigPlus.png');
  return markup`<div class="ux-standard-list-picture"><img src="${address}" alt="" loading="lazy"></div>`;
}

/**
 * Classes for the status mark. Declined shares the look of "in review" and adds a class of its
 * own.
 */
const LOOKS: Record<number, string> = {
  [ACTIVE]: 'online',
  [IN_REVIEW]: 'check',
  [PAUSED]: 'offline',
  [DECLINED]: 'check declined',
};

function drawStatus({ STATUS_CD, MESSAGE }: Row): MarkupValue {
  const look = LOOKS[STATUS_CD];
  // A status without a look here draws nothing, so a new status must be entered above to become
  // visible.
  if (!look) return '';
  // The message is shown as the reason only for a declined row; in other states it stays out of
  // the list even if there is one.
  const reason = STATUS_CD === DECLINED && MESSAGE ? `: ${MESSAGE}` : '';
  const status = text(`promo.list.status.${STATUS_CD}`);
  return markup`<span class="promotionStatus ${look}"></span><div class="ux-standard-list-text">${status}${reason}</div>`;
}

registerView('panelPromotionList', PromotionList);
