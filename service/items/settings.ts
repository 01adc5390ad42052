import { ItemConfig, type ItemSettings } from '../../src/model/item-config.ts';

export type { ItemSettings };

/** Whether somebody has looked at an item that strangers shall find: what `isApproved` says. */
export const WAITING = 0;
export const APPROVED = 1;
export const DECLINED = 2;
/** The item was private before: its members go on using it meanwhile. */
export const USED_WHILE_WAITING = 3;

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
