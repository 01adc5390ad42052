import './app-sheet.css';
import './picker.css';
import { Container } from '../base/container.ts';
import type { PanelEvents } from '../base/panel-lifecycle.ts';
import { BaseSheet } from '../base/sheet.ts';
import { text } from '../core/texts.ts';
import { FieldSet } from './field-set.ts';
import { TextFieldOption } from './option-row.ts';
import type { Slot } from './picker-slot.ts';

export interface PickerEvents<V> extends PanelEvents {
  slotpick: [slot: Slot];
  /** A wheel has come to rest. */
  pick: [picker: PickerSheet<V>, value: V, slot: Slot];
  /** A row has closed the picker. */
  change: [picker: PickerSheet<V>, value: V, row: string | undefined];
}

/** A further row of a picker, such as "no end" below the days. */
export interface PickerButton {
  id?: string;
  text: string;
  ui?: 'confirm' | 'decline';
}

const ROW_CLASSES = { confirm: 'ux-background-lightGreen', decline: 'ux-background-decline' };

/** Wheels side by side in a sheet, and below them the rows that close it. */
export abstract class PickerSheet<V> extends BaseSheet {
  declare readonly Events: PickerEvents<V>;
  override stretchX = true;
  override layout: Container['layout'] = { type: 'horizontal', align: 'stretch' };
  slots: Slot[] = [];
  value?: V;
  /** `buttons` of it: only the first one is shown. */
  override viewConfig: BaseSheet['viewConfig'] & { buttons?: PickerButton[] } = {};
  /** Asked with the name of the pressed row; false keeps the picker open. */
  beforePick?: (picker: this, value: V, row: string | undefined) => boolean;
  /** Label of the done row; "back" when empty. */
  doneButtonText = '';
  destroyOnHide = false;

  private closedBy?: { row: string | undefined };

  protected override initComponent(): void {
    const [button] = this.viewConfig.buttons ?? [];
    this.items = [...this.items, ...this.slots];
    if (button) this.dockedItems.push(this.createRow(button));
    this.dockedItems.push(this.createRow({ id: 'done', text: this.doneButtonText || text('back') }));
    super.initComponent();
    this.addCls('x-picker', 'appSheet');
    const band = document.createElement('div');
    band.className = 'x-picker-global-mask';
    this.getTargetEl().prepend(band);
    if (this.value !== undefined) this.setValue(this.value);
    this.addListener('slotpick', (slot) => this.onPick(slot));
    this.addListener('hide', () => this.onHide());
    this.listen(this.el, 'keydown', (event) => this.onKey(event));
  }

  private createRow({ id, text: label, ui }: PickerButton): Container {
    const row = TextFieldOption.create({
      name: id ?? '',
      label,
      cls: ui ? ROW_CLASSES[ui] : '',
      centered: true,
      noForm: true,
      autoRemoveClick: true,
      tapDelay: 0,
      handler: () => this.close(id),
    });
    return Container.create({
      dock: 'bottom',
      cls: 'appSheetButton spacer',
      items: [FieldSet.create({ items: [row] })],
    });
  }

  /** The arrow keys turn the first wheel at once; Enter takes what the wheels show. */
  private onKey(event: KeyboardEvent): void {
    const { target, key } = event;
    const [slot] = this.slots;
    const isOnWheel = this.slots.some(({ el }) => el === target);
    if (key === 'Enter' && (isOnWheel || target === this.el)) {
      event.preventDefault();
      this.close('done');
    } else if (target === this.el && slot?.turnByKey(event)) {
      slot.el.focus({ preventScroll: true });
    }
  }

  abstract getValue(): V;

  abstract setValue(value: V, animate?: boolean): void;

  getSlot(name: string): Slot | undefined {
    return this.slots.find((slot) => slot.name === name);
  }

  protected onPick(slot: Slot): void {
    this.fireEvent('pick', this, this.getValue(), slot);
  }

  private close(row: string | undefined): void {
    for (const slot of this.slots) slot.rest();
    if (this.beforePick && !this.beforePick(this, this.getValue(), row)) return;
    this.closedBy = { row };
    this.hide();
  }

  /** "change" waits until the sheet is gone, so that what it causes doesn't disturb the movement. */
  private onHide(): void {
    const { closedBy } = this;
    this.closedBy = undefined;
    if (closedBy) this.fireEvent('change', this, this.getValue(), closedBy.row);
    if (this.destroyOnHide) this.destroy();
  }
}

/** The picker of a few lists; its value has a member for each of them. */
export class Picker extends PickerSheet<Record<string, unknown>> {
  getValue(): Record<string, unknown> {
    return Object.fromEntries(this.slots.map((slot) => [slot.name, slot.getValue()]));
  }

  setValue(value: Record<string, unknown>, animate = false): void {
    for (const slot of this.slots) if (slot.name in value) slot.setValue(value[slot.name], animate);
  }
}
