/*
 * Builds the settings screen of an item out of two objects in viewConfig: itemObject, the copy
 * that rows and pages change, and originalItem, the item in the tree. Comparing the two decides
 * whether the save button is visible, whether a change from outside may reload the form, and
 * whether certain actions on the stored item may run. Saving goes through controllerItemForm;
 * after a success a fresh clone replaces the copy and refreshView makes the rows again from it.
 * Handlers that can run later therefore read this.item or this.original at that moment.
 */
import '../toolkit/form-page.css';
import './pages/settings-page.css';
import { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { cssUrl } from '../base/dom.ts';
import { markup } from '../base/markup.ts';
import { dispatch, isRegistered, lookup, registered } from '../base/registry.ts';
import { hasView, openView, registerView, type ViewName } from '../base/views.ts';
import { EXPENSES } from '../components/categories/categories.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { getVisibilityName } from '../components/map/visibility.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { getFirstLetter } from '../core/helpers.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { type CropInfo, EMPTY_IMAGE } from '../model/image.ts';
import type { Item } from '../model/item.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import type { RowImage } from '../toolkit/row-image.ts';
import type { ItemFormConfig, ItemFormPage } from './item-form-page.ts';
import { createModuleRow, modulePages, openPage } from './module-row.ts';
import { getChangedFiles } from './save-item.ts';
import { getWishFieldSet } from './wish-settings.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemForm: FormItem;
  }
}

/** Pixels of its side. */
const TITLE_PICTURE = 56;

/** An item's settings, one row for each group of them. What is changed is changed in a copy until it is saved. */
export class FormItem extends ItemScreen {
  override cls = 'formPage';
  override scroll = 'vertical' as const;
  declare viewConfig: ItemFormConfig;
  saveButton!: Button;
  /**
   * Kept so that onItemChanged can hide these rows without building the form again; undefined for
   * somebody who doesn't get them.
   */
  private ownerRows?: FieldSet;

  private get item(): Item {
    return this.viewConfig.itemObject;
  }

  /** The tree may have made it anew since the form was opened. */
  private get original(): Item {
    const { viewConfig } = this;
    // Writes what it finds back into viewConfig, which the pages share. If the tree no longer has
    // the item, the last known one stays.
    viewConfig.originalItem = lookup('TreeStore').getItem(viewConfig.itemObject.itemCode) ?? viewConfig.originalItem;
    return viewConfig.originalItem;
  }

  private get isOwner(): boolean {
    // Asks the original, since the copy can still name the former owner after the item has changed
    // hands.
    return sameCode(this.original.userCode, App.config.myUserCode);
  }

  protected override initComponent(): void {
    super.initComponent();
    // Puts the saving into the shared configuration, so that a page can save the whole copy. The
    // page passes itself as view, and its own button gets busy.
    this.viewConfig.saveFn = (view, callback) => save(view, callback);
    this.saveButton = Button.create({
      name: 'userFormSaveButton',
      text: text('save'),
      ui: 'confirm',
      hidden: true,
      handler: () => void this.onSaveAction(),
    });
    this.addTitleBar(text('item.edit.itemConfig'), this.saveButton);
    sendEventTracking({ page: 'itemForm' });
  }

  protected override getItemName(): string {
    return this.item.name;
  }

  /**
   * By another administrator, or by the user himself, who has got no answer. What he has changed here, or is about to
   * choose, stays as he sees it.
   */
  protected override onItemChanged(): void {
    // Reloading needs three things: the form is ready, it is the active view and nothing is
    // unsaved. Otherwise the rows stay as they are, except that those of the owner are hidden once
    // somebody else owns the item.
    const isOnTop = this.viewReady && registered('controllerViews')?.getActiveParams()?.viewObject === this;
    if (isOnTop && !this.hasUnsavedValues()) this.reloadItem();
    else if (!this.isOwner) this.ownerRows?.hide();
  }

