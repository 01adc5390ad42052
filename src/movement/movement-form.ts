import './movement-form.css';
import { Button } from '../base/button.ts';
import type { Code } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import { type Markup, markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { drawBalanceChange } from '../components/balance-change.ts';
import { explainMovement } from '../components/explain-movement.ts';
import { createOwnerHeader } from '../components/record-headers.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { createInsertId } from '../core/helpers.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { getLocalConfig } from '../core/local-config.ts';
import { formatMoney } from '../core/numbers.ts';
import { text, textMarkup } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { MovementData, MovementDetailsModel } from '../model/movement.ts';
import type { SelectionSheet } from '../shell/selection-sheet.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { ClickableText } from '../toolkit/clickable-text.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { NumberField } from '../toolkit/number-field.ts';
import { TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import { TextAreaField } from '../toolkit/text-area.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { createEntry, isLocked, readCounter } from './movement-entry.ts';
import { MovementScreen, writeKind } from './movement-screen.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemMovementForm: ViewItemMovementForm;
  }
}

const LONGEST_INFO = 256;

/** Where somebody enters how far he went with an item, or how long its motor ran. Entries of others can only be read. */
export class ViewItemMovementForm extends MovementScreen {
  override cls = 'kv-kind-location movementForm';
  override scroll = 'vertical' as const;
  declare viewConfig: MovementScreen['viewConfig'] & {
    data?: Partial<MovementData>;
    disabled: boolean;
    activeMovement?: MovementDetailsModel;
    compareMovement?: MovementDetailsModel;
  };
  /** A trip that has to be sent again stays one trip. */
  private readonly insertId = createInsertId();
  /** The distance was read from the counter. */
  private counterChange = false;

  private saveButton!: Button;
  private deleteButton!: Button;
  private counter!: NumberField;
  private distance!: NumberField;
  private travellers!: TextFieldOptionUser;
  private info!: TextAreaField;
  private costs!: ClickableText;

  /** The trip as it is typed. It is still there when the way back leads here again. */
  private get movement(): MovementDetailsModel {
    this.viewConfig.activeMovement ??= createEntry(this.getItem(), this.viewConfig.data);
    return this.viewConfig.activeMovement;
  }

  /** The trip as it was opened. */
  private get opened(): MovementDetailsModel {
    this.viewConfig.compareMovement ??= createEntry(this.getItem(), this.viewConfig.data);
    return this.viewConfig.compareMovement;
  }

  private get isNew(): boolean {
    return this.movement.isNew();
  }

  private get isReadOnly(): boolean {
    return this.viewConfig.disabled || isLocked(this.opened, this.getItem());
  }

  private get lastReading(): number {
    return this.getItem().getConfig('valueMovementCounter');
  }

