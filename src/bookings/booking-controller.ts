/*
 * Takes a booking from the choice of a time to the request that stores it. `showNewDateTimePicker`
 * opens the calendar, `onPeriodChosen` lays down the way back, and `newForm` turns the periods
 * into records for the form. `saveBooking` translates a mode into fields of the record and passes
 * it to `save`, which holds back the sample item, picks the action and sends.
 * `createInstantBooking` goes to `save` without a form and reports success before the answer has
 * come. The controller keeps no state between calls; one instance is registered on import.
 */
import { now, today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { openOverlays } from '../base/floating.ts';
import { dispatch, lookup, register } from '../base/registry.ts';
import { BaseSheet } from '../base/sheet.ts';
import { openView, type ViewConfigOf } from '../base/views.ts';
import { App } from '../core/app.ts';
import { getNextHour, getTimezoneInfo, startOfDay } from '../core/dates.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { tellFailure } from '../core/failures.ts';
import { createInsertId } from '../core/helpers.ts';
import type { MessageButton } from '../core/instruction-message.ts';
import { type BookingAnswer, SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import type { SentEntry } from '../core/returned-text.ts';
import { text, writeLabel } from '../core/texts.ts';
import { BLOCKED, BOOKED, type BookingData, ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import type { ClientAnswer, Params } from '../net/request.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { type BookingAction, toCalendarRequest } from './booking-request.ts';
import { type ConflictListOptions, showConflictList } from './conflict-list.ts';
import { getInstantPeriods, type InstantPeriod } from './instant-booking.ts';
import type { Period, PeriodPickerConfig } from './period-picker.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerCalendarForm: BookingController;
  }
}

export type BookingCallback = (answer: BookingAnswer & ClientAnswer) => void;

/**
 * Travels from the picker through `onPeriodChosen` to `newForm`, so it also carries what only the
 * form uses.
 */
export interface PickerOptions {
  itemCode?: Code;
  /** The start that is offered; `datetime` wins over `from`, and without both it's the next full hour. */
  from?: Date;
  datetime?: Date;
  /** The second line of the title. */
  title?: string;
  /** Nobody can use the item then. */
  blockBooking?: boolean;
  ignoreConflicts?: boolean;
  /** Where the way back leads after the form: an entry of the history, or what runs instead. */
  onAfterBooking?: HistoryEntry | (() => void);
  /** For the form. */
  backButtonHandler?: (refresh?: boolean) => void;
  warnOnBack?: boolean;
  /** Makes the picker something else than the way to a new booking. */
  config?: PeriodPickerConfig & { itemCode?: Code };
}

interface SaveOptions {
  itemCode?: Code | Code[];
  /**
   * A list is always inserted, whatever `submitAction` says; only a single record can be changed,
   * ended or deleted.
   */
  data: ModelShares | readonly ModelShares[];
  submitAction?: BookingAction;
  /**
   * Spread last into the request, so these win over the values that `save` has worked out.
   */
  serverParams?: Params;
  callback?: BookingCallback;
}

export interface SaveBookingOptions {
  params: {
    itemCode?: Code | Code[];
    activeShare: ModelShares | readonly ModelShares[];
    /** The booking as it was opened. */
    compareShare?: ModelShares;
    mode: 'endBooking' | 'save' | 'delete';
    /** How much of a series: 1 this and all later times, 2 only this one, 11 a change from this one on. */
    internalMode?: number;
  };
  serverParams?: Params;
  callback?: BookingCallback;
}

interface InstantBookingOptions {
  itemCode: Code;
  /** No advertisement comes with the answer. */
  noAd?: boolean;
  /**
   * True means that the request was sent, not that it was accepted. Whoever goes on to choose
   * another time gets no call at all.
   */
  callback?: (isBooked: boolean, result: number | 'notAvailable' | 'cancel') => void;
  onAfterBooking?: () => void;
}

/** The one way by which bookings are made, changed, ended and deleted. */
class BookingController {
  /** Opens a booking; only whoever has made it can change it. */
  editForm(options: {
    config: { viewConfig: { data: ModelShares | Partial<BookingData>; itemObject: Item } };
    history?: HistoryEntry;
  }): void {
    const { viewConfig } = options.config;
    // The data may be a record or its plain fields, so the user is read from either form.
    const { userCode } = viewConfig.data instanceof ModelShares ? viewConfig.data.data : viewConfig.data;
    const disabled = !sameCode(userCode, App.config.myUserCode);
    showForm({ ...viewConfig, disabled }, options.history);
  }

  /** Lets the user choose a time, and leads on to the form. */
  showNewDateTimePicker(options: PickerOptions): void {
    // Defaults are filled from left to right, so `datetime` falls back on a `from` that already
    // has its own default.
    const { itemCode, from = getNextHour(), datetime = from, ignoreConflicts = false } = options;
    const tree = lookup('TreeStore');
    const item = itemCode ? tree.getItem(itemCode) : undefined;
    // A given `config` replaces all of this, `onDoneCallback` included: then neither
    // `onPeriodChosen` nor the form follows from here.
    const viewConfig: PeriodPickerConfig = options.config ?? {
      dateTime: datetime,
      minDate: startOfDay(today()),
      ignoreConflicts,
      title: { top: item?.name, bottom: options.title },
      onDoneCallback: (periods) => this.onPeriodChosen(periods, options, item),
    };
    const shown = item ?? (options.config?.itemCode && tree.getItem(options.config.itemCode));
    // Lets the picker know the item's existing bookings. Data that the caller has set stays, but a
    // missing entry is written into the caller's own `config`.
    if (shown) viewConfig.data ??= { store: shown.shares.store };
    if (item?.isOn('isBooking24h')) viewConfig.hasTimePicker = false;
    openView('panelCalendar', viewConfig);
  }

  private onPeriodChosen(chosen: Period | Period[], options: PickerOptions, item?: Item): void {
    const { blockBooking, onAfterBooking } = options;
    const list = { view: 'panelShare', config: { viewConfig: { blockBooking, itemObject: item } }, data: item };
    // A function is wrapped as an entry that runs; without either, the way back leads to the
    // item's list of bookings.
    const entry = typeof onAfterBooking === 'function' ? { fn: onAfterBooking } : (onAfterBooking ?? list);
    // Added before the form opens, so that the entry already lies in the history when the form is
    // left.
    lookup('StoreViewHistory').add(entry);
    this.newForm({ ...options, periods: [chosen].flat(), item });
  }

  /** Opens the form for one new booking or several. */
  newForm({ periods, item, ...options }: PickerOptions & { periods: Period[]; item?: Item }): void {
    const { blockBooking, backButtonHandler, warnOnBack } = options;
    const bookings = periods.map(({ fromDate, toDate }) => {
      const bookingType = blockBooking ? BLOCKED : BOOKED;
      return new ModelShares({ userCode: App.config.myUserCode, fromDate, toDate, bookingType });
    });
    const [first] = bookings;
    const itemObject = item ?? lookup('TreeStore').getActiveItem();
    // Without a period or an item nothing opens, and the caller isn't told.
    if (!first || !itemObject) return;
    // One period goes on as a single record and several as a list, the same distinction by which
    // `save` picks its action.
    showForm({ data: bookings.length === 1 ? first : bookings, itemObject, backButtonHandler, warnOnBack });
  }

  save(options: SaveOptions): void {
    const { itemCode, data, submitAction, serverParams, callback } = options;
    // Brings one code, several or none into a list; none gives an empty one.
    const codes = [itemCode ?? []].flat();
    // The sample item is looked for at any position, as it may stand among real ones: in 5, 216, 6
    // it's the second.
    const sample = codes.find((code) => sameCode(code, SAMPLE_ITEM_CODE));
    if (checkDemo(false, sample ?? codes[0])) {
      const others = codes.filter((code) => code !== sample);
      // The inner call gets the same `callback`, so it's called there and not here; otherwise the
      // caller would hear of success twice.
      if (others.length > 0 && !checkDemo(true, others[0])) this.save({ ...options, itemCode: others });
      else callback?.({ success: true });
      return;
    }
    const isList = !(data instanceof ModelShares);
    const bookings = (isList ? data : [data]).map((booking) => booking.data);
    // Without a `submitAction`, a record that is new is inserted and one that is stored is
    // updated.
    const action = isList ? 'insert' : (submitAction ?? (data.isNew() ? 'insert' : 'update'));
    // The order counts: `insertId` stands before `serverParams`, so a caller can put in an id of
    // its own, as `createInstantBooking` does.
    const params: Params = {
      ...toCalendarRequest({ itemCode, bookings, action }, getTimezoneInfo(today())),
      insertId: action === 'insert' ? createInsertId() : undefined,
      ...serverParams,
    };
    const request = { url: 'calendarData', params, isEntry: true, callbackFunction: callback };
    // Requests marked with `noSync` go out through the app controller, all others through the tree
    // store; both get the same callback.
    if (params.noSync) dispatch({ controller: 'controllerApp', action: 'send', ...request });
    else lookup('TreeStore').synchronize(request);
  }

  saveBooking({ params, serverParams, callback }: SaveBookingOptions): void {
    const { itemCode, activeShare: data, compareShare, mode, internalMode } = params;
    // The fields below are written into the given record itself, and before `save` reads it. Lists
    // pass through unchanged.
    if (data instanceof ModelShares) {
      if (mode === 'endBooking') data.set('toDate', toMinute(now()));
      // For one time of a series, the server also gets how far the change reaches and the start
      // before it, such as June 12 when the booking was moved to June 15.
      if (mode === 'save' && data.data.isGhost) {
        Object.assign(data.data, { changeMode: internalMode, formerDate: compareShare?.data.fromDate });
      }
      if (mode === 'delete') data.data.deleteMode = internalMode;
    }
    // Saving leaves the action open, so that `save` can tell a new booking from a stored one.
    const submitAction = mode === 'save' ? undefined : mode;
    this.save({ itemCode, data, submitAction, serverParams, callback });
  }

  /** Somebody has begun a trip: offers to book the item as well, as long as nobody else has. */
  createInstantBooking({ itemCode, noAd = false, callback, onAfterBooking }: InstantBookingOptions): void {
    const item = lookup('TreeStore').getItem(itemCode);
    // An unknown item, one without bookings and one that the user may not book all end in an empty
    // list, just like one without a suitable free period.
    const periods = item?.isOn('hasBookings') && item.mayBook() ? getInstantPeriods(item) : [];
    if (periods.length === 0) {
      callback?.(false, 'notAvailable');
      return;
    }
    const book = ({ fromDate, toDate, hours }: InstantPeriod): void => {
      const sentEntry = { title: writeLabel(item?.name ?? '', text('add.booking')), typed: '' };
      const data = new ModelShares({ userCode: App.config.myUserCode, fromDate, toDate, status: 0 });
      // Made once, outside `send`, so that each repeat carries the same id as the first try;
      // `save` alone would make a new one every time.
      const insertId = createInsertId();
      // Hands itself on to `tellRefusal`, which offers it as the way to try again.
      const send = (): void =>
        this.save({
          itemCode,
          data,
          serverParams: { noAd, insertId },
          callback: (answer) => tellRefusal(answer, send, sentEntry),
        });
      send();
      // Doesn't wait for the answer; a later refusal reaches the user through `tellRefusal` only.
      callback?.(true, hours);
    };
    const chooseOther = (): void => {
      // The sheet on top is closed first, so that it doesn't stay above the calendar.
      closeTopSheet();
      // Without an entry of its own, the booking form would stay once it has saved.
      const shown = lookup('viewport').getActiveView()?.getHistory();
      this.showNewDateTimePicker({ itemCode, from: toMinute(now()), onAfterBooking: onAfterBooking ?? shown });
    };
    // Offered periods come first, and the last two places are fixed: another time, then no thanks.
    const buttonConfig: MessageButton[] = [
      ...periods.map((period) => ({ text: period.label, callback: () => book(period) })),
      { text: text('item.tracking.start.nobooking.option.others'), callback: chooseOther },
      { text: text('no.thanks'), callback: () => callback?.(false, 'cancel') },
    ];
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('item.tracking.start.nobooking.title'), ui: 'confirm' },
        text: text('item.tracking.start.nobooking.text'),
        hideOnMaskTap: false,
        buttonConfig,
      },
    });
  }

  showConflicts(options: ConflictListOptions): void {
    showConflictList(options);
    // Somebody may have given that time back meanwhile: then the next try succeeds.
    lookup('TreeStore').rotate();
  }
}

function showForm(viewConfig: ViewConfigOf<'formShare'>, history?: HistoryEntry): void {
  // Without an entry, `false` is passed explicitly rather than leaving the option undefined.
  openView('formShare', viewConfig, { history: history ?? false });
}

/** By then everybody believes that the item is booked. */
function tellRefusal(answer: ClientAnswer, repeat: () => void, sentEntry: SentEntry): void {
  if (answer.success) return;
  tellFailure(answer, { tryAgain: text('item.shares.save.failed.msg'), form: { isLeft: true, sentEntry }, repeat });
}

/**
 * Cuts seconds and milliseconds off and doesn't round: 14:37:52 becomes 14:37:00.
 */
function toMinute(time: number): Date {
  const date = new Date(time);
  date.setSeconds(0, 0);
  return date;
}

function closeTopSheet(): void {
  // Searches from the end and passes over overlays that aren't sheets; when there is no sheet,
  // nothing is hidden.
  const top = openOverlays().findLast(({ component }) => Component.of(component.el) instanceof BaseSheet);
  top?.component.hide();
}

register('controllerCalendarForm', new BookingController());
