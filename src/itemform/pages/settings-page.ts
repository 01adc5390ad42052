import '../../toolkit/form-page.css';
import './settings-page.css';
import { slideRight } from '../../base/animation.ts';
import type { Component } from '../../base/component.ts';
import { dispatch } from '../../base/registry.ts';
import { ItemScreen } from '../../components/item-screen.ts';
import type { InstructionMessage } from '../../core/instruction-message.ts';
import { text, textMarkup } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import type { Item } from '../../model/item.ts';
import type { ItemSwitchName } from '../../model/item-config.ts';
import { OptionRow } from '../../toolkit/option-row.ts';
import type { RowImage } from '../../toolkit/row-image.ts';
import type { ItemFormConfig } from '../item-form-page.ts';

interface SwitchOptions {
  cls?: string;
  image?: RowImage;
  hidden?: boolean;
  disabled?: boolean;
  /** Runs when the item has the new value. */
  onChange?: (value: 0 | 1) => void;
}

/**
 * A page with a group of an item's settings. What is changed here is changed in the copy that the form saves, so going
 * back never asks; leaving the form altogether is refused while there is something to save.
 */
export abstract class ItemSettingsPage extends ItemScreen {
  override cls = 'formPage';
  override scroll = 'vertical' as const;
  declare viewConfig: ItemFormConfig;
  /** What its visits are counted under. */
  protected abstract readonly page: string;

  /** The lower line of the title. */
  protected abstract getTitle(): string;

  /** A save puts another copy in its place. */
  protected get item(): Item {
    return this.viewConfig.itemObject;
  }

  protected override initComponent(): void {
    super.initComponent();
    this.addTitleBar(this.getTitle());
    sendEventTracking({ page: this.page });
  }

  protected override getItemName(): string {
    return this.item.name || text('item.edit.newItem');
  }

  // ------------------------------------------------------------------------------------------------- leaving

  /** Answers false, and tells the user why, while something has to be put right here. */
  protected mayGoBack(): boolean {
    return true;
  }

  override onBackAction(source?: unknown, force = false, refresh = false, skipHandler = false): void {
    if (force || this.isGone || this.mayGoBack()) super.onBackAction(source, force, refresh, skipHandler);
  }

  /** For pages that the form opens without noting the way back. */
  protected returnToForm(): void {
    const config = { viewConfig: this.viewConfig };
    dispatch({ controller: 'controllerItemForm', action: 'showItemForm', config, anim: slideRight });
  }

  override onBeforeCardSwitchProceed(): boolean {
    return this.item.isEqual(this.viewConfig.originalItem);
  }

  override onBeforeSwitchOnInAppTap(): boolean {
    return this.onBeforeCardSwitchProceed();
  }

  // ------------------------------------------------------------------------------------------------ settings

  /** The row that switches a setting of the item. */
  protected createSwitch(setting: ItemSwitchName, label: string, options: SwitchOptions = {}): OptionRow {
    const { onChange, ...look } = options;
    return OptionRow.create({
      ...look,
      label: text(label),
      toggle: {
        value: this.item.isOn(setting) ? 1 : 0,
        handler: (_toggle, _thumb, value) => {
          this.item.setConfig(setting, value);
          onChange?.(value);
        },
      },
    });
  }

  /** Explains fields, also those that can't be used now. Hidden ones need no word. */
  protected explain(...fields: [title: string, info: string, field: Component][]): void {
    const messages = fields.flatMap(([title, info, showByEl]): InstructionMessage[] =>
      showByEl.hidden ? [] : [{ title: { text: title }, text: textMarkup(info), showByEl }],
    );
    const defaults = { highlight: 'box', ui: 'confirm', ignoreDisabled: true } as const;
    dispatch({ controller: 'controllerInstructions', action: 'showMessages', messages, defaults });
  }
}
