/*
 * Lets the user pick a period, select free items in the home list and open one booking form for
 * all of them. The picker hands a period to the home view, and find() gives the rows that fit it.
 * From then on the list's selection is the only record of the choice: each change of it passes
 * through onItemSelected(), which sorts out what can't be booked and brings the button up to date.
 * The period itself is kept in the home view's viewConfig, which this code reads and, after a
 * successful booking, empties.
 */
import './free-items.css';
import { Button } from '../base/button.ts';
import { today } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { Container } from '../base/container.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { formatDate, getLastDay, getNextHour, getSimpleTime, sameDay, startOfDay } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import { ModelShares } from '../model/booking.ts';
import { ItemStoreBooking } from '../model/booking-store.ts';
import type { Item } from '../model/item.ts';
import type { MessagesListModel } from '../model/list-records.ts';
import { stores } from '../model/list-stores.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import type { List } from '../toolkit/list.ts';
import { type FoundRow, searchPeriod } from './item-search.ts';

/**
 * The names differ from those of the picker and the booking form, which say fromDate and toDate.
 * onAddBooking() translates them for the form.
 */
export interface FilteredPeriod {
  from: Date;
  to: Date;
}

/** What is chosen for a period, as the home list remembers it. */
export interface FilterConfig {
  searchValue?: string;
  filterDate?: FilteredPeriod;
}

/**
 * What is needed of the home view. Its viewConfig is changed in place, so it has to be the object
 * that the view itself uses.
 */
interface Home {
  list: List<MessagesListModel>;
  viewConfig: FilterConfig & { activeElement?: object };
  isDestroyed: boolean;
  getHistory(): HistoryEntry;
  filterDate(period: { fromDate: Date; toDate: Date }): void;
}

const KEY = 'booking.validation.collisons';

/** Which items are free in a period: the user chooses some of them, and books them together. */
export class FreeItems {
  private readonly floatingButtons: Container;
  private readonly buttonAddBookings: Button;

  constructor(private readonly home: Home) {
    const { list } = home;
    this.buttonAddBookings = Button.create({
      text: text(`${KEY}.bookOne`),
      ui: 'confirm',
      cls: 'kv-button-big',
      disabled: true,
      // The choice is read at the moment of the tap, so the button never carries codes of rows
      // that were deselected since.
      handler: () => this.onAddBooking(this.getChosen()),
    });
    // Hidden until setVisible() is called, since without a period there is nothing to book.
    this.floatingButtons = Container.create({ cls: 'freeItemsButtons', items: [this.buttonAddBookings], hidden: true });
    this.floatingButtons.render(list.el);
    list.own(() => this.floatingButtons.destroy());
    list.addListener('selectionchange', () => this.onItemSelected());
  }

  setVisible(visible: boolean): void {
    this.floatingButtons.setVisible(visible);
  }

  /**
   * An item may add no row, one or several, depending on what searchPeriod() returns. The list
   * itself isn't touched here.
   */
  find(time: FilteredPeriod): FoundRow[] {
    return lookup('TreeStore')
      .getItems()
      .flatMap((item) => searchPeriod(item, time));
  }

  // ------------------------------------------------------------------------------------------------- the period

  /** With an item, its bookings are shown beside the days. */
  choosePeriod(itemCode?: Code): void {
    const { filterDate } = this.home.viewConfig;
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'showNewDateTimePicker',
      config: {
        itemCode,
        dateTime: filterDate ?? getNextHour(),
        minDate: startOfDay(today()),
        data: itemCode ? undefined : { store: new ItemStoreBooking() },
        hasTimePicker: !hasWholeDays(),
        ignoreConflicts: filterDate !== undefined,
        title: { bottom: text('add.booking') },
        onDoneCallback: (chosen) => {
          // The picker may hand over one period or an array of them. Only the first counts, and an
          // empty array gives undefined, which changes nothing.
          const [period] = [chosen].flat();
          // The picker can outlive the home view, which then must not be filtered any more.
          if (period && !this.home.isDestroyed) this.home.filterDate(period);
        },
      },
    });
  }

  writePeriod(from: Date, to: Date): string {
    const showTime = !hasWholeDays();
    const write = (date: Date): string => `${getSimpleTime(date, { showTime, showDate: true })}`;
    // Within one day the date is written once, and the end is only a time. Over several days both
    // ends get their date.
    const first = write(from);
    // The field is narrow: the end of the day has to be read, too.
    if (showTime && sameDay(from, to)) return `${first} - ${formatDate(to, App.config.formatTime)}`;
    const last = write(showTime ? to : getLastDay(to));
    // A period of a single whole day gives the same words twice and is written once.
    return first === last ? first : `${first} - ${last}`;
  }

  // ------------------------------------------------------------------------------------------------- the choice

  /** Those that are still free stay chosen when the rows are made anew. */
  keepChoice(refill: () => void): void {
    const { list } = this.home;
    // Read before refill(), which replaces the rows. The codes become strings because includes()
    // compares strictly with those of the new rows.
    const chosen = this.getChosen().map(String);
    refill();
    const kept = stores.MessagesList.rawData.filter(({ data }) => isFree(data) && chosen.includes(data.itemCode));
    list.getSelectionModel().select(kept, true);
    // Called directly as well, so that the button is right even if no row was kept and the
    // selection fires no event.
    this.onItemSelected();
  }

  private getChosen(): Code[] {
    return this.home.list.getSelectedRecords().map(({ data }) => data.itemCode);
  }

  onItemSelected(): void {
    const { list, viewConfig } = this.home;
    // Without a period, selecting rows has nothing to do with booking.
    if (!viewConfig.filterDate) return;
    // Busy rows go before the count is taken. With three rows selected and one of them busy, the
    // button offers to book 2; with only the busy one, it is disabled.
    const busy = list.getSelectedRecords().filter(({ data }) => !isFree(data));
    list.getSelectionModel().doDeselect(busy, true);
    const count = list.getSelectionCount();
    this.buttonAddBookings.setDisabled(count === 0);
    this.buttonAddBookings.setText(text(`${KEY}.${count > 1 ? 'bookAll' : 'bookOne'}`, [count]));
  }

  onAddBooking(itemCodes: Code[]): void {
    const { list, viewConfig } = this.home;
    const { from: fromDate, to: toDate } = viewConfig.filterDate ?? {};
    // A single code becomes the item itself. If the tree doesn't know it, the form gets the array
    // of codes, as it does for several.
    const item = itemCodes.length === 1 ? lookup('TreeStore').getItem(itemCodes[0]) : undefined;
    // The way back leads to all items then.
    const onSuccessCallback = (): void => {
      // The list may be gone by the time that the form reports success.
      if (!list.isDestroyed) list.onCancel();
      Object.assign(viewConfig, { searchValue: undefined, filterDate: undefined, activeElement: undefined });
    };
    openView(
      'formShare',
      // The form takes the codes of several items as well.
      { data: new ModelShares({ fromDate, toDate }), itemObject: (item ?? itemCodes) as Item, onSuccessCallback },
      { history: this.home.getHistory() },
    );
  }
}

/**
 * A row without a group counts as not free, so it can't be booked from here.
 */
function isFree({ group }: MessagesListModel['data']): boolean {
  return group?.id === 'available';
}

/** Nobody chooses a time of day when there is nothing that has one. */
function hasWholeDays(): boolean {
  // One item that isn't booked by whole days is enough to bring the times back. Without any items
  // every() is true, and no times are shown.
  return lookup('TreeStore')
    .getItems()
    .every((item) => item.isOn('isBooking24h'));
}
