/*
 * Lets a user enter, change or read one cost entry of an item. When the content is built, the
 * entry is held twice: handlers of the fields write to one copy, the other stays as opened, and
 * the difference between them tells what has changed. The choice of receivers decides between a
 * shared expense and a payment, and that decides which fields show. A tick of the clock moves the
 * dates of both copies. Saving and deleting pass through the base class to controllerCosts, which
 * waits for the pictures before it sends an entry.
 */
import './cost-form.css';
import { DAY, today } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { CalendarPickerField } from '../components/calendar/calendar-picker-field.ts';
import { CurrencyField } from '../components/currency-field.ts';
import { type PictureEntry, type StoredPicture, toEntries } from '../components/pictures/picture-entry.ts';
import { PictureLib } from '../components/pictures/picture-strip.ts';
import { TemporaryUploads } from '../components/pictures/temporary-uploads.ts';
import { createInfoField } from '../components/record-fields.ts';
import { type FieldMessage, pointAtFields, RecordForm } from '../components/record-form.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { formatDate, isToday, sameDay } from '../core/dates.ts';
import { logError } from '../core/log.ts';
import { getMonthInterval } from '../core/numbers.ts';
import { EVERYBODY } from '../core/protocol.ts';
import { text, textMarkup } from '../core/texts.ts';
import { ShownZone } from '../core/time-zones.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { CostData, CostsDetailsModel } from '../model/cost.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import { sameCodes } from '../model/people.ts';
import { carryOver, clockOf } from '../model/wall-clock.ts';
import type { CheckboxField } from '../toolkit/checkbox.ts';
import { DatePicker } from '../toolkit/date-picker.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import type { SelectField } from '../toolkit/select-field.ts';
import type { TextAreaField } from '../toolkit/text-area.ts';
import { createEntry, isSharedBy, type LastEntry, roundToCents, setReceivers } from './cost-entry.ts';
import { createFlag, createIntervalField } from './cost-fields.ts';
import { COSTS_FAILURE } from './kept-costs.ts';
import { showSplitPreview } from './split-preview.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemCostsFormInterval: ViewItemCostsFormInterval;
  }
}

const MOST_PICTURES = 5;
/**
 * Counted from the current year: in 2031 the date picker ends at 2041. It begins one year back, at
 * 2030.
 */
const YEARS_AHEAD = 10;

/** Where somebody enters what was paid, and for whom. Entries of others can only be read. */
export class ViewItemCostsFormInterval extends RecordForm {
  override cls = 'kv-kind-costs costForm';
  override localConfigID = 'itemCostsForm';
  protected override readonly failure = COSTS_FAILURE;
  /**
   * Narrows the type of the inherited field. With declare no field is created here, so what the
   * base class has set isn't overwritten.
   */
  declare viewConfig: RecordForm['viewConfig'] & { data?: Partial<CostData>; disabled: boolean };
  readonly uploads = new TemporaryUploads();
  /** The one that the day is shown in. */
  private readonly zone = new ShownZone();

  /** The entry as it is typed, and as it was opened. */
  private activeCosts!: CostsDetailsModel;
  /**
   * The measure for unsaved values and changed fields, and what a deletion sends. Input by the
   * user must not reach it. Changes of day or time zone are written to both copies, as they aren't
   * edits.
   */
  private compareCosts!: CostsDetailsModel;

  /**
   * Missing for a new entry, and for a reader who isn't an admin of the item.
   */
  private deleteButton?: TextFieldOption;
  private value!: CurrencyField;
  private movements!: CheckboxField;
  private bookings!: CheckboxField;
  private receivers!: TextFieldOptionUser;
  private info!: TextAreaField;
  /**
   * Missing when a reader opens an entry without pictures.
   */
  private pictures?: PictureLib;
  private savings!: CheckboxField;
  private valuta!: CalendarPickerField;
  private interval!: SelectField;
  private nextValuta!: TextFieldOption;

  protected get isReadOnly(): boolean {
    return this.viewConfig.disabled;
  }

  /** Neither the service nor the device has the entry. */
  protected get isNew(): boolean {
    // An entry that waits on the device to be inserted comes with data, so it isn't new here.
    return this.viewConfig.data === undefined;
  }

  /**
   * Looks up the entry as the item has it now. One that waits to be inserted answers for itself,
   * without a look at the item. A repeated expense is found by its interval code, which is tried
   * before costsCode.
   */
  protected findStored(): unknown {
    const { action, costsCode, costsIntervalCode } = this.compareCosts.data;
    if (action === 'insert') return this.compareCosts;
    return costsIntervalCode ? this.getItem().getCostInterval(costsIntervalCode) : this.getItem().getCost(costsCode);
  }

