import { text } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';

/** What kind of thing an item is. */
export interface Category {
  catId: number;
  name: string;
  /** The address of its sign, which is a stencil. */
  image: string;
  /** Its place among those that users choose from; the others aren't offered to them. */
  sequence?: number;
  /** Its use can be paid for by distance, or by hours of the motor. */
  hasPerKm: boolean;
  hasPerHour: boolean;
}

export const NO_CATEGORY = 0;
export const FLAT = 5;
/** Not a thing: a group that shares its expenses. */
export const EXPENSES = 8;

/** By id: file, place, and whether it is paid by distance and by hour. */
const CATEGORIES: [image: string, sequence: number | undefined, hasPerKm: boolean, hasPerHour: boolean][] = [
  ['nothing', undefined, true, true],
  ['car', 1, true, true],
  ['boat', 2, true, true],
  ['plane', 3, true, true],
  ['goods', 7, false, true],
  ['flat', 4, false, true],
  ['sport', 6, false, true],
  ['room', 5, false, true],
  ['expense', undefined, false, false],
  ['service', 8, false, true],
  ['nothing', undefined, true, true],
  ['industry', 9, true, true],
];

/** An id that nobody knows counts as no category. */
export function getCategory(id: unknown): Category {
  const catId = CATEGORIES[Number(id)] ? Number(id) : NO_CATEGORY;
  const [image, sequence, hasPerKm, hasPerHour] = CATEGORIES[catId] as (typeof CATEGORIES)[number];
  const name = text(`category.list.${catId}`);
  return { catId, name, image: getImageUrl(`cat_${image}.png`), sequence, hasPerKm, hasPerHour };
}

/** Those that users choose from, in their order, then the additional ones. */
export function listCategories(additional: readonly number[] = []): Category[] {
  const offered = CATEGORIES.map((_category, id) => getCategory(id)).filter(({ sequence }) => sequence !== undefined);
  offered.sort((first, second) => Number(first.sequence) - Number(second.sequence));
  return [...offered, ...additional.map(getCategory)];
}
