/** A device's storage in memory, for tests. `capacity` counts characters; beyond it writing fails, as on a full device. */
export class MemoryStorage implements Storage {
  [name: string]: unknown;
  private readonly values = new Map<string, string>();

  constructor(private capacity = Number.POSITIVE_INFINITY) {}

  get length(): number {
    return this.values.size;
  }

  key(index: number): string | null {
    return [...this.values.keys()][index] ?? null;
  }

  getItem(key: string): string | null {
    return this.values.get(key) ?? null;
  }

  setItem(key: string, value: string): void {
    if (value.length > this.capacity) throw new Error('QuotaExceededError');
    this.values.set(key, value);
  }

  removeItem(key: string): void {
    this.values.delete(key);
  }

  clear(): void {
    this.values.clear();
  }
}
