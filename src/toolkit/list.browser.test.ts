/*
 * Drives a real list in a real browser, with taps, swipes and keys, and checks what stands on the
 * screen and which events come out. Tests put their list into one shared variable, from which the
 * helpers read rows, places and names, and which is destroyed after each test. Much of the
 * arithmetic rests on rows 72 px high, group headings of 32 px and a list 600 px high. Events that
 * come with a delay and movements that take time are waited for with `until`, while scrolling
 * without animation is checked at once.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Markup, markup } from '../base/markup.ts';
import { middle, swipe, touch } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import type { SwipeButton } from '../model/list-records.ts';
import { createRows, type Row, type RowList, showList } from './testing/list.ts';

let list: RowList;

beforeAll(() => {
  // Each text is its own key, so a test can find a button by a name such as "cancel" in whatever
  // language the texts come.
  const keys = ['search', 'cancel', 'more', 'deleteEntry'];
  AppRes.load({ lang: Object.fromEntries(keys.map((key) => [key, key])), langCode: 1, version: '1' });
  registerFake('screenServices', { removeFocus: () => 0 });
});

// One test changes the height of the window, so each one starts from the same size again. The
// width matters too: it decides how many buttons fit behind a row.
beforeEach(() => page.viewport(390, 700));

// A test that destroys its list halfway has to show another one before it ends, since this
// destroys whatever the variable holds then.
afterEach(() => list.destroy());

const row = (index: number): HTMLElement => list.getNode(index) as HTMLElement;
/**
 * Measured from the list's upper edge and not from the window's, so a negative number is a row
 * that is partly or wholly scrolled out above.
 */
const top = (el: Element): number => el.getBoundingClientRect().top - list.el.getBoundingClientRect().top;
/**
 * In the order of the document and with the rows drawn outside the visible part, so for a long
 * list these are more than a user sees and fewer than the store holds.
 */
const shownNames = (): string[] =>
  [...list.el.querySelectorAll('.x-list-item')].map(({ textContent }) => textContent ?? '');

/** What the list reports, in order. */
function listen(): string[] {
  const log: string[] = [];
  for (const name of ['beforeitemtap', 'beforeselect', 'selectionchange', 'itemtap'] as const) {
    // The listener has a block body and so answers nothing: an answer of false to `beforeitemtap`
    // would stop the very tap that is being logged.
    list.addListener(name, (...args: unknown[]) => {
      // Records and elements are left out, and what remains is joined to one line: a tap on the
      // button "book" in the first row becomes "itemtap 0 book".
      log.push([name, ...args.filter((arg) => typeof arg === 'number' || typeof arg === 'string')].join(' '));
    });
  }
  return log;
}

