/*
 * Leads a user from choosing a kind of item through its first form to the saved item, and opens
 * the form of an existing one. A choice in showSuggestions ends in newForm, which hands the first
 * step a fresh item together with a clone to compare with; editItem does the reverse, giving the
 * tree's item as the original and a clone to edit. A save goes to saveItem and, for a new item, on
 * to jumpToView, which rebuilds the view history. What is edited travels in viewConfig, not in the
 * controller.
 */
import './item-kinds.css';
import { slideLeft } from '../base/animation.ts';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, isRegistered, lookup, register } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { openView, openViewByName, type ViewConfigOf } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { getLocalConfig } from '../core/local-config.ts';
import { type MemberEntry, SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { Item } from '../model/item.ts';
import type { HistoryEntry, ViewRequest } from '../shell/view-request.ts';
import type { FloatingList } from '../toolkit/floating-list.ts';
import { getKindSettings, type Kind, type KindName, listKinds } from './item-kinds.ts';
import { type SavedItem, type SaveRequest, saveItem } from './save-item.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerItemForm: ItemFormController;
  }
}

interface SuggestionOptions {
  /** The list is for somebody who has just signed up. */
  startup?: boolean;
  /** With `startup` the home list is shown below what is chosen. */
  viewConfig?: ViewConfig;
  history?: HistoryEntry;
  /** Runs when the user has picked a row. */
  callback?: () => void;
}

interface NewFormOptions extends Pick<ViewRequest, 'onViewActivated' | 'anim' | 'history'> {
  preDefined: { name: KindName };
  /** Fields of the first step that a tenant says otherwise. */
  overwrites?: object;
}

interface ItemFormRequest extends Pick<ViewRequest, 'data' | 'anim' | 'history'> {
  config: { viewConfig: ViewConfigOf<'panelItemForm'> };
}

interface SaveOptions extends SaveRequest {
  /** Runs when all is saved. */
  callback?: () => void;
}

/** A tenant whose members only ever add one kind of thing. */
interface TenantKind {
  code: Code;
  preDefined?: object;
}

/** Makes, changes and saves items. */
export class ItemFormController {
  // ------------------------------------------------------------------------------------------------- new items

