/*
 * Exercises `Observable` through listeners that write to a log, so the order of entries shows who
 * heard what and when. The cases lead from plain firing, with vetoes and released listeners,
 * through suspending with and without a queue, to a parent that events bubble to. Boolean answers
 * are checked beside the log, since `false` can mean a veto or a suspended object.
 */
import { describe, expect, it } from 'vitest';
import { Observable } from './observable.ts';

interface Events {
  BalanceChange: [from: string];
  UpdatedUsers: [];
}

class Parent extends Observable<Events> {}

class Child extends Observable<Events> {
  constructor(private parent?: Parent) {
    super();
  }

  override getBubbleTarget(): Parent | undefined {
    return this.parent;
  }
}

/**
 * `push` returns the new length, never `false`, so these listeners don't veto.
 */
function record(target: Observable<Events>, log: string[] = []): string[] {
  target.addListener('BalanceChange', (from) => log.push(`balance ${from}`));
  target.addListener({ UpdatedUsers: () => log.push('users') });
  return log;
}

describe('firing', () => {
  it('compares names without letter case and answers false only after a veto', () => {
    const object = new Parent();
    expect(object.fireEvent('BalanceChange', 'x')).toBe(true);
    const log = record(object);
    object.addListener('BalanceChange', () => undefined);
    expect(object.fireEvent('balancechange' as 'BalanceChange', 'a')).toBe(true);
    object.addListener('BalanceChange', () => false);
    object.addListener('BalanceChange', () => log.push('after the veto'));
    expect(object.fireEvent('BalanceChange', 'b')).toBe(false);
    expect(log).toEqual(['balance a', 'balance b', 'after the veto']);
  });

  it('hears a single listener once, and a released or destroyed one never again', () => {
    const object = new Parent();
    const listener = new Parent();
    const log: string[] = [];
    object.addListener('UpdatedUsers', () => log.push('single'), { single: true });
    const release = object.addListener('UpdatedUsers', () => log.push('released'));
    listener.listenTo(object, 'UpdatedUsers', () => log.push('managed'));
    // This firing reaches the three in the order they were added. Afterwards the single one has
    // removed itself, `release` takes the second away, and destroying `listener` runs the release
    // that `listenTo` gave it to own.
    object.fireEvent('UpdatedUsers');
    release();
    listener.destroy();
    object.fireEvent('UpdatedUsers');
    expect(log).toEqual(['single', 'released', 'managed']);
  });

  it('asks every listener of a poll, also after one has failed', () => {
    const object = new Parent();
    const errors: unknown[] = [];
    object.addListener('UpdatedUsers', () => {
      throw new Error('broken');
    });
    object.addListener('UpdatedUsers', () => false);
    // The error goes to the callback and the poll goes on, so the second listener's veto still
    // counts.
    expect(object.askListeners('UpdatedUsers', (error) => errors.push(error))).toBe(false);
    expect(errors).toHaveLength(1);
  });
});

describe('suspended events', () => {
  it('are delivered in order on resume; fireOnce queues a name once', () => {
    const object = new Parent();
    const log = record(object);
    object.suspendEvents(true);
    object.fireOnce('BalanceChange', 'first');
    // Dropped, as the name already waits; `fireEvent` below doesn't look, so "third" is queued as
    // well.
    object.fireOnce('BalanceChange', 'second');
    expect(object.fireEvent('UpdatedUsers')).toBe(false);
    object.fireEvent('balancechange' as 'BalanceChange', 'third');
    expect(log).toEqual([]);
    object.resumeEvents();
    expect(log).toEqual(['balance first', 'users', 'balance third']);
    // Resuming has removed the queue, so `fireOnce` finds nothing to compare with and fires both
    // times.
    object.fireOnce('UpdatedUsers');
    object.fireOnce('UpdatedUsers');
    expect(log.slice(3)).toEqual(['users', 'users']);
  });

  it('are lost without a queue', () => {
    const object = new Parent();
    const log = record(object);
    object.suspendEvents(false);
    object.fireOnce('UpdatedUsers');
    object.resumeEvents();
    expect(log).toEqual([]);
  });
});

it('bubbles to the parent unless an own listener vetoes', () => {
  const parent = new Parent();
  const child = new Child(parent);
  const log = record(parent);
  parent.addListener('UpdatedUsers', () => false);
  // The child has no listeners yet, and a name without an entry would end there with `true`;
  // `enableBubble` creates the entry that carries the event on.
  child.enableBubble('BalanceChange');
  child.enableBubble('UpdatedUsers');
  child.fireEvent('BalanceChange', 'child');
  expect(child.fireEvent('UpdatedUsers')).toBe(false);
  child.addListener('BalanceChange', () => false);
  child.fireEvent('BalanceChange', 'vetoed');
  expect(log).toEqual(['balance child', 'users']);
});