describe('rows', () => {
  it('show names as they were typed, in headings too', () => {
    // If the name were taken as markup, an image element would appear. The heading has its own way
    // to the screen, hence the same string as the group.
    const name = '<img src=x onerror=alert(1)> & Co';
    list = showList([{ name, group: name }], { grouped: true });
    expect(row(0).textContent).toBe(name);
    expect(list.el.querySelector('.x-list-header')?.textContent).toBe(name);
    expect(list.el.querySelector('img')).toBeNull();
  });

  it('of a long list are drawn only near the visible part, wherever that is', () => {
    list = showList(createRows(10_000));
    // About nine rows of 72 px fit into 600 px. The limit leaves room for spare ones above and
    // below, but not for a number that grows with the store.
    expect(shownNames().length).toBeLessThan(40);
    // Row 5000 begins at 5000 * 72 = 360,000 px, so 10 px further its upper edge is 10 px above
    // that of the list.
    list.scroller.scrollTo({ y: 5000 * 72 + 10 });
    expect(top(row(5000))).toBeCloseTo(-10, 0);
    // Far beyond the end: the list has to stop where the lower edge of its last row meets its own,
    // at 600 px.
    list.scroller.scrollTo({ y: 1e9 });
    expect(top(row(9999)) + 72).toBeCloseTo(600, 0);
    expect(shownNames().length).toBeLessThan(40);
  });

  it('are those of the store, whatever happens to it and wherever the list stands', () => {
    let seed = 1;
    const pick = (count: number): number => {
      // A generator with a fixed start, so that a failing round comes again at the next run. The
      // product stays below 2^53 and is therefore exact. From seed 1 the first two draws are
      // 16,807 % 1000 = 807 and 282,475,249 % 3 = 1, so the first record is "Name 807" in group B.
      seed = (seed * 16_807) % 2_147_483_647;
      return seed % count;
    };
    const create = (): object => ({ name: `Name ${pick(1000)}`, group: 'ABC'.charAt(pick(3)) });
    const data = Array.from({ length: 100 }, create);
    list = showList(data, { grouped: true, simpleSelect: true });
    const { store } = list;
    const model = list.getSelectionModel();
    const steps = [
      () => data.splice(pick(data.length), pick(4), create(), create()),
      () => list.scroller.scrollTo({ y: pick(6000) }),
      () => store.remove(store.getAt(pick(store.getCount())) as Row),
      () => store.getAt(pick(store.getCount()))?.set('name', `Name ${pick(1000)}`),
      () => model.toggle(store.getAt(pick(store.getCount())) as Row),
      // As a screen does that makes its records anew at every change of the tree.
      () => store.loadRecords(data),
    ];
    for (let round = 0; round < 300; round++) {
      steps[pick(steps.length)]?.();
      // The groups laid end to end give the order on the screen, which differs from that in which
      // the records were loaded.
      const records = store.getGroups().flatMap(({ children }) => children);
      const rows = [...list.el.querySelectorAll('.x-list-item')];
      // The attribute counts from 1 and leaves the headings out, so one less is the index among
      // the records of all groups.
      const places = rows.map((el) => Number(el.getAttribute('aria-rowindex')) - 1);
      // Equal to its own sorted set: no row is drawn twice, and the order in the document is that
      // on the screen, which keyboard and screen readers follow.
      expect(places).toEqual([...new Set(places)].sort((first, second) => first - second));
      expect(rows.map((el) => [el.textContent, el.matches('.selected')])).toEqual(
        places.map((place) => records[place] as Row).map((record) => [record.data.name, model.isSelected(record)]),
      );
      const { left, top: edge, height } = list.el.getBoundingClientRect();
      // Halfway down there has to be a block of rows and no empty space, which would show if the
      // drawn part didn't follow the scrolling or the heights were reckoned wrongly.
      expect(document.elementFromPoint(left + 9, edge + height / 2)?.closest('.x-list-block')).not.toBeNull();
    }
  });

  describe('of different heights', () => {
    const showRows = (): void => {
      // Rows 3, 10, 17 and so on are high, which makes (6 * 72 + 200) / 7, or about 90 px, on
      // average. No single height fits them all, so a place reckoned for rows not yet drawn can be
      // off.
      const rows = createRows(1000).map((data, index) => ({ ...data, height: index % 7 === 3 ? 200 : 72 }));
      list = showList(rows, { itemTpl: ({ name, height }) => markup`<div class="h${height}">${name}</div>` });
      const style = document.createElement('style');
      style.textContent = '.h72 { height: 72px } .h200 { height: 200px }';
      list.el.append(style);
      // The rows were first drawn before the style was there and have to be measured again with
      // their real heights.
      list.refresh();
    };
    beforeEach(showRows);

    it('stand where they were left when the list is built anew', () => {
      // The steps are smaller than the list is high, so the rows on the way come into view and the
      // position reached rests on their real heights. The list built afterwards hasn't gone this
      // way.
      for (let y = 0; y < 30_000; y += 200) list.scroller.scrollTo({ y });
      const firstRow = list.getFirstRow();
      const activeId = (firstRow?.index ?? 0) + 2;
      // The first row is handed over along with the position, since the same number of pixels may
      // mean another row in a list that hasn't measured those above.
      const left = { activeId, firstRow, scrollPosition: list.scroller.getOffset().y };
      const before = top(row(activeId));
      list.destroy();
      showRows();
      list.highLightListEl(left);
      expect(top(row(activeId))).toBeCloseTo(before, 0);
    });

    it('can be asked for wherever they stand', () => {
      list.scroller.scrollTo({ y: 30_000 });
      // At 30,000 px the list stands somewhere past row 300, so all three are far out of view and
      // have to be provided on request.
      expect([10, 100, 900].map((index) => row(index)?.textContent)).toEqual(['Row 10', 'Row 100', 'Row 900']);
    });

    it('stay in their place when those above turn out to be higher', () => {
      list.scrollToNode(row(500));
      // Upwards, because there rows come in above the visible part: each one that is higher than
      // was reckoned would push those below it down.
      for (let index = 495; index > 300; index -= 5) {
        const before = top(row(index + 5));
        list.scroller.scrollBy({ y: -300 });
        // Scrolling up by 300 px moves the rows down by just that much. A correction that the user
        // could see would add to it.
        expect(top(row(index + 5))).toBeCloseTo(before + 300, 0);
        list.scrollToNode(row(index));
      }
    });

    it('stay there when everything is loaded anew', () => {
      // Stops at every fourth row, so the heights above row 100 have been met before the loading;
      // forgetting them would move the row.
      for (let index = 0; index <= 100; index += 4) list.scrollToNode(row(index));
      const before = top(row(100));
      list.store.loadRecords(list.store.records.map(({ data }) => ({ ...data, name: `${data.name}, new` })));
      expect(row(100).textContent).toBe('Row 100, new');
      expect(top(row(100))).toBeCloseTo(before, 0);
    });

    it('do so while the list moves, too', async () => {
      list.scrollToNode(row(500));
      const tops = [top(row(499))];
      const record = (): number => tops.push(top(row(499)));
      // The places are noted during the movement as well, since a jump that is made good before
      // the end wouldn't show in the final place.
      list.scroller.addListener({ scroll: record, scrollend: record });
      list.scroller.scrollBy({ y: -900 }, 300);
      await until(() => expect(list.scroller.isScrolling).toBe(false));
      record();
      // The row may only go down while the list scrolls up. One step back, such as 410 px after
      // 415 px, would put the sorted copy in another order.
      expect(tops).toEqual([...tops].sort((first, second) => first - second));
      expect((tops.at(-1) ?? 0) - (tops[0] ?? 0)).toBeCloseTo(900, 0);
    });
  });

  it('are drawn one by one when a record changes, and added without drawing the others', () => {
    const itemTpl = vi.fn(({ name }: { name: string }) => markup`${name}`);
    list = showList(createRows(30), { itemTpl });
    // Forgets the calls of the first drawing, so that the next count is of the changed record
    // alone.
    itemTpl.mockClear();
    list.store.getAt(3)?.set('name', 'Changed');
    expect(itemTpl).toHaveBeenCalledTimes(1);
    expect(row(3).textContent).toBe('Changed');
    list.store.add({ name: 'New' });
    // A few rows may be drawn along with the new one, but not the 30 that are there already.
    expect(itemTpl.mock.calls.length).toBeLessThan(10);
    expect(shownNames().at(-1)).toBe('New');
  });

  it('make room for the text of an empty list', () => {
    list = showList([], { emptyText: 'Nothing <yet>', deferEmptyText: false });
    expect(list.el.querySelector('.emptyTextInList')?.textContent).toBe('Nothing <yet>');
    list.store.add({ name: 'One' });
    expect(list.el.querySelector('.emptyTextInList')).toBeNull();
  });
});

