import { now, today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { dispatch } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { ItemAnswer, ItemStatistics } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { getTimezoneInfo } from '../core/time-zones.ts';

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
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'itemData',
    params: { action: 'statistics', itemCode, timezone: JSON.stringify(getTimezoneInfo(today())), timeout: 120_000 },
    callbackFunction: (answer) => {
      const { success, statistics } = answer as ItemAnswer;
      const isSameUser = App.started && sameCode(userCode, App.config.myUserCode);
      if (!success || !statistics || !isSameUser) {
        callback();
        return;
      }
      const figures = { statistics, refreshDate: now(), userCode };
      StoreLocalStorage.applyToItem(KEY, { [String(itemCode)]: figures });
      callback(figures);
    },
  });
}
