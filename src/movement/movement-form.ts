/*
 * Lets a user enter, correct or delete a distance or motor hours, and shows the costs while he
 * types. The entry being typed and the entry as it was opened both live in viewConfig, and their
 * difference decides what is unsaved and which fields are sent as changed. A typed counter yields
 * the distance, while a typed distance drops the reading. Changes of the item come in through
 * followItem, which brings price, label, meter and costs up to date in that order. Saving sends a
 * copy of the entry along with the reading, if there is one.
 */
import './movement-form.css';
import { Button } from '../base/button.ts';
import { type Markup, markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { explainMovement } from '../components/explain-movement.ts';
import { createInfoField, createSharersField } from '../components/record-fields.ts';
import { type FieldMessage, pointAtFields, RecordForm } from '../components/record-form.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { getStartOptions } from '../core/local-config.ts';
import { writeAmount } from '../core/numbers.ts';
import { text, textMarkup } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { MovementData, MovementDetailsModel } from '../model/movement.ts';
import { ClickableText } from '../toolkit/clickable-text.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { NumberField } from '../toolkit/number-field.ts';
import type { TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import type { TextAreaField } from '../toolkit/text-area.ts';
import { createEntry, followPrice, isLocked, readCounter } from './movement-entry.ts';
import { writeKind } from './movement-screen.ts';

/**
 * Adds the view to the shared Views interface, so that the name it is registered under at the end
 * is known to the type checker.
 */
declare module '../base/views.ts' {
  interface Views {
    panelItemMovementForm: ViewItemMovementForm;
  }
}

/** Where somebody enters how far he went with an item, or how long its motor ran. Entries of others can only be read. */
export class ViewItemMovementForm extends RecordForm {
  override cls = 'kv-kind-location movementForm';
  protected override readonly failure = { tryAgain: 'general.save.failed.msg', log: 'Saving item movement failed: ' };
  declare viewConfig: RecordForm['viewConfig'] & {
    data?: Partial<MovementData>;
    disabled: boolean;
    /**
     * The getters below fill in this entry and the next on first use, so whoever opens the form
     * can leave both out.
     */
    activeMovement?: MovementDetailsModel;
    compareMovement?: MovementDetailsModel;
    /** What the meter shows, while the distance follows from it. */
    reading?: number;
    /** What it showed before, as far as the form knows. */
    lastReading?: number;
  };
  private trackButton!: Button;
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
    // Made from the same data as the typed entry, but as an object of its own with its own split
    // arrays. If the two shared them, a change of the travellers would show up on both sides and
    // never count as unsaved.
    this.viewConfig.compareMovement ??= createEntry(this.getItem(), this.viewConfig.data);
    return this.viewConfig.compareMovement;
  }

  protected get isNew(): boolean {
    return this.movement.isNew();
  }

  protected get isReadOnly(): boolean {
    // The lock is worked out at each access and from the opened entry, so a form can become
    // read-only while it is open, once the correction time has passed.
    return this.viewConfig.disabled || isLocked(this.opened, this.getItem());
  }

  protected findStored(): unknown {
    return this.getItem().getMovement(this.opened.data.movementCode);
  }

  private get hasCounter(): boolean {
    // Only a new trip can be entered by its counter. A stored one is corrected through its
    // distance.
    return this.isNew && this.getItem().isOn('hasMovementCounter');
  }

  /** What the meter showed before the trip, which may have moved it on already. */
  private get lastReading(): number {
    const current = this.getItem().getConfig('valueMovementCounter');
    // While a save runs, or after one that may have gone through, the item's meter can already
    // include this trip. With 42,480 before and 42,500 typed, counting from a meter at 42,500
    // would turn the distance of 20 into 0. In all other cases the present value of the item
    // counts.
    return this.isSaving || this.isPerhapsSaved ? (this.viewConfig.lastReading ?? current) : current;
  }

  protected override initComponent(): void {
    super.initComponent();
    const task = this.isNew ? '.form.add.title' : '.form.edit.title';
    // writeKind puts the kind in front, as in item.movement.form.add.title. Read-only entries pass
    // an empty ending and get the plain name of the kind.
    this.addTitleBar(writeKind(this.getItem(), this.isReadOnly ? '' : task));
    sendEventTracking({ page: 'itemMovementForm' });
  }

  override initComponentContent(): void {
    this.addOwner(this.movement.data.userCode);
    this.costs = ClickableText.create({ hidden: true, functions: [() => this.explainCosts()] });
    this.deleteButton = Button.create({
      name: 'userFormDeleteButton',
      text: text('deleteEntry'),
      ui: 'decline',
      cls: 'kv-button-big',
      hidden: !this.canDelete(),
      handler: () => this.onDeleteAction(),
    });
    this.trackButton = Button.create({
      name: 'userFormShowTrackButton',
      text: text('item.movement.form.show.track'),
      cls: 'kv-button-big',
      hidden: !this.movement.data.hasTrack,
      handler: () => this.onShowTrackTap(),
    });
    this.add(this.createFields(), this.costs, this.trackButton, this.deleteButton);
    // Comes after the fields and the costs are created, because it writes to them. It also records
    // the first lastReading, with which later changes of the meter are compared.
    this.followItem();
    super.initComponentContent();
  }

  protected override onItemChanged(): void {
    // The item can change before the fields are built. Nothing is lost then, as
    // initComponentContent calls followItem itself.
    if (this.counter) this.followItem();
  }

  /**
   * Somebody may change the price or the unit while the form is open, or mend a mistake in the meter. What was typed
   * stays.
   */
  private followItem(): void {
    // The order matters: the price goes into the entry first, followMeter may then change the
    // distance, and the costs are drawn from both. The last call is needed although
    // onCounterChange draws them too, because followMeter returns early when only the price or the
    // unit has changed.
    followPrice(this.movement, this.getItem());
    this.distance.setLabel(this.getDistanceLabel());
    this.followMeter();
    this.onDistanceChange();
  }

  private followMeter(): void {
    // The lastReading getter can fall back on viewConfig.lastReading, so it and the former value
    // are both taken before that field is overwritten below.
    const { viewConfig, counter, lastReading, hasCounter } = this;
    const { reading, lastReading: former } = viewConfig;
    counter.setVisible(hasCounter, false);
    viewConfig.lastReading = hasCounter ? lastReading : undefined;
    // onSaveAction takes a missing reading as the sign that the distance was typed, so none may be
    // left over when there is no counter.
    if (!hasCounter) viewConfig.reading = undefined;
    if (!hasCounter || former === lastReading) return;
    // A counter nobody used, or one that still shows the former meter value, moves along with the
    // meter. Any other reading was typed and stays, and only the distance changes: with 42,500
    // typed, a meter mended from 42,480 to 42,490 brings it from 20 down to 10.
    if (reading === undefined || reading === former) {
      counter.setValue(lastReading);
      // Selected again, so that the next key replaces the new reading instead of being added to
      // it.
      if (document.activeElement === counter.input) counter.select();
    }
    // Without a reading the distance was typed by hand or nothing was entered yet, and the counter
    // must not overwrite it.
    if (reading !== undefined) this.onCounterChange();
  }

  private onShowTrackTap(): void {
    const { itemCode, movementCode } = this.movement.data;
    this.trackButton.setLoading(true);
    dispatch({
      controller: 'controllerMovement',
      action: 'showTrack',
      itemCode,
      movementCode,
      callback: () => {
        if (!this.isDestroyed) this.trackButton.setLoading(false);
      },
    });
  }

  /** What belongs to somebody else, only an administrator can delete. */
  private canDelete(): boolean {
    // A new trip has nothing to delete yet. Being read-only covers entries opened as disabled and
    // those past their correction time, and admin rights lift both.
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
    // A reading kept in viewConfig goes before the meter, so what was typed is there again when
    // the form is rebuilt with the same viewConfig.
    const field = NumberField.create({
      name: 'valueCounter',
      label: text('item.config.valueMovementCounter.label'),
      stepValue: 0.01,
      value: this.viewConfig.reading ?? this.lastReading,
      hidden: !this.hasCounter,
    });
    const onTyped = (): void => this.onCounterChange();
    field.addListener({
      focus: () => {
        field.select();
        // Entering the field is enough to use the counter: the value shown becomes the reading,
        // and the distance is derived from it, replacing one typed by hand.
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
    const itemObject = this.getItem();
    return createSharersField({
      name: 'split',
      itemObject,
      hidden: itemObject.isOn('isAnonymized'),
      disabled: this.isReadOnly,
      split: this.movement.data.split,
      onChange: (split) => this.movement.set('split', split),
      preview: (split) => {
        // The balances are worked out on a copy with the proposed split, so looking at a choice
        // leaves the entry as it is. With nobody chosen there is no copy, and the change is 0 for
        // everyone.
        const preview = split.length > 0 ? this.movement.copy({ split }) : undefined;
        preview?.setSplitExplaination();
        return (userCode) => preview?.getBalanceChange(userCode) ?? 0;
      },
    });
  }

  private createInfo(): TextAreaField {
    const config = { value: this.movement.data.info, disabled: this.isReadOnly };
    return createInfoField(config, (info) => {
      this.movement.data.info = info;
    });
  }

  // --------------------------------------------------------------------------------------- counter and distance

  private onCounterChange(): void {
    // An emptied field counts as 0. Against a positive meter value that gives a distance of 0, and
    // saving then points at the counter as too low.
    const reading = this.counter.getValue() ?? 0;
    const distance = readCounter(reading, this.lastReading);
    this.viewConfig.reading = reading;
    this.counter.removeCls('counterUnused');
    this.distance.setValue(distance);
    this.movement.set('distance', distance);
    this.onDistanceChange();
  }

  private onDistanceTyped(): void {
    const distance = this.distance.getValue() ?? 0;
    // Also a key that only moves the focus is let go here.
    if (distance === Number(this.movement.data.distance.toFixed(2))) return;
    // From here on the typed distance counts. The reading is dropped, as it would no longer fit
    // the distance when both are sent, and the counter returns to the meter value, marked as
    // unused.
    this.viewConfig.reading = undefined;
    this.counter.setValue(this.lastReading);
    this.counter.addCls('counterUnused');
    this.movement.set('distance', distance);
    this.onDistanceChange();
  }

  /** What it costs; an entry without a price costs nothing. */
  onDistanceChange(): void {
    const { costsPer, distance } = this.movement.data;
    if (costsPer) this.costs.setHTML(this.drawCosts(costsPer, distance));
    this.costs.setVisible(Boolean(costsPer));
  }

  private drawCosts(costsPer: number, distance: number): Markup {
    const item = this.getItem();
    const total = writeAmount(distance * costsPer);
    const key = `item.${item.hasMotorHours() ? 'motorhours' : 'movement'}.form.costsPer.info`;
    return textMarkup(key, [
      writeAmount(costsPer),
      item.getDistanceUnit(),
      getStartOptions().dev ? markup`<span>${total}</span>` : total,
    ]);
  }

  private explainCosts(): void {
    const item = this.getItem();
    explainMovement(this.movement, item.getDistanceUnit(), item.getConfig('valueCurrency'));
  }

  // ---------------------------------------------------------------------------------------------- save and delete

  override onSaveAction(): boolean {
    const { movement, insertId } = this;
    const { reading } = this.viewConfig;
    if (this.isUnchanged()) return false;
    // Written as a negated comparison so that NaN is refused as well, besides zero and negative
    // distances.
    if (!(movement.data.distance > 0)) {
      // The message goes to the field that was used: a reading that led to no distance is told as
      // too low, a distance entered by hand as missing.
      pointAtFields('decline', [reading === undefined ? this.explainDistance() : this.explainReading()]);
      return false;
    }
    // The reading is not among the data of the entry, so getDifferences cannot find it and it is
    // added by name.
    const changedFields = this.listChanges([
      ...movement.getDifferences(this.opened),
      ...(reading === undefined ? [] : ['reading']),
    ]);
    // A copy is sent, so that values set on the entry while the save is running do not change what
    // goes out.
    const data = movement.copy();
    this.sendRecord({
      send: (callback) => lookup('controllerMovement').save({ data, reading, insertId, changedFields, callback }),
      // lastReading held on to the old meter value during the save. This takes up a change that
      // arrived meanwhile, unless the trip may have been saved after all.
      onFailed: () => this.followItem(),
    });
    return true;
  }

  private explainDistance(): FieldMessage {
    const decimalMark = App.config.localDecimalSeperator;
    const missing = textMarkup('item.costs.form.costsType.value.alert.missing2.text', [decimalMark]);
    return [markup`${this.getDistanceLabel()}`, missing, this.distance];
  }

  private explainReading(): FieldMessage {
    const key = 'item.config.valueMovementCounter';
    const tooLow = textMarkup(`${key}.validation.toolow`, [writeAmount(this.lastReading)]);
    return [`${key}.label`, tooLow, this.counter];
  }

  private onDeleteAction(): void {
    if (checkDemo()) return;
    this.askToDelete({ title: text('delete.entry'), msg: text('delete.entry.text') }, () => this.deleteMovement());
  }

  private deleteMovement(): void {
    this.sendDeletion({
      // The entry as it was opened is handed over, so half-typed corrections play no part in the
      // deletion.
      send: (callback) => lookup('controllerMovement').remove({ data: this.opened, callback }),
      button: this.deleteButton,
      log: 'Deleteing item movement failed: ',
      onFailed: () => this.leave(),
    });
  }

  // ------------------------------------------------------------------------------------------------------- help

  private onQuestionMark(): void {
    const usesMotor = this.getItem().hasMotorHours();
    const howFar = textMarkup(
      usesMotor ? 'item.position.motorhours.info' : 'item.movement.form.movement.distance.info',
    );
    // The hint about the counter is added only while that field is visible.
    const fromCounter = this.counter.hidden ? '' : markup` ${textMarkup('item.config.valueMovementCounter.info2')}`;
    pointAtFields('confirm', [
      ['item.config.valueMovementCounter.label', 'item.config.valueMovementCounter.info', this.counter],
      [markup`${this.getDistanceLabel()}`, markup`${howFar}${fromCounter}`, this.distance],
      ['item.movement.form.moveWith', 'info.split.general', this.travellers],
      ['item.costs.form.info.label', 'info.info.general', this.info],
    ]);
  }
}

registerView('panelItemMovementForm', ViewItemMovementForm);
