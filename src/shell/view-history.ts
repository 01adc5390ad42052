import { slideRight } from '../base/animation.ts';
import type { Code } from '../base/code.ts';
import { Observable } from '../base/observable.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup, register } from '../base/registry.ts';
import { logDebug } from '../core/log.ts';
import type { HistoryEntry } from './view-request.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    StoreViewHistory: ViewHistory;
  }
}

/** The way back: entries of the screens that were left, oldest first. */
export class ViewHistory extends Observable<{ change: [] }> {
  private entries: HistoryEntry[] = [];

  add(entry: HistoryEntry): void {
    this.entries.push(entry);
    this.fireEvent('change');
  }

  /** Takes out an entry that nobody needs: the screen was never left. */
  drop(entry: HistoryEntry): void {
    this.entries = this.entries.filter((other) => other !== entry);
    this.fireEvent('change');
  }

  /** The entry that back leads to: the newest that doesn't belong to the screen shown now. */
  hasBack(): HistoryEntry | false {
    const shown = getShownView();
    return this.entries.findLast(({ view }) => !view || view !== shown) ?? false;
  }

  /** How often there is a way back. */
  countSteps(): number {
    let shown = getShownView();
    let count = 0;
    for (const { view } of this.entries.toReversed()) {
      if (view && view === shown) continue;
      shown = view;
      count++;
    }
    return count;
  }

  /** Whether a form that was left for one of its own screens, such as its pictures, holds what isn't saved. */
  hasUnsavedValues(): boolean {
    return this.entries.some((entry) => {
      const { itemObject, originalItem, formValues } = getViewConfig(entry) ?? {};
      return formValues?.dirty || (originalItem && !itemObject.isEqual(originalItem));
    });
  }

  goBack(refresh = false): boolean {
    const target = this.hasBack();
    this.entries.length = target ? this.entries.lastIndexOf(target) : 0;
    this.fireEvent('change');
    if (!target) return false;
    if (target.fn) {
      target.fn();
      return true;
    }
    const entry = target.hOFn?.(target) ?? target;
    const viewConfig = getViewConfig(entry);
    if (refresh && viewConfig?.itemObject) refreshItem(viewConfig);
    const { controller = 'controllerViews', action = 'showView', anim = slideRight } = entry;
    const request = { ...entry, controller, action, anim };
    logDebug('Target History Object: ', request);
    dispatch(request as never);
    return true;
  }

  clearHistory(): void {
    this.entries = [];
    this.fireEvent('change');
  }

  /** With all stores, at a log-out. */
  removeAll(): void {
    this.clearHistory();
  }

  /** Cuts the history back to before a screen; answers the screen's entry. */
  retrieveHistory(view: string): HistoryEntry | null {
    const index = this.entries.findLastIndex((entry) => entry.view === view);
    if (index < 0) return null;
    const [entry] = this.entries.splice(index);
    this.fireEvent('change');
    return entry ?? null;
  }

  applyToViewConfig(values: object): boolean {
    const entry = this.hasBack();
    const viewConfig = entry && getViewConfig(entry);
    if (!viewConfig) return false;
    Object.assign(viewConfig, values);
    return true;
  }

  applyToConfig(values: Partial<HistoryEntry>): boolean {
    const entry = this.hasBack();
    if (entry) Object.assign(entry, values);
    return entry !== false;
  }

  /** After the tree was built anew. What lies below the first item screen, and what is being edited, stays. */
  refreshItemObjects(): void {
    const first = this.entries.findIndex(({ view }) => view === 'panelItem');
    if (first < 0) return;
    for (const entry of this.entries.slice(first)) {
      const viewConfig = getViewConfig(entry);
      if (viewConfig?.itemObject && !viewConfig.originalItem) refreshItem(viewConfig);
    }
  }

  clearScrollCache(): void {
    const entry = this.hasBack();
    const viewConfig = entry && getViewConfig(entry);
    if (viewConfig) viewConfig.activeElement = undefined;
  }
}

function getShownView(): string | undefined {
  return lookup('viewport').getActiveView()?.viewName;
}

function getViewConfig({ config }: HistoryEntry): ViewConfig | undefined {
  return typeof config === 'object' ? config.viewConfig : undefined;
}

function refreshItem(viewConfig: ViewConfig): void {
  const { itemCode } = viewConfig.itemObject as { itemCode: Code };
  viewConfig.itemObject = lookup('TreeStore').getItem(itemCode);
}

export const StoreViewHistory = new ViewHistory();
register('StoreViewHistory', StoreViewHistory);
