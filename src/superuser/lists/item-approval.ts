/*
 * Lets an administrator approve, decline or make private the items that wait, or move them to
 * another category. The rows come from searchFn or ready-made from listItems, and end up in the
 * store that the list shows. Selecting rows enables the buttons, whose handlers all end in send,
 * which passes the decision on through TreeStore. When it has gone through, search fetches what
 * still waits. Waiting is switched on and off by hand here, so each path that starts it must also
 * end it.
 */
import '../../toolkit/select-box.css';
import './item-approval.css';
import { Button } from '../../base/button.ts';
import { sameCode } from '../../base/code.ts';
import { type Markup, markup } from '../../base/markup.ts';
import type { ViewConfig } from '../../base/panel-lifecycle.ts';
import { type DataOf, DataRecord, textField } from '../../base/record.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { BaseToolbar } from '../../base/toolbar.ts';
import { registerView } from '../../base/views.ts';
import type { Category } from '../../components/categories/categories.ts';
import { showSelection } from '../../components/categories/category-selection.ts';
import { showItemPreview } from '../../components/item-preview/show-item-preview.ts';
import { drawItemPicture } from '../../components/member-row.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { APPROVE, DECLINE, MAKE_PRIVATE, SAMPLE_ITEM_CODE } from '../../core/protocol.ts';
import { text, textMarkup } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';
import { sendEventTracking } from '../../core/usage.ts';
import type { Item } from '../../model/item.ts';
import type { SwipeButton } from '../../model/list-records.ts';
import { PagedStore } from '../../model/paged-store.ts';
import { shareStore } from '../../model/shared-stores.ts';
import type { Params } from '../../net/request.ts';
import { createBackButton, createBarButton } from '../../toolkit/bar-button.ts';
import type { FloatingPanel } from '../../toolkit/floating-panel.ts';
import { List } from '../../toolkit/list.ts';
import { ListPagingPlugin } from '../../toolkit/list-paging.ts';
import { Panel } from '../../toolkit/panel.ts';
import { type Title, Toolbar } from '../../toolkit/title-toolbar.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemApproval: ViewItemApproval;
  }
}

const fields = {
  name: textField(),
  info: textField(),
  code: textField(),
  group: textField(),
  sortAndGroupBy: textField(),
  picture: textField(),
};

interface Extras {
  /** The address of its category's sign. */
  titleImage?: string;
  swipeConfig?: SwipeButton[];
}

class ModelItemApproval extends DataRecord<DataOf<typeof fields> & Extras> {
  static override readonly fields = fields;
}

type Row = ModelItemApproval['data'];

/**
 * Shared by the store and the paging plugin, which have to count in pages of the same size.
 */
const PAGE_SIZE = 25;

class ItemApprovalStore extends PagedStore<ModelItemApproval> {
  override model = ModelItemApproval;
  override sorters = [{ property: 'sortAndGroupBy' }];
  override pageSize = PAGE_SIZE;

  /**
   * The heading comes from group, but the order from sortAndGroupBy. The rows have to bring both
   * in accord for a group to stay in one piece.
   */
  override getGroupString({ data }: ModelItemApproval): string {
    return data.group;
  }
}

/** What waited when somebody looked last. */
const ItemApproval = shareStore(ItemApprovalStore.create());

interface FoundItems {
  success: boolean;
  itemsToApprove?: object[];
}

interface ApprovalConfig extends ViewConfig {
  approvalType: 'approveItem';
  /** Finds what waits. Without it, the screen is about the items in `listItems`. */
  searchFn?: (callback: (answer: FoundItems) => void) => void;
  hasSyncButton?: boolean;
  title?: Title;
  itemObject?: Item;
  listItems?: object[];
}

/** Users don't choose these themselves. */
const ADDITIONAL_CATEGORIES = [8, 10];

/** Items that strangers shall find: somebody looks at them and decides. */
export class ViewItemApproval extends Panel {
  override layout = 'fit' as const;
  override autoRemoveWaiting = false;
  declare viewConfig: ApprovalConfig;
  declare list: List<ModelItemApproval>;
  private store!: ItemApprovalStore;
  private refreshButton?: Button;
  private buttons!: Record<'approve' | 'decline' | 'category', Button>;
  private hasSearched = false;

