/** A one-shot timer. It runs once for each `delay`; a new `delay` takes the place of a pending one. */
export class DelayedTask {
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private fn: () => void = () => {}) {}

  get pending(): boolean {
    return this.timer !== undefined;
  }

  delay(ms: number, fn = this.fn): this {
    this.cancel();
    this.fn = fn;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.fn();
    }, ms);
    return this;
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
