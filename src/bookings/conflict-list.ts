/*
 * Shows a message about a wanted time that is taken, with a list of the bookings in the way and
 * the free gaps between them. The rows are loaded into a store of their own, and drawRow turns
 * each into a picture or a select box with two lines of text. What a caller puts into config goes
 * to the list or to the message around it, but the rule that booked rows can't be chosen stays
 * here.
 */
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { drawPersonPicture, getMemberName, getMemberPicture } from '../components/member-row.ts';
import { beginLine, getSimpleTime } from '../core/dates.ts';
import type { MessageButton, MessageTarget } from '../core/instruction-message.ts';
import { isInWholeDays, writeLength } from '../core/lengths.ts';
import { text } from '../core/texts.ts';
import { type BookingData, ModelShares } from '../model/booking.ts';
import type { FloatingList, ListOptions } from '../toolkit/floating-list.ts';
import { isFreeTime } from './free-time.ts';

export interface ConflictListOptions {
  /** The bookings in the way, and the free times between them. */
  data: readonly ModelShares[];
  showByEl?: MessageTarget;
  config?: Pick<ListOptions, 'multiSelect' | 'simpleSelect' | 'onBeforeSelect' | 'onListTap' | 'onListReady'> & {
    buttonConfig?: MessageButton[];
    text?: MarkupValue;
  };
}

/** Tells what stands in the way of a wanted time. Only free times can be chosen. */
export function showConflictList({ data, showByEl, config = {} }: ConflictListOptions): void {
  const { buttonConfig, text: message, onListReady, onBeforeSelect, ...list } = config;
  const store = Store.create<Store<ModelShares>>({ model: ModelShares });
  store.loadRecords(data);
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'decline' },
    messages: {
      title: { text: text('item.shares.conflicts'), ui: 'decline' },
      text: message,
      showByEl,
      hideOnMaskTap: false,
      buttonConfig,
      list: {
        store,
        itemTpl: drawRow,
        selectedItemCls: list.multiSelect || list.simpleSelect ? 'selected' : '',
        ...list,
        // A booked row ends at the first test with false, so the caller's own onBeforeSelect is
        // asked about free rows only. It refuses by returning exactly false; no callback, or one
        // that returns nothing, counts as consent.
        onBeforeSelect: (panel: FloatingList, record: ModelShares) =>
          isFreeTime(record.data) && onBeforeSelect?.(panel, record) !== false,
      },
      onCreateCallback: (panel) => onListReady?.(panel as FloatingList),
    },
  });
}

function drawRow(row: BookingData): Markup {
  // If either date is missing this is false, so the start is written with its time, and length
  // below stays undefined. A free row then only says that it is available, without a length.
  const isByDay = Boolean(row.fromDate && row.toDate && isInWholeDays(row.fromDate, row.toDate));
  const start = beginLine(getSimpleTime(row.fromDate as Date, { showDate: true, showTime: !isByDay }));
  const length = row.fromDate && row.toDate && writeLength(row.fromDate, row.toDate, 2, true);
  if (isFreeTime(row)) {
    return drawLines(
      markup`<span class="selectBox"></span>`,
      start,
      length ? text('bookings.list.free', [length]) : text('item.status.available'),
    );
  }
  return drawLines(
    drawPersonPicture(getMemberPicture(row.userCode)),
    getMemberName(row.userCode),
    `${start} (${length})`,
  );
}

function drawLines(sign: Markup, title: string, line: string): Markup {
  return markup`<div class="ux-standard-list-item-wrapper">${sign}<div class="ux-standard-list-content">
    <div class="ux-standard-list-line"><div class="ux-standard-list-title">${title}</div></div>
    <div class="ux-standard-list-line"><div class="ux-standard-list-text">${line}</div></div></div></div>`;
}
