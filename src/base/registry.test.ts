/*
 * Exercises the name registry through a small counter, checking dispatch by name and both ways of
 * reporting a missing one. The tests share the registry's module state, so the second relies on
 * the first having registered "testCounter".
 */
import { expect, it } from 'vitest';
import { dispatch, lookup, register, reportMissing } from './registry.ts';

class Counter {
  total = 0;
  add(options: { by: number; seen?: number }): number {
    this.total += options.by;
    options.seen = this.total;
    return this.total;
  }
}

declare module './registry.ts' {
  interface Controllers {
    testCounter: Counter;
    /**
     * Declared but never registered, so lookups of it compile and fail only at run time.
     */
    testMissing: Counter;
  }
}

it('hands the request itself to the action and answers its result', () => {
  register('testCounter', new Counter());
  const request = { controller: 'testCounter', action: 'add', by: 2, seen: 0 } as const;
  expect(dispatch(request)).toBe(2);
  expect(request.seen).toBe(2);
  // @ts-expect-error an option of the wrong type
  dispatch({ controller: 'testCounter', action: 'add', by: '2' });
});

it('is loud about a missing name, unless the client has chosen to log it', () => {
  expect(() => lookup('testMissing')).toThrow('testMissing');
  const messages: string[] = [];
  // Replaces the throwing handler for the rest of this module's life, so the throw has to be
  // checked before it.
  reportMissing((message) => messages.push(message));
  // Yields one message, not two: dispatch stays quiet about the action when the controller itself
  // is undefined.
  expect(dispatch({ controller: 'testMissing', action: 'add', by: 1 })).toBeUndefined();
  expect(dispatch({ controller: 'testCounter', action: 'subtract' as 'add', by: 1 })).toBeUndefined();
  expect(messages).toEqual(['Nothing is registered as "testMissing"', '"testCounter" has no action "subtract"']);
});
