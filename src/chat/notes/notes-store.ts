import { Store } from '../../base/store.ts';
import { text } from '../../core/texts.ts';
import { NoteDetailsModel } from '../../model/note.ts';
import { shareStore } from '../../model/shared-stores.ts';

class NotesStore extends Store<NoteDetailsModel> {
  override model = NoteDetailsModel;
  override sorters = [{ property: 'sorter', direction: 'DESC' as const }];

  override getGroupString({ data }: NoteDetailsModel): string {
    return text(`item.notes.list.header.${data.sticky ? 'sticky' : 'note'}`);
  }
}

/** The notes of the item that is looked at: important ones first, then those in which something happened last. */
export const Notes = shareStore(NotesStore.create());
