/*
 * Shows the form in which a booking is made, changed, ended or deleted, for one item or for
 * several at the same time. It works on copies kept in viewConfig: the bookings as they are typed,
 * and the opened one that they are compared with. News about the item, another time zone or a
 * newly chosen period corrects these copies, and showBookings then writes them to the fields.
 * Saving and deleting both run through send, while ending has a path of its own. After a lost
 * answer the form can't know what is stored, so it checks and compares less strictly and lets its
 * user try again.
 */
import { Button } from '../base/button.ts';
import { now, today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { CalendarPickerField } from '../components/calendar/calendar-picker-field.ts';
import { createInfoField, createSharersField } from '../components/record-fields.ts';
import { RecordForm } from '../components/record-form.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { getWholeDays, startOfDay } from '../core/dates.ts';
import { writeLength } from '../core/lengths.ts';
import { writeAmount } from '../core/numbers.ts';
import type { BookingAnswer } from '../core/protocol.ts';
import { withTyped } from '../core/returned-text.ts';
import { MandantConfig } from '../core/tenant.ts';
import { countText, replaceLanguageText, text, writeLabel } from '../core/texts.ts';
import { readAnew, ShownZone } from '../core/time-zones.ts';
import { sendEventTracking } from '../core/usage.ts';
import { BLOCKED, type BookingData, type ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import { getPriceOfBooking } from '../model/item-prices.ts';
import { tellRemoved } from '../net/removed-items.ts';
import { type ClientAnswer, isAnswered } from '../net/request.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import type { TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import type { TextAreaField } from '../toolkit/text-area.ts';
import type { SaveBookingOptions } from './booking-controller.ts';
import { copyForForm, followItem, followStored, sumHours, sumLengths } from './booking-copies.ts';
import { endBooking } from './end-booking.ts';
import type { Period } from './period-picker.ts';
import { RepeatFields } from './repeat-fields.ts';
import { askForChange, askForDeletion } from './series-questions.ts';

declare module '../base/views.ts' {
  interface Views {
    formShare: FormShare;
  }
}

/** The wheel goes first. */
const CHECK_DELAY = 10;

type Source = ModelShares | Partial<BookingData>;

interface FormConfig {
  data: Source | Source[];
  /** One item, or the codes of several that are booked for the same time. */
  itemObject: Item | Code[];
  /** The booking belongs to somebody else. */
  disabled?: boolean;
  /**
   * Makes hasUnsavedValues answer true though nothing was typed, unless the form is read-only.
   */
  warnOnBack?: boolean;
  onSuccessCallback?: () => void;
  /**
   * Filled at the first opening, together with compareShare, and taken from here again later
   * instead of copying data anew.
   */
  activeShare?: ModelShares[];
  compareShare?: ModelShares;
}

/** Where a time is booked: for whom, how often, and what it costs. */
export class FormShare extends RecordForm {
  override cls = 'kv-kind-booking';
  protected override readonly failure = {
    tryAgain: 'item.shares.save.failed.msg',
    gone: 'messages.itemNotFound.text',
  };
  /**
   * Declared for its type only, so no field of this class is laid over the config of the base
   * class. The type leaves out itemObject, which is why the code casts to FormConfig where it may
   * be a list.
   */
  declare viewConfig: RecordForm['viewConfig'] & Omit<FormConfig, 'itemObject'>;

  /** The bookings as they are typed: mostly one; several when free times were taken. */
  private bookings: ModelShares[] = [];
  /** The booking as it was opened. */
  private opened!: ModelShares;
  /**
   * Set when a list was handed over or free times were taken. The form then counts as new, and its
   * times can't be picked again or repeated.
   */
  private isList = false;
  /** The one that the times are shown in. */
  private readonly zone = new ShownZone();

  private endButton!: Button;
  private deleteButton!: Button;
  /**
   * Missing until initComponentContent has run. News can come earlier, so whatever redraws after
   * news asks for it first.
   */
  private fields!: FieldSet;
  private fromDate!: CalendarPickerField;
  private toDate!: CalendarPickerField;
  private repeat!: RepeatFields;
  private receiver!: TextFieldOptionUser;
  private info!: TextAreaField;

  /** The first one, or the only one. */
  private get booking(): ModelShares {
    // The cast holds once readBookings has run; before that the list is empty.
    return this.bookings[0] as ModelShares;
  }

  private get isBlocked(): boolean {
    return this.booking.data.bookingType === BLOCKED;
  }

  protected get isNew(): boolean {
    return this.isList || this.booking.isNew();
  }

  protected findStored(): unknown {
    // Looks for the code that was opened, so it gives the record as the item has it now and not
    // what was typed.
    return this.getItem().getBooking(this.opened.data.shareCode);
  }

  /** One time is booked for several items. */
  private get hasManyItems(): boolean {
    return Array.isArray(this.viewConfig.itemObject);
  }

  private get bookedItems(): Item[] {
    const { itemObject } = this.viewConfig as unknown as FormConfig;
    if (!Array.isArray(itemObject)) return [this.getItem()];
    // Codes that the store no longer knows are dropped, so the result can be shorter than the list
    // of codes, or empty.
    return itemObject.flatMap((itemCode) => lookup('TreeStore').getItem(itemCode) ?? []);
  }

  private get isBooking24h(): boolean {
    // One item that is booked by the hour is enough to make the form go by hours; describeDays
    // then adds what the others take. An empty list counts as whole days, because every is true
    // for it.
    return this.bookedItems.every((item) => item.isOn('isBooking24h'));
  }

  /** Where members don't know each other, nobody changes what he has used already. */
  protected get isReadOnly(): boolean {
    if (this.viewConfig.disabled) return true;
    // The opened start counts, so moving the start to a later time in the form doesn't unlock it.
    return !this.isNew && this.getItem().isAnonymized() && Number(this.opened.data.fromDate) < now();
  }

  protected override initComponent(): void {
    super.initComponent();
    // Has to come before the title, which depends on whether the booking is new or blocked.
    this.readBookings();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemUserRemoved', (changes) => {
      for (const { item, userCode } of changes) if (this.bookedItems.includes(item)) this.onMemberLeft(userCode);
    });
    this.addTitleBar(text(this.getTitle()));
    sendEventTracking({ page: 'shareForm' });
  }

  protected override isAbout(item: Pick<Item, 'itemCode'>): boolean {
    const { itemObject } = this.viewConfig as unknown as FormConfig;
    if (!Array.isArray(itemObject)) return super.isAbout(item);
    // Compares with the configured codes and not with bookedItems, because an item that was just
    // removed is no longer found there.
    return itemObject.some((itemCode) => sameCode(itemCode, item.itemCode));
  }

  /** The others can still be booked. */
  protected override onItemRemoved(item: Item): void {
    // The removed item has left the store by now, so bookedItems holds what remains. The base
    // class takes over when that is nothing, or when the form was for one item anyway.
    if (this.bookedItems.length === 0 || !this.hasManyItems) {
      super.onItemRemoved(item);
      return;
    }
    tellRemoved(item);
    this.showItemName();
    // The rest may be booked differently: if the one item with hours is gone and the others go by
    // days, the form changes to days.
    this.onItemChanged();
  }

  /** What was typed is still there when the way back leads here again. */
  private readBookings(): void {
    const { viewConfig } = this;
    const { data } = viewConfig;
    viewConfig.activeShare ??= [data].flat().map(copyForForm);
    // Copied from the form's own copy and not from data, so both start out equal and whatever
    // differs later was changed here.
    viewConfig.compareShare ??= viewConfig.activeShare[0]?.copy();
    this.bookings = viewConfig.activeShare;
    this.opened = viewConfig.compareShare as ModelShares;
    // On the way back data may still be the single booking that was first opened, while
    // activeShare already holds the free times taken since; hence the look at the length.
    this.isList = Array.isArray(data) || this.bookings.length > 1;
    this.followItem();
    this.keepDays();
  }

  private followItem(): void {
    const item = this.hasManyItems ? undefined : this.getItem();
    // The opened booking gets the same correction as the typed ones. Otherwise a new price of the
    // item would look like something that the user has changed.
    for (const booking of [this.opened, ...this.bookings]) followItem(booking, item, this.isBooking24h);
  }

  /** Somebody has changed the price, or how the item is booked. */
  protected override onItemChanged(): void {
    this.followItem();
    // What is stored also follows its record, for example when the times to come of a series now
    // cost something else. A new booking has no record to follow.
    if (!this.isNew) followStored([this.opened, this.booking], this.getItem());
    if (this.fields) this.showBookings();
  }

  /** Whoever has left shares nothing that is still to come. */
  private onMemberLeft(userCode: Code): void {
    const { split = [] } = this.booking.data;
    // A stored booking keeps those who share it, also when one of them has left.
    if (!this.isNew || !this.fields || !split.some((code) => sameCode(code, userCode))) return;
    // Goes through the field, whose onChange then writes the split to the bookings and shows the
    // price again.
    this.receiver.setUserSelection(split.filter((code) => !sameCode(code, userCode)));
  }

  /** Whoever comes to another time zone meanwhile means the same days. */
  private keepDays(): void {
    if (!this.isBooking24h) return;
    for (const booking of [this.opened, ...this.bookings]) booking.showWholeDays();
  }

  /** An hour is the same moment in another time zone, where clocks show it differently. */
  override onMinutesTicker(): void {
    if (!this.zone.takeFormer()) return;
    for (const { data } of [this.opened, ...this.bookings]) {
      // A series without an end has no interval_end, and the assignment leaves it that way.
      for (const name of ['fromDate', 'toDate', 'interval_end'] as const) data[name] &&= readAnew(data[name]);
    }
    // Needed after the dates were read anew: midnight in Berlin is 18:00 of the day before in New
    // York, so a booking of whole days would otherwise move to another date.
    this.keepDays();
    if (this.fields) this.showBookings();
  }

  protected override getItemName(): string {
    if (!this.hasManyItems) return super.getItemName();
    const names = this.bookedItems.map(({ name }) => name);
    // With one item left, its name stands alone, without a count.
    if (names.length === 1) return names[0] as string;
    // Long names are cut, their number isn't.
    return writeLabel(text('items.count.multi', [names.length]), names.join(', '));
  }

  private getTitle(): string {
    // Answers with the key of a text; the callers translate it.
    if (this.isBlocked) return this.isNew ? 'add.booking.blocked' : 'edit.booking.blocked';
    if (this.isNew) return 'add.booking';
    return this.viewConfig.disabled ? 'booking' : 'edit.booking';
  }

  override initComponentContent(): void {
    this.addOwner(this.booking.data.userCode);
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
    // Also sets the state of the save button, which therefore has to exist before the base class
    // adds its content.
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
    // Free times that were taken count as unsaved from the start, since nothing of them is stored
    // yet. Otherwise the comparison with the opened booking decides.
    return this.isList || this.viewConfig.warnOnBack === true || !this.booking.equal(this.opened);
  }

  // ------------------------------------------------------------------------------------------------- the fields

  private createFields(): FieldSet {
    const { isReadOnly: disabled } = this;
    // Both fields open the same picker, which gives back start and end together.
    const handler = (): void => this.choosePeriod();
    this.fromDate = CalendarPickerField.create({ name: 'fromDate', label: text('booking.form.from'), handler });
    this.toDate = CalendarPickerField.create({ name: 'toDate', label: text('booking.form.to'), handler });
    // Gets functions instead of values, because onPeriodChosen can replace the bookings and an
    // item can change to whole days while the form is open.
    this.repeat = new RepeatFields({
      getBooking: () => this.booking,
      isBooking24h: () => this.isBooking24h,
      disabled,
      onChange: () => this.onRepeatChanged(),
    });
    this.receiver = this.createReceiver();
    this.info = this.createInfo();
    const items = [this.fromDate, this.toDate, ...this.repeat.components, this.receiver, this.info];
    return FieldSet.create({ title: text(`booking.form.title.${this.isBlocked ? 'blocked' : 'own'}`), items });
  }

  private createReceiver(): TextFieldOptionUser {
    const [itemObject] = this.bookedItems;
    const isHidden = this.hasManyItems || this.isBlocked || itemObject?.isOn('isAnonymized');
    return createSharersField({
      name: 'receiver',
      itemObject,
      hidden: isHidden || !MandantConfig.getConfigValue('hasBookingSplit'),
      disabled: this.isReadOnly,
      split: this.booking.data.split ?? [],
      isAhead: this.isNew,
      onChange: (split) => {
        this.change('split', split);
        // The split can change the total, namely when the user gets a part of the money himself;
        // the other fields don't depend on it.
        this.fields.setInstructions(this.describePrice());
      },
      // Tries the split on copies, so the typed bookings stay as they are until the choice is
      // made. The changes of all bookings are added up, and with nobody chosen each user gets 0.
      preview: (split) => {
        const previews = split.length > 0 ? this.bookings.map((booking) => booking.copy({ split })) : [];
        return (userCode) => previews.reduce((sum, booking) => sum + booking.getBalanceChange(userCode), 0);
      },
    });
  }

  private createInfo(): TextAreaField {
    const value = replaceLanguageText(this.booking.data.info);
    const config = { value, disabled: this.isReadOnly, useClearIcon: false };
    return createInfoField(config, (info) => this.change('info', info));
  }

  private change(name: 'split' | 'info', value: unknown): void {
    // Each of the free times is saved as a booking of its own, so each needs the same text and the
    // same people.
    for (const booking of this.bookings) booking.set(name, value);
    this.updateSaveButton();
  }

  // ----------------------------------------------------------------------------------------- what they show

  private showBookings(): void {
    const isFixed = this.isReadOnly || this.isList || this.hasManyItems;
    for (const field of [this.fromDate, this.toDate]) {
      field.setDisabled(isFixed);
      field.format = this.isBooking24h ? App.config.formatDate : App.config.formatDateTime;
    }
    this.toDate.hasTimePicker = !this.isBooking24h;
    this.fromDate.setValue(this.booking.data.fromDate);
    // With several times the fields span from the start of the first to the end of the last, and
    // for a single booking both come from the same one.
    this.toDate.setValue(this.bookings.at(-1)?.data.toDate);
    this.repeat.show(this.canRepeat());
    this.fields.setInstructions(this.describePrice());
    this.updateSaveButton();
  }

  private canRepeat(): boolean {
    if (this.isList || this.hasManyItems) return false;
    // Blocked times can repeat without the setting that ordinary bookings need.
    if (!this.isBlocked && !MandantConfig.getConfigValue('hasBookingsRepeat')) return false;
    // A stored booking shows its repetition even where the item doesn't allow it any more;
    // onSaveAction is what then stops a series.
    return !this.isNew || this.mayRepeat();
  }

  private mayRepeat(): boolean {
    const item = this.getItem();
    return item.admin === 1 || item.isOn('hasBookingsRepeat');
  }

  /** Where an answer was lost, the service may have what its user takes back now. */
  private updateSaveButton(): void {
    // A new booking can be saved just as it was opened. A stored one needs a difference, unless an
    // earlier try may have reached the service.
    const isUnchanged = !this.isNew && !this.isPerhapsSaved && this.booking.equal(this.opened);
    this.saveButton.setDisabled(isUnchanged);
  }

  /** How long, and how much. */
  private describePrice(): Markup {
    const { bookings, isBooking24h } = this;
    // The lengths are added up in milliseconds and written as the time from zero on: 26 hours are
    // 93,600,000, which reads as 1 day, 2 hours.
    const lines = [writeLabel(text('duration'), writeLength(new Date(0), new Date(sumLengths(bookings))))];
    if (this.isList) lines.unshift(countText(bookings.length, 'booking.count.single', 'booking.count.multi'));
    if (!isBooking24h) lines.push(...this.describeDays());
    const { costsPer } = this.booking.data;
    // No line about money without a price, nor for a stored booking that has stayed free.
    if (costsPer && (this.isNew || !this.booking.hasStayedFree())) {
      const unit = text(`item.form.price.interval.${isBooking24h ? 1 : 0}.label`);
      // costsPer is a price per hour also where whole days are booked: 100 is shown as 2,400 per
      // day. The total is worked out from the hours, not from this figure.
      const price = costsPer * (isBooking24h ? 24 : 1);
      const values = [writeAmount(price), unit, writeAmount(this.sumPrices())];
      lines.push(text('item.booking.form.costsPer.3_1.info', values));
    }
    return markup`${lines.map((line) => markup`<div>${line}</div>`)}`;
  }

  /** Whoever gets the money of his own booking reads what is left to pay for him, as when he ends it. */
  private sumPrices(): number {
    const { userCode, costsPer, splitReceiver } = this.booking.data;
    const isPaid = splitReceiver?.some((code) => sameCode(code, userCode));
    // The full price is shown to everybody who isn't the user of the booking, and to a user who
    // isn't among the receivers: 26 hours at 1 make 26.00. Where he is one of two receivers, 13.00
    // is left.
    if (!isPaid || !sameCode(userCode, App.config.myUserCode)) return sumHours(this.bookings) * costsPer;
    const item = this.getItem();
    return this.bookings.reduce((sum, booking) => sum + getPriceOfBooking(item, booking, userCode).price, 0);
  }

  /** What is booked by whole days takes longer than what is booked by the hour beside it. */
  private describeDays(): string[] {
    const { fromDate, toDate } = this.booking.data;
    // Widens the period to the days that it touches: from 09:00 on the 10th to 11:00 on the 11th
    // is two days, though only 26 hours long.
    const [from, to] = getWholeDays(fromDate as Date, toDate as Date);
    const items = this.bookedItems.filter((item) => item.isOn('isBooking24h'));
    return items.map(({ name }) => writeLabel(name, writeLength(from, to)));
  }

  // ---------------------------------------------------------------------------------------------------- the time

  /**
   * Where an answer was lost, what is in the way may be this very booking, under a code that the form doesn't know: then
   * only the service can tell.
   */
  private get isUnsure(): boolean {
    // A new booking has no code to be known by, and the change of a series may have put times
    // under another one. A single stored booking keeps its code, so it can still be checked here.
    return this.isPerhapsSaved && (this.isNew || this.opened.isInterval());
  }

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
        data: { store: item.shares.store, activeShareCode: shareCode, isUnsure: this.isUnsure },
        ignoreConflicts: this.isUnsure,
        title: { top: item.name, bottom: text(this.getTitle()) },
        onDoneCallback: (chosen) => this.onPeriodChosen(chosen),
      },
    });
  }

  /** Free times that were taken instead of the wanted one are bookings of their own. */
  private onPeriodChosen(chosen: Period | Period[]): void {
    // The picker can answer after the form was closed.
    if (this.isDestroyed) return;
    if (Array.isArray(chosen)) {
      this.bookings = chosen.map(({ fromDate, toDate }) => {
        // What the free times don't name, such as text and split, they take over from the booking.
        // The repetition goes, as each is a single time.
        return this.booking.copy({ fromDate, toDate, interval: 0, interval_end: undefined });
      });
      // The config has to point to the new list, or the way back would bring up the single booking
      // again.
      this.viewConfig.activeShare = this.bookings;
      this.isList = true;
    } else {
      const { fromDate, toDate } = chosen;
      const { interval_end } = this.booking.data;
      // An end of the series that lies before the new toDate would leave no time to repeat, so it
      // is dropped and the series has no end. A series that ends on 30 April and is moved to 5 May
      // is such a case.
      const isOver = interval_end && interval_end < toDate;
      this.booking.set({ fromDate, toDate, interval_end: isOver ? undefined : interval_end });
      this.booking.setSplitExplaination();
    }
    // The picker was opened for hours, and now whole days are booked, or the other way round.
    this.followItem();
    this.showBookings();
    // The answer isn't used: the chosen time stays in the form, and its user just learns what is
    // in the way. Saving asks again.
    this.checkConflicts();
  }

  private onRepeatChanged(): void {
    this.updateSaveButton();
    // The save button changes at once, the check for conflicts waits a moment.
    this.later(CHECK_DELAY, () => this.checkConflicts());
  }

  /** Answers whether the time is still free, and tells what is in the way. */
  private checkConflicts(): boolean {
    // True here means that nothing is known to be in the way. For a list, several items or a lost
    // answer the form doesn't look at all and leaves it to the answer of the service.
    if (this.isList || this.hasManyItems || this.isReadOnly || this.isUnsure) return true;
    // A change of the text or the split alone can't run into anybody else's time.
    if (!this.isNew && this.booking.isAtSameTimes(this.opened)) return true;
    const data = this.getItem().shares.store.findInTheWay(this.booking, this.opened);
    if (data.length === 0) return true;
    // The message points to the repetition where that is shown, otherwise to the start.
    const showByEl = this.repeat.interval.hidden ? this.fromDate : this.repeat.interval;
    dispatch({ controller: 'controllerCalendarForm', action: 'showConflicts', data, showByEl });
    return false;
  }

  // ------------------------------------------------------------------------------------------- save, end, delete

  override onSaveAction(): boolean {
    // False means that nothing was sent. True tells only that saving has begun or that the
    // question about the series was asked, not that it succeeded.
    if (!this.checkConflicts()) return false;
    if (!this.hasManyItems && this.booking.isInterval() && !this.mayRepeat()) {
      const msg = text('item.form.shares.repeat.msg.inactive.msg');
      alert({ ui: 'decline', title: text('item.form.shares.toggle.repeat'), msg });
      return false;
    }
    // Here the user first chooses what the change is meant for, and his choice goes along as
    // internalMode.
    if (!this.isList && this.booking.data.isGhost) {
      askForChange((mode) => this.save(mode));
    } else {
      this.save();
    }
    return true;
  }

  private save(internalMode?: number): void {
    const activeShare = this.isList ? this.bookings : this.booking;
    // Must be set before sending. After a lost answer a field is named again though it has its old
    // value back, because the service may hold the value in between.
    this.booking.data.changedFields = this.listChanges(this.booking.getDifferences(this.opened));
    this.send({ activeShare, compareShare: this.opened, mode: 'save', internalMode }, this.saveButton);
  }

  private onEndAction(): void {
    this.endButton.setLoading(true);
    // Ends the booking as it was opened; what was typed meanwhile is not saved with it.
    endBooking(this.getItem(), this.opened, (success, answer) => {
      if (this.isDestroyed) return;
      this.endButton.setLoading(false);
      if (success) this.leave();
      else if (!isAnswered(answer)) {
        // Only a lost answer leads here. After a plain refusal the booking is known to go on, and
        // news must not close the form.
        this.listenTo(lookup('TreeStore'), 'AppStoreItemSharesChanged', () => this.leaveWhenEnded());
      }
    });
  }

  /** Where the answer was lost, the next news tell that the booking has ended all the same. */
  private leaveWhenEnded(): void {
    // A booking that can't be found any more counts as ended, too.
    const isRunning = this.getItem().getFirstShare(this.opened.data.userCode)?.isRunning();
    if (!isRunning && !this.isGone) this.leave();
  }

  private onDeleteAction(): void {
    // For a series it has to be chosen first what is deleted; a single booking needs just a yes.
    if (this.opened.isInterval()) {
      askForDeletion((mode) => this.delete(mode));
      return;
    }
    const question = { title: text('item.form.shares.deleteBooking'), msg: text('alert.entry.delete') };
    this.askToDelete(question, () => this.delete());
  }

  private delete(internalMode?: number): void {
    // A copy of the opened booking, so unsaved changes in the form have no part in the deletion.
    this.send({ activeShare: this.opened.copy(), mode: 'delete', internalMode }, this.deleteButton);
  }

  private send(params: SaveBookingOptions['params'], button: Button): void {
    const isDeletion = params.mode === 'delete';
    const codes = this.bookedItems.flatMap((item) => item.itemCode ?? []);
    // With several items it stays a list even when one is left, such as [5]; a single item is sent
    // as its bare code.
    const itemCode = this.hasManyItems ? codes : codes[0];
    // A repeated try carries the same id, by which the service can know it from a second booking.
    const serverParams = { insertId: this.insertId };
    this.sendRecord({
      send: (callback) =>
        lookup('controllerCalendarForm').saveBooking({ params: { itemCode, ...params }, serverParams, callback }),
      button,
      isDeletion,
      // When the conflict could be shown, the failure counts as explained.
      isExplained: ({ conflicts }: BookingAnswer & ClientAnswer) => this.showConflict(conflicts),
      onDone: ({ firstId }) => this.leave(firstId),
    });
  }

  /** The screen that it goes back to shows the booking. */
  override leave(firstId?: Code): void {
    const history = lookup('StoreViewHistory');
    // With the code from the answer the former screen can point to the booking. Without one, as
    // after ending, the remembered scroll position is dropped.
    if (firstId) history.applyToViewConfig({ activeElement: { byId: 'shareCode', activeId: firstId } });
    else history.clearScrollCache();
    // Runs before going back, so the caller has done its part when the former screen appears.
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
    // The availability is looked up for each typed time, and the first hit with the reported code
    // wins. If none has it, the stored booking stands in, or nothing when the item doesn't know
    // the code.
    return conflicts.find(({ data }) => sameCode(data.shareCode, shareCode)) ?? store.getBooking(shareCode);
  }

  private showConflict(conflicts: BookingAnswer['conflicts']): boolean {
    // Without conflicts in the answer the loop has nothing to go through, and the failure stays
    // unexplained.
    for (const item of conflicts ? this.bookedItems : []) {
      const booking = this.findConflict(item, conflicts!.shareCode);
      // Of several items, the one that doesn't know the code is passed over for the next.
      if (!booking) continue;
      const sent = this.isLeft ? this.sentEntry : undefined;
      // The item is named where it isn't plain which one is meant: when several are booked, or
      // when the user has already left the form. In that case what he typed is added.
      const config = sent || this.hasManyItems ? { text: withTyped(item.name, sent?.typed) } : undefined;
      dispatch({ controller: 'controllerCalendarForm', action: 'showConflicts', data: [booking], config });
      return true;
    }
    return false;
  }
}

registerView('formShare', FormShare);
