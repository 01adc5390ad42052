import type { ServerResponse } from 'node:http';
import { setImmediate as nextTurn, setTimeout as pause } from 'node:timers/promises';
import { InTurn } from './in-turn.ts';

/** One process answers everybody: nobody's requests fill its memory or keep it from the others. */

/** Of one user at the same time: each holds a form in memory, and its answer until that has been taken. */
const MOST_UNDER_WAY = 20;

interface Share {
  underWay: Set<ServerResponse>;
  waiting: (() => void)[];
}

const shares = new Map<number, Share>();

/** Waits until few enough of the user's requests are under way. This one counts until its answer has gone. */
export async function enter(userCode: number, answer: ServerResponse): Promise<void> {
  const share = shares.get(userCode) ?? { underWay: new Set(), waiting: [] };
  const { underWay, waiting } = share;
  if (underWay.has(answer)) return;
  shares.set(userCode, share);
  while (underWay.size >= MOST_UNDER_WAY) await new Promise<void>((resolve) => waiting.push(resolve));
  const leave = (): void => {
    underWay.delete(answer);
    waiting.shift()?.();
    if (underWay.size + waiting.length === 0) shares.delete(userCode);
  };
  underWay.add(answer);
  // Who has gone meanwhile takes no answer.
  if (answer.destroyed) leave();
  else answer.once('close', leave);
}

const turns = new InTurn();

/**
 * Whoever sends many requests at once doesn't have them answered in one go. In between the others have as much time as
 * his last one took: opening the page needs many turns.
 */
export function letOthersIn(sender: string): Promise<void> {
  const isFirst = !turns.isBusy(sender);
  return turns.run(sender, async () => {
    const start = performance.now();
    await nextTurn();
    if (!isFirst) await pause(performance.now() - start);
  });
}

/** A part of long work. After it the others have as much time as it took, however many such works somebody has begun. */
export function workInTurn<Result>(sender: string, work: () => Result): Promise<Result> {
  return turns.run(sender, async () => {
    const start = performance.now();
    try {
      return work();
    } finally {
      await pause(performance.now() - start);
    }
  });
}
