import type { Component } from '../base/component.ts';
import type { DelayedTask } from '../base/delayed-task.ts';
import { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { createInsertId } from '../core/helpers.ts';
import type { SentEntry } from '../core/returned-text.ts';
import { readTypedText } from '../core/typed-text.ts';
import { Toolbar } from './title-toolbar.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    /** Makes the tab bar of a top-level screen. */
    menuToolbar: { create(): Component };
  }
}

/** The base of most screens. */
export class Panel extends PanelLifecycle {
  /** The screen is one of those that the tab bar leads to, and shows it. */
  hasMenuToolbar = false;
  appBar?: Component;
  private jobs = new Map<string, Pick<DelayedTask, 'cancel'>>();

  /** What was sent from here, for whoever leaves before the answer comes. */
  sentEntry?: SentEntry;

  /** What is sent again under the same one isn't carried out twice. The way back to the form keeps it. */
  get insertId(): string {
    this.viewConfig.insertId ??= createInsertId();
    return this.viewConfig.insertId;
  }

  /** An answer never came. What the news tell since may come from this very form. */
  get isPerhapsSaved(): boolean {
    return this.viewConfig.isPerhapsSaved === true;
  }

  /** Until the answer comes, the form can't be used, and the button that was tapped turns. `task` as in `rememberSent`. */
  showSaving(on: boolean, button: { setLoading(on: boolean): unknown }, task?: string): void {
    this.isSaving = on;
    button.setLoading(on);
    if (on) this.rememberSent(task);
    this.setWaiting(on);
  }

  /** Before the answer comes, the user may be somewhere else. `task`: he does something else than the title bar says. */
  rememberSent(task?: string): void {
    const bar = this.find((component) => component instanceof Toolbar) as Toolbar | undefined;
    this.sentEntry = { title: bar?.getTitle(task) ?? '', typed: this.readTyped() };
  }

  protected readTyped(): string {
    return readTypedText(this.el);
  }

  /** Lets a tenant change the screen before it is built. */
  mandantModifications?(): void;

  protected override initComponent(): void {
    this.mandantModifications?.();
    super.initComponent();
    this.addCls('x-ux-panel', this.viewConfig.viewElCls ?? '');
    this.listenTo(App, 'AppMinutesTicker', () => this.onMinutesTicker());
    if (!this.hasMenuToolbar) return;
    this.appBar = lookup('menuToolbar').create();
    this.insertDocked(0, this.appBar);
  }

  override doComponentLayout(): void {
    if (!this.isGone) super.doComponentLayout();
  }

  /** Keeps a task under a name until the screen ends; an earlier one of that name is cancelled. */
  intervalJobAdd(name: string, task: Pick<DelayedTask, 'cancel'>): void {
    this.intervalJobCancel(name);
    this.jobs.set(name, task);
  }

  intervalJobCancel(name: string): void {
    this.jobs.get(name)?.cancel();
  }

  protected override onDestroy(): void {
    for (const task of this.jobs.values()) task.cancel();
    super.onDestroy();
  }
}
