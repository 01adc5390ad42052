import { Observable } from '../base/observable.ts';
import { App } from './app.ts';
import { compress, decompress } from './compressor.ts';
import { logDebug, logError, logInfo } from './log.ts';
import { maskNamed } from './secrets.ts';
import type { CompressAnswer, CompressRequest } from './storage-worker.ts';

type WriteCallback = (written: boolean) => void;

interface PendingWrite {
  key: string;
  text: string;
  /** How often the key had been removed when the write began. */
  removals: number;
  callback?: WriteCallback;
}

/** Reads and writes what the client keeps on the device between two runs. */
export class DeviceStorage extends Observable {
  /** The values under these keys grow large. */
  readonly compressIds: readonly string[] = [
    'vexa.com.app.offlineStore',
    'vexa.com.app.daylyStats',
    'vexa.com.app.stats',
    'vexa.com.app.itemStats',
    'vexa.com.app.itemTracking',
  ];
  private worker?: Worker;
  private pending = new Map<number, PendingWrite>();
  private lastId = 0;
  private removals = new Map<string, number>();

  constructor(
    private getDevice: () => Storage = () => localStorage,
    startWorker?: () => Worker,
  ) {
    super();
    if (startWorker) this.initWorker(startWorker);
  }

  /** Without its worker, or when that fails, the page compresses by itself. */
  private initWorker(startWorker: () => Worker): void {
    try {
      this.worker = startWorker();
      this.worker.onmessage = ({ data: [, compressed, id] }: MessageEvent<CompressAnswer>) =>
        this.finishWrite(id, compressed);
      this.worker.onerror = (event) => this.dismissWorker(event.message);
      this.worker.onmessageerror = () => this.dismissWorker('unreadable answer');
    } catch (error) {
      this.dismissWorker(error);
    }
  }

  private dismissWorker(reason: unknown): void {
    logInfo(`App.stores.StoreLocalStorage :: The storage worker has failed: ${reason}`);
    this.worker?.terminate();
    this.worker = undefined;
    for (const [id, { text }] of this.pending) this.finishWrite(id, compress(text));
  }

  /**
   * Stores a value as text, objects and lists as JSON. Nothing, false and an empty text are ignored: `removeItem`
   * clears a value. The callback hears once whether it was written.
   */
  setItem(key: string, value: unknown, callback?: WriteCallback): void {
    logDebug(`App.stores.StoreLocalStorage :: Set local store '${key}':`, maskNamed(key, value));
    if (value === '' || value === false || value === null || value === undefined) return;
    let text: string;
    try {
      text = typeof value === 'object' ? JSON.stringify(value) : String(value);
    } catch (error) {
      logError(`App.stores.StoreLocalStorage :: Error setting '${key}' to local store: ${error}`);
      callback?.(false);
      return;
    }
    if (this.compressIds.includes(key)) this.compressAndWrite({ key, text, removals: this.getRemovals(key), callback });
    else {
      const written = this.write(key, text);
      callback?.(written);
    }
  }

  private compressAndWrite(write: PendingWrite): void {
    const { key, text } = write;
    logDebug(`App.stores.StoreLocalStorage :: storeing: ${key} before compression size: ${formatSize(text.length)}`);
    const id = ++this.lastId;
    this.pending.set(id, write);
    if (!this.worker) {
      this.finishWrite(id, compress(text));
      return;
    }
    try {
      this.worker.postMessage(['korvalta', key, text, id] satisfies CompressRequest);
    } catch (error) {
      this.dismissWorker(error);
    }
  }

  /** A write that was overtaken by a removal of its key must not bring the value back. */
  private finishWrite(id: number, compressed: string): void {
    const write = this.pending.get(id);
    if (!write) return;
    this.pending.delete(id);
    const isCurrent = write.removals === this.getRemovals(write.key);
    const written = isCurrent && this.write(write.key, compressed);
    write.callback?.(written);
  }

  private getRemovals(key: string): number {
    return this.removals.get(key) ?? 0;
  }

  /** The whole text is stored, or the value before stays. */
  private write(key: string, text: string): boolean {
    logInfo(`App.stores.StoreLocalStorage :: storeing: ${key} size: ${formatSize(text.length)}`);
    try {
      const device = this.getDevice();
      device.setItem(key, text);
      logInfo(`App.stores.StoreLocalStorage :: new size: ${formatSize(getTotalSize(device))}`);
      return true;
    } catch (error) {
      logError(`App.stores.StoreLocalStorage :: Error setting '${key}' to local store: ${error}`);
      return false;
    }
  }

  /**
   * The value under a key, or what stands at the end of a path into it; nothing when it is missing or unreadable.
   * Numbers and flags come back as text.
   */
  getItem<T = string>(key: string, path: readonly string[] = []): T | undefined {
    const stored = this.read(key);
    if (!stored) return undefined;
    try {
      const text = this.compressIds.includes(key) ? decompress(stored) : stored;
      if (!text || text === 'null') return undefined;
      let value = /[{[]/.test(text) ? JSON.parse(text) : text;
      for (const name of path) {
        value = value[name];
        if (!value) return undefined;
      }
      return value;
    } catch (error) {
      logError(`App.stores.StoreLocalStorage :: Cannot read localstorage of id: ${key}`, String(error));
      return undefined;
    }
  }

  private read(key: string): string | null {
    try {
      return this.getDevice().getItem(key);
    } catch {
      return null;
    }
  }

  /** Sets some members of a stored object; answers the whole object. */
  applyToItem<T extends object>(key: string, values: T): T {
    const stored = this.getItem<T>(key);
    const whole = stored ? Object.assign(stored, values) : values;
    this.setItem(key, whole);
    return whole;
  }

  removeItem(key: string): void {
    this.removals.set(key, this.getRemovals(key) + 1);
    try {
      this.getDevice().removeItem(key);
    } catch {
      // What can't be reached holds nothing.
    }
  }
}

function getTotalSize(device: Storage): number {
  let size = 0;
  for (let index = 0; index < device.length; index++) {
    const key = device.key(index) as string;
    const value = device.getItem(key);
    if (value) size += value.length;
    else logInfo(`App.stores.StoreLocalStorage :: _setItemInternal: ${key} is null`);
  }
  return size;
}

/** Characters written as bytes: "999 B", "0.98 KB", "1.00 MB". */
export function formatSize(count: number): string {
  if (count < 1000) return `${count} B`;
  const kilo = count / 1024;
  return kilo < 1000 ? `${kilo.toFixed(2)} KB` : `${(kilo / 1024).toFixed(2)} MB`;
}

const hasWorker = App.config.workers && typeof Worker !== 'undefined';
const startWorker = (): Worker => new Worker(new URL('./storage-worker.ts', import.meta.url), { type: 'module' });

export const StoreLocalStorage = new DeviceStorage(() => localStorage, hasWorker ? startWorker : undefined);
