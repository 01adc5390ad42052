/*
 * Checks in a real browser what taps, keys and setters do to option rows, judged by handler calls,
 * CSS classes and shown text. The texts, the user lookup and the view controller are replaced once
 * for the whole run, with 11 as the user's own code. Each test puts its rows on the page through
 * `show`, which keeps the field set in `set`; the cleanup after each test destroys that one, so a
 * test that skipped `show` would destroy an old set again.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { middle, swipe, touch } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { FieldSet } from './field-set.ts';
import { TextFieldOption } from './option-row.ts';
import { TextFieldOptionUser } from './option-row-user.ts';

/**
 * Nothing in this file clears this mock, so a second test that opens a sheet would upset the
 * `toHaveBeenCalledOnce` check below.
 */
const showView = vi.fn();
let set: FieldSet;

beforeAll(() => {
  const lang = {
    help: 'Help',
    toYou: 'You',
    toYouAnd: 'You and {0}',
    xPerson: '{0} people',
    'all.active': 'Everyone',
    'item.costs.form.costsType.paymentTo.choose': 'Please choose',
  };
  AppRes.load({ lang, langCode: 1, version: '1' });
  const names: Record<string, string> = { 11: 'Mia', 12: 'Anna <b>B</b>', 13: 'Tom' };
  // Codes are looked up as strings, so 11 and '11' find the same person, while 98 and 99 find
  // nobody.
  const getUser = (code: unknown) =>
    names[String(code)] ? { name: names[String(code)], getPicture: () => `data:,user${code}` } : undefined;
  registerFake('TreeStore', { getUser });
  registerFake('controllerViews', { showView });
  App.config.myUserCode = 11;
});

function show(...items: FieldSet['items']): FieldSet {
  set = FieldSet.create({ items });
  set.render(document.body);
  return set;
}

afterEach(() => set.destroy());

const shownValue = (row: TextFieldOption | TextFieldOptionUser) => row.el.querySelector('.value')?.textContent;
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

describe('a row', () => {
  const handler = vi.fn();
  let row: TextFieldOption;

  beforeEach(() => {
    // The mock is shared by the whole group; without this, calls from one test would count in the
    // next.
    handler.mockClear();
    row = TextFieldOption.create({ label: 'Repeat', handler });
    show(row);
  });

  it('runs its handler once for two quick taps, and looks pressed until it is told otherwise', async () => {
    await swipe(middle(row.el));
    expect(row.el.classList).toContain('fieldClicked');
    // The first tap has set `isTapping`, and the handler is due 50 ms later. Until then another
    // single tap is turned away.
    await swipe(middle(row.el));
    await until(() => expect(handler).toHaveBeenCalledExactlyOnceWith(row));
    // Longer than the 50 ms before a handler runs, so a second call would have shown up by now.
    await pause(60);
    expect(handler).toHaveBeenCalledOnce();
    expect(row.el.classList).toContain('fieldClicked');
    // `true` takes the class off at once; without it the row would fade first and the next check
    // would come too early.
    row.removeClicked(true);
    expect(row.el.classList).not.toContain('fieldClicked');
  });

  it('forgets a tap that leaves it', async () => {
    const [x, y] = middle(row.el);
    // The delay is read when the finger lands, so it can still be changed on a finished row. With
    // the usual 250 ms the pressed look would come later.
    row.tapDelay = 0;
    await touch([[x, y]]);
    await until(() => expect(row.el.classList).toContain('fieldClicked'));
    // The finger moves 60 pixels down, off its starting point, and the empty list lifts it.
    await touch([[x, y + 60]], []);
    expect(row.el.classList).not.toContain('fieldClicked');
    await pause(60);
    expect(handler).not.toHaveBeenCalled();
  });

  it('is reached with Tab and pressed with Enter, unless its field set is disabled', async () => {
    await userEvent.keyboard('{Tab}{Enter}');
    await until(() => expect(handler).toHaveBeenCalledOnce());
    // The first press has already run its handler, which ended `isTapping`, so only the disabled
    // state can hold back the presses that follow.
    set.disable();
    await userEvent.keyboard('{Enter}');
    await swipe(middle(row.el));
    await pause(60);
    expect(handler).toHaveBeenCalledOnce();
  });

  it('keeps a value behind the text that it shows', () => {
    expect(row.setValue('Every week', 7).getValue()).toBe(7);
    expect(row.setValue('Never', null).getValue()).toBe('Never');
    expect(row.setValue('Never').getValue()).toBeUndefined();
    expect(shownValue(row)).toBe('Never');
  });

  it('shows its toggle without being pressed by it', async () => {
    const changed = vi.fn();
    // The row gets the group's `handler` too, so a tap that got through to the row would be
    // counted there.
    const toggled = TextFieldOption.create({ label: 'Sound', handler, toggle: { value: 0, handler: changed } });
    set.add(toggled);
    await swipe(middle(toggled.toggleField?.input as Element));
    // The first two arguments of the change event are skipped; the toggle goes from 0 to 1, hence
    // `[1, 0]`.
    await until(() => expect(changed.mock.calls.map(([, , value, old]) => [value, old])).toEqual([[1, 0]]));
    await pause(60);
    expect(handler).not.toHaveBeenCalled();
  });
});

