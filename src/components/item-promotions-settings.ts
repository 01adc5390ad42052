/*
 * Puts a switch for promotion into an item's form, with a row below it that opens a preview of the
 * advertisement. The starting values come from viewConfig; after that the component keeps the
 * switch, name and description itself and follows the item's configChange events. A switch by the
 * user goes through onSwitch, which updates the preview row and then tells the form. The preview
 * is put together at the tap, from what is known at that moment.
 */
import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { hasView, openViewByName } from '../base/views.ts';
import { text, textMarkup } from '../core/texts.ts';
import type { ImageInput } from '../model/image.ts';
import type { Item } from '../model/item.ts';
import { PROMOTED_ITEM } from '../model/promotion.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { ToggleField, type ToggleValue } from '../toolkit/toggle.ts';

/** The form around it, which finds its way back from the preview. */
interface ItemForm {
  viewName: string;
  /**
   * Called with the id of the preview row just before the preview opens.
   */
  setActiveElement(activeId: string): void;
}

export interface PromotionConfig extends ViewConfig {
  value?: number;
  itemName?: string;
  itemDescription?: string;
  picture?: ImageInput;
  itemObject?: Item;
  scope?: ItemForm;
  /** The form's own configuration. */
  history?: ViewConfig;
  onChange?: (value: ToggleValue) => void;
  /** false: without an explanation. */
  info?: boolean;
  /** false: the rows belong to a field set that is there already. */
  fieldset?: boolean;
}

/** Lets an owner have a public item promoted, and shows how that will look. */
export class ItemPromotionsSettings extends Container {
  viewConfig: PromotionConfig = {};
  value: ToggleValue = 0;
  itemName = '';
  itemDescription = '';
  checkboxPromote!: ToggleField;
  private previewRow!: TextFieldOption;

  protected override initComponent(): void {
    super.initComponent();
    const { value, itemName = '', itemDescription = '', itemObject, info, fieldset } = this.viewConfig;
    // Anything but 0 counts as on: 2 becomes 1, while a missing value gives NaN and so 0.
    this.value = Number(value) ? 1 : 0;
    this.itemName = itemName;
    this.itemDescription = itemDescription;
    // Needs this.value to be set already, since both the switch and the visibility of the preview
    // row start from it.
    const rows = this.createRows();
    if (info !== false) this.add(createExplanation());
    this.add(...(fieldset === false ? rows : [FieldSet.create({ items: rows })]));
    // Without an item, the form has to pass on changes through setItemName and setItemDescription.
    if (itemObject)
      this.listenTo(itemObject, 'configChange', (name, changed) => this.onItemConfigChange(name, changed));
  }

  private createRows(): Component[] {
    this.checkboxPromote = ToggleField.create({ label: text('ad.title'), cls: 'listFormField', value: this.value });
    this.checkboxPromote.addListener('change', (_toggle, _thumb, value) => this.onSwitch(value));
    this.previewRow = TextFieldOption.create({
      id: 'togglePromotePreview',
      label: text('preview'),
      hasNarrow: true,
      hidden: !this.hasPreview(),
      handler: () => this.showPreview(),
    });
    return [this.checkboxPromote, this.previewRow];
  }

  private hasPreview(): boolean {
    // The row is of use only while promotion is on, and only where the app has a view named
    // panelAds to open.
    return this.value === 1 && hasView('panelAds');
  }

  private onSwitch(value: ToggleValue): void {
    // A change event that brings the value already held causes neither a new layout nor a call of
    // onChange.
    if (value === this.value) return;
    // Has to come before setVisible, because hasPreview reads it.
    this.value = value;
    this.previewRow.setVisible(this.hasPreview());
    this.doComponentLayout();
    // Comes last, so the form finds the new value and the row already in place.
    this.viewConfig.onChange?.(value);
  }

  setItemName(name: string): void {
    this.itemName = name;
  }

  setItemDescription(description: string): void {
    this.itemDescription = description;
  }

  /** The item is being edited around it. */
  onItemConfigChange(name: string, value: unknown): void {
    // Other settings are ignored. Nothing is redrawn either, as the name and description appear
    // only in the preview.
    if (name === 'name') this.setItemName(String(value));
    else if (name === 'info') this.setItemDescription(String(value));
  }

  private showPreview(): void {
    // The picture isn't copied into a field: one replaced in viewConfig is used at the next tap.
    const { scope, history, picture } = this.viewConfig;
    scope?.setActiveElement(this.previewRow.id);
    // An empty description counts as missing too, so the preview has a text to show.
    const description = this.itemDescription || text('item.edit.itemDecription');
    const data = {
      typeCode: PROMOTED_ITEM,
      link: { text: { title: this.itemName, value: description }, reference: { fit: true } },
      reference: picture,
    };
    // The history names the form's view and its own configuration, not this component's, so the
    // way back leads to the whole form.
    openViewByName(
      'panelAds',
      { preview: true, data },
      { history: { view: scope?.viewName, config: { viewConfig: history } } },
    );
  }
}

function createExplanation(): Container {
  return Container.create({
    cls: 'infoText',
    html: markup`<h2>${textMarkup('ad.title')}</h2><p>${textMarkup('item.form.public.ads.info')}</p>`,
  });
}
