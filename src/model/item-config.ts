import { type Code, sameCode } from '../base/code.ts';
import { Collection } from '../base/collection.ts';
import { type DataOf, DataRecord, textField, valueField, wholeField } from '../base/record.ts';

/** Whether somebody has looked at an item that strangers shall find: what `isApproved` says. */
export const WAITING = 0;
export const APPROVED = 1;
export const DECLINED = 2;
/** The item was private before: its members go on using it meanwhile. */
export const USED_WHILE_WAITING = 3;

const settingFields = {
  configCode: wholeField(),
  name: textField(),
  value: valueField<unknown>(),
  /** The setting that switches this one off. */
  dependencyCode: textField(),
};

/** One setting of an item. While it's changed, `modified` holds the value from before. */
export class ModelItemConfig extends DataRecord<DataOf<typeof settingFields>> {
  static override readonly fields = settingFields;
}

interface Values {
  /** 0 or 1. */
  bool: number;
  int: number;
  array: Code[];
  string: Code;
}

type Kind = keyof Values;
/** The code is only for the log: a new setting needs none. */
type Definition = [name: string, configCode: number | undefined, kind: Kind, initial: unknown, dependency?: string];

const DEFINITIONS = [
  // 0: not public; else the kind of visibility
  ['isPublic', 6, 'int', 0],
  ['isPublicFixed', 7, 'bool', 0, 'isPublic'],
  // members don't see each other's names
  ['isAnonymized', 8, 'bool', 0],
  ['hasBookings', 9, 'bool', 0],
  ['hasBookingsRepeat', 10, 'bool', 0, 'hasBookings'],
  ['hasNotes', 11, 'bool', 1],
  // "…All": not only administrators may write
  ['hasNotesAll', 12, 'bool', 1, 'hasNotes'],
  ['hasLocation', 13, 'bool', 0],
  ['hasMovement', 14, 'bool', 0, 'hasLocation'],
  // 1 and 3 are approved, 0 and 2 aren't
  ['isApproved', 15, 'int', 0],
  ['isLocked', 16, 'bool', 0],
  ['valuePricePerDistance', 17, 'int', 0, 'hasPricePer'],
  ['valuePricePerHour', 19, 'int', 0, 'hasPricePer'],
  // who gets these prices
  ['valuePricePerReceiver', undefined, 'array', [], 'hasPricePer'],
  ['hasLocationUserChange', 18, 'bool', 1, 'hasLocation'],
  ['hasCosts', 20, 'bool', 0],
  ['hasMovementCosts', 21, 'bool', 0, 'hasCosts'],
  ['hasBookingCosts', 22, 'bool', 0, 'hasCosts'],
  ['hasBookingApproval', 23, 'bool', 0, 'hasBookings'],
  ['itemTags', undefined, 'array', []],
  // latitude, longitude
  ['itemLocation', undefined, 'array', [], 'hasLocation'],
  ['itemAdmins', undefined, 'array', [], 'hasLocation'],
  // 0 kilometres, 1 miles, 2 hours of the motor
  ['valueMovementUnit', 24, 'int', 0, 'hasMovement'],
  ['isPublicPromote', 25, 'bool', 0, 'isPublic'],
  ['hasCostsAll', 26, 'bool', 1, 'hasCosts'],
  // -1: none
  ['valueCurrency', 27, 'int', -1],
  ['hasPricePer', 28, 'bool', 1],
  ['isWish', 30, 'bool', 0],
  ['category', 31, 'int', 0],
  ['wishPersons', 31, 'int', 2, '30'],
  ['wishPrice', 31, 'int', 100, '30'],
  ['isBookOnBookingNotClosedAllowed', 41, 'bool', 1],
  ['isBookingAutoClose', 42, 'bool', 1],
  // shown when a booking is closed
  ['checkList', 98, 'string', 0],
  ['adminInfoVisibility', 99, 'string', 0],
  ['isBooking24h', 101, 'bool', 0],
  ['hasMovementCounter', 105, 'bool', 0],
  // the last reading of the counter
  ['valueMovementCounter', 106, 'int', 0],
] as const satisfies Definition[];

type Setting = (typeof DEFINITIONS)[number];
export type ItemSettingName = Setting[0];
/** The settings that are on or off. */
export type ItemSwitchName = Extract<Setting, readonly [unknown, unknown, 'bool', ...unknown[]]>[0];

/** Every setting with the value that it has. */
export type ItemSettings = { [S in Setting as S[0]]: Values[S[2]] };
export type NumberSettingName = Extract<Setting, readonly [unknown, unknown, 'bool' | 'int', ...unknown[]]>[0];

