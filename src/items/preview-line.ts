import type { Code } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { registered } from '../base/registry.ts';
import { prepareTextForPrinting, text } from '../core/texts.ts';
import './neighbours.ts';

export interface PreviewedMessage {
  itemCode: Code;
  fromUserCode?: Code;
  /** The sender, when it isn't the user himself. */
  subName?: string;
  lastMessageObject?: string | null;
  lastMessageText?: string;
  lastMessageUserName?: string | null;
  /** Prepared already, with what was searched for. */
  lastMessageTextPrepared?: Markup;
}

const WITH_SUMMARY = ['itemShare', 'ib', 'itemCosts', 'ic', 'po', 'im'];
const FIXED: Record<string, string> = {
  itemPictures: 'item.pictures.changed',
  itemCostsBalance: 'message.item.title.costs.balanced',
  iba: 'message.item.title.costs.balanced',
  itemLocation: 'item.chat.location.changed',
  chatPicture: 'item.chat.picture',
  itemNoteChat: 'item.chat.entry.noteChat.added.subject',
};
const NOTE_STATUS: Record<string, string> = { '-1': 'added', '0': 'changed', '1': 'deleted' };

/** The newest message of an item in one line. */
export function getMessage(row: PreviewedMessage): Markup {
  const value =
    (row.lastMessageObject && describeEvent(row, row.lastMessageObject)) ||
    row.lastMessageTextPrepared ||
    prepareTextForPrinting(row.lastMessageText ?? '', {
      values: { userName: row.lastMessageUserName ?? '' },
      links: false,
    });
  return markup`${row.subName && markup`<b>${row.subName}:</b> `}${value}`;
}

function describeEvent(row: PreviewedMessage, source: string): MarkupValue {
  const object = decode(source);
  const type = String(object.type);
  if (WITH_SUMMARY.includes(type)) {
    return registered('ItemChatHelper')?.getChatItem(object.card, row.fromUserCode, row.itemCode)?.toMarkup();
  }
  if (type === 'itemUserJoined') return text('chat.message.userJoined', [row.lastMessageUserName]);
  if (type === 'itemNote') {
    const status = NOTE_STATUS[String(object.status)];
    return status && text(`item.chat.entry.note.${status}.subject`);
  }
  const key = FIXED[type];
  return key && text(key);
}

/** JSON, or the older form: fields between "||". */
function decode(source: string): { type: unknown; status: unknown; card: unknown } {
  try {
    const card = JSON.parse(source);
    return { type: card.type, status: card.status, card };
  } catch {
    const [type, , status] = source.split('||');
    return { type, status, card: source };
  }
}
