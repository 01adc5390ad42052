/*
 * Checks how icons are counted, laid out and divided into pages, measuring rendered elements where
 * the style sheet decides. The container that show builds is kept in a shared variable, from which
 * afterEach destroys it.
 */
import { afterEach, expect, it } from 'vitest';
import type { Config } from '../base/component.ts';
import { countIcons, ViewIconContainer } from './icon-container.ts';
import { ItemIcon } from './item-icon.ts';

let container: ViewIconContainer;
afterEach(() => container?.destroy());

function show(count: number, config: Config<ViewIconContainer>, hidden = -1): ItemIcon[] {
  const iconItems = Array.from({ length: count }, (_, index) =>
    ItemIcon.create({ itemData: index, hidden: index === hidden, textOver: false }),
  );
  container = ViewIconContainer.create({ iconItems, width: 300, height: 400, flex: undefined, ...config });
  container.render(document.body);
  return iconItems;
}

// 375 / 100 gives 3 columns, and 500 * 3 / 375 gives 4 rows. The second case is raised to 3
// columns, the third cut to 10, and the fourth keeps one row although 40 * 4 / 320 is below 1.
it.each([
  [375, 500, 100, { x: 3, y: 4 }],
  [250, 500, 100, { x: 3, y: 6 }],
  [1200, 300, 100, { x: 10, y: 2 }],
  [320, 40, 79, { x: 4, y: 1 }],
])('an area of %i × %i with icons from %i on has %o', (width, height, least, matrix) => {
  expect(countIcons(width, height, least)).toEqual(matrix);
});

it('shares the room evenly, also in the last row, and leaves hidden icons out', () => {
  const icons = show(8, { iconSpacerWidth: 0, grid: { width: 1, color: 'red' } }, 2);
  const boxes = icons.map(({ el }) => el.getBoundingClientRect());
  expect(boxes.map(({ width }) => Math.round(width))).toEqual([100, 100, 0, 100, 100, 100, 100, 300]);
  // Index 2 is hidden, so index 4 is the fourth visible icon and begins the second row.
  const [first, , , , second] = boxes;
  expect(second!.top - first!.top).toBeCloseTo(first!.height, 0);
  expect(icons.map(({ el }) => el.style.borderRightWidth)).toEqual(['1px', '1px', '', '', '1px', '1px', '', '']);
  expect(container.getIcon(2)).toBeNull();
});

it.each([
  [{ activeItem: 7 }, 1],
  [{ activeIcon: '5' }, 1],
  [{ activeItem: 1, activeIcon: 'nobody' }, 1],
  [{}, 0],
])('with %o begins on page %i', (config, page) => {
  // Counting is off because 300 × 400 would put all six icons on one page. With four to a page, 7
  // is clamped to page 1, and an unknown icon leaves the choice to activeItem.
  show(6, { matrix: { x: 2, y: 2 }, calculateItemsPerPage: false, ...config });
  expect(container.items.indexOf(container.getActiveItem()!)).toBe(page);
});

it('takes all icons along when it ends', () => {
  const icons = show(3, {}, 1);
  container.destroy();
  expect(icons.map(({ isDestroyed }) => isDestroyed)).toEqual([true, true, true]);
});
