/*
 * Builds the messages that follow a save: one that names all archived entries together, and one
 * for each entry that lacks its picture. When there are none of either, the list is empty.
 */
import type { LanguageCode, ServerMessage } from '../../src/core/protocol.ts';
import { escapeMarkup } from '../html.ts';
import { text, writeNumber } from '../texts.ts';
import type { CostForm } from './cost-forms.ts';
import { type KeptPictures, lacksPicture } from './receipts.ts';

/** A form whose entry is saved. */
interface Outcome {
  form: CostForm;
  isArchived: boolean;
}

/** What the user wouldn't expect of entries that are saved. */
export function describeOutcome(
  langCode: LanguageCode,
  outcomes: readonly Outcome[],
  kept: KeptPictures,
): ServerMessage[] {
  const tell = (key: string, concerned: readonly Outcome[]): ServerMessage[] => {
    if (concerned.length === 0) return [];
    // Blanks don't count as a name: an entry with blank info and the value 12 is called by its
    // amount.
    const nameOf = ({ info, value }: CostForm): string =>
      String(info ?? '').trim() || writeNumber(langCode, Number(value));
    // The info is what a user has typed, so it is escaped before it becomes part of a message.
    const names = concerned.map(({ form }) => escapeMarkup(nameOf(form))).join(', ');
    return [{ title: text(langCode, 'item.costs.title'), msg: text(langCode, key, [names]) }];
  };
  return [
    ...tell(
      'item.costs.archived.text',
      outcomes.filter(({ isArchived }) => isArchived),
    ),
    ...outcomes.filter(({ form }) => lacksPicture(form, kept)).flatMap((one) => tell('item.costs.picture.lost', [one])),
  ];
}
