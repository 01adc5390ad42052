import './end-of-use.css';
import type { Button } from '../base/button.ts';
import { HOUR, now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { type Markup, markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, lookup, register, registered } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { getMyPosition } from '../components/map/my-position.ts';
import { App, type LatLng } from '../core/app.ts';
import { getDistanceFromLatLonInKm } from '../core/distance.ts';
import { tellFailure } from '../core/failures.ts';
import { createInsertId } from '../core/helpers.ts';
import type { MessageStyle } from '../core/instruction-message.ts';
import { tellOffline } from '../core/life-cycle.ts';
import { writeAmount } from '../core/numbers.ts';
import { PermissionHelper } from '../core/permissions.ts';
import type { MovementAnswer } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { askToTryAgain } from '../core/unanswered.ts';
import type { Item } from '../model/item.ts';
import type { Position } from '../model/location.ts';
import { type ClientAnswer, isAnswered } from '../net/request.ts';
import type { FloatingList } from '../toolkit/floating-list.ts';
import { DistanceEntry } from './distance-entry.ts';
import { getItemOptions, type UseOption, type UseOptionsConfig } from './use-options.ts';

export type EndOfUseAnswer = Partial<ClientAnswer> &
  Pick<MovementAnswer, 'lastReading'> & { success: boolean; firstId?: Code };

/** What the user has chosen, as the service reads it. */
export interface ChosenOptions {
  booking?: { c?: Code };
  /** A recorded trip in metres, or a typed distance in kilometres, with the reading of the meter that it follows from. */
  movement?: { c?: Code; d: number; reading?: number };
  position?: { latLng?: { lat: number; lng: number } };
  [checkListEntry: string]: object | undefined;
}

export interface EndOfUseOptions extends UseOptionsConfig {
  item: Item;
  /** "endbook" proposes everything but the position. */
  mode?: string;
  /** Whose prices are shown; the user's own without it. */
  userCode?: Code;
  title?: { text: string; ui?: MessageStyle };
  text?: string;
  cancel?: { text: string };
  /** Rows that stay as they are. */
  selectionLock?: string[];
  /** false: there is nothing left to ask, since the booking has ended on another device. */
  isOpen?: () => boolean;
  callback?: (success: boolean, answer: EndOfUseAnswer, chosen?: ChosenOptions) => void;
}

class OptionModel extends DataRecord<UseOption> {}

/** What the user had chosen and typed when the service refused it. */
interface Refused {
  chosen: string[];
  reading: number;
}

/** Asks what is to be done at the end of a use, and does it in one request. */
class EndOfUse {
  private readonly item: Item;
  private readonly rows: OptionModel[];
  private readonly store = Store.create<Store<OptionModel>>({
    model: OptionModel,
    getGroupString: ({ data }) => (data.group === 'checklist' ? text('item.options.checklist') : ''),
  });
  private readonly distance?: DistanceEntry;
  private readonly insertId = createInsertId();
  private panel!: FloatingList;
  private isSent = false;
  /** The user's trip that another device records, and that he doesn't keep. */
  private droppedTrip?: object;
  private isAnswered = false;

  constructor(
    private readonly options: EndOfUseOptions,
    private readonly refused?: Refused,
  ) {
    const { item, userCode } = options;
    this.item = item;
    const { options: rows, checklist } = getItemOptions(item, userCode, options);
    this.rows = this.store.toRecords([...rows, ...(checklist ?? [])]);
    this.store.loadRecords(this.rows);
    if (!this.isOnTrip && item.isOn('hasMovement', true)) {
      const reading = refused?.reading;
      this.distance = DistanceEntry.create({ item, reading, listeners: { typed: () => this.refreshOkButton() } });
    }
  }

  show(): void {
    const { title, text: message, cancel } = this.options;
    const { store, distance } = this;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm' },
      messages: {
        title: { text: title?.text ?? text('end'), ui: title?.ui ?? 'confirm' },
        text: message ?? text('item.tracking.record.stop.message.options.text'),
        cls: 'endOfUse',
        autoHide: false,
        hideOnMaskTap: false,
        list: {
          store,
          multiSelect: true,
          simpleSelect: true,
          grouped: this.rows.some(isCheckListEntry),
          topElement: distance ? [distance] : [],
          itemTpl: drawOption,
        },
        buttonConfig: [
          { name: 'OK', text: text('end'), ui: 'confirm', callback: () => this.accept() },
          { name: 'CANCEL', text: cancel?.text ?? text('cancel'), callback: () => this.panel.hide(true) },
        ],
        onCreateCallback: (panel) => this.prepare(panel as FloatingList),
      },
    });
  }

  /** What is likely is chosen already. */
  private prepare(panel: FloatingList): void {
    this.panel = panel;
    const { mode, selectionLock = [] } = this.options;
    const choices = this.rows.filter((row) => !isCheckListEntry(row));
    const isOnly = choices.length === 1;
    const isProposed = ({ data: { id } }: OptionModel): boolean =>
      id !== 'position' && (isOnly || mode === 'endbook' || id === 'movement');
    const wasChosen = ({ data: { id } }: OptionModel): boolean => this.refused?.chosen.includes(id) === true;
    const selection = this.selection;
    selection.select(this.refused ? this.rows.filter(wasChosen) : choices.filter(isProposed), true, true);
    selection.lock(
      choices.filter(({ data }) => isOnly || selectionLock.includes(data.id)),
      true,
      true,
    );
    this.showCheckList();
    this.updatePrice();
    this.distance?.followItem();
    panel.list.addListener('selectionchange', () => {
      this.showCheckList();
      this.refreshOkButton();
    });
    for (const event of ['TrackingPointAdded', 'ForeignItemTrackingActive'] as const) {
      panel.listenTo(this.item, event, () => this.update('movement'));
    }
    panel.listenTo(App, 'AppMinutesTicker', () => this.update('booking'));
    panel.listenTo(lookup('TreeStore'), 'AppStoreItemChanged', () => {
      this.distance?.followItem();
      this.update('movement');
    });
    panel.listenTo(lookup('TreeStore'), 'AppStoreItemSharesChanged', () => {
      if (this.options.isOpen?.() === false && !this.isSent && !this.distance?.isFilled) panel.hide(true);
    });
    // A button answers before the question is gone.
    panel.addListener('destroy', () => new DelayedTask(() => this.isSent || this.answer({ success: false })).delay(0));
  }

  /** The use goes on while the user chooses. His booking may be over by then, and is still the one that ends. */
  private update(id: 'movement' | 'booking'): void {
    const { item, options, rows } = this;
    const bookingCode = rows.find(({ data }) => data.id === 'booking')?.data.code;
    const current = getItemOptions(item, options.userCode, { ...options, bookingCode }).options;
    const now = current.find((option) => option.id === id);
    if (now) rows.find(({ data }) => data.id === id)?.set(now);
    this.updatePrice();
  }

  /** He is asked about his own trip only. One that he has begun since on another device goes on, too. */
  private get isOnTrip(): boolean {
    return this.item.isTracking(App.config.myUserCode) && this.rows.some(({ data }) => data.id === 'movement');
  }

  private get selection() {
    return this.panel.list.getSelectionModel();
  }

  private get okButton(): Button {
    return this.panel.getButton('OK') as Button;
  }

  private isChosen(id: string): boolean {
    return this.chosenRows.some(({ data }) => data.id === id);
  }

  /** What isn't shown doesn't count. */
  private get chosenRows(): OptionModel[] {
    return this.rows.filter((row) => this.selection.isSelected(row) && this.store.records.includes(row));
  }

  /** It's only for the end of a booking. */
  private showCheckList(): void {
    const booking = this.rows.find(({ data }) => data.id === 'booking');
    const isHidden = booking !== undefined && !this.selection.isSelected(booking);
    const isShown = this.store.getCount() === this.rows.length;
    if (isHidden === !isShown) return;
    this.store.filterBy((row) => !isHidden || !isCheckListEntry(row));
  }

  private refreshOkButton(): void {
    const count = this.chosenRows.length + (this.distance?.typed ? 1 : 0);
    this.okButton.setDisabled(count === 0 && !this.isOnTrip);
    this.updatePrice();
  }

  private updatePrice(): void {
    const priced: Pick<UseOption, 'price' | 'priceFormatted'>[] = this.chosenRows.map(({ data }) => data);
    if (this.distance?.typed) priced.push(this.distance.typed);
    const sum = priced.reduce((total, { price = 0, priceFormatted }) => total + (priceFormatted ? price : 0), 0);
    const currency = this.item.getConfig('valueCurrency');
    const written = priced.some(({ priceFormatted }) => priceFormatted) ? ` (${writeAmount(sum, currency)})` : '';
    this.okButton.setText(text('end') + written);
  }

  // ------------------------------------------------------------------------------------------------ carrying out

  private accept(): void {
    if (this.isCheckListOpen()) return;
    this.setBusy(true);
    const recorder = this.isOnTrip ? registered('controllerItemTracking') : undefined;
    if (recorder) recorder.catchUp(() => this.carryOut());
    else this.carryOut();
  }

  private carryOut(): void {
    // The user has closed the question meanwhile.
    if (this.isAnswered) return;
    const chosen: ChosenOptions = {};
    for (const { data } of this.chosenRows) chosen[data.id] = describeChoice(data);
    const { typed } = this.distance ?? {};
    if (typed) chosen.movement = { d: typed.distanceInMeter / 1000, reading: typed.reading };
    if (chosen.position) this.findPosition(chosen);
    else this.execute(chosen);
  }

  private setBusy(busy: boolean): void {
    this.okButton.setLoading(busy);
    this.panel.getButton('CANCEL')?.setDisabled(busy);
    this.selection.setLocked(busy);
    this.distance?.setDisabled(busy);
  }

  /** Marks what is missing before the booking can end, and shows the first of it. */
  private isCheckListOpen(): boolean {
    if (!this.isChosen('booking')) return false;
    const entries = this.rows.filter(isCheckListEntry);
    for (const entry of entries) {
      const isMissing = !this.selection.isSelected(entry);
      entry.set({ info: isMissing ? text('checklist.force.selection') : '', alert: isMissing });
    }
    const first = entries.find(({ data }) => data.alert);
    const { list } = this.panel;
    const node = first && list.getNode(first);
    if (node) list.scrollToNode(node, true);
    return first !== undefined;
  }

  /** Only where the device is now counts: where the user was last says nothing of the item. */
  private findPosition({ position: _unknown, ...others }: ChosenOptions): void {
    const execute = (position: Position | false, fix?: unknown): void => {
      // The user has closed the question meanwhile.
      if (this.isAnswered) return;
      if (position && fix) {
        this.execute({ ...others, position: { latLng: findPlace(this.item, fix as GeolocationPosition) } });
      } else {
        this.execute(others, true);
      }
    };
    getMyPosition({ ask: 'device', callback: execute });
  }

  private execute(chosen: ChosenOptions, isPositionDenied = false): void {
    const { itemCode } = this.item;
    const sent = { ...chosen };
    if (this.isOnTrip) {
      const { distance, movementCode } = this.item.tracking;
      const silent = chosen.movement ? ['movement'] : [];
      const isRecordedHere = registered('controllerItemTracking')?.stopTracking({ params: { itemCode, silent } });
      if (isRecordedHere) delete sent.movement;
      else if (!chosen.movement) {
        this.droppedTrip = { itemCode, movementCode, distance: (distance / 1000).toFixed(2), save: 0 };
      }
      if (isRecordedHere && chosen.movement && !App.config.hasConnection) {
        this.giveUp(chosen, describeLateTrip(chosen));
        return;
      }
    }
    if (chosen.booking && !App.config.hasConnection) {
      this.giveUp(chosen, text('item.tracking.record.stop.offline.booking'));
      return;
    }
    this.isSent = true;
    this.send(JSON.stringify(sent), (answer) => {
      const reading = chosen.movement?.reading;
      if (answer.lastReading !== undefined && reading !== undefined) this.askAgain(Object.keys(chosen), reading);
      else this.answer(answer, chosen);
      if (!answer.success && isAnswered(answer)) tellFailure(answer);
      // Whoever has asked may have changed the screen, which takes earlier messages away.
      if (isPositionDenied) PermissionHelper.showPermissionDeniedMessage({ preset: 'location' });
    });
  }

  /** Somebody has entered a higher reading meanwhile. The booking still runs, and whoever has read why ends it again. */
  private askAgain(chosen: string[], reading: number): void {
    new EndOfUse(this.options, { chosen, reading }).show();
  }

  /** Without a connection nothing is sent: later it may be wrong. */
  private giveUp(chosen: ChosenOptions, message?: string): void {
    this.panel.hide(true);
    this.answer({ success: false, noAnswer: true }, chosen);
    tellOffline(message);
  }

  /** Sent again after a lost answer, it is the same end: nothing is entered twice. A trip that isn't kept ends first. */
  private send(options: string, done: (answer: EndOfUseAnswer) => void, wait?: boolean): void {
    // Without one he is told so by others.
    const { hasConnection } = App.config;
    const tree = lookup('TreeStore');
    const trip = this.droppedTrip;
    tree.synchronize({
      ...(trip
        ? { url: 'itemMovementData', params: { action: 'finishTracking', ...trip } }
        : { url: 'itemData', params: { a: 'sio', ic: this.item.itemCode, o: options, insertId: this.insertId } }),
      wait,
      isEntry: true,
      callbackFunction: (answer) => {
        if (trip && isAnswered(answer)) {
          this.droppedTrip = undefined;
          this.send(options, done, wait);
          return;
        }
        this.panel.hide(true);
        if (!hasConnection || isAnswered(answer)) {
          done(answer as EndOfUseAnswer);
          return;
        }
        askToTryAgain((isWanted) => {
          if (isWanted) {
            this.send(options, done, true);
            return;
          }
          done(answer as EndOfUseAnswer);
          // The tree finds out what became of it.
          tree.rotate();
        });
      },
    });
  }

  private answer(answer: EndOfUseAnswer, chosen?: ChosenOptions): void {
    if (this.isAnswered) return;
    this.isAnswered = true;
    this.options.callback?.(answer.success, answer, chosen);
  }
}