  protected override initComponent(): void {
    super.initComponent();
    const { title, itemObject, hasSyncButton, searchFn } = this.viewConfig;
    // What waits must not give way to the one item that somebody looks at.
    this.store = searchFn ? ItemApproval : ItemApprovalStore.create();
    // Without a title in the configuration, the item's name stands on top; with no item either,
    // that line stays empty.
    const { top, bottom } = title ?? { top: itemObject?.name, bottom: text('item.approval.title') };
    if (hasSyncButton) this.refreshButton = createBarButton('refresh.png', text('refresh'), () => this.search());
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: this.refreshButton ? [this.refreshButton] : [],
        titleTop: top ?? '',
        titleBottom: bottom ?? '',
        additionalItems: [this.createActions()],
      }),
    );
    sendEventTracking({ page: 'itemUsersForm' });
  }

  private createActions(): BaseToolbar {
    // Buttons start disabled, as nothing is selected yet; updateButtons enables them with the
    // first selected row.
    const create = (label: string, ui: string, handler: (button: Button) => void): Button =>
      Button.create({ text: text(label), ui, disabled: true, handler });
    // The order of the keys is the order in the toolbar, because the items are taken with
    // Object.values.
    this.buttons = {
      approve: create('item.approval.button.approve', 'confirm', (button) => this.decide(APPROVE, button)),
      decline: create('item.approval.button.decline', 'decline', (button) => this.askForReason(button)),
      category: create('category', '', (button) => this.chooseCategory(this.getSelected(), button)),
    };
    return BaseToolbar.create({ cls: 'approvalActions', items: Object.values(this.buttons) });
  }

  override initComponentContent(): void {
    const { store } = this;
    const { listItems } = this.viewConfig;
    // Search also keeps its rows in listItems, so content built again from the same configuration
    // starts with them.
    if (listItems) store.initData(undefined, listItems);
    this.list = List.create<List<ModelItemApproval>>({
      store,
      grouped: true,
      simpleSelect: true,
      cls: 'ux-list ux-standard-list ux-noSelectionBackground',
      itemTpl: drawRow,
      plugins: [new ListPagingPlugin({ autoPaging: true, showItems: PAGE_SIZE })],
    });
    this.list.addListener({
      itemtap: (_list, index, _row, _event, button) => this.onItemtapAction(store.getAt(index), button),
      itemtaphold: (_list, index) => showItemPreview(store.getAt(index)?.data.code ?? '', { showUserCount: true }),
      selectionchange: () => this.updateButtons(),
      // Replacing the rows can change what is selected, so the buttons are checked after a refresh
      // too.
      refresh: () => this.updateButtons(),
    });
    this.add(this.list);
    super.initComponentContent();
  }

  private getSelected(): Row[] {
    return this.list.getSelectedRecords().map(({ data }) => data);
  }

  private updateButtons(): void {
    for (const button of Object.values(this.buttons)) button.setDisabled(this.list.getSelectionCount() === 0);
  }

  override onViewReady(): void {
    super.onViewReady();
    // The shared store may still hold rows from an earlier visit; they are shown as they are,
    // without a new search. The other branch has to end the waiting, since autoRemoveWaiting is
    // off.
    if (this.viewConfig.searchFn && !this.hasSearched && this.store.getRawCount() === 0) this.search();
    else this.setWaiting(false);
  }

  search(): void {
    const { searchFn } = this.viewConfig;
    // Handlers call this after a decision in either kind of screen. One made from listItems has
    // nothing to ask, so its rows stay.
    if (!searchFn) return;
    this.setWaiting(true);
    this.refreshButton?.setTurning(true);
    // An answer without itemsToApprove counts as an empty list.
    searchFn(({ success, itemsToApprove = [] }) => {
      if (this.isDestroyed) return;
      this.refreshButton?.setTurning(false);
      if (success) {
        // Set only on success, so after a failure the view asks again when it is next shown with
        // an empty store.
        this.hasSearched = true;
        this.list.emptyText = text('contacts.email.noEmailContacts');
        this.list.scroller.scrollTo({ y: 0 }, true);
        // The rows are copied, not changed, and each copy gets its own swipe buttons, on which
        // onItemtapAction and drawRow depend.
        this.viewConfig.listItems = itemsToApprove.map((row) => ({ ...row, swipeConfig: createSwipeButtons() }));
        this.store.initData(undefined, this.viewConfig.listItems);
      } else this.list.setEmptyText(text('general.server.error.text'));
      this.setWaiting(false);
    });
  }

  /**
   * Only the swipe buttons act here, and on the tapped row alone, whatever is selected. A plain
   * tap brings no button name and is left to the list's selection.
   */
  private onItemtapAction(record?: ModelItemApproval, button?: string): void {
    if (!record) return;
    if (button === 'showItem') showItemPreview(record.data.code);
    if (button === 'category') this.chooseCategory([record.data]);
  }

  // ------------------------------------------------------------------------------------------------ what is decided

  private isSample(): boolean {
    // More than a question: for the sample item this shows a message and leaves the screen, so a
    // caller must stop when it gets true.
    if (!sameCode(App.config.activeItemCode, SAMPLE_ITEM_CODE)) return false;
    alert({ title: textMarkup('app.demo.save.title'), msg: textMarkup('app.demo.save.msg') });
    this.onBackAction();
    return true;
  }

  private askForReason(button: Button): void {
    // Checked before the prompt opens, so that nobody types a reason in vain; decide checks again,
    // as approving comes there directly.
    if (this.isSample()) return;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm' },
      messages: {
        title: { text: text('item.approval.button.decline') },
        text: text('superUser.declineReason'),
        textbox: true,
        hideOnMaskTap: false,
        buttonConfig: [
          {
            name: 'OK',
            text: text('item.approval.button.decline'),
            ui: 'decline',
            // The panel may have no textarea; the reason is then undefined and becomes an empty
            // string through the default in decide.
            callback: (panel) => this.decide(DECLINE, button, (panel as FloatingPanel).textarea?.getValue()),
          },
          { name: 'PRIVATE', text: text('superUser.makePrivate'), callback: () => this.decide(MAKE_PRIVATE, button) },
          { name: 'CANCEL', text: text('back') },
        ],
      },
    });
  }

  private decide(approvalCode: number, button: Button, reason = ''): void {
    // The prompt for a reason can outlive the view, whose list must not be read after that.
    if (this.isDestroyed || this.isSample()) return;
    const params = { action: this.viewConfig.approvalType, approvalCode, reason };
    // The selection is read now, not when the prompt was opened. After a failure there is no
    // search, so the rows stay for another try.
    this.send(params, this.getSelected(), button, (success) => success && this.search());
  }

  /**
   * The rows are fixed when the chooser opens. From a swipe button there is just one row and no
   * toolbar button, hence the optional parameter.
   */
  private chooseCategory(rows: Row[], button?: Button): void {
    this.setWaiting(true);
    button?.setLoading(true);
    // With callOnCancel, the callback also comes without a category when the user gives up.
    // Otherwise the waiting begun above would never end.
    showSelection({
      callOnCancel: true,
      chooserOptions: { additionalCats: ADDITIONAL_CATEGORIES },
      callback: (category?: Category) => {
        if (this.isDestroyed) return;
        if (category) {
          this.send({ action: 'category', cat: category.catId }, rows, button, () => this.search());
          return;
        }
        this.endWaiting(button);
      },
    });
  }

  private endWaiting(button?: Button): void {
    button?.setLoading(false);
    this.updateButtons();
    this.setWaiting(false);
  }

  private send(params: Params, rows: Row[], button: Button | undefined, done: (success: boolean) => void): void {
    this.setWaiting(true);
    button?.setLoading(true);
    // Only code and group are sent for each row. One row with code 12 in group A gives
    // [{"code":"12","group":"A"}], and no rows give [].
    const approvalItems = JSON.stringify(rows.map(({ code, group }) => ({ code, group })));
    lookup('TreeStore').synchronize({
      url: 'itemData',
      params: { ...params, approvalItems },
      callbackFunction: ({ success }) => {
        if (this.isDestroyed) return;
        // The waiting must end before done runs: done may start a search, which sets the waiting
        // anew, and the reverse order would clear it while that search is still under way.
        this.endWaiting(button);
        done(success);
      },
    });
  }
}

function createSwipeButtons(): SwipeButton[] {
  const icon = getImageUrl('cat_nothing.png');
  return [
    { name: 'showItem', text: text('superUser.showItem'), icon, style: { background: 'rgb(220, 220, 220)' } },
    { name: 'category', text: text('category'), icon, style: { background: 'rgb(248, 75, 28)' } },
  ];
}

function drawRow({ name, info, picture, titleImage, swipeConfig }: Row): Markup {
  // The swipe sign appears only on rows with a swipeConfig. Those that search loads have one; rows
  // passed in as listItems must bring their own. An empty info gives way to a standard text.
  return markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox"></span>${drawItemPicture(picture, name)}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line">${titleImage && markup`<span class="approvalCategory" data-mask="${titleImage}"></span>`}
        <div class="ux-standard-list-title">${name}</div></div>
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${info || text('noInfo')}</div></div>
    </div>${swipeConfig && markup`<div class="ux-list-button ux-list-button-swipeIndicator"></div>`}</div>`;
}

registerView('panelItemApproval', ViewItemApproval);