  /**
   * Where members don't know each other, an expense is for all. That may change while the form is open, and then it
   * still means what it shows.
   */
  private get mayChoose(): boolean {
    // Asks the field and not the item: its visibility is set once, in showEntry, and stays when
    // the item's settings change.
    return !this.receivers.hidden;
  }

  /**
   * Follows the entry as typed, so the answer can change with each choice of receivers.
   */
  private get isPayOff(): boolean {
    return this.activeCosts.data.costType !== GROUP_EXPENSE;
  }

  protected override initComponent(): void {
    super.initComponent();
    this.own(() => this.uploads.cancelUploadPictures());
    const title = this.isReadOnly ? 'item.costs.title' : `item.costs.form.${this.isNew ? 'add' : 'edit'}.title`;
    this.addTitleBar(text(title));
    sendEventTracking({ page: 'itemCostsForm' });
  }

  /**
   * May run before the content is built, when there is no value field yet.
   */
  protected override onItemChanged(): void {
    this.value?.followCurrency(this.getItem().getConfig('valueCurrency'));
  }

  /**
   * The order matters. The fields need the entry, the second copy must be taken before anything is
   * shown or typed, and showEntry empties the list of pictures that createFirstFields looks at to
   * decide on the picture field.
   */
  override initComponentContent(): void {
    this.activeCosts = createEntry(this.getItem(), this.viewConfig.data, this.getRemembered());
    this.compareCosts = this.activeCosts.copy();
    this.addOwner(this.activeCosts.data.userCode);
    this.add(this.createFirstFields(), this.createSecondFields());
    this.deleteButton = this.createDeleteButton();
    if (this.deleteButton) this.add(FieldSet.create({ items: [this.deleteButton] }));
    this.showEntry();
    super.initComponentContent();
  }

  // ------------------------------------------------------------------------------------------------- the entry

  private getRemembered(): LastEntry {
    return (this.getLocalConfig(String(this.getItem().itemCode)) ?? {}) as LastEntry;
  }

  /**
   * Merges with what is there, so that saving the currency keeps the flags: movements true and
   * then a currency leaves both. Each item has its own record, under its code.
   */
  private remember(values: LastEntry): void {
    const { itemCode } = this.getItem();
    this.setLocalConfig(String(itemCode), { ...this.getRemembered(), ...values });
  }

  /**
   * Takes over the amount first, as the comparison would otherwise miss one that is still only in
   * the field. Before the content is built there is nothing to lose.
   */
  override hasUnsavedValues(): boolean {
    if (this.isReadOnly || !this.activeCosts) return false;
    this.readValue();
    return !this.activeCosts.equal(this.compareCosts);
  }

  // ------------------------------------------------------------------------------------------------- the fields

  private createFirstFields(): FieldSet {
    const { isReadOnly: disabled } = this;
    const item = this.getItem();
    this.value = this.createValueField();
    this.movements = createFlag({
      label: item.hasMotorHours() ? 'item.motorhours' : 'distances',
      icon: 'Button_track.png',
      color: 'var(--kv-location)',
      disabled,
      onChange: (checked) => this.activeCosts.set('movements', checked),
    });
    this.bookings = createFlag({
      label: 'bookingTime',
      icon: 'Button_time.png',
      color: 'var(--kv-booking)',
      disabled,
      onChange: (checked) => this.activeCosts.set('bookings', checked),
    });
    this.receivers = TextFieldOptionUser.create({
      name: 'split',
      label: text('item.movement.form.moveWith'),
      itemObject: item,
      hasNarrow: true,
      userSheetOptions: { multiSelect: true, hasAll: true, hasMe: true, disabled },
      // Runs before the sheet opens and sets it up for the present entry; the handler below takes
      // over the result.
      onBeforeShow: () => this.onReceiverAction(),
      handler: () => this.onReceiverChanged(),
    });
    this.info = createInfoField({ disabled }, (written) => {
      this.activeCosts.data.info = written;
    });
    const { movements, bookings, receivers, info } = this;
    const items = [...this.value.components, movements, bookings, receivers, info];
    // Readers get the picture field only when there is something to see. Whoever can edit needs it
    // for adding the first one.
    if (!disabled || this.activeCosts.data.pictures.length > 0) {
      this.pictures = this.createPictures();
      items.push(this.pictures);
    }
    return FieldSet.create({ items, questionMark: () => this.onQuestionMarkPaymentTo() });
  }

