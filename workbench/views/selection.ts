/*
 * Opens three selection sheets from buttons: members of an item, currencies with a search field,
 * and a filter. The sheets are created at each press, so a selection starts afresh from the config
 * given here. A fake store supplies a user who is not among the members, and a fake controller
 * builds and shows generic views. Results come back through the callbacks and are logged.
 */
import { Button } from '../../src/base/button.ts';
import { markup } from '../../src/base/markup.ts';
import { register } from '../../src/base/registry.ts';
import { getView } from '../../src/base/views.ts';
import { InlineInfo } from '../../src/components/inline-info.ts';
import { App } from '../../src/core/app.ts';
import type { Item } from '../../src/model/item.ts';
import { ViewSheetSelection } from '../../src/shell/row-selection.ts';
import { ViewSheetUserSelection } from '../../src/shell/user-selection.ts';
import { ViewFilter } from '../../src/shell/view-filter.ts';
import { FieldSet } from '../../src/toolkit/field-set.ts';
import { TextFieldOption } from '../../src/toolkit/option-row.ts';
import type { Stage } from '../stage.ts';

const LONG = 'Johann-Wolfgang von der Schönen <b>Aussicht</b>';
/**
 * The codes follow the order of the names: Mia 11, Anna 12, Ben 13, the long name 14, Tom 15. Tom,
 * at index 4, is the one who has not accepted the invitation.
 */
const MEMBERS = ['Mia', 'Anna', 'Ben', LONG, 'Tom'].map((name, index) => ({
  userCode: 11 + index,
  name,
  request_accepted: true,
  invitation_accepted: index !== 4,
}));

export default ({ show, log }: Stage): void => {
  App.config.myUserCode = 11;
  // Gives Ruth for any code. She is not in MEMBERS, yet 99 is preselected below, which shows a
  // chosen person who is no member.
  register('TreeStore', { getUser: () => ({ userCode: 99, name: 'Ruth' }) } as never);
  register('controllerViews', {
    showGenericView({ config }: { config: object }) {
      // The view has to be registered under this name, as the result is used without a check. Its
      // content is built before it is shown.
      const view = getView('panelSheetGeneric')!.create(config);
      view.initComponentContent();
      view.show();
    },
  } as never);
  const open = (caption: string, handler: () => unknown): void => {
    show(caption, Button.create({ text: 'Open', handler }));
  };
  open('Members', () =>
    ViewSheetUserSelection.create({
      viewConfig: {
        title: 'Shared with',
        itemObject: { users: MEMBERS, getPicture: () => '/res/images/korvalta_bg_001_s.jpg' } as unknown as Item,
        multiSelect: true,
        hasAll: true,
        hasMe: true,
        selectedItem: [12, 99],
        fixedSelected: [11],
        returnModel: false,
        callback: (codes, isAll) => log(codes, isAll),
        // The share depends on how many are selected, so a single tap changes the amounts of the
        // others too, and all records are gone through again.
        onListSelectionChanged: (selection, { list }) => {
          // Splits 60 evenly: with three selected the share is 20, with four it is 15.
          const share = 60 / selection.getCount();
          for (const record of list.store.records) {
            // The own record, 11, shows plus the share and the other selected ones minus it; those
            // not selected get an empty text, which removes an old amount.
            const value = record.data.id === 11 ? share : -share;
            record.set(
              'topRight',
              selection.isSelected(record) ? InlineInfo.getMarkup({ type: 'balance', value }) : '',
            );
          }
        },
      },
    }).show(),
  );
  // The value is the index, so the euro is 0: it is the preselected row and, 0 being falsy, has no
  // rate at the right. The franc gets 1.010000, the dollar 1.020000. The symbol is the part before
  // the first space.
  open('Currencies', () =>
    ViewSheetSelection.create({
      viewConfig: {
        title: 'Currency',
        items: ['€ Euro', 'CHF Swiss franc', '$ US dollar', `kr ${LONG}`].map((text, value) => ({
          text,
          value,
          symbol: text.split(' ')[0],
          topRight: value ? `1.0${value}0000` : '',
        })),
        mapping: { title: 'symbol', info: 'text', id: 'value' },
        selectedItem: 0,
        hasSearchField: true,
        searchFieldConfig: { searchBarFixed: true },
        returnModel: false,
        // The callback passes a list even though one row is chosen, so the first is taken out.
        callback: ([row]) => log(JSON.stringify(row)),
      },
    }).show(),
  );
  open(
    'Filter',
    () =>
      new ViewFilter({
        viewConfig: {
          hasReset: true,
          items: [
            FieldSet.create({
              items: [TextFieldOption.create({ label: markup`Categories`, value: 'All', hasNarrow: true })],
            }),
          ],
        },
        listeners: { onFilterReset: () => log('reset'), onFilterChange: () => log('changed') },
      }),
  );
};
