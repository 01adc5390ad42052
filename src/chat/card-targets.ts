/*
 * A tap on a card in a conversation is answered here: one function tells beforehand whether the
 * tap leads anywhere, the other goes there. Both choose by the kind of the event, but the first
 * gets it already read, while the second reads it from the raw object. Bookings, costs and
 * movements are looked up again in the item and opened in a form; other kinds lead to a view, the
 * map or the notes. Opening doesn't ask first whether the target is there, so that is up to the
 * caller.
 */
import { dispatch, isRegistered, lookup } from '../base/registry.ts';
import { hasView, openView } from '../base/views.ts';
import { openMap } from '../components/map/open-map.ts';
import { alert } from '../core/alert.ts';
import { text } from '../core/texts.ts';
import { type ChatEvent, readChatEvent, showWholeDays } from '../model/chat-event.ts';
import type { Item } from '../model/item.ts';
import { Position } from '../model/location.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { getKind } from './board-rows.ts';

/** The controllers that show one record; each screen belongs to a part of the client that may not be there. */
const EDITORS = {
  booking: 'controllerCalendarForm',
  costs: 'controllerCosts',
  movement: 'controllerMovement',
} as const;

/** Whether a tap on a card leads anywhere. */
export function canOpenCard(kind: string, event?: ChatEvent): boolean {
  switch (event?.kind) {
    case 'booking':
    case 'costs':
    case 'movement':
      return isRegistered(EDITORS[event.kind] as never);
    case 'balance':
    case 'payOffRequest':
      return hasView('panelItemCosts');
    case 'location':
      // A place without a usable latitude can't be shown, so its card leads nowhere.
      return Number.isFinite(event.lat) && hasView('panelSheetMap');
    case 'note':
    case 'comment':
      return isRegistered('controllerNotes');
    // Without a readable event only the name of its kind is left to choose by.
    case undefined:
      return hasView(kind === 'missing' ? 'panelChangelog' : 'panelPicture');
    default:
      return false;
  }
}

/** Shows what a card tells of. `history` leads back to the conversation. */
export function openCard(object: unknown, item: Item | undefined, history: HistoryEntry): void {
  const event = readChatEvent(object);
  switch (event?.kind) {
    case 'booking':
    case 'costs':
    case 'movement':
      editRecord(event, item, history);
      return;
    case 'balance':
      showCosts(item);
      return;
    case 'payOffRequest':
      // A request names its own item, which may be another than that of the conversation.
      showCosts(lookup('TreeStore').getItem(event.itemCode));
      return;
    case 'location':
      showPlace(new Position(event.lat, event.lng));
      return;
    case 'note':
    case 'comment':
      dispatch({
        controller: 'controllerNotes',
        action: 'showNote',
        note: event.newObject.noteCode,
        itemCode: item?.itemCode,
        history,
      });
      return;
    default:
      showOther(getKind(object), item);
  }
}

/**
 * The form gets the record as the item holds it now, not the copy in the event. If it can't be
 * found, a message says so instead.
 */
function editRecord(event: RecordEvent, itemObject: Item | undefined, history: HistoryEntry): void {
  const record = findRecord(event, itemObject);
  if (record) {
    const config = { viewConfig: { data: record.data, itemObject } };
    dispatch({ controller: EDITORS[event.kind], action: 'editForm', config, history } as never);
    return;
  }
  const [title, msg] =
    event.kind === 'booking'
      ? ['messages.itemNotFound.title', 'messages.itemNotFound.text']
      : ['item.news.noDataFound.title', 'item.news.noDataFound.msg'];
  alert({ title: text(title), msg: text(msg) });
}

/**
 * The kinds follow from the keys of EDITORS. With another key there, findRecord would take the new
 * kind for a movement until it gets a branch of its own.
 */
type RecordEvent = Extract<ChatEvent, { kind: keyof typeof EDITORS }>;

function findRecord(event: RecordEvent, item?: Item) {
  const { kind, newObject } = event;
  const { code } = newObject;
  if (!item || !code) return undefined;
  if (kind === 'booking') {
    // Of a series a single time may have been deleted.
    if (event.status === 'deleted') return undefined;
    // The code alone doesn't tell which time of a series is meant, so the start date goes into the
    // search too. With isBooking24h set, it first passes through showWholeDays.
    const { fromDate } = item.isOn('isBooking24h') ? showWholeDays(newObject) : newObject;
    return item.getBookingAt(code, fromDate);
  }
  return kind === 'costs' ? item.getCost(code) : item.getMovement(code);
}

function showPlace(location: Position): void {
  openMap({ location, markers: [{ position: location }] });
}

/**
 * Without an item nothing opens, as when the item of a request isn't found.
 */
function showCosts(itemObject?: Item): void {
  if (itemObject) openView('panelItemCosts', { itemObject });
}

/**
 * New pictures and new members need the item to show; without it the tap does nothing. Other kinds
 * open the changelog, which is given no item.
 */
function showOther(kind: string, itemObject?: Item): void {
  if (kind !== 'itemPictures' && kind !== 'itemUserJoined') openView('panelChangelog');
  else if (itemObject) openView('panelPicture', { itemObject, disabled: true });
}
