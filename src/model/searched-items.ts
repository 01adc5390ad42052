import { type DataOf, DataRecord, textField, valueField } from '../base/record.ts';
import { App } from '../core/app.ts';
import { AppCodes } from '../core/codes.ts';
import { getDistanceOf2Points, writePrice } from '../core/numbers.ts';
import type { FoundItem } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { getSearchHeading, SearchStore } from './search-store.ts';
import { getPricePerPerson } from './wish-price.ts';

const fields = {
  itemCode: textField(),
  name: textField(),
  info: textField(),
  picture: valueField<FoundItem['picture'] | undefined>(),
  location: valueField<FoundItem['location'] | undefined>(),
  results: valueField<unknown>(),
};

/** What the client makes of a found item, to show and to filter it. */
interface PreparedRow {
  category: number;
  /** What its use costs or, of a wish, what each would have to pay. Without a price there is none. */
  priceInfo?: string;
  isWish?: boolean;
  /** Kilometres; null when one of the places isn't known. */
  distanceToObject: number | null;
}

/** The first row offers to add something; it has no item behind it. */
export interface InvitationRow extends Pick<PreparedRow, 'category' | 'isWish'> {
  NEW_ENTRY: 1;
  name: string;
  info: string;
  /** Address of its picture. */
  image: string;
}

type Found = Omit<FoundItem, keyof typeof fields>;

/** An item or a wish that the service found. */
export class ModelSearchedItems extends DataRecord<
  DataOf<typeof fields> &
    Partial<Found & PreparedRow & Pick<InvitationRow, 'NEW_ENTRY' | 'image'>> & {
      group?: string;
    }
> {
  static override readonly fields = fields;
}

/** Items or wishes that anybody near them can find. The rows stay in the order in which they came. */
export class SearchedItemsStore extends SearchStore<ModelSearchedItems> {
  override model = ModelSearchedItems;
  /** What the user has chosen to see: ids of categories, in order. None: everything. */
  localFilter: { categories: string[] } = { categories: [] };

  override getGroupString(): string {
    return getSearchHeading(this.activeSearchValue, 'search.items.group.around');
  }

  /** Takes the first page of a new search. */
  loadFirstPage(invitation: InvitationRow, rows: readonly FoundItem[] = [], hasMore = false): void {
    this.hasMore = hasMore;
    this.loadRecords([invitation, ...rows.map((row) => this.prepare(row))]);
  }

  protected override addRows(rows: FoundItem[]): void {
    super.addRows(rows.map((row) => this.prepare(row)));
  }

  setCategories(categories: string[]): void {
    this.localFilter.categories = categories;
    this.filterBy(...(categories.length > 0 ? [isInCategory(categories)] : []));
  }

  override removeAll(silent = false): void {
    this.localFilter.categories = [];
    this.filters = [];
    super.removeAll(silent);
  }

  private prepare(row: FoundItem): FoundItem & PreparedRow {
    const settings = new Map(row.config.map(({ name, value }) => [name, value]));
    const isWish = this.mode === 'wish';
    return {
      ...row,
      category: Number(settings.get('category') ?? 0),
      distanceToObject: getDistance(row),
      priceInfo: isWish ? getShare(row) : getPrices(row, Number(settings.get('isBooking24h')) === 1),
      ...(isWish && { isWish }),
    };
  }
}

const isInCategory =
  (categories: readonly string[]) =>
  ({ data }: ModelSearchedItems): boolean =>
    categories.includes(String(data.category));

function getDistance({ location }: FoundItem): number | null {
  const { myPosition } = App.config;
  const place = location?.object;
  if (!myPosition || !place) return null;
  const { itemLocationLat, itemLocationLng } = place;
  return getDistanceOf2Points(myPosition.lat, myPosition.lng, Number(itemLocationLat), Number(itemLocationLng), true);
}

/** "€ 6/day | 0.3/km" */
function getPrices(row: FoundItem, isBooking24h: boolean): string | undefined {
  const { valuePricePer, valuePricePerHour: perHour, valuePricePerDistance: perDistance, valueMovementUnit } = row;
  const prices = [
    perHour > 0 && `${writePrice(perHour * (isBooking24h ? 24 : 1))}/${isBooking24h ? text('day') : 'h'}`,
    perDistance > 0 && `${writePrice(perDistance)}/${text(`item.edit.location.movement.unit.${valueMovementUnit}`)}`,
  ].filter(Boolean);
  return valuePricePer && prices.length > 0 ? `${getCurrency(row)}${prices.join(' | ')}` : undefined;
}

function getShare(row: FoundItem): string {
  const { wishPrice, wishPersons } = row;
  return wishPrice > 0 && wishPersons > 0 ? `${getCurrency(row)}${getPricePerPerson(wishPrice, wishPersons)}` : '';
}

function getCurrency({ valueCurrency }: FoundItem): string {
  return valueCurrency > -1 ? `${AppCodes.getCurrencySymbol(valueCurrency)} ` : '';
}