describe('the heading at the upper edge', () => {
  // Ten rows and a heading make a group 10 * 72 + 32 = 752 px high, so group 20 begins at 752 * 20
  // = 15,040 px.
  const rows = createRows(400).map((data, index) => ({ ...data, group: `Group ${Math.floor(index / 10)}` }));
  const pinned = (): HTMLElement => list.el.querySelector('.x-list-pinned') as HTMLElement;

  it.each([
    { y: 0, heading: '', moved: 0 },
    { y: 5, heading: 'Group 0', moved: 0 },
    { y: 752 * 20 - 10, heading: 'Group 19', moved: -22 },
    { y: 752 * 20 + 1, heading: 'Group 20', moved: 0 },
  ])('is "$heading" at $y', ({ y, heading, moved }) => {
    list = showList(rows, { grouped: true });
    list.scroller.scrollTo({ y });
    expect(pinned().hidden ? '' : pinned().textContent).toBe(heading);
    if (heading) expect(top(pinned().firstElementChild as Element)).toBeCloseTo(moved, 0);
  });

  it('keeps markup that a store gives, such as a quiet second part', () => {
    list = showList([{ name: 'A' }], { grouped: true });
    // The class tells markup from text: a plain string with the same tags would be shown
    // literally, as the names are.
    list.store.getGroupString = () => new Markup('Friday <small>tomorrow</small>');
    list.refresh();
    expect(list.el.querySelector('.x-list-header small')?.textContent).toBe('tomorrow');
  });
});

