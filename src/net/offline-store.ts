import { register } from '../base/registry.ts';
import type { SyncEnvelope, UserConfig } from '../core/protocol.ts';
import { type BadgesMarker, offlineCopy, type StartAnswer } from './offline-copy.ts';
import { OfflineItems } from './offline-items.ts';
import { offlineQueue, type QueuedEntry } from './offline-queue.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerOfflineStore: ControllerOfflineStore;
  }
}

/** What the device keeps of the user's data: costs that wait for a connection, and the developers' copy. */
class ControllerOfflineStore {
  /**
   * Queues a cost, or changes the queued one with its `insertId`. Answers whether it is kept: false when the device is
   * full.
   */
  addCostItem({ item }: { item: QueuedEntry }): boolean {
    const isKept = offlineQueue.put(item);
    OfflineItems.syncSoon();
    return isKept;
  }

  /** Answers whether there was such an entry. */
  removeCostItem({ offlineId }: { offlineId: number }): boolean {
    const isRemoved = offlineQueue.withdraw(offlineId);
    OfflineItems.syncSoon();
    return isRemoved;
  }

  cleanStore(): void {
    offlineCopy.clean();
  }

  disableStore(): void {
    offlineCopy.disable();
  }

  initStore({ data }: { data: StartAnswer }): void {
    offlineCopy.init(data);
  }

  addUpdate({ data, callback }: { data: SyncEnvelope | BadgesMarker; callback?: (written: boolean) => void }): void {
    offlineCopy.addUpdate(data, callback);
  }

  addConfigUpdate({ data }: { data: UserConfig }): void {
    offlineCopy.addConfigUpdate(data);
  }
}

register('controllerOfflineStore', new ControllerOfflineStore());