it('texts of people show as they were typed', () => {
  const typed = '<img src=x onerror=alert(1)> & "Co"';
  const row = TextFieldOption.create({ label: typed, subLabel: typed, value: typed });
  show(row);
  row.setLabel(typed).setValue(typed);
  expect(row.el.querySelector('img')).toBeNull();
  // Label, sub-label and value make three copies; a setter that appended instead of replacing
  // would give more.
  expect(row.el.textContent).toBe(typed.repeat(3));
});

describe('the row for people', () => {
  // Columns are the selection, the text, the picture and the resulting codes. `[0]` empties the
  // selection and `[1]` becomes all codes of the item. Order and type don't matter for "Everyone",
  // yet the codes stay as given. In `[11, 12, 98, 99]` the user is taken out and 3 remain, unknown
  // ones included.
  it.each([
    [[], 'Please choose', 'before', []],
    [[0], 'Please choose', 'before', []],
    [[1], 'Everyone', 'item', [11, 12, 13]],
    [[13, '11', 12], 'Everyone', 'item', [13, '11', 12]],
    [['11'], 'You', 'user11', ['11']],
    [12, 'Anna <b>B</b>', 'user12', [12]],
    [99, '', undefined, [99]],
    [[11, 12], 'You and Anna <b>B</b>', 'people', [11, 12]],
    [[11, 12, 98, 99], 'You and 3 people', 'people', [11, 12, 98, 99]],
    [[12, 13], '2 people', 'people', [12, 13]],
  ])('sums up %j as "%s"', (selection, summary, picture, userCodes) => {
    const handler = vi.fn();
    const itemObject = { getUserCodes: () => [11, 12, 13], getPicture: () => 'data:,item' };
    const row = TextFieldOptionUser.create({ itemObject, image: 'data:,before', handler });
    show(row);
    row.setUserSelection(selection);
    expect(shownValue(row)).toBe(summary);
    // A `.mask` element marks the group picture; otherwise the image address tells which one is
    // shown, and `undefined` means there is no image.
    const shown = row.el.querySelector('.mask') ? 'people' : row.el.querySelector('img')?.src.replace('data:,', '');
    expect(shown).toBe(picture);
    expect(handler).toHaveBeenCalledExactlyOnceWith(userCodes, false);
    expect(row.getValue()).toEqual(userCodes);
  });

  it('has a picture for everyone also where the item has none', () => {
    const itemObject = { getUserCodes: () => [11, 12], getPicture: () => '' };
    const row = TextFieldOptionUser.create({ itemObject });
    show(row);
    row.setUserSelection([11, 12]);
    expect([shownValue(row), row.el.querySelector('.mask')]).toEqual(['Everyone', expect.any(Element)]);
  });

  it('takes what the sheet answers, but not while it is disabled', async () => {
    const row = TextFieldOptionUser.create({ userSheetOptions: { multiSelect: true } });
    show(row);
    row.setUserSelection([12]);
    await swipe(middle(row.el));
    await until(() => expect(showView).toHaveBeenCalledOnce());
    const { view, config } = showView.mock.lastCall?.[0] ?? {};
    expect(view).toBe('panelSheetUserSelection');
    expect(config.viewConfig).toMatchObject({ multiSelect: true, returnModel: false, selectedItem: [12] });
    // Calling the callback by hand plays the part of the sheet's answer.
    config.viewConfig.callback([13], false);
    expect(row.getValue()).toEqual([13]);
    row.disable();
    config.viewConfig.callback([11], false);
    expect(row.getValue()).toEqual([13]);
  });
});

it('the line below the last field that is shown is left out', () => {
  const rows = ['one', 'two', 'three'].map((label) => TextFieldOption.create({ label }));
  show(...rows);
  // Queried anew each time, because the class moves to another row when rows are hidden, shown or
  // added.
  const last = () => set.el.querySelector('.fieldSet-lastVisible')?.textContent;
  rows[2]?.hide();
  expect(last()).toBe('two');
  rows[2]?.show();
  expect(last()).toBe('three');
  set.add(TextFieldOption.create({ label: 'four' }));
  expect(last()).toBe('four');
});