/** Under a roof, a device knows only roughly where it is. Where that may be the last point of the trip, it is. */
function findPlace({ tracking }: Item, { coords }: GeolocationPosition): LatLng {
  const { latitude: lat, longitude: lng, accuracy } = coords;
  const last = tracking.isActive(App.config.myUserCode) ? tracking.points.at(-1) : undefined;
  const isThere = last && getDistanceFromLatLonInKm(last.lat, last.lng, lat, lng) * 1000 <= accuracy;
  return isThere ? { lat: last.lat, lng: last.lng } : { lat, lng };
}

/** The trip is sent later, if it went anywhere. The rest isn't: by then it may be wrong. */
function describeLateTrip({ movement, booking, position }: ChosenOptions): string | undefined {
  const key = 'item.tracking.record.stop.offline';
  const sentences = [
    movement?.d && text(`${key}.trip`),
    booking && text(`${key}.booking`),
    position && text(`${key}.position`),
  ];
  return sentences.filter(Boolean).join(' ') || undefined;
}

function isCheckListEntry({ data }: OptionModel): boolean {
  return data.group === 'checklist';
}

function describeChoice({ id, code, distanceInMeter }: UseOption): object {
  if (id === 'booking') return { c: code };
  return id === 'movement' ? { c: code, d: distanceInMeter } : {};
}

