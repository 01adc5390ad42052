/** Runs tasks that are about the same thing one after the other, in the order in which they came. */
export class InTurn {
  private readonly last = new Map<string, Promise<unknown>>();

  isBusy(subject: string): boolean {
    return this.last.has(subject);
  }

  async run<T>(subject: string, task: () => Promise<T>): Promise<T> {
    const before = this.last.get(subject) ?? Promise.resolve();
    const running = before.then(task, task);
    this.last.set(subject, running);
    try {
      return await running;
    } finally {
      if (this.last.get(subject) === running) this.last.delete(subject);
    }
  }
}
