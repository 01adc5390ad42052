/*
 * Builds a body element, docks components before and after it and, when `scroll` is set, puts a
 * scrolling element inside it. getTargetEl() answers that inner element, or the body itself when
 * nothing scrolls. Top and bottom items share one list, and each insertion places their elements
 * around the body anew. After a layout the scroller's boundary is brought up to date.
 */
import type { Component } from './component.ts';
import { Container } from './container.ts';
import { type ScrollConfig, ScrollView } from './scroll-view.ts';
import type { Scroller } from './scroller.ts';

/**
 * A container with a body between docked items: top items read downwards, bottom items upwards, so the first one
 * docked always stands at the edge. With `scroll` the body scrolls.
 */
export class BasePanel extends Container {
  override baseCls = 'x-panel';
  bodyCls = 'x-panel-body';
  dockedItems: Component[] = [];
  scroll: false | 'vertical' | 'horizontal' | 'both' | ScrollConfig = false;
  body!: HTMLElement;
  scrollView?: ScrollView;
  /** What moves the body; a screen whose list scrolls puts the list's scroller here. */
  scroller?: Scroller;

  private content!: HTMLElement;

  protected override initComponent(): void {
    this.body = document.createElement('div');
    this.body.className = this.bodyCls;
    this.content = this.body;
    this.el.append(this.body);
    if (this.scroll) this.initScroll(this.scroll);
    const docked = this.dockedItems;
    // addDocked() fills this list again; if it weren't emptied first, the items would stand in it
    // twice.
    this.dockedItems = [];
    super.initComponent();
    this.addDocked(...docked);
  }

  private initScroll(scroll: Exclude<BasePanel['scroll'], false>): void {
    // From here on getTargetEl() answers this inner element, while docked items still stand around
    // the body.
    this.content = document.createElement('div');
    this.content.className = 'x-scroller';
    this.body.classList.add('x-scroller-parent');
    this.body.append(this.content);
    this.scrollView = new ScrollView(this.content, typeof scroll === 'string' ? { direction: scroll } : scroll);
    this.scroller = this.scrollView.scroller;
  }

  override getTargetEl(): HTMLElement {
    return this.content;
  }

  addDocked(...items: Component[]): void {
    this.insertDocked(this.dockedItems.length, ...items);
  }

  /**
   * The index counts top and bottom items together. Rendering happens here just for a panel that
   * is already rendered.
   */
  insertDocked(index: number, ...items: Component[]): void {
    this.dockedItems.splice(index, 0, ...items);
    for (const item of items) item.owner = this;
    this.placeDocked();
    if (this.rendered) for (const item of items) this.renderChild(item);
  }

  /**
   * Docking t1, b1, t2, b2 gives t1, t2, body, b2, b1. Elements that already stand there are
   * moved, not doubled.
   */
  private placeDocked(): void {
    const top = this.dockedItems.filter((item) => item.dock !== 'bottom').map((item) => item.el);
    const bottom = this.dockedItems.filter((item) => item.dock === 'bottom').map((item) => item.el);
    this.body.before(...top);
    this.body.after(...bottom.reverse());
  }

  removeDocked(item: Component, destroy = true): void {
    this.remove(item, destroy);
    if (!this.isDestroyed) this.doComponentLayout();
  }

  override detach(child: Component): void {
    this.dockedItems = this.dockedItems.filter((item) => item !== child);
    super.detach(child);
  }

  protected override getChildren(): Component[] {
    return [...this.dockedItems, ...this.items];
  }

  protected override afterLayout(): void {
    super.afterLayout();
    this.scroller?.updateBoundary();
  }

  protected override onDestroy(): void {
    super.onDestroy();
    // Ends the scroll view made here, not `scroller`, which may belong to a list.
    this.scrollView?.destroy();
  }
}