describe('a tap', () => {
  it('selects the row and is reported a moment later', async () => {
    list = showList(createRows(3));
    const log = listen();
    await swipe(middle(row(1)));
    // The row is chosen at once, but `itemtap` isn't there yet. The log is compared as a whole, so
    // an event that is added or comes in another order fails here.
    expect(log).toEqual(['beforeitemtap 1', 'beforeselect', 'beforeselect', 'selectionchange']);
    expect(row(1).matches('.selected[aria-selected=true]')).toBe(true);
    await until(() => expect(log.at(-1)).toBe('itemtap 1'));
  });

  it('on a button of the row reports its name, also where the row itself can not be chosen', async () => {
    list = showList([{ name: 'A' }], {
      itemTpl: () => markup`<div class="ux-standard-list-not-selectable">
        <p>Text</p><button class="ux-list-button" name="book">Book</button></div>`,
    });
    const log = listen();
    await swipe(middle(list.el.querySelector('p') as Element));
    // This second tap also gives the first one time: an `itemtap` from the paragraph would have
    // come in before that of the button and be counted below.
    await swipe(middle(list.el.querySelector('button') as Element));
    await until(() => expect(log.at(-1)).toBe('itemtap 0 book'));
    expect(log.filter((entry) => entry.startsWith('itemtap'))).toHaveLength(1);
    expect(list.getSelectionCount()).toBe(0);
  });

  it('selects nothing where selection is off, and does nothing after a veto', async () => {
    list = showList(createRows(3), { disableSelection: true });
    const log = listen();
    await swipe(middle(row(0)));
    await until(() => expect(log.at(-1)).toBe('itemtap 0'));
    expect(list.el.querySelector('.selected')).toBeNull();
    list.addListener('beforeitemtap', () => false);
    await swipe(middle(row(2)));
    // Nothing is to come, so there is nothing to wait for; the pause lets a delayed `itemtap`
    // arrive, if there were one.
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(log.at(-1)).toBe('beforeitemtap 2');
  });

  it('is none when somebody has answered that the row was held', async () => {
    list = showList(createRows(3));
    const log = listen();
    const onHold = vi.fn();
    list.addListener('itemtaphold', onHold);
    // The finger comes down and stays; an empty list of points, as further down, lifts it.
    await touch([middle(row(1))]);
    await until(() => expect(onHold).toHaveBeenCalled());
    await touch([]);
    // Not even `beforeitemtap` has come. The next tap has to count again, so the hold must leave
    // nothing behind.
    expect(log).toEqual([]);
    await swipe(middle(row(2)));
    await until(() => expect(log.at(-1)).toBe('itemtap 2'));
  });

  it('moves nothing any more when the rows are drawn anew while the finger still swipes one', async () => {
    const swipeConfig = [{ name: 'delete', text: 'Delete' }];
    const itemTpl = ({ name }: { name: string }) => markup`<div class="ux-standard-list-item-wrapper">${name}</div>`;
    list = showList([{ name: 'A', swipeConfig }], { itemTpl });
    const [x, y] = middle(row(0));
    // Looked up at every use, since drawing the rows anew can replace the element.
    const content = (): HTMLElement => list.el.querySelector('.ux-standard-list-item-wrapper')!;
    await touch([[x, y]], [[x - 30, y]], [[x - 60, y]]);
    expect(content().style.transform).not.toBe('');
    list.refresh();
    // The finger ends 120 px to the left, twice what opens a row. Nothing may open, because the
    // drag ended when the rows were drawn.
    await touch([[x - 90, y]], [[x - 120, y]], []);
    expect([content().style.transform, list.el.matches('.x-list-swiped')]).toEqual(['', false]);
  });

  it('counts although the list hears of news while the finger is down', async () => {
    list = showList(createRows(30));
    const log = listen();
    await touch([middle(row(1))]);
    // As many records as before, and the touched one is among them; only the last is another.
    list.store.loadRecords([...createRows(29), { name: 'Another one' }]);
    await touch([]);
    await until(() => expect(log.at(-1)).toBe('itemtap 1'));
  });

  it('is for the record that was touched, also when its row looks different and stands elsewhere by then', async () => {
    // The part before the comma says which record it is, so "Row 1, new" is still "Row 1" although
    // its text has changed.
    list = showList(createRows(30), { codeOf: ({ name }) => name.split(',')[0] });
    const log = listen();
    const load = (...names: string[]): void => list.store.loadRecords(names.map((name) => ({ name })));
    await touch([middle(row(1))]);
    load('Row 0', 'Another one', 'Row 1, new', 'Row 2');
    await touch([]);
    // Comes between the lifting of the finger and the delayed event. The record has gone from
    // place 1 to 2 and now to 3, and the event has to name the place that it has when it is
    // reported.
    load('Row 0', 'Row 2', 'Another one', 'Row 1, newer');
    await until(() => expect(log.at(-1)).toBe('itemtap 3'));
    expect(shownNames()).toEqual(['Row 0', 'Row 2', 'Another one', 'Row 1, newer']);
  });

  it('leaves nothing outdated that has changed while the finger was down', async () => {
    list = showList(createRows(30));
    const { store } = list;
    await touch([middle(row(1))]);
    store.getAt(0)?.set('name', 'Another name');
    store.add({ name: 'Row 30' });
    await touch([]);
    // The changes may be drawn only after the finger has gone, hence the waiting. Both the changed
    // row and the touched one have to be right.
    await until(() => expect(shownNames().slice(0, 2)).toEqual(['Another name', 'Row 1']));
  });

  it('can come from the keyboard, which reaches every row of a long list', async () => {
    list = showList(createRows(1000));
    const log = listen();
    await userEvent.tab();
    await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
    await until(() => expect(log.at(-1)).toBe('itemtap 2'));
    await userEvent.keyboard('{End}{Enter}');
    await until(() => expect(log.at(-1)).toBe('itemtap 999'));
    // The last row is fully in view at the lower edge: 600 - 72 = 528 px from the top.
    expect(top(document.activeElement as Element)).toBeCloseTo(600 - 72, 0);
  });
});

