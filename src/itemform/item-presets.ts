import type { Component } from '../base/component.ts';
import { getCategoryField } from '../components/categories/category-row.ts';
import { getVisibilityFieldSet } from '../components/map/visibility-field-set.ts';
import { getWishPicture } from '../components/wish-picture.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { ItemFormPage } from './item-form-page.ts';
import type { KindName } from './item-kinds.ts';
import { getCostsPerDistance, getCostsPerHour, getCurrencyField } from './pages/price-fields.ts';
import { getWishFieldSet } from './wish-settings.ts';

/** What the first step for a new item shows. What is missing is as usual. */
export interface Preset {
  title?: string;
  /** What stands in the empty fields, and beside the pictures. */
  itemName?: string;
  itemDescription?: string;
  itemImage?: string;
  infoPicture?: string;
  infoPreTitle?: string;
  infoTitle?: string;
  infoInfo?: string;
  /** Make the fields that this kind has besides. */
  add?: ((form: ItemFormPage) => Component)[];
  /** false: another step follows. */
  exitOnStep1?: boolean;
}

/** A kind, and what a tenant says otherwise. */
export type PresetRequest = Preset & { name: KindName };

const APP_TEXT = 'appres:';

/** The first step for a kind. A tenant may say some of it otherwise, also as "appres:" with the key of a text. */
export function createPreset({ name, ...overwrites }: PresetRequest): Preset {
  const resolved = Object.entries(overwrites).map(([field, value]) => [
    field,
    typeof value === 'string' && value.startsWith(APP_TEXT) ? text(value.slice(APP_TEXT.length)) : value,
  ]);
  return { ...createKindPreset(name), ...Object.fromEntries(resolved) };
}

function createKindPreset(name: KindName): Preset {
  const category = MandantConfig.getConfigValue('hasCategories') ? [getCategoryField] : [];
  const visibility = (form: ItemFormPage): Component => getVisibilityFieldSet(form);
  const forPay = [getCurrencyField, ...category, getCostsPerDistance, getCostsPerHour, visibility];
  const header = (key: string, picture: string, infoKey = key): Preset => ({
    infoPicture: getImageUrl(picture),
    infoTitle: text(`entry.option.share.${key}.title`),
    infoInfo: text(`entry.option.share.${infoKey}.info`),
  });
  const presets: Partial<Record<KindName, () => Preset>> = {
    shareBig: () => ({ ...header('big', 'korvalta_bg_001_s.jpg'), add: category }),
    shareSmall: () => ({ ...header('small', 'newItem_wish.png'), add: [...category, visibility] }),
    sharePublic: () => ({ ...header('public', 'korvalta_bg_007_s.jpg'), add: forPay }),
    shareEnvironment: () => ({ ...header('environment', 'newItem_wish.png', 'small'), add: forPay }),
    shareCosts: () => ({
      ...header('costs', 'korvalta_bg_006_s.jpg'),
      title: text('app.newItemForm1.expense.title'),
      itemName: text('group.name'),
      itemDescription: text('app.newItemForm1.expense.description'),
      itemImage: text('title.image'),
      add: [getCurrencyField],
    }),
    shareWish: () => ({
      ...header('wish', getWishPicture()),
      title: text('app.wishlist.newWish'),
      add: [...category, (form) => getWishFieldSet(form), visibility],
    }),
  };
  return presets[name]?.() ?? {};
}
