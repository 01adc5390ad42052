/** What a listener may answer: `false` is a veto, everything else is agreement. */
export type Listener<A extends unknown[] = unknown[]> = (...args: A) => unknown;

/** The arguments of one event in a map such as `interface TreeEvents { AppStoreItemChanged: [item: Item] }`. */
type EventArgs<E, K> = K extends keyof E ? (E[K] extends unknown[] ? E[K] : never) : never;
export type EventName<E> = keyof E & string;
export type ListenerMap<E> = { [K in EventName<E>]?: Listener<EventArgs<E, K>> };

export interface ListenerOptions {
  /** Hears the event once. */
  single?: boolean;
}

interface Registration {
  fn: Listener<never>;
  single: boolean;
}

class NamedEvent {
  bubbles = false;
  private listeners: Registration[] = [];

  add(fn: Listener<never>, single: boolean): () => void {
    const registration = { fn, single };
    this.listeners = [...this.listeners, registration];
    return () => {
      this.listeners = this.listeners.filter((other) => other !== registration);
    };
  }

  remove(fn: Listener<never>): void {
    this.listeners = this.listeners.filter((other) => other.fn !== fn);
  }

  get isHeard(): boolean {
    return this.listeners.length > 0;
  }

  /** Every listener runs, also after a veto; the answer is false when one of them vetoed. */
  fire(args: unknown[]): boolean {
    let agreed = true;
    for (const registration of this.listeners) {
      if (registration.single) this.listeners = this.listeners.filter((other) => other !== registration);
      if ((registration.fn as Listener)(...args) === false) agreed = false;
    }
    return agreed;
  }

  /** For polls: one listener that fails doesn't keep the others from being asked. */
  ask(args: unknown[], onError: (error: unknown) => void): boolean {
    let agreed = true;
    for (const { fn } of this.listeners) {
      try {
        if ((fn as Listener)(...args) === false) agreed = false;
      } catch (error) {
        onError(error);
      }
    }
    return agreed;
  }
}

/**
 * An object with named events. Names compare without letter case. A subclass that has more events than its base
 * names them all: `declare readonly Events: ButtonEvents`.
 */
export class Observable<E extends object = object> {
  declare readonly Events: E;
  readonly isObservable = true;
  eventsSuspended = false;
  /** Exists only while events are suspended with queueing: the event's name, then its arguments. */
  eventQueue?: [name: string, ...args: unknown[]][];
  isDestroyed = false;
  private events = new Map<string, NamedEvent>();
  private releases = new Set<() => void>();

  /** Adds a listener, or several from a map, and answers the function that takes them away again. */
  addListener<K extends EventName<this['Events']>>(
    name: K,
    fn: Listener<EventArgs<this['Events'], K>>,
    options?: ListenerOptions,
  ): () => void;
  addListener(map: ListenerMap<this['Events']>): () => void;
  addListener(name: string | object, fn?: Listener<never>, options: ListenerOptions = {}): () => void {
    if (typeof name === 'string') return this.event(name).add(fn as Listener<never>, options.single === true);
    const releases = Object.entries(name)
      .filter(([, listener]) => listener)
      .map(([key, listener]) => this.event(key).add(listener as Listener<never>, false));
    return () => {
      for (const release of releases) release();
    };
  }

  removeListener<K extends EventName<this['Events']>>(name: K, fn: Listener<EventArgs<this['Events'], K>>): void {
    this.events.get(name.toLowerCase())?.remove(fn as Listener<never>);
  }

  hasListener(name: EventName<this['Events']>): boolean {
    return this.events.get(name.toLowerCase())?.isHeard ?? false;
  }

  /** Fires now, or keeps the event while events are queued. Answers false after a veto, and while suspended. */
  fireEvent(name: EventName<this['Events']>, ...args: unknown[]): boolean {
    if (this.isDestroyed) return true;
    if (this.eventsSuspended) {
      this.eventQueue?.push([name, ...args]);
      return false;
    }
    const event = this.events.get(name.toLowerCase());
    if (!event) return true;
    if (!event.bubbles) return event.fire(args);
    if (!event.fire(args)) return false;
    const target = this.getBubbleTarget();
    if (!target) return true;
    target.enableBubble(name as never);
    return target.fireEvent(name as never, ...args);
  }

  /** Like fireEvent, but a name that already waits in the queue isn't queued a second time. */
  fireOnce(name: EventName<this['Events']>, ...args: unknown[]): void {
    const key = name.toLowerCase();
    if (this.eventQueue?.some(([queued]) => queued.toLowerCase() === key)) return;
    this.fireEvent(name, ...args);
  }

  /** Asks every listener, even when one of them fails; answers false when one vetoed. */
  askListeners(name: EventName<this['Events']>, onError: (error: unknown) => void, ...args: unknown[]): boolean {
    return this.events.get(name.toLowerCase())?.ask(args, onError) ?? true;
  }

  /** Holds events back. With `queue` they are fired on resume, in order; without it they are lost. */
  suspendEvents(queue: boolean): void {
    this.eventsSuspended = true;
    if (queue) this.eventQueue ??= [];
  }

  resumeEvents(): void {
    const queued = this.eventQueue ?? [];
    this.eventsSuspended = false;
    this.eventQueue = undefined;
    for (const [name, ...args] of queued) this.fireEvent(name as never, ...args);
  }

  /** Marks an event to go on to the bubble target after the own listeners. */
  enableBubble(name: EventName<this['Events']>): void {
    this.event(name).bubbles = true;
  }

  getBubbleTarget(): Observable | undefined {
    return undefined;
  }

  /** Listens to another object for as long as this one lives. */
  listenTo<O extends Observable, K extends EventName<O['Events']>>(
    other: O,
    name: K,
    fn: Listener<EventArgs<O['Events'], K>>,
    options?: ListenerOptions,
  ): () => void {
    return this.own(other.addListener(name as never, fn as never, options));
  }

  /** Runs `release` when this object is destroyed; answers a function that runs it now. */
  own(release: () => void): () => void {
    const once = () => {
      if (this.releases.delete(once)) release();
    };
    this.releases.add(once);
    return once;
  }

  clearListeners(): void {
    this.events.clear();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    for (const release of [...this.releases]) release();
    this.eventQueue = undefined;
    this.clearListeners();
  }

  private event(name: string): NamedEvent {
    const key = name.toLowerCase();
    let event = this.events.get(key);
    if (!event) {
      event = new NamedEvent();
      this.events.set(key, event);
    }
    return event;
  }
}