  private createValueField(): CurrencyField {
    const { isReadOnly: disabled } = this;
    // Only a new entry starts with the currency of the last one. An existing entry gets no preset
    // currency, and a reader gets no exchange at all.
    const { currency } = this.getRemembered();
    return new CurrencyField({
      currency: this.getItem().getConfig('valueCurrency'),
      valueField: {
        name: 'value',
        placeHolder: text('item.costs.form.value.label'),
        stepValue: 0.01,
        centered: true,
        disabled,
        currencyExchange: disabled ? false : { exchangeCurrency: this.isNew ? currency : undefined },
        onValueFieldChange: () => this.readValue(),
      },
    });
  }

  private createPictures(): PictureLib {
    const { isReadOnly: disabled, uploads } = this;
    return PictureLib.create({
      name: 'itemFormPictures',
      label: text('pictures'),
      viewConfig: {
        myPictureSheetOptions: { limit: MOST_PICTURES, disabled },
        uploads: disabled ? undefined : uploads,
        // The field may report pictures to a reader's form too, and those must not end up in the
        // entry.
        callback: (pictures) => {
          if (!disabled) this.activeCosts.data.pictures = pictures;
        },
      },
    });
  }

  private createSecondFields(): FieldSet {
    const { isReadOnly: disabled } = this;
    this.savings = createFlag({
      label: 'item.costs.form.savings',
      icon: 'Button_savings.png',
      disabled,
      onChange: (checked) => this.activeCosts.set('savings', checked),
    });
    this.valuta = CalendarPickerField.create({
      name: 'valuta',
      label: text('item.costs.form.valuta.label'),
      disabled,
      handler: () => this.chooseValuta(),
    });
    // The next date depends on the interval, so it is worked out again after the entry has the new
    // value.
    this.interval = createIntervalField(disabled, (value) => {
      this.activeCosts.set('interval', value);
      this.onValutaIntervalChange();
    });
    this.nextValuta = TextFieldOption.create({ label: text('item.costs.form.nextDate.label'), disabled });
    return FieldSet.create({
      title: text('item.costs.form.edit.form.title'),
      questionMark: () => this.onQuestionMarkExpenses(),
      items: [this.savings, this.valuta, this.interval, this.nextValuta],
    });
  }

  private createDeleteButton(): TextFieldOption | undefined {
    // An admin may delete an entry that he can't change. Other readers get no button, and a new
    // entry has nothing to delete.
    if (this.isNew || (this.isReadOnly && this.getItem().admin !== 1)) return undefined;
    return TextFieldOption.create({
      label: text('item.costs.form.button.delete.label'),
      centered: true,
      ui: 'decline',
      autoRemoveClick: true,
      handler: () => this.onDeleteAction(),
    });
  }

  // ------------------------------------------------------------------------------------ what the entry says

  private showEntry(): void {
    const { activeCosts } = this;
    const { data } = activeCosts;
    const { costType, split } = data;
    // A new entry leaves the field empty instead of showing 0. A stored amount such as 33.3333 is
    // shown as 33.33.
    this.value.setValue(this.isNew ? undefined : roundToCents(data.value));
    this.info.setValue(data.info);
    this.showPictures();
    this.savings.setChecked(data.savings);
    this.movements.setChecked(data.movements);
    this.bookings.setChecked(data.bookings);
    this.valuta.setValue(data.valuta);
    this.interval.setValue(data.interval);
    const isRecurring = activeCosts.isInterval();
    // One that is stored as a single expense can't be turned into a repeated one, so its interval
    // is hidden. While an entry waits to be inserted the choice is still open.
    const isSingle = !this.isNew && !isRecurring && data.action !== 'insert';
    this.interval.setVisible(!isSingle, false);
    this.showType();
    // Applies the rule of the type at once.
    this.receivers.setUserSelection(split);
    // Hidden where members don't know each other, and for a payment that names no receiver. This
    // is the one place that sets it, and mayChoose relies on that.
    this.receivers.setVisible(
      !this.getItem().isAnonymized() && (costType === GROUP_EXPENSE || split.length > 0),
      false,
    );
    this.onValutaIntervalChange();
  }

