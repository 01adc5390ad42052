import { lookup } from '../base/registry.ts';
import { tellFailure } from '../core/failures.ts';
import type { Item } from '../model/item.ts';
import { OptionRow } from '../toolkit/option-row.ts';
import type { RowImage } from '../toolkit/row-image.ts';

export type Notice = 'emailNotification' | 'pushNotification';

interface NoticeRowConfig {
  notice: Notice;
  /** Answers the item anew each time: the tree may have made it again. */
  getItem: () => Item;
  label: string;
  image?: string | RowImage;
}

/** The row that switches news of an item on and off. It is busy until that is saved; what can't be saved goes back. */
export function createNoticeRow({ notice, getItem, ...look }: NoticeRowConfig): OptionRow {
  const read = (): 0 | 1 => (Number(getItem().settings?.[notice]) === 1 ? 1 : 0);
  const save = (value: 0 | 1): void => {
    if (value === read()) return;
    row.setLoading(true);
    lookup('TreeStore').synchronize({
      url: 'itemUserSettings',
      params: { action: notice, itemCode: getItem().itemCode, value },
      callbackFunction: (answer) => {
        const { success } = answer;
        const { settings } = getItem();
        if (success && settings) Object.assign(settings, { [notice]: value });
        if (!success) tellFailure(answer);
        if (row.isDestroyed) return;
        row.setLoading(false);
        row.toggleField?.setValue(read());
      },
    });
  };
  const row: OptionRow = OptionRow.create({
    ...look,
    toggle: { value: read(), handler: (_toggle, _thumb, value) => save(value) },
  });
  return row;
}
