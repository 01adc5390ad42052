import './booking-form.css';
import { Button } from '../base/button.ts';
import { now, today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { drawBalanceChange } from '../components/balance-change.ts';
import { CalendarPickerField } from '../components/calendar/calendar-picker-field.ts';
import { createOwnerHeader } from '../components/record-headers.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { addDays, formatDate, getLastDay, getTomorrow, startOfDay } from '../core/dates.ts';
import { createInsertId } from '../core/helpers.ts';
import { formatMoney } from '../core/numbers.ts';
import type { BookingAnswer } from '../core/protocol.ts';
import { MandantConfig } from '../core/tenant.ts';
import { replaceLanguageText, text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { BLOCKED, type BookingData, type ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import type { ClientAnswer } from '../net/request.ts';
import type { OptionSheetButton } from '../shell/option-sheet.ts';
import type { SelectionSheet } from '../shell/selection-sheet.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { DatePicker } from '../toolkit/date-picker.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import { SelectField } from '../toolkit/select-field.ts';
import { TextAreaField } from '../toolkit/text-area.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import type { SaveBookingOptions } from './booking-controller.ts';
import { copyForForm, sumHours, sumLengths } from './booking-copies.ts';
import { BookingScreen } from './booking-screen.ts';
import { endBooking } from './end-booking.ts';
import { writeLength } from './lengths.ts';
import type { Period } from './period-picker.ts';
import { getRepeatOptions } from './repeat-options.ts';

declare module '../base/views.ts' {
  interface Views {
    formShare: FormShare;
  }
}

const LONGEST_INFO = 256;
const YEARS_AHEAD = 10;
/** How much of a series is meant. */
const AND_LATER = 1;
const ONLY_THIS = 2;
const CHANGE_AND_LATER = 11;
const LOCKED = 1;
const WITHOUT_END = 'withoutEnd';
/** The wheel goes first. */
const CHECK_DELAY = 10;

type Source = ModelShares | Partial<BookingData>;

interface FormConfig {
  data: Source | Source[];
  /** One item, or the codes of several that are booked for the same time. */
  itemObject: Item | Code[];
  /** The booking belongs to somebody else. */
  disabled?: boolean;
  warnOnBack?: boolean;
  onSuccessCallback?: () => void;
  activeShare?: ModelShares[];
  compareShare?: ModelShares;
}

/** Where a time is booked: for whom, how often, and what it costs. */
export class FormShare extends BookingScreen {
  override cls = 'kv-kind-booking bookingForm';
  override scroll = 'vertical' as const;
  declare viewConfig: BookingScreen['viewConfig'] & Omit<FormConfig, 'itemObject'>;

  /** The bookings as they are typed: mostly one; several when free times were taken. */
  private bookings: ModelShares[] = [];
  /** The booking as it was opened. */
  private opened!: ModelShares;
  private isList = false;
  private readonly insertId = createInsertId();

  private saveButton!: Button;
  private endButton!: Button;
  private deleteButton!: Button;
  private fields!: FieldSet;
  private fromDate!: CalendarPickerField;
  private toDate!: CalendarPickerField;
  private interval!: SelectField;
  private intervalEnd!: TextFieldOption;
  private receiver!: TextFieldOptionUser;
  private info!: TextAreaField;

  /** The first one, or the only one. */
  private get booking(): ModelShares {
    return this.bookings[0] as ModelShares;
  }

  private get isBlocked(): boolean {
    return this.booking.data.bookingType === BLOCKED;
  }

  private get isNew(): boolean {
    return this.isList || this.booking.isNew();
  }

  /** One time is booked for several items. */
  private get hasManyItems(): boolean {
    return Array.isArray(this.viewConfig.itemObject);
  }

  private get bookedItems(): Item[] {
    const { itemObject } = this.viewConfig as unknown as FormConfig;
    if (!Array.isArray(itemObject)) return [this.getItem()];
    return itemObject.flatMap((itemCode) => lookup('TreeStore').getItem(itemCode) ?? []);
  }

  private get isBooking24h(): boolean {
    return this.bookedItems.every((item) => item.isOn('isBooking24h'));
  }

  /** Where members don't know each other, nobody changes what he has used already. */
  private get isReadOnly(): boolean {
    if (this.viewConfig.disabled) return true;
    return !this.isNew && this.getItem().isAnonymized() && Number(this.booking.data.fromDate) < now();
  }

  protected override initComponent(): void {
    super.initComponent();
    this.readBookings();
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
        titleTop: this.hasManyItems ? '' : this.getItem().name,
        titleBottom: text(this.getTitle()),
      }),
    );
    sendEventTracking({ page: 'shareForm' });
  }

  /** What was typed is still there when the way back leads here again. */
  private readBookings(): void {
    const { viewConfig } = this;
    const { data } = viewConfig;
    const item = this.hasManyItems ? undefined : this.getItem();
    viewConfig.activeShare ??= [data].flat().map((source) => copyForForm(source, item));
    viewConfig.compareShare ??= viewConfig.activeShare[0]?.copy();
    this.bookings = viewConfig.activeShare;
    this.opened = viewConfig.compareShare as ModelShares;
    this.isList = Array.isArray(data) || this.bookings.length > 1;
  }

  private getTitle(): string {
    if (this.isBlocked) return this.isNew ? 'add.booking.blocked' : 'edit.booking.blocked';
    if (this.isNew) return 'add.booking';
    return this.viewConfig.disabled ? 'booking' : 'edit.booking';
  }

  override initComponentContent(): void {
    if (this.viewConfig.disabled) this.add(createOwnerHeader(this.booking.data.userCode));
    this.fields = this.createFields();
    this.endButton = Button.create({
      text: text('item.form.shares.endBookingButton'),
      ui: 'confirm',
      cls: 'kv-button-big',
      hidden: !this.canEnd(),
      handler: () => this.onEndAction(),
    });
    this.deleteButton = Button.create({
      text: text('item.form.shares.deleteBooking'),
      ui: 'decline',
      cls: 'kv-button-big',
      hidden: !this.canDelete(),
      handler: () => this.onDeleteAction(),
    });
    this.add(this.fields, this.endButton, this.deleteButton);
    this.showBookings();
    super.initComponentContent();
  }

  private canEnd(): boolean {
    return !this.isNew && !this.viewConfig.disabled && this.booking.isRunning();
  }

  /** What belongs to somebody else, only an administrator can delete. */
  private canDelete(): boolean {
    if (this.isNew) return false;
    return this.viewConfig.disabled ? this.getItem().admin === 1 : !this.isReadOnly;
  }

  override hasUnsavedValues(): boolean {
    if (this.isReadOnly) return false;
    return this.isList || this.viewConfig.warnOnBack === true || !this.booking.equal(this.opened);
  }

  // ------------------------------------------------------------------------------------------------- the fields

  private createFields(): FieldSet {
    const { isReadOnly: disabled } = this;
    const hasTimePicker = !this.isBooking24h;
    const format = hasTimePicker ? App.config.formatDateTime : App.config.formatDate;
    const handler = (): void => this.choosePeriod();
    this.fromDate = CalendarPickerField.create({ name: 'fromDate', label: text('booking.form.from'), format, handler });
    this.toDate = CalendarPickerField.create({
      name: 'toDate',
      label: text('booking.form.to'),
      format,
      hasTimePicker,
      handler,
    });
    this.interval = SelectField.create({ name: 'interval', label: text('repeat'), disabled });
    this.interval.addListener('change', (_field, value) => this.onRepeatChanged(Number(value)));
    this.intervalEnd = TextFieldOption.create({
      name: 'interval_end',
      label: text('repeat.end'),
      hasNarrow: true,
      autoRemoveClick: true,
      disabled,
      handler: () => this.chooseRepeatEnd(),
    });
    this.receiver = this.createReceiver();
    this.info = this.createInfo();
    const { fromDate, toDate, interval, intervalEnd, receiver, info } = this;
    const items = [fromDate, toDate, interval, intervalEnd, receiver, info];
    return FieldSet.create({ title: text('booking.form.title.own'), items });
  }

  private createReceiver(): TextFieldOptionUser {
    const { isReadOnly: disabled } = this;
    const [item] = this.bookedItems;
    const isHidden = this.hasManyItems || this.isBlocked || item?.isAnonymized();
    const field = TextFieldOptionUser.create({
      name: 'receiver',
      label: text('item.movement.form.moveWith'),
      itemObject: item,
      hasNarrow: true,
      hidden: isHidden || !MandantConfig.getConfigValue('hasBookingSplit'),
      userSheetOptions: {
        title: text('item.movement.form.moveWith'),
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
    field.setUserSelection(this.booking.data.split ?? []);
    field.handler = (userCodes) => this.onReceiverChanged(userCodes);
    return field;
  }

  private createInfo(): TextAreaField {
    const field = TextAreaField.create({
      name: 'info',
      placeHolder: text('item.costs.form.info.label'),
      autoCapitalize: true,
      maxLength: LONGEST_INFO,
      value: replaceLanguageText(this.booking.data.info),
      disabled: this.isReadOnly,
    });
    const onTyped = (): void => {
      const info = field.getValue().slice(0, LONGEST_INFO);
      for (const booking of this.bookings) booking.data.info = info;
      this.updateSaveButton();
    };
    field.addListener({ keyup: onTyped, change: onTyped });
    return field;
  }

  // ----------------------------------------------------------------------------------------- what they show

  private showBookings(): void {
    const isFixed = this.isReadOnly || this.isList || this.hasManyItems;
    for (const field of [this.fromDate, this.toDate]) field.setDisabled(isFixed);
    this.fromDate.setValue(this.booking.data.fromDate);
    this.toDate.setValue(this.bookings.at(-1)?.data.toDate);
    this.showRepeat();
    this.fields.setInstructions(this.describePrice());
    this.updateSaveButton();
  }

  private showRepeat(): void {
    const { data } = this.booking;
    const options = getRepeatOptions(data.fromDate as Date, data.toDate as Date);
    if (!options.some(({ value }) => value === data.interval)) this.booking.set('interval', 0);
    this.interval.setOptions(options).setValue(data.interval);
    const canRepeat = this.canRepeat();
    this.interval.setVisible(canRepeat, false);
    this.intervalEnd.setVisible(canRepeat && this.booking.isInterval(), false);
    // The last day is shown, the one after it is stored.
    const end = data.interval_end && addDays(data.interval_end, -1);
    this.intervalEnd.setValue(end ? formatDate(end, App.config.formatDate) : text('repeat.end.without'));
  }

  private canRepeat(): boolean {
    if (this.isList || this.hasManyItems) return false;
    if (!this.isBlocked && !MandantConfig.getConfigValue('hasBookingsRepeat')) return false;
    return !this.isNew || this.mayRepeat();
  }

  private mayRepeat(): boolean {
    const item = this.getItem();
    return item.admin === 1 || item.isOn('hasBookingsRepeat');
  }

  private updateSaveButton(): void {
    this.saveButton.setDisabled(!this.isNew && this.booking.equal(this.opened));
  }

  /** How long, and how much. */
  private describePrice(): Markup {
    const { bookings, isBooking24h } = this;
    const lines = [`${text('duration')}: ${writeLength(new Date(0), new Date(sumLengths(bookings)))}`];
    if (this.isList) lines.unshift(text('item.form.shares.countBookings', [bookings.length]));
    const { costsPer } = this.booking.data;
    if (costsPer) {
      const write = (amount: number): string => formatMoney(amount, 2, '.', ',');
      const unit = text(`item.form.price.interval.${isBooking24h ? 1 : 0}.label`);
      const values = [write(costsPer * (isBooking24h ? 24 : 1)), unit, write(sumHours(bookings) * costsPer)];
      lines.push(text('item.booking.form.costsPer.3_1.info', values));
    }
    return markup`${lines.map((line) => markup`<div>${line}</div>`)}`;
  }

  // ---------------------------------------------------------------------------------------------------- the time

  private choosePeriod(): void {
    const item = this.getItem();
    const { fromDate, toDate, shareCode } = this.booking.data;
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'showNewDateTimePicker',
      itemCode: item.itemCode,
      config: {
        dateTime: { from: fromDate as Date, to: toDate as Date },
        minDate: startOfDay(today()),
        data: { store: item.shares.store, activeShareCode: shareCode },
        title: { top: item.name, bottom: text(this.getTitle()) },
        onDoneCallback: (chosen) => this.onPeriodChosen(chosen),
      },
    });
  }

  /** Free times that were taken instead of the wanted one are bookings of their own. */
  private onPeriodChosen(chosen: Period | Period[]): void {
    if (this.isDestroyed) return;
    if (Array.isArray(chosen)) {
      this.bookings = chosen.map(({ fromDate, toDate }) => {
        return this.booking.copy({ fromDate, toDate, interval: 0, interval_end: undefined });
      });
      this.viewConfig.activeShare = this.bookings;
      this.isList = true;
    } else {
      const { fromDate, toDate } = chosen;
      const { interval_end } = this.booking.data;
      const isOver = interval_end && interval_end < toDate;
      this.booking.set({ fromDate, toDate, interval_end: isOver ? undefined : interval_end });
      this.booking.setSplitExplaination();
    }
    this.showBookings();
    this.checkConflicts();
  }

  private onRepeatChanged(interval: number): void {
    this.booking.set('interval', interval);
    this.showRepeat();
    this.updateSaveButton();
    this.later(CHECK_DELAY, () => this.checkConflicts());
  }

  private chooseRepeatEnd(): void {
    const { interval_end } = this.booking.data;
    const year = today().getFullYear();
    const picker = DatePicker.create({
      value: interval_end ? addDays(interval_end, -1) : getTomorrow(this.lastDay),
      yearFrom: year,
      yearTo: year + YEARS_AHEAD,
      destroyOnHide: true,
      doneButtonText: text('use.date'),
      viewConfig: { buttons: [{ id: WITHOUT_END, text: text('repeat.end.without') }] },
      beforePick: (_picker, day, row) => row === WITHOUT_END || this.checkRepeatEnd(day),
    });
    picker.addListener('change', (_picker, day, row) => {
      if (this.isDestroyed) return;
      this.booking.set('interval_end', row === WITHOUT_END ? undefined : getTomorrow(day));
      this.showRepeat();
      this.updateSaveButton();
      this.checkConflicts();
    });
    picker.show();
  }

  /** Of the booking itself. Whole days end at the midnight after it. */
  private get lastDay(): Date {
    const end = this.booking.data.toDate as Date;
    return startOfDay(this.isBooking24h ? getLastDay(end) : end);
  }

  private checkRepeatEnd(day: Date): boolean {
    const { lastDay } = this;
    if (day > lastDay) return true;
    const written = formatDate(lastDay, App.config.formatDate);
    alert({ ui: 'decline', title: text('repeat.end'), msg: text('item.shares.repeat.end.dateToSmall', [written]) });
    return false;
  }

  /** Answers whether the time is still free, and tells what is in the way. */
  private checkConflicts(): boolean {
    if (this.isList || this.hasManyItems || this.isReadOnly) return true;
    const { interval, fromDate, toDate, interval_end, shareCode } = this.booking.data;
    const { store } = this.getItem().shares;
    const { blocked } = store.checkAvailability(interval, fromDate as Date, toDate as Date, interval_end, shareCode);
    if (blocked.length === 0) return true;
    const showByEl = this.interval.hidden ? this.fromDate : this.interval;
    dispatch({ controller: 'controllerCalendarForm', action: 'showConflicts', data: blocked, showByEl });
    return false;
  }

  // --------------------------------------------------------------------------------------------- who shares it

  private onReceiverChanged(userCodes: Code[]): void {
    if (this.isReadOnly) return;
    for (const booking of this.bookings) booking.set('split', userCodes);
    this.updateSaveButton();
  }

  /** What the choice would mean for each member. */
  private showSplitPreview(split: Code[], sheet: SelectionSheet): void {
    const previews = split.length > 0 ? this.bookings.map((booking) => booking.copy({ split })) : [];
    for (const row of sheet.list.store.records) {
      const change = previews.reduce((sum, booking) => sum + booking.getBalanceChange(row.data.userCode), 0);
      row.set({ topRight: drawBalanceChange(change) });
    }
  }

  // ------------------------------------------------------------------------------------------- save, end, delete

  override onSaveAction(): boolean {
    if (!this.checkConflicts()) return false;
    if (!this.hasManyItems && this.booking.isInterval() && !this.mayRepeat()) {
      const msg = text('item.form.shares.repeat.msg.inactive.msg');
      alert({ ui: 'decline', title: text('item.form.shares.toggle.repeat'), msg });
      return false;
    }
    if (!this.isList && this.booking.data.isGhost) {
      const change = { text: text('item.shares.save.allInFuture'), handler: () => this.save(CHANGE_AND_LATER) };
      this.askForPart('change', change);
    } else {
      this.save();
    }
    return true;
  }

  private save(internalMode?: number): void {
    const activeShare = this.isList ? this.bookings : this.booking;
    this.send({ activeShare, mode: 'save', internalMode }, this.saveButton);
  }

  /** Which times of a series are meant. */
  private askForPart(what: 'change' | 'delete', ...[first, ...others]: OptionSheetButton[]): void {
    const title = text(`item.shares.option.repeat.${what}.title`);
    const elements = [...others, { ...first, ui: 'decline' } as OptionSheetButton];
    dispatch({
      controller: 'controllerViews',
      action: 'showOptionSheet',
      config: { title, elements: elements.reverse(), cancel: true },
    });
  }

  private onEndAction(): void {
    this.endButton.setLoading(true);
    endBooking(this.getItem(), this.opened, (success) => {
      if (this.isDestroyed) return;
      this.endButton.setLoading(false);
      if (success) this.leave();
    });
  }

  private onDeleteAction(): void {
    if (this.opened.isInterval()) {
      this.askForPart(
        'delete',
        { text: text('item.shares.delete.allInFuture'), handler: () => this.delete(AND_LATER) },
        { text: text('item.shares.delete.onlyOne'), handler: () => this.delete(ONLY_THIS) },
      );
      return;
    }
    const fn = (answer: 'yes' | 'no'): void => {
      if (answer === 'yes' && !this.isDestroyed) this.delete();
    };
    alert({
      ui: 'decline',
      title: text('item.form.shares.deleteBooking'),
      msg: text('alert.entry.delete'),
      returnFunction: { fn },
    });
  }

  private delete(internalMode?: number): void {
    this.send({ activeShare: this.opened.copy(), mode: 'delete', internalMode }, this.deleteButton);
  }

  private send(params: SaveBookingOptions['params'], button: Button): void {
    const { itemObject } = this.viewConfig as unknown as FormConfig;
    const itemCode = Array.isArray(itemObject) ? itemObject : itemObject.itemCode;
    button.setLoading(true);
    this.setWaiting(true);
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'saveBooking',
      params: { itemCode, ...params },
      serverParams: this.isNew ? { insertId: this.insertId } : undefined,
      callback: (answer) => {
        if (this.isDestroyed) return;
        button.setLoading(false);
        this.setWaiting(false);
        if (answer.success) this.leave(answer.firstId);
        else this.tellFailure(answer);
      },
    });
  }

  /** The screen that it goes back to shows the booking. */
  private leave(firstId?: Code): void {
    const history = lookup('StoreViewHistory');
    if (firstId) history.applyToViewConfig({ activeElement: { byId: 'shareCode', activeId: firstId } });
    else history.clearScrollCache();
    this.viewConfig.onSuccessCallback?.();
    if (!this.isGone) this.onBackAction(undefined, true, true, true);
  }

  /** Of a series that is in the way it's the first time that is. */
  private findConflict({ shares: { store } }: Item, shareCode: Code): ModelShares | undefined {
    const conflicts = this.bookings.flatMap(
      ({ data: { interval, fromDate, toDate, interval_end, shareCode: own } }) => {
        return store.checkAvailability(interval, fromDate as Date, toDate as Date, interval_end, own).blocked;
      },
    );
    return conflicts.find(({ data }) => sameCode(data.shareCode, shareCode)) ?? store.getBooking(shareCode);
  }

  private tellFailure({ conflicts, error, message, noAnswer }: BookingAnswer & ClientAnswer): void {
    if (conflicts) {
      const booking = this.bookedItems.map((item) => this.findConflict(item, conflicts.shareCode)).find(Boolean);
      if (booking) dispatch({ controller: 'controllerCalendarForm', action: 'showConflicts', data: [booking] });
      if (booking) return;
    }
    if (error?.errorCode === LOCKED) {
      alert({ ui: 'decline', title: text('item.is.locked'), msg: text('item.locked.alert.text') });
      return;
    }
    // Without a connection, or when the service has said why, the user knows.
    if (message?.length || (noAnswer && !App.config.hasConnection)) return;
    const title = text('general.missing.connection.title');
    alert({ ui: 'decline', title, msg: text('item.shares.save.failed.msg') });
  }
}

registerView('formShare', FormShare);