  /** Of an entry that waits for a connection, pictures may have come or gone that the service hasn't heard of. */
  private showPictures(): void {
    const pictures = this.activeCosts.data.pictures as (StoredPicture & Pick<PictureEntry, 'status'>)[];
    const entries = toEntries(pictures, 'kvi/cost/');
    // Entries and pictures are matched by position, so both lists must have the same order. A
    // picture without a status counts as saved.
    entries.forEach((entry, index) => {
      entry.status = pictures[index]?.status ?? 'saved';
    });
    this.pictures?.setPictures(entries);
    this.uploads.uploadPictures({ data: entries });
    // Only what changes from now on counts as a change of the form.
    this.activeCosts.data.pictures = [];
  }

  /** A payment to somebody isn't shared, so nothing is said about how. */
  private showType(): void {
    const { isPayOff } = this;
    this.receivers.setLabel(text(isPayOff ? 'item.costs.form.costsTo' : 'item.movement.form.moveWith'));
    this.savings.setVisible(!isPayOff && !this.getItem().isAnonymized(), false);
    for (const use of ['movements', 'bookings'] as const) {
      // A flag that an existing entry was saved with stays visible even when the item no longer
      // offers that way of sharing. Otherwise the user couldn't see it or switch it off.
      const wasSet = !this.isNew && this.compareCosts.data[use];
      this[use].setVisible(!isPayOff && (wasSet || isSharedBy(this.getItem(), use)), false);
    }
  }

  /**
   * Brings the amount into the entry, rounded to cents: 99.999 becomes 100. An empty field gives
   * 0, which findMistakes refuses. For a reader the stored amount stays unrounded.
   */
  private readValue(): void {
    if (this.isReadOnly) return;
    this.activeCosts.data.value = roundToCents(this.value.getValue() ?? 0);
  }

  // ----------------------------------------------------------------------------------------------- the receivers

  /** In the sheet, the rows tell what the choice would mean for each member. */
  private onReceiverAction(): void {
    // The preview divides the amount of the entry, so that has to be up to date before the sheet
    // opens.
    this.readValue();
    // Everybody is who is there now: somebody may have left since the form was opened.
    if (this.isNew && this.receivers.isEverybody) this.receivers.setUserSelection(EVERYBODY);
    // A shared entry may stay shared even if its user may not add costs to the item. Without this
    // right the sheet offers one person, and neither everybody nor oneself, which leaves payments.
    const mayShare = this.compareCosts.data.costType === GROUP_EXPENSE || this.getItem().mayAddCosts();
    this.receivers.setUserSheetConfig({
      multiSelect: mayShare,
      hasAll: mayShare,
      hasMe: mayShare,
      title: text(this.isPayOff ? 'item.costs.form.costsToUser' : 'item.movement.form.moveWith'),
      // Each tick in the sheet is tried out on a fresh copy. The entry itself changes only in
      // onReceiverChanged, so leaving the sheet without a choice needs no undoing.
      onListSelectionChanged: (selection, sheet) => {
        const preview = this.activeCosts.copy();
        setReceivers(
          preview,
          selection.getSelectedRecords().map(({ data }: { data: { userCode: Code } }) => data.userCode),
        );
        showSplitPreview(preview, this.getItem(), sheet);
      },
    });
  }

  /**
   * The type follows from the choice. If the user is 1, then [3] makes a payment, while [1], [1,
   * 3] and an empty choice make a shared expense. The fields are adapted after that, since
   * showType reads the new type.
   */
  private onReceiverChanged(): void {
    if (this.isReadOnly) return;
    setReceivers(this.activeCosts, this.receivers.getValue());
    this.showType();
  }

  // ------------------------------------------------------------------------------------------------- the dates

  private chooseValuta(): void {
    const { valuta } = this.activeCosts.data;
    const year = today().getFullYear();
    const picker = DatePicker.create({
      value: valuta,
      yearFrom: year - 1,
      yearTo: year + YEARS_AHEAD,
      doneButtonText: text('finish'),
      destroyOnHide: true,
    });
    picker.addListener('change', (_picker, date) => {
      // The picker is a view of its own and can still report a date when the form is gone.
      if (this.isDestroyed) return;
      this.activeCosts.data.valuta = this.keepTime(date);
      this.valuta.setValue(date);
      this.onValutaIntervalChange();
    });
    picker.show();
  }

  /** The day is chosen, so the entry keeps its time as long as it keeps its day. What is moved to today is paid now. */
  private keepTime(date: Date): Date {
    // Compares with the entry as opened, not as typed. If it was opened with 1 March 23:55,
    // choosing 2 March and then 1 March again brings back 23:55, and the date no longer differs.
    const { valuta } = this.compareCosts.data;
    if (valuta && sameDay(valuta, date)) return valuta;
    return isToday(date) ? today() : date;
  }

