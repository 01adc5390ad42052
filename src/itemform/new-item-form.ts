/*
 * Shows the first step of adding an item: name, description, pictures and whatever fields its kind
 * brings along. The preset made from preDefined decides what is shown and whether a second step
 * follows. Edits land in the shared itemObject, whose configChange event brings the form back in
 * line with it. Going on passes through a chain of checks, any of which may stop it with a
 * question; after that the item is saved, or the same viewConfig is handed to panelNewItemForm2.
 */
import '../toolkit/form-page.css';
import './pages/settings-page.css';
import { Button } from '../base/button.ts';
import type { Component } from '../base/component.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { FLAT, getCategory, NO_CATEGORY } from '../components/categories/categories.ts';
import { HeaderElement } from '../components/header-element.ts';
import type { PositionPicker } from '../components/map/position-picker.ts';
import type { MessageButton } from '../core/instruction-message.ts';
import { text, textMarkup } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Field } from '../toolkit/field.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import type { NumberField } from '../toolkit/number-field.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { createInfoField, createNameField, createPictureField } from './item-fields.ts';
import type { ItemFormConfig } from './item-form-page.ts';
import { createPreset, type Preset, type PresetRequest } from './item-presets.ts';
import { askForMissingPrice, getCostsPerDistance, getCostsPerHour } from './pages/price-fields.ts';
import { getChangedFiles } from './save-item.ts';

declare module '../base/views.ts' {
  interface Views {
    panelNewItemForm1: ViewNewItemForm1;
  }
}

export interface NewItemConfig extends ItemFormConfig {
  preDefined: PresetRequest;
  /** Somebody was told what others will miss. */
  publicWarningShown?: boolean;
}

const PICTURE_SIZE = 150;

/** The first step for a new item, for most kinds the only one. */
export class ViewNewItemForm1 extends Panel {
  override cls = 'formPage';
  override scroll = 'vertical' as const;
  override localConfigID = 'itemForm';
  declare viewConfig: NewItemConfig;
  saveButton!: Button;
  private preset!: Preset;
  private bar!: Toolbar;
  private infoField!: Component;
  private pictures!: Component;

  private get item(): Item {
    return this.viewConfig.itemObject;
  }

  protected override initComponent(): void {
    super.initComponent();
    // Comes first, because the toolbar below needs its title and initComponentContent its fields
    // and texts.
    this.preset = createPreset(this.viewConfig.preDefined);
    this.saveButton = Button.create({ text: text('next'), ui: 'confirm', handler: () => this.onNextAction() });
    this.bar = Toolbar.create({
      left: [createBackButton(() => this.onBackAction())],
      right: [this.saveButton],
      titleBottom: this.item.name || this.preset.title || text('app.newItemForm1.title'),
    });
    this.addDocked(this.bar);
    sendEventTracking({ page: 'newItemForm1' });
  }

  override initComponentContent(): void {
    const { preset } = this;
    // Kinds differ in what they add. Components that are a Field join the name, description and
    // pictures in one set; the others follow below it as blocks of their own, both in the preset's
    // order.
    const additional = preset.add?.map((create) => create(this)) ?? [];
    const isField = (component: Component): boolean => component instanceof Field;
    const nameField = createNameField(this, preset.itemName);
    nameField.addListener('change', () => this.bar.setTitle({ bottom: this.item.name }));
    // infoField and pictures must be set before update() runs below: if the warning was already
    // shown for this viewConfig, update() goes straight on to markMissing(), which uses both.
    this.infoField = createInfoField(this, preset.itemDescription);
    this.pictures = createPictureField(this, preset.itemImage);
    const items = [nameField, this.infoField, this.pictures, ...additional.filter(isField)];
    this.add(
      HeaderElement.create({
        picture: preset.infoPicture,
        pictureSize: PICTURE_SIZE,
        preTitle: preset.infoPreTitle,
        title: preset.infoTitle,
        info: preset.infoInfo,
        orient: 'vertical',
      }),
      FieldSet.create({ items }),
      ...additional.filter((component) => !isField(component)),
    );
    this.listenTo(this.item, 'configChange', (name, value) => this.onItemChange(name, value));
    // Nothing has changed yet, but the button and the distance price have to start out in the
    // right state.
    this.update();
    super.initComponentContent();
  }

  override hasUnsavedValues(): boolean {
    // originalItem has to be a separate copy, as the fields change the item itself; with the same
    // object there would never be a difference.
    return !this.item.isEqual(this.viewConfig.originalItem);
  }

  // ------------------------------------------------------------------------------------------ following the item

  private onItemChange(name: string, value: unknown): void {
    if (name === 'valueCurrency') this.setLocalConfig('valueCurrency', value);
    if (name === 'category') this.onCategoryChange(Number(value));
    this.update();
  }

  /** A flat is paid by the day, a boat by the hour of its motor. */
  private onCategoryChange(category: number): void {
    const { item } = this;
    const perHour = this.getById('valuePricePerHour');
    // The item is brought up to date before the price fields are rebuilt, so the new ones are made
    // from its new state.
    item.setConfig('isBooking24h', category === FLAT ? 1 : 0);
    // A price for another time means nothing.
    if (perHour) item.setConfig('valuePricePerHour', 0);
    this.replace(this.getById('valuePricePerDistance'), () => getCostsPerDistance(this));
    this.replace(perHour, () => getCostsPerHour(this));
  }

