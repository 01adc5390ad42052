import type { Code } from '../base/code.ts';
import type { Config } from '../base/component.ts';
import type { AnyRecord } from '../base/record.ts';
import { App } from '../core/app.ts';
import { MOST_LETTERS } from '../core/text-lengths.ts';
import { text } from '../core/texts.ts';
import type { List } from '../toolkit/list.ts';
import { type SharingItem, TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import { TextAreaField } from '../toolkit/text-area.ts';
import { drawBalanceChange } from './balance-change.ts';

/** Fields that the forms of several kinds of records have. */

/** What a member notes about a record. */
export function createInfoField(config: Config<TextAreaField>, onChange: (info: string) => void): TextAreaField {
  const field = TextAreaField.create({
    name: 'info',
    placeHolder: text('item.costs.form.info.label'),
    autoCapitalize: true,
    useClearIcon: true,
    maxLength: MOST_LETTERS.recordInfo,
    ...config,
  });
  const report = (): void => onChange(field.getValue());
  field.addListener({ keyup: report, change: report });
  return field;
}

interface SharersConfig {
  name: string;
  itemObject?: SharingItem;
  hidden: boolean;
  disabled: boolean;
  split: Code[];
  /** The item is still to be used. */
  isAhead?: boolean;
  onChange: (userCodes: Code[]) => void;
  /** By how much the balance of each member would change if these had used the item together. */
  preview: (split: Code[]) => (userCode: Code) => number;
}

/** With whom the user has used the item. While he chooses, the rows tell what it would mean for each member. */
export function createSharersField({
  split,
  disabled,
  isAhead,
  onChange,
  preview,
  ...config
}: SharersConfig): TextFieldOptionUser {
  const title = text('item.movement.form.moveWith');
  const field = TextFieldOptionUser.create({
    ...config,
    label: title,
    hasNarrow: true,
    userSheetOptions: {
      title,
      multiSelect: true,
      hasAll: true,
      hasMe: true,
      onlyMembers: isAhead,
      fixedSelected: disabled ? [] : [App.config.myUserCode as Code],
      disabled,
      onListSelectionChanged: (_selection, { list }: { list: List<AnyRecord> }) => {
        const getChange = preview(list.getSelectedRecords().map(({ data }) => data.userCode));
        for (const row of list.store.records) row.set({ topRight: drawBalanceChange(getChange(row.data.userCode)) });
      },
    },
  });
  field.setUserSelection(split);
  field.handler = (userCodes) => {
    if (!disabled) onChange(userCodes);
  };
  return field;
}
