import { now } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';
import type { ItemAnswer, ItemStatistics } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { askForFigures } from './figures-request.ts';

const KEY = 'vexa.com.app.itemStats';

/** An item's figures as they came, and when. */
export interface StoredFigures {
  statistics: ItemStatistics;
  refreshDate: number;
  /** Who has asked for them. */
  userCode: Code;
}

/** What the device still has of this user's last answer. */
export function getStoredFigures(itemCode: Code): StoredFigures | undefined {
  const stored = StoreLocalStorage.getItem<StoredFigures>(KEY, [String(itemCode)]);
  return stored && sameCode(stored.userCode, App.config.myUserCode) ? stored : undefined;
}

/** Answers nothing when the service has none, or the user has logged out meanwhile. */
export function loadFigures(itemCode: Code, callback: (figures?: StoredFigures) => void): void {
  const userCode = App.config.myUserCode as Code;
  const params = { action: 'statistics', itemCode, timeout: 120_000 };
  askForFigures<ItemAnswer>({ url: 'itemData', params }, ({ success, statistics }) => {
    if (!success || !statistics) {
      callback();
      return;
    }
    const figures = { statistics, refreshDate: now(), userCode };
    StoreLocalStorage.applyToItem(KEY, { [String(itemCode)]: figures });
    callback(figures);
  });
}
