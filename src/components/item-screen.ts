import { sameCode } from '../base/code.ts';
import type { Component } from '../base/component.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { readTypedText } from '../core/typed-text.ts';
import type { Item } from '../model/item.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/** The base of the screens that tell of one item. When it is gone, they lead home. */
export class ItemScreen extends Panel {
  declare viewConfig: ViewConfig & { itemObject: Item };
  private titleBar?: Toolbar;

  protected override initComponent(): void {
    super.initComponent();
    const tree = lookup('TreeStore');
    this.listenTo(tree, 'AppStoreItemChanged', (items) => {
      if (!items.some((item) => this.isAbout(item))) return;
      this.showItemName();
      this.onItemChanged();
    });
    this.listenTo(tree, 'AppStoreItemRemoved', (item) => {
      if (this.isAbout(item)) this.onItemRemoved(item);
    });
  }

  /** The way back, the item's name over what the screen tells of it, and at the right what the user may do. */
  protected addTitleBar(title: string, ...buttons: (Component | false | undefined)[]): void {
    this.titleBar = Toolbar.create({
      left: [createBackButton(() => this.onBackAction())],
      right: buttons.flatMap((button) => button || []),
      titleTop: this.getItemName(),
      titleBottom: title,
    });
    this.addDocked(this.titleBar);
  }

  /** In the title bar: it may be another one now. */
  protected showItemName(): void {
    const { titleBar } = this;
    titleBar?.setTitle({ top: this.getItemName(), bottom: titleBar.titleBottom });
  }

  protected getItemName(): string {
    return this.getItem().name;
  }

  protected isAbout({ itemCode }: Pick<Item, 'itemCode'>): boolean {
    return sameCode(itemCode, this.viewConfig.itemObject?.itemCode);
  }

  /** Somebody has changed a price or another setting. The screen may have no content yet. */
  protected onItemChanged(): void {}

  protected onItemRemoved(item: Item): void {
    // An answer that is still to come needn't give it back again.
    this.sentEntry = undefined;
    const written = readTypedText(this.el);
    dispatch({ controller: 'controllerApp', action: 'itemRemoved', item, written });
  }

  /** The tree may have made it anew since the screen was opened. */
  getItem(): Item {
    const { itemObject } = this.viewConfig;
    return lookup('TreeStore').getItem(itemObject.itemCode) ?? itemObject;
  }
}