  override initComponentContent(): void {
    this.buildRows();
    this.listenTo(this.original, 'transferWish', () => this.reloadItem());
    super.initComponentContent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('app.demo.viewItemForm.title') },
        text: textMarkup('app.demo.viewItemForm1.msg'),
        instructionKey: 'viewItemForm1',
      },
    });
  }

  // ----------------------------------------------------------------------------------------------- the rows

  private buildRows(): void {
    this.ownerRows = this.createOwnerRows();
    const groups = [
      FieldSet.create({ items: this.createTitle() }),
      this.createWish(),
      FieldSet.create({ title: text('item.edit.options'), items: this.createOptions() }),
      FieldSet.create({ items: this.createPeople() }),
      this.createBalance(),
      this.ownerRows,
    ];
    // A group can be undefined, such as the wish of an ordinary item, or empty, such as the people
    // when none of their rows is available; neither gets a place in the form.
    this.add(...groups.filter((group): group is FieldSet => group !== undefined && group.items.length > 0));
    this.followCopy();
  }

  /** The copy is another one after every save. */
  private followCopy(): void {
    // Has to run again for a new copy, which buildRows sees to: a listener on the old copy
    // wouldn't hear what is edited in the new one.
    this.listenTo(this.item, 'configChange', () => this.updateSaveButton());
    this.updateSaveButton();
  }

  private createTitle(): Component[] {
    const { item } = this;
    const picture = item.getPicture();
    // There are three cases: a picture with cropInfo goes through cutOut, one without is shown as
    // it is, and without a picture the first letter of the name takes its place.
    const cropInfo = item.getDisplayPic()?.reference.cropInfo;
    return [
      TextFieldOption.create({
        id: 'itemFormTitle',
        label: item.name,
        subLabel: item.info,
        big: true,
        hasNarrow: true,
        image: picture && cropInfo ? cutOut(picture, cropInfo) : picture,
        imageHTML: picture ? undefined : markup`<span class="image itemLetter">${getFirstLetter(item.name)}</span>`,
        handler: ({ id }) => openPage(this, id, 'panelItemFormTitle', false),
      }),
    ];
  }

  private createWish(): FieldSet | undefined {
    if (!this.item.isOn('isWish')) return undefined;
    return getWishFieldSet(this, {
      // The transfer works on the original and would miss what is unsaved in the copy, so
      // whenSaved turns the tap down until that is saved.
      onTransferAction: (row) =>
        this.whenSaved(() => {
          row.setLoading(true);
          lookup('itemOperations').transerWishToItem(this.original, () => endLoading(row));
        }),
    });
  }

  private createOptions(): Component[] {
    const { item } = this;
    const rows: Component[] = [this.createAdmins()];
    const isGroup = item.getConfig('category') === EXPENSES;
    if (!isGroup && hasView('panelItemFormPublic')) {
      rows.push(
        this.createPageRow('itemFormPublic', 'item.edit.visibility', 'panelItemFormPublic', {
          icon: 'Button_eye.png',
          value: getVisibilityName(item.getConfig('isPublic')),
          isNoted: true,
        }),
      );
    }
    const modules = modulePages.filter(({ id, view }) => this.isUseful(id) && hasView(view));
    return [...rows, ...modules.map((module) => createModuleRow(this, module, this.getModuleLabel(module)))];
  }

  /** A wish can't be used yet, and a group that shares expenses has nothing to book. */
  private isUseful(id: string): boolean {
    const isWish = this.original.isOn('isWish');
    const isGroup = this.item.getConfig('category') === EXPENSES;
    // An id without a rule counts as useful. For an expense group that is no wish,
    // itemFormBookings gives true && false, so false, while itemFormCosts then depends on hasCosts
    // alone.
    const rules: Record<string, boolean> = {
      itemFormBookings: !isWish && !isGroup,
      itemFormLocation: !isWish && !isGroup && Boolean(MandantConfig.getConfigValue('hasLocation')),
      itemFormCosts: !isWish && Boolean(MandantConfig.getConfigValue('hasCosts')),
      itemFormNotes: Boolean(MandantConfig.getConfigValue('hasNotes')),
    };
    return rules[id] ?? true;
  }

  private getModuleLabel({ id, label }: { id: string; label: string }): string {
    const { item } = this;
    // The location row is named after the movement where there is some: with motor hours the key
    // is item.motorhours.withPosition, otherwise item.movement.withPosition.
    if (id !== 'itemFormLocation' || !item.hasMovement()) return text(label);
    return text(`item.${item.hasMotorHours() ? 'motorhours' : 'movement'}.withPosition`);
  }

  private createAdmins(): Component {
    const { item } = this;
    // The user himself and the owner are passed as fixed choices; a code that is undefined is
    // filtered out first.
    const row = TextFieldOptionUser.create({
      id: 'itemFormAdmins',
      label: text('admin'),
      itemObject: item,
      hasNarrow: true,
      userSheetOptions: {
        title: text('admin'),
        hasAll: true,
        hasMe: true,
        hasMeFixed: true,
        onlyMembers: true,
        fixedSelected: [App.config.myUserCode, item.userCode].filter((code): code is Code => code !== undefined),
        multiSelect: true,
        meSynonym: ['you', 'youAnd'],
      },
    });
    row.setUserSelection(item.getConfig('itemAdmins'));
    // Attached after the first selection, so that setting this doesn't write into the copy. The
    // item is read at the time of the choice, which then goes into the current copy, also after a
    // save.
    row.handler = (userCodes) => this.item.setConfig('itemAdmins', userCodes);
    return row;
  }

  private createPeople(): Component[] {
    const { item } = this;
    const rows: Component[] = [];
    const canChooseNotices = device.deviceReady || MandantConfig.getConfigValue('canChangeNotificationEmail');
    if (canChooseNotices && hasView('panelItemSettings')) {
      rows.push(
        this.createPageRow('itemFormPrivateSettings', 'item.edit.private.settings', 'panelItemSettings', {
          icon: 'Button_messages.png',
        }),
      );
    }
    if (isRegistered('itemUsers')) {
      rows.push(
        TextFieldOption.create({
          id: 'itemUsers',
          label: text('item.button.user'),
          image: { img: getImageUrl('Button_users_empty.png'), mask: true },
          hasNarrow: true,
          autoRemoveClick: true,
          // Unlike the page rows, which open at once, this one lets unsaved changes be dealt with
          // first.
          handler: ({ id }) => this.handelUnsavedValues(() => this.showUsers(id)),
        }),
      );
    }
    if (hasView('panelItemFormLocked')) {
      const isLocked = item.isOn('isLocked');
      rows.push(
        this.createPageRow('itemFormLocked', 'item.edit.locked', 'panelItemFormLocked', {
          icon: 'Button_lock.png',
          value: text(isLocked ? 'on' : 'off'),
          highlight: isLocked,
        }),
      );
    }
    return rows;
  }

  private createPageRow(
    id: string,
    label: string,
    view: ViewName,
    { icon, value = '', highlight = false, isNoted = false }: PageRow,
  ): TextFieldOption {
    return TextFieldOption.create({
      id,
      label: text(label),
      value,
      highlight,
      image: { img: getImageUrl(icon), mask: true },
      hasNarrow: true,
      handler: () => openPage(this, id, view, isNoted),
    });
  }

  private showUsers(rowId: string): void {
    this.setActiveElement(rowId);
    const history = this.getHistory();
    lookup('itemUsers').showItemUsers({ item: this.item, admin: true, history });
  }

  private createBalance(): FieldSet | undefined {
    const { item } = this;
    const hasSums = item.hasBalances() || !item.isOn('hasBookings') || !item.isOn('hasMovement');
    const isWanted = App.config.appStatus === 2 && !item.isOn('isWish') && MandantConfig.getConfigValue('hasItemReset');
    if (!isWanted || !hasSums) return undefined;
    const reset = (row: TextFieldOption): void =>
      this.whenSaved(() => {
        row.setLoading(true);
        lookup('itemOperations').balanceValues(this.original, () => endLoading(row));
      });
    return FieldSet.create({
      items: [createButtonRow('itemFormBalance', 'item.edit.balance.title', reset)],
      instructions: text('item.edit.balance.text'),
    });
  }

  private createOwnerRows(): FieldSet | undefined {
    const isFixed = this.original.isOn('isPublicFixed');
    // Handing over and deleting are for the owner, and not offered while isPublicFixed is on. Both
    // are read from the original, so a change in the copy can't bring the rows back.
    if (App.config.appStatus !== 2 || !this.isOwner || isFixed) return undefined;
    const items: Component[] = [];
    if (MandantConfig.getConfigValue('hasChangeOwner')) {
      items.push(
        createButtonRow('itemFormSwitchOwner', 'item.form.switch.owner.title', () =>
          this.whenSaved(() => this.chooseOwner()),
        ),
      );
    }
    // Needs no whenSaved: what is unsaved in the copy has no use once the item is deleted.
    const remove = createButtonRow('itemFormDelete', 'item.edit.delete', () =>
      lookup('itemOperations').deleteItem(this.original, () => {}),
    );
    remove.addCls('x-field-decline');
    return FieldSet.create({ items: [...items, remove] });
  }

  private chooseOwner(): void {
    if (this.original.getUsers(true, true, true).length === 0) {
      alert({ title: text('item.form.switch.owner.title'), msg: text('item.form.switch.owner.nobody') });
      return;
    }
    const viewConfig = {
      itemObject: this.original,
      title: text('item.form.switch.owner.title'),
      onlyActiveUsers: true,
      onlyMembers: true,
      returnModel: false,
      // An empty selection gives undefined and does nothing; [7] hands the item over to 7.
      callback: ([userCode]: Code[]) => void (userCode && this.handOver(userCode)),
    };
    openView('panelSheetUserSelection', viewConfig);
  }

  private handOver(userCode: Code): void {
    const callback = (success: boolean): void => {
      // The answer may come after the form was closed. The reload builds the rows anew, and those
      // of the owner are left out once the tree names somebody else.
      if (success && !this.isDestroyed) this.reloadItem();
    };
    lookup('itemOperations').switchItemOwner(this.original, { userCode, callback });
  }

  // ----------------------------------------------------------------------------------------------- saving

  /** Some things concern the item as it is stored. */
  private whenSaved(action: () => void): void {
    if (!this.hasUnsavedValues()) {
      action();
      return;
    }
    alert({ ui: 'decline', title: text('item.edit.unsavedDataTitle'), msg: text('item.form.saveFirst.text') });
  }

  /**
   * One test serves the save button, whenSaved and onItemChanged. It reads the original through
   * its getter, so the copy is compared with the item that the tree holds now.
   */
  override hasUnsavedValues(): boolean {
    return !this.item.isEqualConfig(this.original);
  }

  updateSaveButton(): void {
    this.saveButton.setVisible(this.hasUnsavedValues());
  }

  override onSaveAction(): boolean {
    // The new copy is already in viewConfig when this callback runs, so the refresh shows the item
    // as it was stored. The screen may have been closed while the request was running.
    save(this, () => {
      if (!this.isDestroyed) this.refreshView();
    });
    return true;
  }

  /** The item isn't what it was: the copy begins anew. */
  reloadItem(): void {
    // Drops what is unsaved, pictures included. The clone must be in place before refreshView,
    // which builds the rows from it.
    this.viewConfig.itemObject = this.original.clone();
    this.viewConfig.pictureChanged = false;
    this.refreshView();
  }

  refreshView(): void {
    this.showItemName();
    this.removeAll();
    this.buildRows();
  }
}

