/*
 * Shows option rows in their variants: with value, picture, counter, toggle, sublabel, as buttons,
 * disabled, loading and hidden, and with texts far too long for the width. A local helper gives
 * the rows common defaults, and a tap logs the label. The last group shows how chosen people are
 * summed up; it needs a fake store and a current user, which are set up just before its rows are
 * created.
 */
import { register } from '../../src/base/registry.ts';
import { App } from '../../src/core/app.ts';
import { text } from '../../src/core/texts.ts';
import { FieldSet } from '../../src/toolkit/field-set.ts';
import { type OptionRow, TextFieldOption } from '../../src/toolkit/option-row.ts';
import { TextFieldOptionUser } from '../../src/toolkit/option-row-user.ts';
import type { Stage } from '../stage.ts';

const IMAGES = '/res/images';
const LONG = 'Donaudampfschifffahrtsgesellschaftskapitän Johann-Wolfgang von der Schönen Aussicht <b>junior</b>';
/**
 * Codes 14 and 15 are used further down without a name here, so that case can be seen as well.
 */
const NAMES: Record<string, string> = { 11: 'Anna Berger', 12: 'Tom Lindner', 13: LONG };

export default ({ show, log }: Stage): void => {
  const tapped = (row: OptionRow): void => log('tapped', row.label);
  // config is spread last, so a row can replace any default. Even an explicit undefined counts:
  // 'New costs' passes handler: undefined and thereby loses the tap handler, while 'New bookings'
  // keeps it next to its toggle.
  const row = (label: string, config: Parameters<typeof TextFieldOption.create<TextFieldOption>>[0] = {}) =>
    TextFieldOption.create({ label, hasNarrow: true, autoRemoveClick: true, handler: tapped, ...config });

  show(
    'Settings',
    FieldSet.create({
      title: text('item.edit.options'),
      questionMark: () => log('help'),
      instructions: 'Everybody who shares the van sees what you choose here.',
      items: [
        row('Repeat until', { value: 'No end' }),
        row('Shared with', { value: 'Everyone', image: `${IMAGES}/individual.png` }),
        row('Bookings', {
          value: 'On',
          image: {
            img: `${IMAGES}/Button_kv_calendar.png`,
            mask: true,
            style: { background: 'var(--kv-booking)' },
          },
        }),
        row('Chats', { newsIndicator: 12 }),
        row('Notes', { disabled: true, value: 'Off' }),
        row('New costs', {
          hasNarrow: false,
          handler: undefined,
          toggle: { value: 1, handler: (_toggle, _thumb, value) => log('toggle', value) },
        }),
        row('New bookings', { toggle: { value: 0, handler: (_toggle, _thumb, value) => log('toggle', value) } }),
        row('Hidden', { hidden: true }),
      ],
    }),
  );
  // Kept in a variable because it is set to loading after it has been shown.
  const busy = row('Being sent', { value: 'Please wait' });
  show(
    'Long texts, none, busy',
    FieldSet.create({
      items: [
        row(LONG, { value: LONG, image: `${IMAGES}/individual.png` }),
        row('Label', { value: LONG }),
        row(LONG, { newsIndicator: 3 }),
        row('', { value: 'Without a label' }),
        busy,
      ],
    }),
  );
  busy.setLoading(true);
  show(
    'Large',
    FieldSet.create({
      items: [
        row('Our van', { subLabel: 'Anna, Tom and you', image: `${IMAGES}/individual.png` }),
        row(LONG, { subLabel: LONG, big: true }),
      ],
    }),
  );
  show(
    'Buttons',
    FieldSet.create({
      items: [
        row('Cancel', { centered: true, hasNarrow: false }),
        row('Delete', { centered: true, hasNarrow: false, ui: 'decline' }),
      ],
    }),
  );
  show(
    'Disabled',
    FieldSet.create({
      title: 'Only administrators change this',
      disabled: true,
      items: [row('Owner', { value: 'Anna Berger' }), row('Costs', { toggle: { value: 1 } })],
    }),
  );
  show('People', FieldSet.create({ items: chosenPeople(log) }));
};

/**
 * Registers the fakes and the own code first, then builds the rows, which depend on them. It
 * changes global state, so the current user remains 11 after the call.
 */
function chosenPeople(log: Stage['log']): TextFieldOptionUser[] {
  // Any code gets a user object, with an undefined name when it is not in NAMES. String() makes
  // number and text codes find the same entry.
  const getUser = (code: unknown) => ({ name: NAMES[String(code)], getPicture: () => `${IMAGES}/individual.png` });
  register('TreeStore', { getUser } as never);
  register('controllerViews', { showView: () => log('the sheet opens') } as never);
  // Makes Anna Berger the current user, so the selections below differ in whether they contain
  // oneself.
  App.config.myUserCode = 11;
  const itemObject = { getUserCodes: () => [11, 12, 13], getPicture: () => `${IMAGES}/cat_car.png` };
  // Nobody, a code that is no member, oneself, another person, pairs with and without oneself, and
  // last a group in which 14 and 15 are neither members nor named. The item has the members 11, 12
  // and 13, so [12, 13] is everybody but oneself.
  return [[], [1], [11], [12], [11, 12], [12, 13], [11, 13], [11, 12, 14, 15]].map((codes) => {
    const row = TextFieldOptionUser.create({ label: 'Paid for', hasNarrow: true, itemObject });
    row.setUserSelection(codes);
    return row;
  });
}
