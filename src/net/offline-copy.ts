import { lookup } from '../base/registry.ts';
import { App, page } from '../core/app.ts';
import { clone } from '../core/helpers.ts';
import { getStartOptions } from '../core/local-config.ts';
import { logDebug, logError, logInfo } from '../core/log.ts';
import type { Answer, AppConfiguration, SyncEnvelope, UserConfig, WireCode } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';

const KEY = 'vexa.com.app.offlineStore';

/** The unread count of an item's conversation was set back. */
export interface BadgesMarker {
  type: 'badges';
  itemCode: WireCode;
}

/** What a start or a log-in answers. */
export interface StartAnswer extends Pick<Answer, 'sync'> {
  config?: Partial<AppConfiguration>;
  userConfig?: object;
}

type Stored = (written: boolean) => void;

interface StoredCopy {
  init?: { config?: Omit<StartAnswer['config'], 'lang'>; userConfig?: object };
  /** In the order of their arrival. */
  updates: (SyncEnvelope | BadgesMarker)[];
}

/**
 * What the service has sent since the start, kept on the device. Every start switches this off; it goes on only for
 * developers who ask for it, and nothing reads it back.
 */
export class OfflineCopy {
  store?: StoredCopy;
  /** It hasn't been switched off, and could be written. */
  isValid = true;

  isEnabled(): boolean {
    return (App.config.aid !== undefined && this.isValid) || Boolean(getStartOptions().dev && page.config.offlineStore);
  }

  clean(): void {
    StoreLocalStorage.removeItem(KEY);
    this.store = undefined;
  }

  disable(): void {
    this.clean();
    this.isValid = false;
  }

  init({ config, sync, userConfig }: StartAnswer): void {
    if (!this.isEnabled()) return;
    if (!config) {
      const stored = StoreLocalStorage.getItem<StoredCopy>(KEY);
      this.save({ init: stored?.init, updates: stored?.updates.slice(0, 1) ?? [] });
      return;
    }
    const { lang: _texts, ...settings } = clone(config);
    if (this.store) {
      const known = userConfig ?? this.store.init?.userConfig;
      this.save({ ...this.store, init: { config: settings, userConfig: known } });
      return;
    }
    const items = sync?.data.find(({ code }) => code === 1)?.object as { modifiedObjects: unknown[] } | undefined;
    lookup('viewport')
      .getProgressHandler()
      ?.addItemsToProgess(items?.modifiedObjects.length ?? 0);
    this.save({ init: { config: settings }, updates: [] });
  }

  /** The callback always comes: at once when nothing is kept. */
  addUpdate(data: SyncEnvelope | BadgesMarker, callback?: Stored): void {
    if (!this.isEnabled()) {
      callback?.(false);
      return;
    }
    logInfo('ControllerOfflineStore.addUpdate(): Adding update to Offline Store: ', data);
    const { init, updates = [] } = this.store ?? {};
    const isWhole = 'force' in data && data.force;
    this.save({ init, updates: isWhole ? [data] : [...updates, data] }, callback);
  }

  addConfigUpdate(userConfig: UserConfig): void {
    if (!this.isEnabled() || !this.store?.init) return;
    this.save({ ...this.store, init: { ...this.store.init, userConfig: clone(userConfig) } });
  }

  private save(copy: StoredCopy, callback?: Stored): void {
    const start = performance.now();
    this.store = copy;
    StoreLocalStorage.setItem(KEY, copy, (isWritten) => {
      if (!isWritten) {
        logError('Store error: The offline copy could not be written');
        this.disable();
      }
      logDebug(`Saving OfflineStore costs: ${Math.round(performance.now() - start)} Milliseconds`);
      callback?.(isWritten);
    });
  }
}

export const offlineCopy = new OfflineCopy();
