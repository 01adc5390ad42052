/*
 * Shows the second step of adding an item: a row for each use it can have, with its state and the
 * way to its settings, and for a public item the choice of promotions. It works on the itemObject
 * in the viewConfig of the first step, so what was entered there is already in it. The rows are
 * kept because the hints and the complaint about a missing place are both attached to them. Saving
 * hands the item and its changed files to controllerItemForm.
 */
import '../toolkit/form-page.css';
import './pages/settings-page.css';
import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { hasView, registerView } from '../base/views.ts';
import { ItemPromotionsSettings } from '../components/item-promotions-settings.ts';
import { alert } from '../core/alert.ts';
import { text, textMarkup } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import type { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { createModuleRow, modulePages } from './module-row.ts';
import type { NewItemConfig } from './new-item-form.ts';
import { getChangedFiles } from './save-item.ts';

declare module '../base/views.ts' {
  interface Views {
    panelNewItemForm2: ViewNewItemForm2;
  }
}

/** Keys of the hints about the rows. */
const HINTS = [
  ['itemFormBookings', 'item.button.booking', 'bookings'],
  ['itemFormLocation', 'item.button.position', 'position'],
  ['itemFormCosts', 'item.button.expenses', 'expenses'],
  ['itemFormNotes', 'item.button.notes', 'notes'],
] as const;

/** The second step for a new item, where a tenant wants one: what is to be done with it. */
export class ViewNewItemForm2 extends Panel {
  override cls = 'formPage';
  override scroll = 'vertical' as const;
  declare viewConfig: NewItemConfig;
  saveButton!: Button;
  private rows: TextFieldOption[] = [];

  protected override initComponent(): void {
    super.initComponent();
    const { name } = this.viewConfig.itemObject;
    this.saveButton = Button.create({
      text: text('save'),
      ui: 'confirm',
      disabled: name.trim() === '',
      handler: () => void this.onSaveAction(),
    });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.saveButton],
        titleTop: name,
        titleBottom: text('app.newItemForm1.title'),
      }),
    );
    sendEventTracking({ page: 'newItemForm2' });
  }

  override initComponentContent(): void {
    const { itemObject } = this.viewConfig;
    // A page whose view isn't registered gets no row, since tapping it would have nothing to open.
    // The rows must exist before explain() or onSaveAction() look for them.
    this.rows = modulePages.filter(({ view }) => hasView(view)).map((module) => createModuleRow(this, module));
    this.add(
      Component.create({ cls: 'infoText', html: textMarkup('app.newItemForm.info.tools.text2') }),
      FieldSet.create({ title: text('item.edit.options'), questionMark: () => this.explain(), items: this.rows }),
    );
    // Promotion is for items that others can see, so a level of 0 leaves it out.
    if (itemObject.getConfig('isPublic') > 0) this.add(this.createPromotion());
    super.initComponentContent();
  }

  private createPromotion(): ItemPromotionsSettings {
    const { viewConfig } = this;
    const { itemObject } = viewConfig;
    return ItemPromotionsSettings.create({
      viewConfig: {
        value: itemObject.getConfig('isPublicPromote'),
        itemName: itemObject.name,
        itemDescription: itemObject.info,
        picture: itemObject.getDisplayPic()?.reference,
        history: viewConfig,
        scope: this,
        // Written to the item at once, so saving needs no extra step to collect the choice.
        onChange: (value) => itemObject.setConfig('isPublicPromote', value),
      },
    });
  }

  /** Back to the first step nothing is lost, so nobody is asked; anywhere else it would be. */
  override onBeforeCardSwitchProceed(): boolean {
    // True lets the switch go ahead, which is so only while the item still equals the original.
    return this.viewConfig.itemObject.isEqual(this.viewConfig.originalItem);
  }

  override onBeforeSwitchOnInAppTap(): boolean {
    return this.onBeforeCardSwitchProceed();
  }

  private explain(): void {
    // Pairs hints and rows by id. A hint without a row yields an empty list, which flatMap drops:
    // with no view for the costs, three hints remain and none points at nothing.
    const messages = HINTS.flatMap(([id, title, info]) => {
      const showByEl = this.rows.find((row) => row.id === id);
      if (!showByEl) return [];
      return [{ title: { text: text(title) }, text: textMarkup(`app.newItemForm.info.tools.${info}`), showByEl }];
    });
    const defaults = { highlight: 'box', ui: 'confirm' } as const;
    dispatch({ controller: 'controllerInstructions', action: 'showMessages', messages, defaults });
  }

  /**
   * Returns false if the user has to choose a place first, and true once saving has been started,
   * which doesn't mean that it has succeeded.
   */
  override onSaveAction(): boolean {
    const { itemObject: item } = this.viewConfig;
    // Only hasLocation asks for a place. The row also reads as on with hasMovement alone, but then
    // the item can be saved without one.
    const needsPlace = item.isOn('hasLocation') && item.getChosenPlace().length === 0;
    const locationRow = this.rows.find(({ id }) => id === 'itemFormLocation');
    // Without the row the user couldn't get to the place from here, so a missing one doesn't hold
    // up saving.
    if (needsPlace && locationRow) {
      alert({
        ui: 'decline',
        title: text('app.newItemForm.public.missing.location.title'),
        msg: text('app.newItemForm.missing.location.text'),
        showByEl: locationRow,
      });
      return false;
    }
    this.saveButton.setLoading(true);
    lookup('controllerItemForm').save({ view: this, item, files: getChangedFiles(this) });
    return true;
  }
}

registerView('panelNewItemForm2', ViewNewItemForm2);
