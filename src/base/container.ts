import { Component } from './component.ts';

/** How the items stand: one below the other, one filling the room, or a row or column that shares it. */
export type Layout =
  | 'block'
  | 'fit'
  | {
      type: 'vertical' | 'horizontal';
      align?: 'start' | 'center' | 'end' | 'stretch';
      pack?: 'start' | 'center' | 'end' | 'justify';
    };

/** A component made of components. */
export class Container extends Component {
  items: Component[] = [];
  layout: Layout = 'block';

  protected override initComponent(): void {
    super.initComponent();
    this.setLayout(this.layout);
    const items = this.items;
    this.items = [];
    this.add(...items);
  }

  setLayout(layout: Layout): void {
    this.layout = layout;
    const { dataset } = this.getTargetEl();
    dataset.layout = typeof layout === 'string' ? layout : layout.type;
    // Also what the layout before has set.
    delete dataset.align;
    delete dataset.pack;
    if (typeof layout === 'string') return;
    dataset.align = layout.align ?? 'stretch';
    dataset.pack = layout.pack ?? 'start';
  }

  add(...items: Component[]): void {
    this.insert(this.items.length, ...items);
  }

  insert(index: number, ...items: Component[]): void {
    const next = this.items[index]?.el ?? null;
    this.items.splice(index, 0, ...items);
    for (const item of items) {
      item.owner = this;
      this.getTargetEl().insertBefore(item.el, next);
      if (this.rendered) this.renderChild(item);
    }
  }

  protected renderChild(item: Component): void {
    item.markRendered();
    item.doComponentLayout();
  }

  /** Takes an item out; it is destroyed unless told otherwise. */
  remove(item: Component, destroy = true): void {
    if (destroy) {
      item.destroy();
      return;
    }
    this.detach(item);
    item.el.remove();
  }

  removeAll(destroy = true): void {
    for (const item of [...this.items]) this.remove(item, destroy);
  }

  override detach(child: Component): void {
    this.items = this.items.filter((item) => item !== child);
    if (child.owner === this) child.owner = undefined;
  }

  /** All components inside, docked ones included, depth first. */
  *descendants(): Generator<Component> {
    for (const child of this.getChildren()) {
      yield child;
      if (child instanceof Container) yield* child.descendants();
    }
  }

  protected getChildren(): Component[] {
    return this.items;
  }

  find(test: (component: Component) => boolean): Component | undefined {
    for (const component of this.descendants()) if (test(component)) return component;
    return undefined;
  }

  getById(id: string): Component | undefined {
    return this.find((component) => component.id === id);
  }

  override markRendered(): void {
    if (this.rendered) return;
    for (const child of this.getChildren()) child.markRendered();
    super.markRendered();
  }

  /** "afterlayout" tells that everything inside has its size, too. */
  override doComponentLayout(): void {
    if (this.rendered) for (const child of this.getChildren()) if (!child.hidden) child.doComponentLayout();
    super.doComponentLayout();
  }

  protected override onDestroy(): void {
    for (const child of [...this.getChildren()]) child.destroy();
    super.onDestroy();
  }
}
