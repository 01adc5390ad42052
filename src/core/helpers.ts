import { now } from '../base/clock.ts';
import { Collection } from '../base/collection.ts';
import { DataRecord } from '../base/record.ts';
import { App } from './app.ts';

/** A deep copy. Records and collections copy themselves; an instance of a class comes back as a plain object. */
export function clone<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Date) return new Date(value) as T;
  if (Array.isArray(value)) return value.map(clone) as T;
  if (value instanceof DataRecord) return value.copy();
  if (value instanceof Collection) return value.clone() as T;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, clone(member)])) as T;
}

/** Whether the second value has everything that the first one has; it may have more. */
export function compare(first: unknown, second: unknown): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: the service sends codes now as numbers, now as texts.
  if (typeof first !== 'object' || first === null) return first == second;
  if (first instanceof Date) return second instanceof Date && inSeconds(first) === inSeconds(second);
  if (Array.isArray(first)) {
    return (
      Array.isArray(second) &&
      first.length === second.length &&
      first.every((entry, index) => compare(entry, second[index]))
    );
  }
  const members = Object.entries(first);
  if (members.length === 0) return true;
  if (second === null || second === undefined) return false;
  return members.every(([name, member]) => compare(member, (second as Record<string, unknown>)[name]));
}

const inSeconds = (date: Date): number => Math.floor(date.getTime() / 1000);

/** Stands for something that has a name and no picture. */
export function getFirstLetter(name = ''): string {
  return [...name.trim()][0]?.toLocaleUpperCase() ?? '';
}

/** A key that another device will hardly make: the time and the user. */
export function getUniqueKey(): string {
  return `${btoa(String(now()))}_${App.config.myUserCode}`;
}

/** Names something new to the service: what is sent again under the same id stays one. */
export function createInsertId(): string {
  return `${getUniqueKey()}_${Math.random()}`;
}

export function validateEmail(address: string): boolean {
  return /^[\w.-]+@[\w.-]+\.[a-z]{2,10}$/i.test(address);
}

/** The turn, in degrees, of a drum of this circumference that is moved by so many pixels. */
export function getPixelFromDegree(circumference: number, offset: number): number {
  return (offset * 360) / circumference;
}

/** How far a drum of this circumference moves, in pixels, when it turns by an angle. */
export function getDegreeFromPixel(angle: number, circumference: number): number {
  return (angle / 360) * circumference;
}

export const ObjectHelper = {
  /** The values in order, the user's own first. With the flag each also gets its key as `userCode`. */
  transformToArray<T extends object>(object: Record<string, T>, withUserCode = false): T[] {
    const own = String(App.config.myUserCode);
    const keys = Object.keys(object).sort((first, second) => Number(second === own) - Number(first === own));
    return keys.map((key) => {
      const value = object[key] as T;
      return withUserCode ? Object.assign(value, { userCode: key }) : value;
    });
  },

  transformObjectToArray(object: object): string[] {
    return Object.keys(object);
  },
};

export const ArrayHelper = {
  /** The place of a value, compared as text; -1 when it isn't there. */
  indexOf(list: readonly unknown[] | null | undefined, value: unknown): number {
    const wanted = String(value);
    return list?.findIndex((entry) => String(entry) === wanted) ?? -1;
  },

  /** The entries by the value of one of their fields; those without one are left out. */
  toObject<T extends object>(list: readonly T[], field: keyof T): Record<string, T> {
    return Object.fromEntries(list.filter((entry) => entry[field]).map((entry) => [String(entry[field]), entry]));
  },

  /** The list without repetitions; 5 and "5" are the same. */
  set<T>(list: readonly T[] | null | undefined): T[] {
    const seen = new Set<string>();
    return (list ?? []).filter((entry) => !seen.has(String(entry)) && seen.add(String(entry)));
  },
};
