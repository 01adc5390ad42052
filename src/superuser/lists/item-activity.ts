/*
 * Lists the items with their usage figures, lets the user filter them by typing, and opens a
 * preview on a tap. The base class runs the search; the store shared at module level adds the mark
 * for new items and keeps the rows. Filtering works on those rows alone and sends nothing to the
 * service.
 */
import { type Markup, markup } from '../../base/markup.ts';
import { type DataOf, DataRecord, dateField, textField, wholeField } from '../../base/record.ts';
import { openViewByName, registerView } from '../../base/views.ts';
import { drawItemPicture } from '../../components/member-row.ts';
import { parseDate } from '../../core/dates.ts';
import type { ItemActivityRow } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { getUrl } from '../../core/urls.ts';
import { createPreviewedItem } from '../../model/previewed-item.ts';
import { shareStore } from '../../model/shared-stores.ts';
import type { List } from '../../toolkit/list.ts';
import { ActivityStore } from './activity-store.ts';
import { AdministratorList, drawActivityRow, getNewMark } from './administrator-list.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemActivity: ItemActivity;
  }
}

const fields = {
  ITEM_CD: wholeField(),
  ITEM_NAME: textField(),
  APPROVED: textField(),
  ACTIVITY: textField(),
  PIC: textField(),
  VISIBILITY: textField(),
  USERS: textField(),
  BOOKINGS: textField(),
  COSTS: textField(),
  LOCATIONS: textField(),
  NOTES: textField(),
  LAST_ACTIVITY: dateField(parseDate),
  PICTURE_REFERENCE: textField(),
};

/**
 * The columns named in fields are left out, so that their converted types count, such as a Date
 * for LAST_ACTIVITY, and not those of the row as it was sent.
 */
interface Extras extends Omit<ItemActivityRow, keyof typeof fields> {
  NEW: string;
}

class ModelItemActivity extends DataRecord<DataOf<typeof fields> & Extras> {
  static override readonly fields = fields;
}

type Row = ModelItemActivity['data'];

/**
 * These rows can outlast a view. One opened later finds them in onViewReady and doesn't search by
 * itself, as long as the itemCode is the same; the refresh button still does.
 */
const itemActivity = shareStore(
  ActivityStore.create<ActivityStore<ModelItemActivity>>({
    model: ModelItemActivity,
    mode: 'itemActivity',
    // The mark is worked out once, on arrival, so it stays until the rows are loaded again.
    prepare: (rows) => (rows as ItemActivityRow[]).map((row) => ({ ...row, NEW: getNewMark(row.CREATE_TIME) })),
  }),
);

/** All items by when they were last used, with how much each of them holds. */
export class ItemActivity extends AdministratorList<ModelItemActivity> {
  protected override readonly store = itemActivity;
  protected override readonly title = text('superUser.itemActivity');
  protected override readonly drawRow = drawItem;
  protected override readonly listConfig: Partial<List<ModelItemActivity>> = {
    hasSearchField: true,
    searchFieldConfig: {
      indexLimit: 20,
      fireOnChange: true,
      onInputFunction: (searched) => this.onSearchFieldInput(searched),
    },
  };

  /** Among the rows that are here. */
  onSearchFieldInput(searched: string): void {
    const wanted = searched.toLowerCase();
    // Both sides are in lower case, so capitals don't matter. An empty search text is part of
    // every row's text and brings all rows back.
    this.store.filterBy(({ data }) => getRowText(data).includes(wanted));
    this.list.scroller.scrollTo({ y: 0 });
  }

  protected override onItemtapAction({ itemData }: Row): void {
    // Turns the list of name and value pairs into an object for the preview. If a name comes
    // twice, the later value wins.
    const statistics = Object.fromEntries(itemData.config.map(({ name, value }) => [name, value]));
    const itemObject = createPreviewedItem(itemData);
    openViewByName('panelItemPreview', { itemObject, statistics }, { showRendered: false });
  }
}

/** "Public5" finds the items that are open to so many kilometres. */
function getRowText({ ITEM_NAME, ITEM_CD, STATUS, VISIBILITY, APPROVED }: Row): string {
  // A space follows each value, even the last. So "public5" also matches Public50, while "public5
  // " with its space matches only 5.
  return `${ITEM_NAME} ${ITEM_CD} Status${STATUS} Public${VISIBILITY} Appr${APPROVED} `.toLowerCase();
}

function drawItem(item: Row): Markup {
  const { PICTURE_REFERENCE: picture } = item;
  const counts = {
    Appr: item.APPROVED,
    AC: item.ACTIVITY,
    UC: item.USERS,
    BC: item.BOOKINGS,
    CC: item.COSTS,
    LC: item.LOCATIONS,
    NC: item.NOTES,
    MC: item.MOVEMENTS,
    TC: item.TRACKS,
  };
  // The non-breaking space keeps a label and its number together, so a line can only break between
  // figures.
  const figures = Object.entries(counts).map(([label, value]) => `${label}:\u00a0${value}`);
  return drawActivityRow({
    picture: drawItemPicture(picture && getUrl(`kvi/item/small/${encodeURIComponent(picture)}`), item.ITEM_NAME),
    title: markup`${item.NEW}${item.ITEM_NAME} <span class="activityCode">(${item.ITEM_CD})</span>`,
    time: item.LAST_ACTIVITY,
    details: [item.VISIBILITY, item.STATUS, ...figures].join(', '),
  });
}

registerView('panelItemActivity', ItemActivity);