  protected override initComponent(): void {
    super.initComponent();
    const item = this.getItem();
    const task = this.isNew ? '.form.add.title' : '.form.edit.title';
    this.saveButton = Button.create({
      name: 'userFormSaveButton',
      text: text(this.isNew ? 'create' : 'save'),
      ui: 'confirm',
      hidden: this.isReadOnly,
      handler: () => this.onSaveAction(),
    });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.saveButton],
        titleTop: item.name,
        titleBottom: writeKind(item, this.isReadOnly ? '' : task),
      }),
    );
    sendEventTracking({ page: 'itemMovementForm' });
  }

  override initComponentContent(): void {
    if (this.viewConfig.disabled) this.add(createOwnerHeader(this.movement.data.userCode));
    this.costs = ClickableText.create({ hidden: true, functions: [() => this.explainCosts()] });
    this.deleteButton = Button.create({
      name: 'userFormDeleteButton',
      text: text('deleteEntry'),
      ui: 'decline',
      cls: 'kv-button-big',
      hidden: !this.canDelete(),
      handler: () => this.onDeleteAction(),
    });
    this.add(this.createFields(), this.costs, this.deleteButton);
    this.onDistanceChange();
    super.initComponentContent();
  }

  /** What belongs to somebody else, only an administrator can delete. */
  private canDelete(): boolean {
    return !this.isNew && (!this.isReadOnly || this.getItem().admin === 1);
  }

  override hasUnsavedValues(): boolean {
    return !this.isReadOnly && !this.movement.equal(this.opened);
  }

  // ------------------------------------------------------------------------------------------------- the fields

  private createFields(): FieldSet {
    this.counter = this.createCounter();
    this.distance = this.createDistance();
    this.travellers = this.createTravellers();
    this.info = this.createInfo();
    return FieldSet.create({
      title: text('item.costs.form.edit.form.title'),
      questionMark: () => this.onQuestionMark(),
      items: [this.counter, this.distance, this.travellers, this.info],
    });
  }

  private createCounter(): NumberField {
    const field = NumberField.create({
      name: 'valueCounter',
      label: text('item.config.valueMovementCounter.label'),
      stepValue: 0.01,
      value: this.lastReading,
      hidden: !this.isNew || !this.getItem().isOn('hasMovementCounter'),
    });
    const onTyped = (): void => this.onCounterChange();
    field.addListener({
      focus: () => {
        field.select();
        onTyped();
      },
      keyup: onTyped,
      change: onTyped,
    });
    return field;
  }

  private createDistance(): NumberField {
    const { distance } = this.movement.data;
    const field = NumberField.create({
      name: 'value',
      label: this.getDistanceLabel(),
      stepValue: 0.01,
      value: Number(distance.toFixed(2)),
      disabled: this.isReadOnly,
    });
    const onTyped = (): void => this.onDistanceTyped();
    field.addListener({ focus: () => field.select(), keyup: onTyped, change: onTyped });
    return field;
  }

  private getDistanceLabel(): string {
    const item = this.getItem();
    return item.hasMotorHours() ? text('item.motorhours') : text('distance.in', [item.getDistanceUnit()]);
  }

  private createTravellers(): TextFieldOptionUser {
    const { isReadOnly: disabled } = this;
    const item = this.getItem();
    const title = text('item.movement.form.moveWith');
    const field = TextFieldOptionUser.create({
      name: 'split',
      label: title,
      itemObject: item,
      hasNarrow: true,
      hidden: item.isOn('isAnonymized'),
      userSheetOptions: {
        title,
        multiSelect: true,
        hasAll: true,
        hasMe: true,
        fixedSelected: disabled ? [] : [App.config.myUserCode as Code],
        disabled,
        onListSelectionChanged: (selection: SelectionSheet['list'], sheet: SelectionSheet) =>
          this.showSplitPreview(
            selection.getSelectedRecords().map(({ data }) => data.userCode),
            sheet,
          ),
      },
    });
    field.setUserSelection(this.movement.data.split);
    field.handler = (userCodes) => {
      if (!disabled) this.movement.set('split', userCodes);
    };
    return field;
  }

  private createInfo(): TextAreaField {
    const field = TextAreaField.create({
      name: 'info',
      placeHolder: text('item.costs.form.info.label'),
      autoCapitalize: true,
      useClearIcon: true,
      maxLength: LONGEST_INFO,
      value: this.movement.data.info,
      disabled: this.isReadOnly,
    });
    const onTyped = (): void => {
      this.movement.data.info = field.getValue().slice(0, LONGEST_INFO);
    };
    field.addListener({ keyup: onTyped, change: onTyped });
    return field;
  }

  // --------------------------------------------------------------------------------------- counter and distance

  private onCounterChange(): void {
    const distance = readCounter(this.counter.getValue() ?? 0, this.lastReading);
    this.counterChange = true;
    this.counter.removeCls('counterUnused');
    this.distance.setValue(distance);
    this.movement.set('distance', distance);
    this.onDistanceChange();
  }

  private onDistanceTyped(): void {
    const distance = this.distance.getValue() ?? 0;
    // Also a key that only moves the focus is let go here.
    if (distance === Number(this.movement.data.distance.toFixed(2))) return;
    this.counterChange = false;
    this.counter.setValue(this.lastReading);
    this.counter.addCls('counterUnused');
    this.movement.set('distance', distance);
    this.onDistanceChange();
  }

  /** What it costs; an entry without a price costs nothing. */
  onDistanceChange(): void {
    const { costsPer, distance } = this.movement.data;
    if (!costsPer) return;
    this.costs.setHTML(this.drawCosts(costsPer, distance));
    this.costs.show();
  }

  private drawCosts(costsPer: number, distance: number): Markup {
    const write = (amount: number): string => formatMoney(amount, 2, '.', ',');
    const item = this.getItem();
    const total = write(distance * costsPer);
    const key = `item.${item.hasMotorHours() ? 'motorhours' : 'movement'}.form.costsPer.info`;
    const { dev } = getLocalConfig<{ dev?: boolean }>('vexa');
    return textMarkup(key, [write(costsPer), item.getDistanceUnit(), dev ? markup`<span>${total}</span>` : total]);
  }

  private explainCosts(): void {
    const item = this.getItem();
    explainMovement(this.movement, item.getDistanceUnit(), item.getConfig('valueCurrency'));
  }

  /** In the sheet, the rows tell what the choice would mean for each member. */
  private showSplitPreview(split: Code[], sheet: SelectionSheet): void {
    const preview = split.length > 0 ? this.movement.copy({ split }) : undefined;
    preview?.setSplitExplaination();
    for (const row of sheet.list.store.records) {
      row.set({ topRight: drawBalanceChange(preview?.getBalanceChange(row.data.userCode) ?? 0) });
    }
  }

  // ---------------------------------------------------------------------------------------------- save and delete

  override onSaveAction(): boolean {
    const { movement, counterChange, insertId } = this;
    if (!this.isNew && !this.hasUnsavedValues()) {
      alert({
        title: text('item.costs.form.costs.noChanges.title'),
        msg: text('item.costs.form.costs.noChanges.text'),
      });
      return false;
    }
    if (!(movement.data.distance > 0)) {
      this.tellMissingDistance();
      return false;
    }
    this.setSaving(this.saveButton, true);
    dispatch({
      controller: 'controllerMovement',
      action: 'save',
      data: movement,
      counterChange,
      insertId,
      callback: ({ success }) => {
        // Who has left the form meanwhile is somewhere else.
        if (this.isDestroyed) return;
        this.setSaving(this.saveButton, false);
        if (success) this.leave();
      },
    });
    return true;
  }

  private tellMissingDistance(): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'decline' },
      messages: {
        title: { text: this.getDistanceLabel() },
        text: textMarkup('item.costs.form.costsType.value.alert.missing2.text', [App.config.localDecimalSeperator]),
        showByEl: this.distance,
      },
    });
  }

  private onDeleteAction(): void {
    if (checkDemo()) return;
    const fn = (answer: 'yes' | 'no'): void => {
      if (answer === 'yes' && !this.isDestroyed) this.deleteMovement();
    };
    alert({ ui: 'decline', title: text('delete.entry'), msg: '', returnFunction: { fn } });
  }

  private deleteMovement(): void {
    this.setSaving(this.deleteButton, true);
    dispatch({
      controller: 'controllerMovement',
      action: 'remove',
      data: this.opened,
      callback: ({ success }) => {
        if (this.isDestroyed) return;
        this.setSaving(this.deleteButton, false);
        // The row that the list was left by isn't there any more.
        if (success) lookup('StoreViewHistory').clearScrollCache();
        this.leave();
      },
    });
  }

  private setSaving(button: Button, on: boolean): void {
    button.setLoading(on);
    this.setWaiting(on);
  }

  private leave(): void {
    if (!this.isGone) this.onBackAction('', true, true);
  }

  // ------------------------------------------------------------------------------------------------------- help

  private onQuestionMark(): void {
    const usesMotor = this.getItem().hasMotorHours();
    const howFar = textMarkup(
      usesMotor ? 'item.position.motorhours.info' : 'item.movement.form.movement.distance.info',
    );
    const fromCounter = this.counter.hidden ? '' : markup` ${textMarkup('item.config.valueMovementCounter.info2')}`;
    const help: [title: string, text: Markup, field: Component][] = [
      ['item.config.valueMovementCounter.label', textMarkup('item.config.valueMovementCounter.info'), this.counter],
      ['', markup`${howFar}${fromCounter}`, this.distance],
      ['item.movement.form.moveWith', textMarkup('info.split.general'), this.travellers],
      ['item.costs.form.info.label', textMarkup('info.info.general'), this.info],
    ];
    const messages = help.map(([title, explanation, field]): InstructionMessage => {
      return {
        title: { text: title ? text(title) : this.getDistanceLabel() },
        text: explanation,
        showByEl: { fn: () => field, highlight: 'box' },
      };
    });
    const defaults = { highlight: 'box', ui: 'confirm' } as const;
    dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
  }
}

registerView('panelItemMovementForm', ViewItemMovementForm);
