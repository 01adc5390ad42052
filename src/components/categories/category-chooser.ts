import './category-chooser.css';
import { Container } from '../../base/container.ts';
import { text } from '../../core/texts.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { ItemIcon } from '../item-icon.ts';
import { type Category, listCategories } from './categories.ts';

/** A grid of categories. A tap chooses one, or each tap adds one or takes it out again. */
export class CategoryChooser extends Container {
  override cls = 'categoryChooser';
  /** Several can be chosen. */
  selectable = false;
  /** Ids that are chosen from the start. */
  selected: readonly number[] = [];
  /** In a field set, with this title or the usual one. */
  fieldset: boolean | { title?: string } = false;
  /** Ids that users aren't offered otherwise. */
  additionalCats: readonly number[] = [];
  /** Hears of a choice where only one is made. */
  callback?: (category: Category) => void;

  private readonly selection = new Map<number, Category>();
  private icons: ItemIcon[] = [];

  protected override initComponent(): void {
    this.icons = listCategories(this.additionalCats).map((category) => this.createIcon(category));
    const grid = Container.create({ cls: 'categoryGrid', items: this.icons });
    const title = (typeof this.fieldset === 'object' && this.fieldset.title) || text('category');
    this.items = [this.fieldset ? FieldSet.create({ title, items: [grid] }) : grid];
    super.initComponent();
  }

  private createIcon(category: Category): ItemIcon {
    const active = this.selected.includes(category.catId);
    if (active) this.selection.set(category.catId, category);
    return ItemIcon.create({
      cls: 'categoryIcon clickAnim',
      mask: category.image,
      text: category.name,
      size: { width: '', height: '' },
      itemData: category.catId,
      clickAnim: { active },
      clickFunction: (icon) => this.onTap(category, icon.clickAnim?.active === true),
    });
  }

  private onTap(category: Category, active: boolean): void {
    if (active) this.selection.set(category.catId, category);
    else this.selection.delete(category.catId);
    if (!this.selectable) this.callback?.(category);
  }

  /** The chosen categories by id. */
  getValue(): ReadonlyMap<number, Category> {
    return this.selection;
  }

  deselectAll(): void {
    this.selection.clear();
    for (const icon of this.icons) icon.deactivate();
  }
}