describe('the focus', () => {
  const focused = (): string | null => (document.activeElement as HTMLElement).textContent;

  it('stays on its row when others come and go, and in its place when the row goes', async () => {
    list = showList(createRows(30));
    const { store } = list;
    await userEvent.tab();
    await userEvent.keyboard('{ArrowDown}{ArrowDown}');
    store.remove(store.getAt(0) as Row);
    // The focused row has moved from place 2 to 1, and the focus with it.
    expect(focused()).toBe('Row 2');
    store.remove(store.getAt(1) as Row);
    // "Row 2" itself is gone now, and "Row 3" has come to its place.
    expect(focused()).toBe('Row 3');
    store.removeAll();
    store.loadRecords(createRows(5));
    // The place outlasts an empty list: it was 1 before everything went, and so it is the second
    // of the new rows.
    expect(focused()).toBe('Row 1');
  });

  it('goes on from where the user has scrolled to', async () => {
    list = showList(createRows(100));
    await userEvent.tab();
    list.scroller.scrollTo({ y: 50 * 72 });
    // The focus was on row 0, but the key goes to the row at the upper edge, 3600 / 72 = 50, and
    // doesn't pull the list back to row 1.
    await userEvent.keyboard('{ArrowDown}');
    expect(focused()).toBe('Row 50');
  });

  it('is marked for who uses keys, and for no finger', async () => {
    list = showList(createRows(3));
    const getMark = (): string => {
      // The focus has to be given anew after each kind of input, or the mark would still be that
      // of the time before.
      row(1).blur();
      row(1).focus();
      return getComputedStyle(row(1), '::before').content;
    };
    await userEvent.keyboard('{ArrowDown}');
    // An empty string as content means that the mark is drawn, "none" that there isn't any.
    expect(getMark()).toBe('""');
    await swipe(middle(row(2)));
    expect(getMark()).toBe('none');
  });

  it('has no row to go to in an empty list', () => {
    list = showList([]);
    const rows = list.el.querySelector<HTMLElement>('.x-list-rows')!;
    // The element around the rows takes the focus itself when there is no row to pass it on to.
    rows.focus();
    expect(document.activeElement).toBe(rows);
  });
});

