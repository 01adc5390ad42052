import type { Code } from '../base/code.ts';
import { registered } from '../base/registry.ts';
import { App } from '../core/app.ts';

/** The key under which the user of the client stands in sums and splits; none while nobody is logged in. */
export function myKey(): string {
  return String(App.config.myUserCode ?? '');
}

/** What the client knows of a person; nothing where there is no tree of users, as in the service. */
export function findUser(userCode: Code | undefined) {
  return registered('TreeStore')?.getUser(userCode);
}

/** Whether both lists hold the same codes, in any order. */
export function sameCodes(first: readonly Code[] = [], second: readonly Code[] = []): boolean {
  if (first.length !== second.length) return false;
  const sorted = second.map(String).sort();
  return first
    .map(String)
    .sort()
    .every((code, index) => code === sorted[index]);
}
