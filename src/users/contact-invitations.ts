/*
 * Lists the device's contacts, lets the user search and mark several of them, and invites those to
 * the active item. The list shows the shared `stores.contacts`, which `showInStore` fills from
 * `contacts.deviceContacts` when the content is built and again during a sync. The search filters
 * that same store, so the filter would outlast the screen if `doBackAction` didn't clear it. Marks
 * reach the button through `countMarked`, and a press hands the marked records to
 * `inviteToActiveItem` of the base class.
 */
import { type Markup, markup } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { drawPersonPicture } from '../components/member-row.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import type { ModelContacts } from '../model/list-records.ts';
import { stores } from '../model/list-stores.ts';
import { User } from '../model/user.ts';
import { createBackButton, createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { type Title, Toolbar } from '../toolkit/title-toolbar.ts';
import { contacts, showInStore } from './contacts.ts';
import { hasDeviceContacts } from './contacts-button.ts';
import { InvitationScreen } from './invitation-screen.ts';

/**
 * Merges the view into the shared `Views` interface, as the type side of the `registerView` call
 * below.
 */
declare module '../base/views.ts' {
  interface Views {
    panelItemUsersForm: ViewItemUsersForm;
  }
}

export interface InvitationConfig {
  /** The active item. */
  itemObject?: Item;
  title?: Title;
}

/**
 * A given title replaces both default lines at once: with `{ top: 'Van' }` the bottom line is
 * empty, not the default text. Without a title, the item's name stands on top, or nothing if there
 * is no item.
 */
export function getInvitationTitle({ itemObject, title }: InvitationConfig): { titleTop: string; titleBottom: string } {
  const { top = '', bottom = '' } = title ?? { top: itemObject?.name, bottom: text('item.user.add.title') };
  return { titleTop: top, titleBottom: bottom };
}

const INDEXED = 20;

/** Invites several contacts of the device to the active item. */
export class ViewItemUsersForm extends InvitationScreen {
  override layout = 'fit' as const;
  declare viewConfig: InvitationScreen['viewConfig'] & InvitationConfig;
  declare list: List<ModelContacts>;
  private readonly syncButton = createBarButton('refresh.png', text('app.demo.viewServerUser2.title'), () =>
    this.onContactSync(),
  );

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: hasDeviceContacts() || App.config.superUser ? [this.syncButton] : [],
        ...getInvitationTitle(this.viewConfig),
      }),
    );
    sendEventTracking({ page: 'itemUsersForm' });
  }

  /**
   * The store is filled before the list is created on it, so the list starts with the contacts
   * known now. If none were read yet, the store is loaded with no records and the empty text
   * applies.
   */
  override initComponentContent(): void {
    showInStore();
    this.list = List.create<List<ModelContacts>>({
      store: stores.contacts,
      cls: 'ux-list ux-standard-list ux-standard-list-small ux-noSelectionBackground',
      grouped: true,
      indexBar: true,
      multiSelect: true,
      simpleSelect: true,
      clearSelectionOnDeactivate: false,
      hasSearchField: true,
      searchFieldConfig: {
        indexLimit: INDEXED,
        fireOnChange: true,
        onInputFunction: (searched) => this.search(searched),
      },
      emptyText: text('contacts.email.noEmailContacts'),
      deferEmptyText: false,
      itemTpl: drawContact,
    });
    this.add(this.list);
    this.addDocked(this.createInviteBar());
    // The cast changes the type alone: `countMarked` needs just the selection count and the
    // `selectionchange` event, whatever the records hold.
    this.countMarked(this.list as unknown as List);
    super.initComponentContent();
  }

  /** Each word stands in the name or in the address. Two blanks, or one at the end: a word is still to come. */
  private search(searched: string): void {
    // An empty field must give no words at all, because `every` then accepts each record and all
    // contacts return. Splitting '' would give [''], and the next line would keep the old filter.
    const words = searched ? searched.toLocaleLowerCase().split(' ') : [];
    // The filter set before stays in place. A blank at the start does the same: ' olga' splits
    // into '' and 'olga'.
    if (words.includes('')) return;
    if (searched) this.list.setGrouped(false);
    stores.contacts.filterBy(({ data: { name, email = '' } }) =>
      words.every((word) => [name, email].some((value) => value.toLocaleLowerCase().includes(word))),
    );
  }

  /**
   * `force` has the device read again although contacts are known. The callback gets false when
   * the device refuses, when it holds more than 1000 contacts or when the service reports a
   * failure.
   */
  private onContactSync(): void {
    const { syncButton } = this;
    syncButton.setTurning(true);
    dispatch({
      controller: 'controllerContacts',
      action: 'sync',
      force: true,
      callback: (success) => {
        // The answer can come after the screen was closed, when its button and list must no longer
        // be touched.
        if (this.isDestroyed) return;
        syncButton.setTurning(false);
        if (!success) return;
        // An empty list means that the service knows none of the addresses. While no list was ever
        // received the value is undefined, and no alert appears.
        if (contacts.serverContacts?.length === 0) {
          const key = 'alert.contacts.noContactsMatched';
          alert({ title: text(`${key}.title`), msg: text(`${key}.msg`) });
        }
        // The sync has loaded new records into the store, so what stands in the search field is
        // applied to them again.
        this.search(this.list.searchField?.getValue() ?? '');
      },
    });
  }

  protected override onSelectionSuccess(): void {
    // The address goes out as `id`, the field by which an invited person is named. The account's
    // code goes along where one is known.
    const chosen = this.list.getSelectedRecords().map(({ data }) => data);
    this.inviteToActiveItem(chosen.map(({ name, email, userCode }) => ({ name, id: email, userCode })));
  }

  /** The next one finds everybody. */
  override doBackAction(refresh?: boolean, skipHandler?: boolean): void {
    stores.contacts.clearFilter(true);
    super.doBackAction(refresh, skipHandler);
  }
}

function drawContact({ name, email, userCode, picture }: ModelContacts['data']): Markup {
  // A picture is drawn only for a contact with an account; the `User` is made just to ask it for
  // that picture.
  const image = userCode && new User(userCode, name, picture).getPicture();
  return markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox"></span>${image && drawPersonPicture(image)}<div class="ux-standard-list-content">
    <div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div></div>
    <div class="ux-standard-list-line"><div class="ux-standard-list-text">${email}</div></div>
  </div></div>`;
}

registerView('panelItemUsersForm', ViewItemUsersForm);
