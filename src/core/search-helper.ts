import { Markup } from '../base/markup.ts';
import { decodeReferences, prepareTextForPrinting } from './texts.ts';

/** A match further back than this is brought into sight. */
const FAR = 40;
const CONTEXT = 20;

/** Finds what the user searches for, in any letter case, and marks it in texts. */
export class SearchHelper {
  lastMatch?: RegExpExecArray;
  private first: RegExp;
  private every: RegExp;

  constructor({ searchText }: { searchText: string }) {
    const pattern = searchText.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
    this.first = new RegExp(pattern, 'i');
    this.every = new RegExp(pattern, 'gi');
  }

  /** The first place of the search text, which is remembered; nothing in an empty text. */
  match(text: string | null | undefined): RegExpExecArray | null {
    const match = text ? this.first.exec(text) : null;
    this.lastMatch = match ?? undefined;
    return match;
  }

  /** The text of the last match, or another one, ready for the page. A match far behind pulls the text forward. */
  highlightText(text = this.lastMatch?.input): Markup {
    if (!this.lastMatch || !text) return new Markup('');
    const { index } = this.lastMatch;
    const start = index > FAR ? text.lastIndexOf(' ', index - CONTEXT - 1) + 1 : 0;
    const near = start > 0 ? `...${text.slice(start)}` : text;
    return this.mark(prepareTextForPrinting(near, { links: false }));
  }

  /** Marks what a reader sees: a character reference is one character, tags are none. */
  private mark({ html }: Markup): Markup {
    const pieces = (html.match(/<[^>]*>|&[#\w]+;|./gsu) ?? []).map((piece) => ({
      piece,
      shown: piece.length > 1 && piece.startsWith('<') ? '' : decodeReferences(piece),
    }));
    const matches = pieces
      .map(({ shown }) => shown)
      .join('')
      .matchAll(this.every);
    let match = matches.next().value;
    let position = 0;
    let marked = '';
    let isOpen = false;
    const close = (): void => {
      if (isOpen) marked += '</strong>';
      isOpen = false;
    };
    for (const { piece, shown } of pieces) {
      if (match && position >= match.index + match[0].length) {
        match = matches.next().value;
        close();
      }
      if (!shown) close();
      else if (match && match.index <= position && match[0] && !isOpen) {
        marked += '<strong class="highlight">';
        isOpen = true;
      }
      marked += piece;
      position += shown.length;
    }
    close();
    return new Markup(marked);
  }
}
