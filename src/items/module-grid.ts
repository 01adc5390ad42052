import { lookup } from '../base/registry.ts';
import { ViewIconContainer } from '../components/icon-container.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { ItemModule } from './item-modules.ts';

/** Pixels */
const SINGLE_ROW_WIDTH = 580;
const SINGLE_ROW_HEIGHT = 120;
const ROW_HEIGHT = 133;
const MOST_IN_SINGLE_ROW = 3;

/** How many modules stand side by side: all of them where there is room. */
export function countColumns(modules: readonly ItemModule[]): number {
  const { length } = modules;
  return isWide() || length <= MOST_IN_SINGLE_ROW ? length : Math.ceil(length / 2);
}

function isWide(): boolean {
  // A small phone on its side has no room for a second row.
  return lookup('viewport').getViewportSize().width > SINGLE_ROW_WIDTH || innerWidth > innerHeight;
}

/** The tiles that lead to an item's modules. */
export function createModuleGrid(icons: ReadonlyMap<ItemModule, ItemIcon>): ViewIconContainer {
  const x = countColumns([...icons.keys()]);
  const y = Math.ceil(icons.size / x);
  return ViewIconContainer.create({
    cls: 'iconPanel itemModules',
    iconItems: [...icons.values()],
    matrix: { x, y },
    calculateItemsPerPage: false,
    flex: undefined,
    height: isWide() ? SINGLE_ROW_HEIGHT : y * ROW_HEIGHT,
    grid: { width: 1, color: 'var(--kv-line)' },
  });
}

/** By which the panel finds the icon again that it was left by. */
export function getModuleId(name: ItemModule['name']): string {
  return `itemModule-${name}`;
}

export function createModuleIcon({ name, text: key, image, color }: ItemModule, clickFunction: () => void): ItemIcon {
  const address = getImageUrl(image);
  return ItemIcon.create({
    id: getModuleId(name),
    text: text(key),
    ...(color ? { mask: address, iconBackground: color } : { image: address }),
    border: true,
    clickFunction,
  });
}
