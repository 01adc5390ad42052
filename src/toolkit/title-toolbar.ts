import './title-toolbar.css';
import { now } from '../base/clock.ts';
import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { type Markup, type MarkupValue, markup, setContent } from '../base/markup.ts';
import { registered } from '../base/registry.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { BaseToolbar } from '../base/toolbar.ts';
import { App } from '../core/app.ts';
import { getStartOptions } from '../core/local-config.ts';
import { text, writeLabel } from '../core/texts.ts';

/** A small line over the large one: often the item's name over the screen's. */
export interface Title {
  top?: string;
  bottom?: string;
}

/** A short interruption isn't worth a word. */
const CONNECTING_DELAY = 2000;

/**
 * The title bar of a screen: buttons at both sides, and between them a title that stays in the middle as long as
 * there is room. While the client is connecting again, the title says so.
 */
export class Toolbar extends BaseToolbar {
  /** Buttons at the left and at the right of the title. */
  left: Component[] = [];
  right: Component[] = [];
  /** Stand outside the row of the title: below it, in a bar at the bottom above it. */
  additionalItems: Component[] = [];
  titleTop = '';
  titleBottom = '';

  private row!: Container;
  private titleEl!: HTMLElement;
  /** What comes back when the client is connected. */
  private saved: Required<Title> = { top: '', bottom: '' };
  private isResuming = false;
  /** A title given as markup stays what it is. */
  private restoreAvailable = false;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('x-ux-toolbar');
    this.setLayout({ type: 'vertical', align: 'stretch' });
    this.titleEl = document.createElement('div');
    this.titleEl.className = 'titleComponent';
    this.titleEl.setAttribute('role', 'heading');
    this.titleEl.ariaLevel = '1';
    const left = Container.create({ cls: 'toolbarLeft', items: this.left });
    const right = Container.create({ cls: 'toolbarRight', items: this.right });
    this.row = Container.create({ cls: 'toolbarTop', items: [left, right] });
    left.el.after(this.titleEl);
    this.add(this.row);
    this.addAdditionalItems(...this.additionalItems);
    if (this.titleTop || this.titleBottom) this.setTitle({ top: this.titleTop, bottom: this.titleBottom });
    this.listenTo(App, 'initializeServer', () => this.waitForConnection());
    this.listenTo(App, 'initializeServerDone', () => this.restoreTitle());
    this.listenToTitle();
  }

  getButton(name: string): Component | undefined {
    return this.row.find((component) => 'name' in component && component.name === name);
  }

  /** Adds buttons at the right. */
  addItems(...items: Component[]): void {
    (this.row.items[1] as Container).add(...items);
  }

  addAdditionalItems(...items: Component[]): void {
    if (items.length > 0) this.insert(this.dock === 'bottom' ? 0 : this.items.length, ...items);
  }

  /** Both lines, or one of them; a line that isn't given is the one from before the last interruption. */
  setTitle(title: Title | Markup): void {
    if ('html' in title) {
      this.restoreAvailable = false;
      this.isResuming = false;
      this.titleEl.classList.remove('reverse');
      setContent(this.titleEl, title);
      return;
    }
    this.restoreAvailable = true;
    if (this.isResuming) {
      this.saved = { ...this.saved, ...title };
      return;
    }
    this.titleTop = title.top ?? this.saved.top;
    this.titleBottom = title.bottom ?? this.saved.bottom;
    this.showTitle(this.titleTop, this.titleBottom);
    if (App.config.resuming) this.waitForConnection();
  }

  /** Both lines in one. */
  getTitle(titleBottom = this.titleBottom): string {
    const { titleTop } = this;
    return titleTop && titleBottom ? writeLabel(titleTop, titleBottom) : titleTop || titleBottom;
  }

  private showTitle(top: MarkupValue, bottom: MarkupValue, isReversed = false): void {
    this.titleEl.classList.toggle('reverse', isReversed);
    const lines = [
      top && markup`<div class="titleBarTop">${top}</div>`,
      bottom && markup`<div class="titleBarBottom">${bottom}</div>`,
    ];
    setContent(this.titleEl, isReversed ? lines.reverse() : lines);
  }

  private waitForConnection(): void {
    const since = App.config.resuming ? now() - App.config.resuming : CONNECTING_DELAY;
    this.later(Math.max(0, CONNECTING_DELAY - since), () => this.showConnecting());
  }

  private showConnecting(): void {
    if (!App.config.resuming || !this.restoreAvailable || this.isResuming) return;
    this.isResuming = true;
    this.saved = { top: this.titleTop, bottom: this.titleBottom };
    const connecting = markup`${text('connecting', undefined, 'Connecting')}... ${spinnerMarkup(true)}`;
    this.showTitle(connecting, this.titleBottom, true);
  }

  private restoreTitle(): void {
    if (!this.isResuming) return;
    this.isResuming = false;
    this.setTitle(this.saved);
  }

  private listenToTitle(): void {
    this.listen(this.titleEl, 'singletap', () => {
      if (!document.body.classList.contains('recordPosition')) return;
      registered('controllerItemTracking')?.stopTracking({ params: {} });
    });
    const isDeveloper = getStartOptions().dev || App.config.superUser;
    if (!isDeveloper) return;
    this.listen(this.titleEl, 'doubletap', () => registered('startUpOptions')?.showDebugOptions({ force: true }));
  }
}
