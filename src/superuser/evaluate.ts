/*
 * Follows a typed path through the objects of the client without running it as code. The path is
 * cut into steps, the first is looked up in several places, and the others are read member by
 * member. The result is masked by its last name and once more as written text.
 */
import { registered } from '../base/registry.ts';
import { App, page } from '../core/app.ts';
import { logObject, memoryLog } from '../core/log.ts';
import { maskNamed, maskSecrets } from '../core/secrets.ts';

/**
 * Matches one step: a name at the start or after a dot, an index, or a quoted name in brackets.
 * The sticky flag makes a step begin exactly where the former ended, so "1 + 1" is refused.
 */
const PART = /\s*(?:(?:^|\.)\s*([\p{L}_$][\p{L}\p{N}_$]*)|\[\s*(?:(\d+)|(["'])(.*?)\3)\s*\])/uy;

/**
 * What a path through the running client's objects leads to, as text: "config.server", "TreeStore.itemList[0].name". It
 * begins at a setting, at something of the tree, or at what is registered under the name. Secrets are masked.
 */
export function evaluate(expression: string): string {
  const path = readPath(expression);
  const [first, ...rest] = path;
  if (first === undefined) return '';
  let value = findStart(first);
  for (const name of rest) value = readMember(value, name, expression);
  return maskSecrets(logObject(maskNamed(path.at(-1) ?? '', value)));
}

function readPath(expression: string): string[] {
  const written = expression.trim();
  const path: string[] = [];
  // The pattern is shared and still stands at the end of the text it read last.
  PART.lastIndex = 0;
  while (PART.lastIndex < written.length) {
    const part = PART.exec(written);
    if (!part) throw new SyntaxError(`Not a path of names and indexes: ${written}`);
    // The path itemList[0].name gives itemList, 0 and name.
    path.push((part[1] ?? part[2] ?? part[4]) as string);
  }
  return path;
}

function findStart(name: string): unknown {
  const known: Record<string, unknown> = { App, config: App.config, vexa: page, memoryLog };
  // Looking at own names alone keeps an inherited one such as toString from being found here.
  const object = Object.hasOwn(known, name) ? known[name] : registered(name as 'TreeStore');
  if (object !== undefined) return object;
  // The first holder wins, so a setting hides a member of the tree with the same name.
  const holder = [App.config, App.config.userConfig, registered('TreeStore')].find((place) => place && name in place);
  if (!holder) throw new ReferenceError(`${name} is not defined`);
  return readMember(holder, name, name);
}

function readMember(value: unknown, name: string, expression: string): unknown {
  // A missing member gives undefined, and just a further step from there throws.
  if (value === undefined || value === null) throw new TypeError(`Nothing has a "${name}" there: ${expression}`);
  return (value as Record<string, unknown>)[name];
}