/** A new picture is whole until the service has it: the row shows what was chosen of it. */
function cutOut(picture: string, { scale, x, y }: CropInfo): RowImage {
  // Both offsets are shares of the scaled width, y as well as x. With scale 2, x -0.25 and y -0.5
  // the width is 56 * 2 = 112 and the offsets are -28px and -56px, which moves the picture left
  // and up behind the row's image area.
  const width = TITLE_PICTURE * scale;
  const style = {
    backgroundImage: cssUrl(picture),
    backgroundSize: `${width}px auto`,
    backgroundPosition: `${width * x}px ${width * y}px`,
  };
  // The picture is drawn as the background, so the image itself is EMPTY_IMAGE.
  return { img: EMPTY_IMAGE, style };
}

interface PageRow {
  /** The file of a stencil. */
  icon: string;
  value?: string;
  highlight?: boolean;
  /** The page goes back the way that the user came. */
  isNoted?: boolean;
}

/** Saves the copy for one of the screens that edit it. Afterwards there is a new one. */
function save(view: ItemFormPage, callback?: () => void): void {
  const { viewConfig } = view;
  const { itemObject: item } = viewConfig;
  // A name of blanks counts as none, as trim leaves ''. Nothing is sent then and callback isn't
  // run; the page for the name opens and finds isNameMissing in the shared configuration.
  if (!item.name.trim()) {
    viewConfig.isNameMissing = true;
    openPage(view, 'itemFormTitle', 'panelItemFormTitle', false);
    return;
  }
  view.saveButton?.setLoading(true);
  lookup('controllerItemForm').save({
    view,
    item,
    files: getChangedFiles(view),
    // Not run if the pictures failed: then the controller releases the button, and the copy and
    // pictureChanged stay for another try.
    callback: () => {
      // The tree may hold another object after the save, so the original is fetched first and then
      // cloned. Both must be in viewConfig before the caller's callback, which may build its
      // screen from them.
      viewConfig.originalItem = lookup('TreeStore').getItem(item.itemCode) ?? viewConfig.originalItem;
      viewConfig.itemObject = viewConfig.originalItem.clone();
      viewConfig.pictureChanged = false;
      view.saveButton?.setLoading(false);
      callback?.();
    },
  });
}

function createButtonRow(id: string, label: string, handler: (row: TextFieldOption) => void): TextFieldOption {
  return TextFieldOption.create({ id, label: text(label), centered: true, autoRemoveClick: true, handler });
}

/**
 * A refresh or closing the form may have destroyed the row while the request was running.
 */
function endLoading(row: TextFieldOption): void {
  if (!row.isDestroyed) row.setLoading(false);
}

registerView('panelItemForm', FormItem);
