/*
 * Gathers the user's bookings from the items in the TreeStore and lists them in three groups, each
 * row with the one button that fits its state. createEvent decides on group, order and button by
 * the present time, so the list is built anew every minute as well as after a successful action. A
 * tap leads either to endBooking or, after a question, to a deletion through sendEntry. Each row
 * carries its item and booking along, so nothing has to be looked up again after a tap.
 */
import './next-events.css';
import { now } from '../base/clock.ts';
import { type Markup, markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { lookup } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { registerView } from '../base/views.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { drawItemPicture } from '../components/member-row.ts';
import { sendEntry, sentFromHere } from '../components/send-entry.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { formatDate, getLastDay } from '../core/dates.ts';
import { createInsertId } from '../core/helpers.ts';
import { writeLength } from '../core/lengths.ts';
import { ONLY_THIS } from '../core/protocol.ts';
import { text, writeLabel } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import { List } from '../toolkit/list.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { endBooking } from './end-booking.ts';

declare module '../base/views.ts' {
  interface Views {
    panelNextEvents: ViewNextEvents;
  }
}

type ButtonName = 'endBooking' | 'deleteBooking';

interface NextEvent {
  item: Item;
  booking: ModelShares;
  group: string;
  sorter: string;
  button: ButtonName;
}

class NextEventsModel extends DataRecord<NextEvent> {}

class NextEvents extends Store<NextEventsModel> {
  override model = NextEventsModel;
  /**
   * This one text orders both the groups and the rows within them, because the number of the group
   * comes first in it.
   */
  override sorters = [{ property: 'sorter' }];
  override filterOnLoad = false;

  override getGroupString({ data }: NextEventsModel): string {
    return data.group;
  }
}

const BUTTONS = {
  endBooking: { label: 'item.form.shares.endBookingButton', look: 'confirm' },
  deleteBooking: { label: 'item.form.shares.deleteBooking', look: 'decline' },
};

/** The user's own bookings of all items: those that wait to be ended, those that run, and the next ones. */
export class ViewNextEvents extends Panel {
  override cls = 'kv-kind-booking nextEvents';
  override layout = 'fit' as const;
  declare list: List<NextEventsModel>;
  private readonly store = NextEvents.create();

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(Toolbar.create({ titleBottom: text('app.menu.nextEvents') }));
    sendEventTracking({ page: 'nextEvents' });
  }

  override initComponentContent(): void {
    this.list = List.create<List<NextEventsModel>>({
      store: this.store,
      grouped: true,
      cls: 'ux-list ux-standard-list',
      emptyText: text('app.nextEvents.empty.list'),
      deferEmptyText: false,
      disableSelection: true,
      pressedCls: '',
      itemTpl: drawRow,
    });
    this.list.addListener('itemtap', (_list, index, _row, _event, button) => {
      // A tap beside the button does nothing. What happens after a tap on it is decided by the
      // record, not by the name of the element.
      const event = button && this.store.getAt(index)?.data;
      if (event) this.onItemSelected(event);
    });
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  refreshList(): void {
    // The minutes ticker can call this before the content exists or when the panel is gone.
    if (this.isGone || !this.list) return;
    const { myUserCode } = App.config;
    const events = lookup('TreeStore').itemList.flatMap((item) => {
      // An item gives at most one booking from getFirstShare, but as many finished ones as still
      // wait to be ended.
      const next = item.getFirstShare(myUserCode, true);
      const unclosed = item.getFinishedBookings(true, myUserCode);
      return [...(next ? [next] : []), ...unclosed].map((booking) => createEvent(item, booking));
    });
    this.store.loadRecords(events);
  }

  override onMinutesTicker(): void {
    this.refreshList();
  }

  private onItemSelected({ item, booking, button }: NextEvent): void {
    // The answer comes later, when the panel may have been destroyed. After a failure the rows
    // stay as they are.
    const refresh = (success: boolean): void => {
      if (success && !this.isDestroyed) this.refreshList();
    };
    if (button === 'endBooking') {
      endBooking(item, booking, refresh);
      return;
    }
    // The row stands for one time of a series, so the others stay.
    const internalMode = booking.isInterval() ? ONLY_THIS : undefined;
    const params = { itemCode: item.itemCode, activeShare: booking.copy(), mode: 'delete', internalMode } as const;
    // Created once for each tap and outside of remove, so that every call of send carries the same
    // insertId.
    const serverParams = { insertId: createInsertId() };
    const remove = (): void =>
      sendEntry({
        send: (callback) => lookup('controllerCalendarForm').saveBooking({ params, serverParams, callback }),
        isDeletion: true,
        // Asks the item anew at each call instead of relying on the answer. If the answer got lost
        // but the booking is no longer there, the deletion still counts as done.
        isGone: () => !item.getBooking(booking.data.shareCode),
        tryAgain: 'item.shares.save.failed.msg',
        form: sentFromHere(writeLabel(item.name, text('item.form.shares.deleteBooking'))),
        onEnd: refresh,
      });
    const fn = (answer: 'yes' | 'no'): unknown => answer === 'yes' && remove();
    alert({
      ui: 'decline',
      title: text('item.form.shares.deleteBooking'),
      msg: text('alert.entry.delete'),
      returnFunction: { fn },
    });
  }
}

function createEvent(item: Item, booking: ModelShares): NextEvent {
  const { fromDate, toDate } = booking.data;
  const start = formatDate(fromDate as Date, 'Y-m-d H:i');
  // The date is written from year to minute, so that comparing texts compares times. An unclosed
  // booking gives "0_2026-06-11 08:00" and stands before a running one with "1_2026-06-09 08:00",
  // although it began later.
  const create = (order: number, group: string, button: ButtonName): NextEvent => {
    return { item, booking, group: text(group), sorter: `${order}_${start}`, button };
  };
  if (booking.isRunning()) return create(1, 'item.booking.now.bookings', 'endBooking');
  if (Number(toDate) > now()) return create(2, 'item.booking.future.bookings', 'deleteBooking');
  // What is left is neither running nor ends in the future, so it is over and waits to be ended.
  return create(0, 'item.status.unavailable.pendingClose_0', 'endBooking');
}

function drawRow({ item, booking, button }: NextEvent): Markup {
  const { info, ...data } = booking.data;
  const [fromDate, toDate] = [data.fromDate as Date, data.toDate as Date];
  const picture = item.getPicture();
  const { label, look } = BUTTONS[button];
  const isByDay = item.isOn('isBooking24h');
  // Where whole days are booked, the end is the midnight after the last day. A booking of 11 and
  // 12 June ends on the 13th at 00:00, so getLastDay is needed below to show the 12th.
  const write = (date: Date): Markup => {
    const value = formatDate(date, isByDay ? App.config.formatDate : App.config.formatDateTime);
    return InlineInfo.getMarkup({ type: 'time', value, background: 'booking' });
  };
  return markup`<div class="ux-standard-list-item-wrapper">
    ${drawItemPicture(picture, item.name)}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${item.name}</div></div>
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${writeLabel(text('duration'), writeLength(fromDate, toDate))}${info && `, ${info}`}</div></div>
      <div class="ux-standard-list-line">${write(fromDate)}${write(isByDay ? getLastDay(toDate) : toDate)}</div>
    </div>
    <button type="button" class="ux-list-button kv-button kv-button-${look}" name="${button}">${text(label)}</button></div>`;
}

registerView('panelNextEvents', ViewNextEvents);
