import type { Code } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { registered } from '../base/registry.ts';
import { getFirstLetter } from '../core/helpers.ts';
import { prepareTextForPrinting, text, writeHeading } from '../core/texts.ts';

export interface PreviewedMessage {
  itemCode: Code;
  fromUserCode?: Code;
  /** The sender, when it isn't the user himself. */
  subName?: string;
  lastMessageObject?: string | null;
  lastMessageText?: string;
  lastMessageUserName?: string | null;
  /** What was searched for, marked. */
  lastMessageTextPrepared?: Markup;
}

/** The newest message of an item in one line. */
export function getMessage(row: PreviewedMessage): Markup {
  const value =
    (row.lastMessageObject && describeEvent(row, row.lastMessageObject)) ||
    row.lastMessageTextPrepared ||
    prepareTextForPrinting(row.lastMessageText ?? '', {
      values: { userName: row.lastMessageUserName ?? '' },
      links: false,
    });
  return markup`${row.subName && !namesSender(row) && drawSender(row.subName)}${value}`;
}

/** "Tom has joined" needs no "Tom:" before it. */
function namesSender({ lastMessageObject, lastMessageText }: PreviewedMessage): boolean {
  return lastMessageObject?.split('||')[0] === 'itemUserJoined' || /###.*\buserName###/.test(lastMessageText ?? '');
}

/** In parts, since the last name is left out before the first one. */
function drawSender(name: string): Markup {
  const [first, ...others] = name.split(' ');
  const initial = `${getFirstLetter(others.at(-1))}.`;
  const last =
    others.length > 0 && markup`<span class="lastName" data-initial="${initial}"> ${others.join(' ')}</span>`;
  return markup`<b><span class="firstName">${first}</span>${last}<span class="colon">${writeHeading('')}</span></b> `;
}

function describeEvent(row: PreviewedMessage, source: string): MarkupValue {
  const { fromUserCode, itemCode, lastMessageUserName, lastMessageText } = row;
  const [kind] = source.split('||');
  if (kind === 'itemPictures') return text('item.pictures.changed');
  if (kind === 'itemUserJoined') return text('chat.message.userJoined', [lastMessageUserName]);
  const summary = registered('ItemChatHelper')?.getChatItem(source, fromUserCode, itemCode)?.toMarkup();
  return summary || (!lastMessageText && text('chat.message.missing.version.title'));
}
