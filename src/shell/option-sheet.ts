import '../toolkit/app-sheet.css';
import './option-sheet.css';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { slideBetween } from '../base/gestures.ts';
import type { MarkupValue } from '../base/markup.ts';
import { BaseSheet } from '../base/sheet.ts';
import { text } from '../core/texts.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';

/** One of the things that can be done. */
export interface OptionSheetButton {
  text: MarkupValue;
  /** "decline" for what deletes. */
  ui?: string;
  cls?: string;
  disabled?: boolean;
  handler?: () => void;
}

export interface OptionSheetConfig {
  /** "break" opens a new group; components are taken over as they are. */
  elements: (OptionSheetButton | Component | 'break')[];
  /** A row that only closes the sheet, with the usual text or this one. */
  cancel?: boolean | string;
  title?: string;
  /** Runs whenever a row closes the sheet. */
  onCancelAction?: () => void;
  hideOnMaskTap?: boolean;
  /** `hideOnAction` false: a row leaves the sheet open; `destroyOnHide` false: it can be shown again. */
  viewConfig?: { hideOnAction?: boolean; destroyOnHide?: boolean };
}

/** The short list of actions that rises from the lower edge of the page. */
export class OptionSheet extends BaseSheet {
  elements: OptionSheetConfig['elements'] = [];
  cancel: boolean | string = false;
  title = '';
  onCancelAction?: () => void;
  override viewConfig: NonNullable<OptionSheetConfig['viewConfig']> = {};
  override stretchX = true;
  override enterAnimation = { type: 'slide', direction: 'up', duration: 150 } as const;
  override exitAnimation = { type: 'slide', direction: 'down', duration: 250 } as const;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('appSheet');
    this.addDocked(...this.createGroups().map((items) => createGroup(items)));
    this.addListener('hide', () => {
      if (this.viewConfig.destroyOnHide !== false) this.destroy();
    });
    // A finger may land on one row and choose another.
    slideBetween(this.el, '.textFieldOption', this.signal);
  }

  /** The first group stands lowest. */
  private createGroups(): Component[][] {
    const groups: Component[][] = [[]];
    const open = (): Component[] => groups.at(-1) as Component[];
    if (this.cancel) {
      open().push(this.createRow({ text: typeof this.cancel === 'string' ? this.cancel : text('cancel') }, true));
      groups.push([]);
    }
    if (this.title) {
      this.el.ariaLabel = this.title;
      open().push(Component.create({ cls: 'title x-field', html: this.title }));
    }
    for (const element of this.elements) {
      if (element === 'break') groups.push([]);
      else open().push(element instanceof Component ? element : this.createRow(element));
    }
    return groups.filter((group) => group.length > 0);
  }

  private createRow(
    { text: label, handler, ui, cls = '', disabled }: OptionSheetButton,
    isCancel = false,
  ): TextFieldOption {
    return TextFieldOption.create({
      label,
      disabled,
      cls: `${cls} ${ui === 'decline' ? 'alertText' : ''}`.trim(),
      centered: true,
      noForm: true,
      autoRemoveClick: true,
      tapDelay: 0,
      handler: () => this.onRow(isCancel, handler),
    });
  }

  private onRow(isCancel: boolean, handler?: () => void): void {
    if (this.hidden) return;
    if (isCancel || this.viewConfig.hideOnAction !== false) {
      this.hide();
      this.onCancelAction?.();
    }
    handler?.();
  }
}

function createGroup(items: Component[]): Container {
  return Container.create({ dock: 'bottom', cls: 'appSheetButton spacer', items: [FieldSet.create({ items })] });
}
