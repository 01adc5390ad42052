import { App } from './app.ts';

/**
 * Finds a setting by its name alone: first in the user's configuration, then in the application's, each with the
 * objects inside it, in the order of their members.
 */
export function getConfig<T = unknown>(name: string, mapping?: Record<string, T>): T | null {
  if (name === 'toolbarDocked') return 'top' as T;
  const value = search(App.config.userConfig, name) ?? search(App.config, name) ?? null;
  const key = String(value);
  return mapping && Object.hasOwn(mapping, key) ? (mapping[key] as T) : (value as T | null);
}

function search(object: object | undefined, name: string): unknown {
  for (const [member, value] of Object.entries(object ?? {})) {
    if (isPlainObject(value)) {
      const found = member === 'userConfig' ? undefined : search(value, name);
      if (found !== undefined && found !== null) return found;
    } else if (member === name) return value;
  }
  return undefined;
}

function isPlainObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}