  /**
   * Swaps a field for a new one in the same place. The new one comes from a function, so that a
   * kind without this field doesn't build one for nothing.
   */
  private replace(field: Component | undefined, create: () => Component): void {
    const fields = field?.owner;
    if (!field || !(fields instanceof FieldSet)) return;
    // Must be read before the removal. In [a, b, c], b has index 1; once it is gone c moves to 1,
    // and inserting at 1 puts the new field between a and c again.
    const index = fields.items.indexOf(field);
    fields.remove(field);
    fields.insert(index, create());
  }

  private update(): void {
    const { item } = this;
    // A name of nothing but spaces counts as empty.
    this.saveButton.setDisabled(item.name.trim() === '');
    const perDistance = this.getById('valuePricePerDistance');
    // Only a form with a distance price ties hasMovement to the category; in the others the
    // setting stays as the item came with it.
    if (perDistance) {
      const { hasPerKm } = getCategory(item.getConfig('category'));
      perDistance.setVisible(hasPerKm);
      item.setConfig('hasMovement', hasPerKm ? 1 : 0, true);
    }
    // Once the user was warned, the marks follow the item, so one goes away as soon as its gap is
    // filled.
    if (this.viewConfig.publicWarningShown) this.markMissing();
  }

  /** What others will miss. */
  private markMissing(): void {
    const { item } = this;
    const hasCategory = item.getConfig('category') !== NO_CATEGORY;
    // The field is missing where the tenant has no categories.
    this.getById('itemCategory')?.el.classList.toggle('x-field-decline', !hasCategory);
    this.pictures.el.classList.toggle('x-field-decline', !item.getDisplayPic());
    this.infoField.el.classList.toggle('x-field-decline', !item.info);
  }

  // ---------------------------------------------------------------------------------------------------- going on

  onNextAction(): void {
    // Kinds without prices have neither field, so the list may hold undefined.
    const prices = ['valuePricePerDistance', 'valuePricePerHour'].map(
      (id) => this.getById(id) as NumberField | undefined,
    );
    // The order matters: the first check that has something to ask returns true, and the ones
    // after it wait. Nothing is saved until they have all let the user pass.
    if (askForMissingPrice(prices) || this.warnAboutMissing() || this.askForPosition()) return;
    this.finish();
  }

  /** Once: others can see the item, but hardly what it is. */
  private warnAboutMissing(): boolean {
    const { item, viewConfig } = this;
    // Any level above 0 counts, 0.1 as much as 2.5.
    const isPublic = item.getConfig('isPublic') > 0;
    const isComplete = item.hasPictures() && item.info && item.getConfig('category') !== NO_CATEGORY;
    if (viewConfig.publicWarningShown || !isPublic || isComplete) return false;
    // Set before asking, because "next" runs onNextAction() again: the second time this check lets
    // it through and the position is looked at. It is kept in the viewConfig, so it outlasts this
    // panel.
    viewConfig.publicWarningShown = true;
    this.ask('app.newItemForm.public.missing.image.text', [
      {
        text: text('adjust'),
        ui: 'confirm',
        callback: () => {
          this.markMissing();
          this.scroller?.scrollTo({ y: 0 }, true);
        },
      },
      { text: text('next'), callback: () => this.onNextAction() },
    ]);
    return true;
  }

  private askForPosition(): boolean {
    const picker = this.getById('uxPositionPicker') as PositionPicker | undefined;
    // Asks only if a radius was chosen with no position to draw it around. A radius that isn't a
    // number fails the comparison too, and nothing is asked.
    if (!picker || picker.getPosition() || !(Number(picker.getRadius()) > 0)) return false;
    const key = 'app.newItemForm.public.missing.visibility';
    // Goes straight to finish(), since the position is still missing and onNextAction() would ask
    // the same again.
    this.ask(`${key}.text`, [
      { text: text(`${key}.button.continue`), callback: () => this.finish() },
      { text: text(`${key}.button.change`), ui: 'confirm', callback: () => picker.showMap() },
    ]);
    return true;
  }

  /**
   * Returns at once without an answer; the flow goes on only through the callbacks of the buttons.
   */
  private ask(key: string, buttonConfig: MessageButton[]): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm' },
      messages: {
        title: { text: text('item.edit.visibility') },
        text: textMarkup(key),
        showByEl: this.getById('sliderVisiblitly'),
        hideOnMaskTap: false,
        buttonConfig,
      },
    });
  }

  private finish(): void {
    const { viewConfig, item } = this;
    // A preset that says nothing saves here. Only an explicit false leads to the second step, and
    // as no kind sets it by itself, it has to come in with preDefined.
    if (this.preset.exitOnStep1 !== false) {
      this.saveButton.setLoading(true);
      lookup('controllerItemForm').save({ view: this, item, files: getChangedFiles(this) });
      return;
    }
    openView('panelNewItemForm2', viewConfig);
  }
}

registerView('panelNewItemForm1', ViewNewItemForm1);
