import './icon-container.css';
import { Container } from '../base/container.ts';
import { Carousel } from '../toolkit/carousel.ts';
import type { ItemIcon } from './item-icon.ts';

/** The lines between the icons. */
export interface IconGrid {
  /** Pixels */
  width: number;
  color: string;
}

/** Pages aren't made of more columns than this, nor, where they are counted, of fewer than the least. */
const MOST_COLUMNS = 10;
const LEAST_COLUMNS = 3;

/** How many icons of at least a given width stand side by side, and how many rows of them fit. */
export function countIcons(width: number, height: number, leastWidth: number): { x: number; y: number } {
  const columns = Math.min(MOST_COLUMNS, Math.max(LEAST_COLUMNS, Math.floor(width / leastWidth)));
  return { x: columns, y: Math.max(1, Math.floor((height * columns) / width)) };
}

/**
 * Icons in pages that turn like the sides of a cube. They share the room evenly; those of an incomplete last row are
 * wider.
 */
export class ViewIconContainer extends Carousel {
  override cls = 'iconPanel';
  override flex?: number = 1;
  /** Hidden icons take no place. */
  iconItems: ItemIcon[] = [];
  /** Columns and rows of a page, unless they are counted. */
  matrix = { x: 4, y: 4 };
  /** Counts them, where width and height are given in pixels. */
  calculateItemsPerPage = true;
  itemsMinWidth = 100;
  /** Pixels between two icons. */
  iconSpacerWidth = 10;
  leftRightMargin = 0;
  carouselTopMargin = 0;
  iconTopMargin = 0;
  /** The rows share the height; otherwise icons are as high as they are wide. */
  centerVertical = true;
  grid: IconGrid | false = false;
  cardSwitchAnimation: 'cube' | 'slide' = 'cube';
  /** The page of the icon that stands for this is shown first. */
  activeIcon?: unknown;

  protected override initComponent(): void {
    const { width, height } = this;
    if (this.calculateItemsPerPage && typeof width === 'number' && typeof height === 'number' && width && height) {
      this.matrix = countIcons(width, height, this.itemsMinWidth);
    }
    this.items = this.createPages();
    this.activeItem = this.getFirstPage();
    super.initComponent();
    this.el.classList.toggle('iconCube', this.cardSwitchAnimation === 'cube');
    this.el.classList.toggle('iconLines', this.grid !== false);
    const measures = {
      columns: this.matrix.x,
      rows: this.matrix.y,
      space: `${this.iconSpacerWidth}px`,
      margin: `${Math.max(0, this.leftRightMargin)}px`,
      'page-top': `${this.carouselTopMargin}px`,
      top: `${this.iconTopMargin}px`,
    };
    for (const [name, value] of Object.entries(measures)) this.el.style.setProperty(`--icon-${name}`, String(value));
    this.setBorders();
  }

  private getVisibleIcons(): ItemIcon[] {
    return this.iconItems.filter(({ hidden }) => !hidden);
  }

  private createPages(): Container[] {
    const icons = this.getVisibleIcons();
    const perPage = this.matrix.x * this.matrix.y;
    const pages: Container[] = [];
    for (let start = 0; start < icons.length; start += perPage) {
      const items = icons.slice(start, start + perPage);
      pages.push(Container.create({ cls: this.centerVertical ? 'iconPage' : 'iconPage iconSquares', items }));
    }
    for (const icon of icons) icon.setIconSize('', '');
    return pages;
  }

  private getFirstPage(): Container | undefined {
    const pages = this.items as Container[];
    const ofIcon = this.activeIcon ? this.getPage(this.activeIcon) : null;
    const index = typeof this.activeItem === 'object' ? 0 : Number(this.activeItem) || 0;
    return ofIcon ?? pages[Math.max(0, Math.min(index, pages.length - 1))];
  }

  /** The icon that stands for something; codes may be numbers or texts. */
  getIcon(itemData: unknown): ItemIcon | null {
    return this.getVisibleIcons().find((icon) => String(icon.itemData) === String(itemData)) ?? null;
  }

  getPage(itemData: unknown): Container | null {
    const icon = this.getIcon(itemData);
    return (icon && (this.items as Container[]).find(({ items }) => items.includes(icon))) ?? null;
  }

  /** Draws the lines anew: below every icon, and between those of a row. */
  setBorders(): void {
    const line = this.grid ? `${this.grid.width}px solid ${this.grid.color}` : '';
    const icons = this.getVisibleIcons();
    icons.forEach(({ el }, index) => {
      const isLast = (index + 1) % this.matrix.x === 0 || index === icons.length - 1;
      el.style.borderBottom = line;
      el.style.borderRight = isLast ? '' : line;
    });
  }

  override updateCardPositions(animate: boolean): void {
    super.updateCardPositions(animate);
    if (this.cardSwitchAnimation !== 'cube') return;
    const width = this.body.offsetWidth;
    for (const page of this.items) {
      const index = this.getCardIndexOffset(page);
      const dragged = width && (this.getCardOffset(page) - index * width) / width;
      page.el.style.transform = `translateZ(-50cqw) rotateY(${90 * (index + dragged)}deg) translateZ(50cqw)`;
    }
  }

  protected override onDestroy(): void {
    super.onDestroy();
    // Hidden icons stand on no page.
    for (const icon of this.iconItems) icon.destroy();
  }
}