it('a search bar above the rows comes back when the last row goes', async () => {
  list = showList(createRows(3), { hasSearchField: true, searchFieldConfig: { hideSearchBar: true } });
  const bar = list.searchField?.el as HTMLElement;
  expect(top(bar)).toBeLessThan(0);
  await swipe([200, 300], [200, 250], [200, 200]);
  // Straight after the swipe, so the list may still be moving when its content shrinks to nothing.
  list.store.removeAll();
  await until(() => expect(top(bar)).toBeGreaterThanOrEqual(0));
});

it('a search bar comes to rest where there are too few rows to scroll it away', async () => {
  list = showList(createRows(3), { hasSearchField: true, searchFieldConfig: { hideSearchBar: true } });
  await swipe([200, 300], [200, 250], [200, 200]);
  list.store.removeAll();
  // Eight rows take 576 of 600 px, so even at the end the bar can't go out of sight entirely, and
  // it must not stand half open.
  list.store.loadRecords(createRows(8));
  list.scroller.scrollTo({ y: 1e9 }, true);
  await until(() => expect(list.scroller.isScrolling).toBe(false));
  expect(top(list.searchField?.el as HTMLElement)).toBeGreaterThanOrEqual(0);
});

describe('buttons behind a row', () => {
  const buttons = (...names: string[]): SwipeButton[] => names.map((name) => ({ name, text: name }));
  const drawn = (index = 0): (string | null)[] =>
    [...row(index).querySelectorAll('.ux-standard-list-button-wrapper > *')].map((el) => el.getAttribute('name'));
  const rows = createRows(3).map((data) => ({ ...data, swipeConfig: buttons('book', 'pay', 'delete') }));
  /** Along the first row: the finger comes down at 300 and goes so far to the left. */
  const swipeLeft = (distance: number, index = 0): Promise<void> => {
    const [, y] = middle(row(index));
    return swipe([300, y], [280, y], [270, y], [300 - distance, y]);
  };

  it.each([
    { width: 375, names: ['book', 'pay', 'delete'], result: ['more', 'delete'] },
    { width: 420, names: ['book', 'delete'], result: ['book', 'delete'] },
    { width: 420, names: ['book', 'pay', 'delete'], result: ['more', 'pay', 'delete'] },
    { width: 375, names: ['delete'], result: ['delete'] },
  ])('are $result of $names in a list $width px wide', ({ width, names, result }) => {
    list = showList([{ name: 'A', swipeConfig: buttons(...names) }], { width });
    list.doSwipe(list.store.getAt(0));
    expect(drawn()).toEqual(result);
  });

  it('open when the finger has moved more than 60 px, and close at the next tap', async () => {
    list = showList(rows);
    const log = listen();
    // Exactly 60 px isn't enough, as the distance has to be greater; one pixel more opens the row.
    await swipeLeft(60);
    expect(row(0).matches('.swiped')).toBe(false);
    await swipeLeft(61);
    expect(row(0).matches('.swiped')).toBe(true);
    await swipe(middle(row(1)));
    expect(row(0).matches('.swiped')).toBe(false);
    // Neither the swipes nor the tap that closes the row may be taken for a tap on a row.
    expect(log).toEqual([]);
  });

  it('are open in one row at a time, and close when the list scrolls', async () => {
    list = showList([...rows, ...createRows(20)]);
    await swipeLeft(100);
    await swipeLeft(100, 1);
    // With one row open, a swipe on another one just closes it; the next swipe then opens the
    // buttons.
    expect(list.el.querySelector('.swiped')).toBeNull();
    await swipeLeft(100, 1);
    expect(row(1).matches('.swiped')).toBe(true);
    await touch([[100, 400]], [[100, 380]], [[100, 360]], []);
    expect(list.el.querySelector('.swiped')).toBeNull();
  });

  it('report their name; those without room stand in a sheet', async () => {
    const showOptionSheet = vi.fn();
    registerFake('controllerViews', { showOptionSheet });
    list = showList(rows, { codeOf: ({ name }) => name });
    const log = listen();
    // By keyboard, since that reaches them as well.
    await userEvent.tab();
    // The arrow key opens the row and goes to its first button, which is "more", as there is room
    // for just one of the three.
    await userEvent.keyboard('{ArrowRight}{Enter}');
    await until(() => expect(showOptionSheet).toHaveBeenCalled());
    const [{ config }] = showOptionSheet.mock.calls[0] as [
      { config: { elements: (SwipeButton & { handler(): void })[] } },
    ];
    expect(config.elements.map((entry) => entry.text)).toEqual(['book', 'pay']);
    // The sheet calls the handler of its entry directly, so this report is there without waiting.
    config.elements[1]?.handler();
    expect(log.at(-1)).toBe('itemtap 0 pay');
    // From "more" the arrow key goes on to "delete"; the row is still open.
    await userEvent.keyboard('{ArrowRight}{Enter}');
    await until(() => expect(log.at(-1)).toBe('itemtap 0 delete'));
    // The sheet has stayed open while news came.
    list.store.loadRecords([{ name: 'Another one' }, ...rows]);
    config.elements[1]?.handler();
    // The entry belongs to the record and not to its place, which is now 1 because a row has come
    // in above it.
    expect(log.at(-1)).toBe('itemtap 1 pay');
  });
});