function drawOption({ name, value, text: line, info, alert }: UseOption): Markup {
  return markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox"></span>
    <div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div>
    ${value && markup`<div class="ux-standard-list-value">${value}</div>`}</div>${
      line && markup`<div class="ux-standard-list-text">${line}</div>`
    }${info && markup`<div class="ux-standard-list-text ${alert && 'alertText'}">${info}</div>`}</div></div>`;
}

// -------------------------------------------------------------------------------------------------- for callers

function showItemOptions(options: EndOfUseOptions): void {
  new EndOfUse(options).show();
}

interface OpenBookingOptions {
  /** The user wants to book again, and has to end this one first. */
  force?: boolean;
  callback?: EndOfUseOptions['callback'];
}

/** Whether a finished booking of the user waits for its end; its dialog is open then. */
function showOpenToCloseBookings(item: Item, { force, callback }: OpenBookingOptions = {}): boolean {
  if (item.isOn('isBookingAutoClose')) return false;
  const listOpen = () => item.getFinishedBookings(true, App.config.myUserCode);
  const [booking] = listOpen();
  if (!booking) return false;
  const key = 'item.bookings.close.message';
  const title = force ? text(`${key}.openBooking.title`) : text('message.item.title.booking.finished');
  const reason = force ? text(`${key}.openBooking.text`) : text(`${key}.info`, [item.name]);
  showItemOptions({
    item,
    mode: 'endbook',
    userCode: booking.data.userCode,
    bookingCode: booking.data.shareCode,
    isOpen: () => listOpen().some(({ data }) => data.shareCode === booking.data.shareCode),
    title: { text: title, ui: force ? 'decline' : 'confirm' },
    text: `${reason} ${text('item.tracking.record.stop.message.options.text')}`,
    cancel: { text: text('later') },
    selectionLock: ['booking'],
    callback,
  });
  return true;
}

interface TrackingOptions {
  callback?: (started: boolean) => void;
  onAfterBooking?: () => void;
}

/** Records a trip. Whoever hasn't booked the item is offered to do so. */
function initializeTracking(item: Item, { callback, onAfterBooking }: TrackingOptions): void {
  const itemCode = item.itemCode as Code;
  const onStart = (started: boolean): void => {
    const next = item.getFirstShare()?.data.fromDate;
    if (started && (!next || Number(next) - now() > HOUR)) {
      lookup('controllerCalendarForm').createInstantBooking({ itemCode, noAd: true, onAfterBooking });
    }
    callback?.(started);
  };
  lookup('controllerItemTracking').startTracking({ params: { itemCode, successCallback: onStart } });
}

const itemOptions = { showItemOptions, showOpenToCloseBookings, initializeTracking };

declare module '../base/registry.ts' {
  interface Controllers {
    /** Ends a booking or a trip. */
    itemOptions: typeof itemOptions;
  }
}

register('itemOptions', itemOptions);
