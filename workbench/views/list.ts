/*
 * Shows a list whose size and features are chosen in the address, and measures how long it takes
 * to appear. Rows are generated, loaded into a store that sorts and groups them, and drawn by the
 * list through its row template. The store is filled before the clock starts, so generating and
 * first loading the rows is not part of the measure. Plugins are gathered beforehand, because the
 * list takes them when it is created.
 */
import { markup } from '../../src/base/markup.ts';
import { type DataOf, DataRecord, textField, valueField } from '../../src/base/record.ts';
import { isRegistered } from '../../src/base/registry.ts';
import { registerFake } from '../../src/base/testing/registry-fake.ts';
import type { SwipeButton } from '../../src/model/list-records.ts';
import { PagedStore } from '../../src/model/paged-store.ts';
import { OptionSheet } from '../../src/shell/option-sheet.ts';
import { List, type ListPlugin } from '../../src/toolkit/list.ts';
import { ListPagingPlugin } from '../../src/toolkit/list-paging.ts';
import { PullRefreshPlugin } from '../../src/toolkit/pull-refresh.ts';
import type { Stage } from '../stage.ts';

/**
 * Used twice: the type of a row's data is derived from it, and the record class reads it at run
 * time. A field added here is known to both.
 */
const fields = {
  name: textField(),
  info: textField(),
  time: textField(),
  swipeConfig: valueField<SwipeButton[] | undefined>(),
};

class Row extends DataRecord<DataOf<typeof fields>> {
  static override readonly fields = fields;
}

class RowStore extends PagedStore<Row> {
  override model = Row;

  /**
   * Groups by first letter, which fits the sorting by name: rows of one group stand next to each
   * other.
   */
  override getGroupString({ data }: Row): string {
    return data.name.charAt(0);
  }
}

/**
 * Twenty names with twenty different first letters, so a full list has twenty groups.
 */
const NAMES = 'Anna Ben Carla David Emil Fritz Greta Hanna Ida Jonas Klara Lena Mia Noah Olga Paul Rosa Tom Ute Vera';

/**
 * A list of `&rows=10000`. `&plain` leaves everything but the rows out; the time from its creation to its first frame
 * is the measure "list" of `performance`. `&paging=tap` or `&paging=auto` shows 25 rows at a time, `&select=one` or
 * `&select=many` lets rows be chosen, `&fullscreen` opens the search on the whole page, `&hide` begins below the
 * search bar.
 */
export default ({ el, log }: Stage): void => {
  const query = new URLSearchParams(location.search);
  const isPlain = query.has('plain');
  // Without sorters the plain list keeps the order in which the rows were created.
  const store = RowStore.create({ sorters: isPlain ? [] : [{ property: 'name' }] });
  const rows = createRows(Number(query.get('rows') ?? 200), isPlain);
  const paging = query.get('paging');
  const plugins: ListPlugin[] = isPlain ? [] : [createPullRefresh()];
  // Paging is added to a plain list, too, if the address asks for it. Any value other than "auto"
  // means paging by tap.
  if (paging) plugins.push(new ListPagingPlugin({ autoPaging: paging === 'auto', showItems: 25 }));
  store.initData(undefined, rows);
  // A controller that is already registered stays in place.
  if (!isRegistered('controllerViews')) {
    registerFake('controllerViews', { showOptionSheet: ({ config }) => OptionSheet.create(config).show() });
  }

  // Taken after the store was filled and right before the list is created.
  const start = performance.now();
  const list = List.create<List<Row>>({
    store,
    cls: 'ux-list ux-standard-list',
    emptyText: 'Nobody there',
    deferEmptyText: false,
    plugins,
    grouped: !isPlain,
    indexBar: !isPlain,
    hasSearchField: !isPlain,
    searchFieldConfig: { fireOnChange: true, fixedOnFocus: query.has('fullscreen'), hideSearchBar: query.has('hide') },
    disableSelection: query.get('select') === null,
    simpleSelect: query.get('select') === 'many',
    // Name, time and info are put in through `markup`. The info text contains a tag and an
    // ampersand, which shows how the row treats them.
    itemTpl: ({ name, info, time }) => markup`<div class="ux-standard-list-item-wrapper">
      <div class="ux-standard-list-content">
        <div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div><div class="ux-standard-list-time">${time}</div></div>
        <div class="ux-standard-list-line"><div class="ux-standard-list-text">${info}</div></div>
      </div><div class="ux-list-button ux-list-button-swipeIndicator"></div><div class="option_narrow"></div>
    </div>`,
    listeners: {
      // The index is the place in the store, so the name is read from there. `button` may be
      // absent, and then an empty text is logged.
      itemtap: (_list, index, _row, _event, button) =>
        log('tapped', index, store.getAt(index)?.data.name, button ?? ''),
    },
  });
  list.render(el);
  // The first loading took place before there was a list; with paging the same rows are loaded
  // again now that it is rendered.
  if (paging) store.initData(undefined, rows);
  // The frame callback runs before the browser paints and the timeout inside it comes later, so
  // the measure takes in the work for the first frame.
  requestAnimationFrame(() => setTimeout(() => performance.measure('list', { start })));
  // Makes the list reachable from the console as `list`.
  Object.assign(globalThis, { list });
};

function createPullRefresh(): PullRefreshPlugin {
  return new PullRefreshPlugin({
    // Only pretends to load: after 1.5 seconds it sets the new time and then calls `done` to
    // report the end. The rows stay the same.
    refreshFn(done, plugin) {
      setTimeout(() => {
        plugin.updateRefreshDate(new Date().toLocaleTimeString());
        done();
      }, 1500);
    },
  });
}

function createRows(count: number, isPlain: boolean): object[] {
  const names = NAMES.split(' ');
  // One array for all rows, so a change to it through one row would show in the others.
  const swipeConfig: SwipeButton[] = [
    {
      name: 'book',
      text: 'Book',
      icon: '/res/images/Button_kv_calendar.png',
      style: { background: 'var(--kv-booking)' },
    },
    { name: 'pay', text: 'Pay', icon: '/res/images/Button_kv_costs.png', style: { background: 'var(--kv-costs)' } },
    {
      name: 'delete',
      text: 'Delete',
      icon: '/res/images/Button_trash.png',
      style: { background: 'var(--kv-red-strong)' },
    },
  ];
  // Names repeat after twenty rows, the number keeps them apart: index 20 gives "Anna 21". Hours
  // and minutes wrap separately, so index 61 gives "13:01".
  return Array.from({ length: count }, (_, index) => ({
    name: `${names[index % names.length]} ${index + 1}`,
    info: `Number ${index + 1} of ${count}, with <b>markup</b> & a second line that is too long for a narrow screen`,
    time: `${String(index % 24).padStart(2, '0')}:${String(index % 60).padStart(2, '0')}`,
    swipeConfig: isPlain ? undefined : swipeConfig,
  }));
}