describe('search', () => {
  const rows = ['Euro', 'Swiss franc', 'US dollar (a.b)', 'Dollar of Fiji'].map((name) => ({ name, info: 'x1' }));
  const type = async (text: string): Promise<string[]> => {
    // Without a delay set for typing, the rows are filtered by the time the field is filled, and
    // can be read at once.
    await userEvent.fill(list.searchField?.input as HTMLElement, text);
    return shownNames();
  };

  it('keeps what has the word in its first value, or all the words anywhere', async () => {
    list = showList(rows, { hasSearchField: true, searchFieldConfig: { fireOnChange: true } });
    expect(await type('DOLLAR')).toHaveLength(2);
    expect(await type('a.b')).toEqual(['US dollar (a.b)']);
    // The blank at the end announces another word, so no search is made and the rows of the last
    // one stay.
    expect(await type('a.b ')).toEqual(['US dollar (a.b)']);
    // Each word may be in another value: "dollar" and "fiji" are in the name, "x1" is in the info.
    expect(await type('dollar x1 fiji')).toEqual(['Dollar of Fiji']);
    // A single word is looked for in the first value alone, and that is the name.
    expect(await type('x1')).toEqual([]);
    expect(await type('')).toHaveLength(4);
  });

  it.each([
    ['phone', ['Ann']],
    ['desktop', []],
  ])('begins when the field is left where no button does it (%s)', async (deviceType, searched) => {
    const { deviceType: before } = App.config;
    App.config.deviceType = deviceType;
    const onInputFunction = vi.fn();
    list = showList(rows, { hasSearchField: true, searchFieldConfig: { hasSearchButton: true, onInputFunction } });
    // The kind of device is asked for when the search bar is built, so it can be put back at once,
    // before a failure could leave it changed for other tests.
    App.config.deviceType = before;
    await userEvent.fill(list.searchField?.input as HTMLElement, 'Ann');
    list.searchField?.blur();
    // All texts that were handed on: on the phone there is no button, so leaving the field
    // searches; on the desktop the button is there and nothing happens.
    expect(onInputFunction.mock.calls.flat()).toEqual(searched);
  });

  it('takes the list to the full screen and back', async () => {
    const onCancel = vi.fn();
    const onInputFunction = vi.fn();
    const searchFieldConfig = { fixedOnFocus: true, fireOnChange: true, onInputFunction, onCancel };
    list = showList(rows, { hasSearchField: true, searchFieldConfig });
    // Without a distance to the window's edge, the way to full screen and back couldn't be told
    // from standing still.
    list.el.style.marginTop = '50px';
    const field = list.searchField as NonNullable<RowList['searchField']>;
    await swipe(middle(field.el));
    // Goes to whatever has the focus, so it also shows that the field was unlocked and focused by
    // the tap.
    await userEvent.keyboard('fra');
    await until(() => expect(list.el.getBoundingClientRect().top).toBe(0));
    expect(onInputFunction).toHaveBeenLastCalledWith('fra');
    // The second height is what a keyboard on the screen might leave; the list has to shrink with
    // the window and stay at its top.
    for (const height of [700, 400]) {
      await page.viewport(390, height);
      await until(() => expect(list.el.getBoundingClientRect()).toMatchObject({ top: 0, height }));
    }
    await userEvent.click(page.getByRole('button', { name: 'cancel' }));
    await until(() => expect(onCancel).toHaveBeenCalled());
    await until(() => expect(list.el.getBoundingClientRect().top).toBe(50));
    // Leaving empties the field, and as that differs from "fra", the empty text is searched for,
    // which brings all rows back.
    expect(onInputFunction).toHaveBeenLastCalledWith('');
    expect(list.isShownInFullscreen).toBe(false);
  });
});

it('the list shows the row again by which its screen was left', () => {
  list = showList(createRows(500));
  // The row is found by its name. The position of 0 would leave it far out of view, so it has to
  // be scrolled to.
  list.highLightListEl({ byId: 'name', activeId: 'Row 300', scrollPosition: 0 });
  expect(top(row(300))).toBeCloseTo(40, 0);
  expect(row(300).matches('.fieldClicked')).toBe(true);
});

it('letters at the edge lead to their groups', async () => {
  const rows = ['Anna', 'Ben', 'Dora'].flatMap((name) =>
    createRows(20).map((data) => ({ name: `${name} ${data.name}`, group: name.charAt(0) })),
  );
  list = showList(rows, { grouped: true, indexBar: true });
  const letters = [...list.el.querySelectorAll('.x-indexbar-item')];
  await swipe(middle(letters[2] as Element));
  // The third group begins with row 2 * 20 = 40, which stands right below its heading of 32 px.
  expect(top(row(40))).toBeCloseTo(32, 0);
});