  /** Offers what can be added. */
  showSuggestions({ startup = false, viewConfig = {}, history, callback }: SuggestionOptions): void {
    const kinds = listKinds(startup);
    // The choice is skipped if the tenant lists exactly one kind and listKinds has its code. With
    // an empty list only is undefined, with two entries others has a length of 1, and both show
    // the list. A set viewConfig.startup keeps the list as well. The shortcut doesn't run
    // callback, as no row was picked.
    const [only, ...others] = (MandantConfig.getConfigValue('newItemList') ?? []) as TenantKind[];
    const tenantKind = others.length === 0 && kinds.find(({ code }) => only && sameCode(code, only.code));
    if (only && tenantKind && !viewConfig.startup) {
      this.newForm({ preDefined: { name: tenantKind.id }, overwrites: only.preDefined, history });
      return;
    }
    const store = Store.create<Store>({ model: DataRecord });
    store.add(...kinds);
    // The home list is opened before the form, so that the form ends up as the view on top. For
    // shareCheckout no form follows: with viewConfig.startup the home list stays, otherwise the
    // sheet just closes.
    const onListTap = (panel: FloatingList, { data }: DataRecord): void => {
      callback?.();
      panel.hide(true);
      const { id } = data as unknown as Kind;
      if (viewConfig.startup) this.showHome(id);
      if (id !== 'shareCheckout') this.newForm({ preDefined: { name: id }, history });
    };
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm' },
      messages: {
        title: { text: text(startup ? 'letsgo' : 'app.newItemForm1.title') },
        text: startup ? text('entry.first.action') : '',
        hideOnMaskTap: false,
        hasOKButton: false,
        buttonConfig: startup ? [] : [{ text: text('cancel') }],
        list: { store, cls: 'itemKinds', itemTpl: drawKind, onListTap },
      },
    });
  }

  /** Somebody new gets to the home list first, and without the sample when he knows what he wants. */
  private showHome(kind: KindName): void {
    openView('panelItems', { newUser: kind === 'shareCheckout' }, { anim: false, history: false });
    // The sample is removed for shareCosts alone; for another kind, or if the tree has no sample,
    // nothing is deleted.
    const sample = kind === 'shareCosts' && lookup('TreeStore').getItem(SAMPLE_ITEM_CODE);
    if (sample) lookup('itemOperations').deleteItem(sample, () => {}, true);
  }

  /** Opens the first step for a new item. */
  newForm({ preDefined: { name }, overwrites, onViewActivated, anim, history }: NewFormOptions): void {
    const item = createItem(name);
    // The clone is made after the kind's settings are in, so both items start with them. The name
    // stands last so that overwrites can't change the kind: { name: 'x', info: 'y' } for
    // shareCosts still gives name 'shareCosts', with info 'y'.
    const viewConfig = {
      newItem: true,
      itemObject: item,
      originalItem: item.clone(),
      preDefined: { ...overwrites, name },
    };
    openView('panelNewItemForm1', viewConfig, {
      anim: anim ? slideLeft : false,
      history: history ?? false,
      onViewActivated,
    });
  }

  // --------------------------------------------------------------------------------------------------- saving

  save({ callback, ...request }: SaveOptions): void {
    // Read before the request, as the answer comes later and the item may have changed by then.
    const isPublic = request.item.getConfig('isPublic') > 0;
    saveItem(request, (saved) => {
      // A new item is shown first, unless the user has left the screen meanwhile. Then hasPictures
      // decides: if it is false, callback isn't run, and it is that callback which would have
      // given the settings form a new copy and reset pictureChanged.
      if (saved.isNew && !request.view.isLeft) this.showNewItem(saved, isPublic);
      if (saved.hasPictures) {
        callback?.();
        return;
      }
      // A form that stays keeps the pictures, so that they can be sent again.
      request.view.saveButton?.setLoading(false);
      const title = text('general.server.error.title');
      alert({ title, msg: text('general.error.pictures.text'), ui: 'decline', force: true });
    });
  }

  private showNewItem({ itemCode }: SavedItem, isPublic: boolean): void {
    // Number lets '1' and 1 count alike.
    const needsApproval = isPublic && Number(App.config.publicItemsNeedApproval) === 1;
    this.jumpToView({ jumpToView: needsApproval ? 'panelItem' : 'panelItemUsers', itemCode });
    if (!needsApproval) return;
    alert({
      title: text('public.item.approval.open.title'),
      msg: text('public.item.approval.open.msg'),
      // The screen may still be on its way.
      force: true,
    });
  }

  /** Shows a saved item: its members, to invite others, or another of its screens. */
  jumpToView({ jumpToView, itemCode }: { jumpToView: string; itemCode: Code }): void {
    const itemObject = lookup('TreeStore').getItem(itemCode);
    const history = lookup('StoreViewHistory');
    // The way back starts anew: the old entries have to go first, then the home list is put in
    // with the item marked, so that going back leads there and not into the form.
    history.clearHistory();
    if (!itemObject) {
      // It comes with the next synchronisation.
      openView('panelItems', {}, { history: false });
      return;
    }
    history.add({ view: 'panelItems', config: { viewConfig: { activeIcon: itemCode } } });
    const viewConfig = { itemObject };
    if (jumpToView === 'panelItemUsers' && isRegistered('itemUsers')) {
      lookup('itemUsers').showItemUsers({
        item: itemObject,
        admin: true,
        autoAdd: true,
        history: { view: 'panelItem', config: { viewConfig } },
      });
      return;
    }
    // Without the module itemUsers the item's own screen takes the place of its members:
    // 'panelItemUsers' becomes 'panelItem', while another name is opened as it is.
    const view = jumpToView === 'panelItemUsers' ? 'panelItem' : jumpToView;
    openViewByName(view, viewConfig, { data: itemObject, history: false });
  }

  // -------------------------------------------------------------------------------------------- the item's form

  editItem({ item, ...request }: { item: Item } & Pick<ViewRequest, 'data' | 'anim' | 'history'>): void {
    // The form changes the clone, so leaving it without saving doesn't touch the tree's item.
    this.showItemForm({ config: { viewConfig: { originalItem: item, itemObject: item.clone() } }, ...request });
  }

  showItemForm({ config, data, anim, history }: ItemFormRequest): void {
    openView('panelItemForm', config.viewConfig, { data, anim: anim ?? false, history: history ?? false });
  }
}

function createItem(kind: KindName): Item {
  const item = new Item();
  const { myUserCode } = App.config;
  // If the tree doesn't know the user, the new item's first member has an empty name and no
  // picture.
  const me = lookup('TreeStore').getUser(myUserCode);
  item.setUser({
    userCode: myUserCode as MemberEntry['userCode'],
    name: me?.name ?? '',
    picture: me?.picture ?? null,
    online: 1,
    invitation_accepted: true,
    request_accepted: true,
    costsReceiver: 1,
    admin: 1,
    objectDirty: false,
    messages: null,
  });
  // The local configuration comes later in the spread and so wins over the kind: { a: 1, b: 1 }
  // with { b: 2 } sets a to 1 and b to 2.
  for (const [name, value] of Object.entries({ ...getKindSettings(kind), ...getLocalConfig('itemForm') })) {
    item.setConfig(name, value, true);
  }
  return item;
}

function drawKind({ title, info, picture }: Kind): Markup {
  return markup`<div class="ux-standard-list-item-wrapper"><div class="ux-standard-list-picture"><img src="${picture}" alt=""></div>
    <div class="ux-standard-list-content"><div class="ux-standard-list-title">${title}</div>${
      info && markup`<div class="ux-standard-list-text">${info}</div>`
    }</div><div class="option_narrow"></div></div>`;
}

register('controllerItemForm', new ItemFormController());