  /** The form may stay open over midnight, or in another time zone. */
  override onMinutesTicker(): void {
    // The clock also ticks before the content is built.
    if (!this.activeCosts) return;
    const formerZone = this.zone.takeFormer();
    // Comes before followToday, which compares days and needs both dates already carried over to
    // the new zone.
    if (formerZone) this.keepDay(formerZone);
    // followToday changes the entry, so it stands first: behind formerZone it would be skipped
    // whenever the zone has changed.
    if (this.followToday() || formerZone) {
      this.valuta.setValue(this.activeCosts.data.valuta);
      this.onValutaIntervalChange();
    }
  }

  /** A day that was chosen is that day everywhere. What was paid at a certain time may be of another day there. */
  private keepDay(formerZone: string): void {
    const former = clockOf(formerZone);
    for (const { data } of [this.activeCosts, this.compareCosts]) {
      const time = Number(data.valuta);
      // Midnight on the former clock leaves no remainder and is taken for a chosen day. So 1 March
      // 00:00 becomes 1 March 00:00 in the new zone, while a payment at 14:30 keeps its moment and
      // may show another hour or day.
      const isDay = former.readDay(time) % DAY === 0;
      data.valuta = new Date(isDay ? carryOver(time, former, clockOf()) : time);
    }
  }

  /** A new entry is today's, unless another day was chosen. Answers whether that is another day by now. */
  private followToday(): boolean {
    const [entry, opened] = [this.activeCosts.data, this.compareCosts.data];
    if (!this.isNew || isToday(opened.valuta as Date)) return false;
    // A difference between the two copies means that the user has picked a day, and that one
    // stays.
    if (!sameDay(entry.valuta as Date, opened.valuta as Date)) return false;
    // Both copies move together, so the passing of midnight isn't taken for an unsaved change. A
    // form opened on 1 March at 23:58 has 2 March in both after the tick at 00:01.
    opened.valuta = today();
    entry.valuta = opened.valuta;
    return true;
  }

  /**
   * Has to run after each change of the day or the interval. An interval of 0 means no repetition,
   * so there is no next date to show.
   */
  private onValutaIntervalChange(): void {
    const { valuta, interval } = this.activeCosts.data;
    this.nextValuta.setVisible(interval !== 0, false);
    if (interval === 0 || !valuta) return;
    this.nextValuta.setValue(formatDate(getMonthInterval(valuta, interval, today()), App.config.formatDate));
  }

  // ---------------------------------------------------------------------------------------------------- saving

  override onSaveAction(): boolean {
    // False means that nothing is sent, either because nothing has changed or because a field
    // needs correcting. True says that sending has begun, not that the entry has arrived.
    if (this.isUnchanged()) return false;
    this.readValue();
    const mistakes = this.findMistakes();
    if (mistakes.length > 0) {
      pointAtFields('decline', mistakes);
      return false;
    }
    this.saveCosts();
    return true;
  }

  private findMistakes(): FieldMessage[] {
    const { value, costType, split } = this.activeCosts.data;
    const mistakes: FieldMessage[] = [];
    // Covers an empty field as well as a typed 0, since readValue turns both into 0.
    if (!value) {
      const missing = 'item.costs.form.costsType.value.alert.missing2.text';
      const message = textMarkup(missing, [App.config.localDecimalSeperator]);
      mistakes.push(['item.costs.form.value.label', message, this.value.components[0]]);
    }
    // An empty choice is a mistake only where the user could choose. With the field hidden it
    // stands for all members.
    if (costType === GROUP_EXPENSE && split.length === 0 && this.mayChoose) {
      mistakes.push(['item.movement.form.moveWith', 'item.costs.form.costTo.missing', this.receivers]);
    }
    return mistakes;
  }