const KINDS = new Map<string, Kind>(DEFINITIONS.map(([name, , kind]) => [name, kind]));

export interface ListChanges {
  added: Code[];
  removed: Code[];
}

/** An item's settings by name: what it's used for, who may do what, its prices. */
export class ItemConfig extends Collection<ModelItemConfig> {
  constructor() {
    super(({ data }) => data.name);
    for (const [name, configCode, kind, initial, dependencyCode] of DEFINITIONS as Definition[]) {
      this.add(new ModelItemConfig({ configCode, name, dependencyCode, value: convert(initial, kind) }));
    }
  }

  /** A setting; with `followDependency` the one that it depends on, when that is off: then this one is off, too. */
  getConfig(
    key: unknown,
    field: keyof ModelItemConfig['data'] = 'name',
    followDependency = false,
  ): ModelItemConfig | undefined {
    const setting = field === 'name' ? this.get(key) : this.find(({ data }) => data[field] === key);
    const dependency = followDependency && setting ? this.get(setting.data.dependencyCode) : undefined;
    return dependency && isEqual(dependency.data.value, 0) ? dependency : setting;
  }

  /** Sets one setting; unless it's done silently, the change counts as one until the old value is back. */
  setConfig(key: string, value: unknown, silent = false): void {
    const setting = this.get(key);
    if (!setting || isEqual(value, setting.data.value)) return;
    const { data, modified } = setting;
    if (!silent && !setting.dirty) modified.value = data.value;
    data.value = convert(value, KINDS.get(key) as Kind);
    if (!silent && isSameValue(data.value, modified.value)) setting.resetState();
  }

  getAllConfig(): ItemSettings {
    return toValues(this.items) as ItemSettings;
  }

  hasConfigChanges(): boolean {
    return this.items.some((setting) => setting.dirty);
  }

  getChangedConfig(): Partial<ItemSettings> | undefined {
    return this.hasConfigChanges() ? toValues(this.filter((setting) => setting.dirty)) : undefined;
  }

  /** What has come to a changed list, and what was taken out of it: somebody else may change it, too. */
  getListChanges(key: ItemSettingName): ListChanges | undefined {
    const setting = this.get(key);
    if (!setting?.dirty) return undefined;
    const [before, now] = [setting.modified.value, setting.data.value] as [Code[], Code[]];
    const without = (codes: Code[], others: Code[]): Code[] =>
      codes.filter((code) => !others.some((other) => sameCode(code, other)));
    return { added: without(now, before), removed: without(before, now) };
  }

  /** For the log. */
  printConfig(): string {
    return this.items.map(({ data }) => `\n${data.name} (configCode: ${data.configCode}): ${data.value}`).join('');
  }

  /** The same settings, none of them marked as changed. */
  override clone(): ItemConfig {
    const copy = new ItemConfig();
    copy.addAll(this.items.map((setting) => setting.copy()));
    return copy;
  }

  /** An item without any price has none switched on. Runs after the service's settings were taken over. */
  initConfig(): void {
    const hasPrice = ['valuePricePerDistance', 'valuePricePerHour'].some(
      (key) => !isEqual(this.get(key)?.data.value, 0),
    );
    if (!hasPrice) this.setConfig('hasPricePer', 0);
  }
}

function toValues(settings: readonly ModelItemConfig[]): Partial<ItemSettings> {
  return Object.fromEntries(settings.map(({ data }) => [data.name, data.value]));
}

function convert(value: unknown, kind: Kind): unknown {
  if (kind === 'bool') return isEqual(value ?? 0, 0) ? 0 : 1;
  if (kind === 'int') return toFinite(value);
  if (kind === 'string') return value;
  if (Array.isArray(value)) return [...value];
  return value ? String(value).split(',') : [];
}

/** Amounts are reckoned with these: one that is endless would spoil them all. */
function toFinite(value: unknown): number {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
}

/** The service sends numbers as text. Two lists are never equal here. */
function isEqual(first: unknown, second: unknown): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: see above
  return !Array.isArray(first) && !Array.isArray(second) && first == second;
}

/** Lists are the same when they hold the same values in any order. */
function isSameValue(first: unknown, second: unknown): boolean {
  if (!Array.isArray(first) || !Array.isArray(second)) return isEqual(first, second);
  const sorted = second.map(String).sort();
  return (
    first.length === second.length &&
    first
      .map(String)
      .sort()
      .every((value, index) => value === sorted[index])
  );
}
