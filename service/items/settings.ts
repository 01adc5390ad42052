import { ItemConfig, type ItemSettings } from '../../src/model/item-config.ts';

export { APPROVED, DECLINED, USED_WHILE_WAITING, WAITING } from '../../src/model/item-config.ts';
export type { ItemSettings };

/** Settings in the form in which they are kept: every one has a value of its type, and there are no others. */
export function readSettings(values: unknown): ItemSettings {
  const config = new ItemConfig();
  for (const [name, value] of Object.entries((values ?? {}) as Record<string, unknown>)) {
    config.setConfig(name, value, true);
  }
  return config.getAllConfig();
}

/** What an hour or a unit of distance costs: nothing while prices are switched off. */
export function priceOf(settings: ItemSettings, name: 'valuePricePerHour' | 'valuePricePerDistance'): number {
  return settings.hasPricePer ? settings[name] : 0;
}