  private saveCosts(): void {
    // What follows adapts the entry for sending. On a copy it leaves the form as typed, should the
    // sending fail.
    const data = this.activeCosts.copy();
    const { movements, bookings } = data.data;
    // A payment isn't shared, so flags left from before are cleared. They aren't remembered
    // either, so the next expense starts with the flags of the last shared one.
    if (this.isPayOff) data.set({ movements: false, bookings: false, savings: false });
    else this.remember({ movements, bookings });
    if (this.mayChoose) data.data.isForAll = this.isForAll();
    else data.set('split', []);
    const currency = this.value.getCurrency();
    if (currency) this.remember({ currency });
    // The split of a new entry that was left at everybody equals the opened one and wouldn't be
    // listed as a difference. It is named here so that it counts as changed.
    const chosenAnew = data.data.isForAll ? ['split'] : [];
    const changedFields = this.listChanges([...data.getDifferences(this.compareCosts), ...chosenAnew]);
    const opened = this.compareCosts;
    // The form goes along as the view, because the controller waits for its uploads before
    // sending.
    this.sendRecord({
      send: (callback) => lookup('controllerCosts').save({ data, changedFields, opened, view: this, callback }),
    });
  }

  /** Whoever has joined since an entry was made has no part in it, unless everybody was chosen anew. */
  private isForAll(): boolean {
    // Example: an entry was made for 1 and 2, and 3 has joined. If only the amount changes, the
    // split is the same and this is false. If the user picks everybody, the split becomes 1, 2 and
    // 3, and this is true.
    const isChosen = this.isNew || !sameCodes(this.activeCosts.data.split, this.compareCosts.data.split);
    return isChosen && this.receivers.isEverybody;
  }

  private onDeleteAction(): void {
    // Goes by the entry as opened: receivers chosen since then don't change what is deleted.
    const { costType, parentCostsCode } = this.compareCosts.data;
    const isPayOff = costType !== GROUP_EXPENSE;
    // A payment that belongs to another entry isn't deleted from here. The user is told whose
    // entry it belongs to.
    if (isPayOff && parentCostsCode) {
      this.tellWhoMayDelete(parentCostsCode);
      return;
    }
    const msg = isPayOff ? text('item.costs.form.costsType.payoff.alert.delete.text') : text('delete.entry.text');
    this.askToDelete({ title: text('delete.entry'), msg }, () => this.deleteCosts());
  }

  private deleteCosts(): void {
    // Saving is blocked while the deletion is under way, so that the two can't overlap. Both
    // buttons come back when loading is switched off.
    const setLoading = (on: boolean): void => {
      this.saveButton.setDisabled(on);
      this.deleteButton?.setLoading(on);
    };
    this.sendDeletion({
      send: (callback) => lookup('controllerCosts').remove({ data: this.compareCosts, callback }),
      button: { setLoading },
    });
  }

  private tellWhoMayDelete(parentCostsCode: Code): void {
    const owner = this.getItem().getCost(parentCostsCode)?.getUserName();
    // The parent entry may not be found among the item's costs. That is logged, and the user still
    // gets the message, without a name.
    if (owner === undefined) logError('Invalid costs (no owner): ', { parentCostsCode });
    alert({
      title: text('item.costs.form.costsType.payoff'),
      msg: text('item.costs.form.costsType.payoff.alert.owner.text', [owner]),
    });
  }

  // ------------------------------------------------------------------------------------------------------- help

  override onViewActivated(): void {
    super.onViewActivated();
    // Only a new entry gets the cursor at once; an existing one may have been opened just to read
    // it.
    if (this.isNew) this.value.focus();
  }

  private onQuestionMarkPaymentTo(): void {
    // The hint on sharing needs a visible field to point at, so it moves to the bookings flag when
    // the movements flag is hidden.
    const { value, movements, bookings, receivers, info, pictures } = this;
    pointAtFields('confirm', [
      ['item.costs.form.value.label', 'app.help.expenses.details.value.text', value.components[0]],
      [
        'item.costs.form.costsType.movement',
        'app.help.expenses.costsType.movement.text',
        movements.hidden ? bookings : movements,
      ],
      ['item.costs.form.costsTo', 'app.help.expenses.paymentTo.text', receivers],
      ['item.costs.form.info.label', 'app.help.expenses.details.info.text', info],
      ['pictures', 'app.help.expenses.details.foto.text', pictures],
    ]);
  }

  private onQuestionMarkExpenses(): void {
    pointAtFields('confirm', [
      ['item.costs.form.savings', 'app.help.expenses.paymentTo.savings.text', this.savings],
      ['item.costs.form.valuta.label', 'app.help.expenses.details.valuta.text', this.valuta],
      ['item.costs.form.interval.label', 'app.help.expenses.details.interval.text', this.interval],
    ]);
  }
}

// Registered under the name that the cost controller opens. The controller doesn't import this
// class, so this module has to be loaded before a form is opened.
registerView('panelItemCostsFormInterval', ViewItemCostsFormInterval);
