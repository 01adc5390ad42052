export interface SettingValues {
  /** 0 or 1. */
  bool: number;
  int: number;
  string: string | number | null;
  array: unknown[];
}

export type SettingType = keyof SettingValues;

export interface SettingDefinition {
  readonly code?: number;
  readonly type: SettingType;
  readonly initial: unknown;
  /** The name of a setting that switches this one off. */
  readonly dependency?: string;
}

export type SettingDefinitions = Readonly<Record<string, SettingDefinition>>;
export type SettingName<D extends SettingDefinitions> = keyof D & string;
type ValueOf<D extends SettingDefinitions, N extends SettingName<D>> = SettingValues[D[N]['type']];

export interface Setting<V = unknown> {
  readonly name: string;
  readonly configCode?: number;
  readonly dependencyCode: string;
  value: V;
  /** Nobody has set it. */
  isDefault: boolean;
  /** While it is changed: its value before. */
  cleanValue?: unknown;
}

/**
 * Settings by name, one for each entry of a table, as tenants and items have them. A change that isn't silent is
 * remembered until the value is back at what it was.
 */
export class ConfigStore<D extends SettingDefinitions> {
  private settings = new Map<string, Setting>();

  constructor(readonly configCodes: D) {
    this.reset();
  }

  /** Every setting at its default, as nobody has set it. */
  reset(): void {
    this.settings.clear();
    for (const [name, { code, initial, dependency = '' }] of Object.entries(this.configCodes)) {
      const value = Array.isArray(initial) ? [...initial] : initial || 0;
      this.settings.set(name, { name, configCode: code, dependencyCode: dependency, value, isDefault: true });
    }
  }

  get isEmpty(): boolean {
    return this.settings.size === 0;
  }

  removeAll(): void {
    this.settings.clear();
  }

  /** With `withDependency` a setting that another one switches off is answered by that other one. */
  getConfig<N extends SettingName<D>>(name: N, withDependency = false): Setting<ValueOf<D, N>> | null {
    const setting = this.settings.get(name);
    const master = withDependency && setting?.dependencyCode ? this.settings.get(setting.dependencyCode) : undefined;
    return ((master && isSame(master.value, 0) ? master : setting) as Setting<ValueOf<D, N>> | undefined) ?? null;
  }

  /** Names that the table doesn't have are ignored. */
  setConfig(name: string, value: unknown, silent = false): Setting | undefined {
    const setting = this.settings.get(name);
    // Lists are always taken: their order may matter.
    if (!setting || (!Array.isArray(value) && isSame(value, setting.value))) return setting;
    if (!silent && setting.cleanValue === undefined) setting.cleanValue = setting.value;
    setting.value = convert(this.configCodes[name]!.type, value);
    if (!silent && isSame(value, setting.cleanValue)) setting.cleanValue = undefined;
    return setting;
  }

  getAllConfig(): Record<string, unknown> {
    return Object.fromEntries([...this.settings.values()].map(({ name, value }) => [name, value]));
  }

  isChanged(name: SettingName<D>): boolean {
    return this.settings.get(name)?.cleanValue !== undefined;
  }

  hasConfigChanges(): boolean {
    return this.getChangedConfig() !== null;
  }

  getChangedConfig(): Record<string, unknown> | null {
    const changed = [...this.settings.values()].filter(({ cleanValue }) => cleanValue !== undefined);
    return changed.length > 0 ? Object.fromEntries(changed.map(({ name, value }) => [name, value])) : null;
  }

  /** What stands now counts as unchanged. */
  cleanDirty(): void {
    for (const setting of this.settings.values()) setting.cleanValue = undefined;
  }

  /** Takes copies of all settings of another store, with their marks. */
  copyFrom(other: ConfigStore<D>): this {
    this.settings = new Map();
    for (const [name, setting] of other.settings) {
      const { value } = setting;
      this.settings.set(name, { ...setting, value: Array.isArray(value) ? [...value] : value });
    }
    return this;
  }

  printConfig(): string {
    const lines = [...this.settings.values()].map((s) => `\n${s.name} (configCode: ${s.configCode}): ${s.value}`);
    return lines.join('');
  }
}

function convert(type: SettingType, value: unknown): unknown {
  if (type === 'bool') return !value || Number(value) === 0 ? 0 : 1;
  if (type === 'int') return Number(value);
  if (type === 'string') return value;
  if (Array.isArray(value)) return value;
  return typeof value === 'string' && value ? value.split(',') : [];
}

/** Lists are the same when they hold the same values, in any order; a number is the same as its text. */
function isSame(first: unknown, second: unknown): boolean {
  if (Array.isArray(first) && Array.isArray(second)) {
    if (first.length !== second.length) return false;
    const sorted = [...second].sort();
    return [...first].sort().every((value, index) => isSame(value, sorted[index]));
  }
  // biome-ignore lint/suspicious/noDoubleEquals: switches come as 1, "1" and true.
  return !Array.isArray(first) && !Array.isArray(second) && first == second;
}
