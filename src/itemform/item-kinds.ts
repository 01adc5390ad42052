/*
 * Builds the menu of things a user can add and, for one kind, the numbers a new item starts with.
 * listKinds narrows a fixed table by the start phase and the tenant's hasCosts, then turns text
 * keys and picture names into texts and image addresses. getKindSettings works apart from it and
 * is looked up by the same KindName, so it also answers for shareEnvironment, which the menu
 * doesn't hold. Both read the tenant's configuration afresh on each call, so it has to be there
 * before they run.
 */
import { EXPENSES } from '../components/categories/categories.ts';
import { getWishPicture } from '../components/wish-picture.ts';
import { MandantConfig, type TenantSettingName } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { ItemSettingName } from '../model/item-config.ts';

export type KindName =
  'shareBig' | 'shareSmall' | 'sharePublic' | 'shareCosts' | 'shareWish' | 'shareCheckout' | 'shareEnvironment';

/** Something that users can add, as they are offered it. */
export interface Kind {
  id: KindName;
  /** What a tenant calls it by. */
  code: number;
  title: string;
  info: string;
  picture: string;
}

/** The kinds that are offered; at the start of a new user, there are fewer, and he may just look around. */
export function listKinds(atStart: boolean): Kind[] {
  // Holds just the kinds with a condition; one without an entry is offered. At the start that
  // leaves shareBig, shareWish, shareCheckout and, if the tenant has costs, shareCosts.
  const isOffered: Partial<Record<KindName, boolean>> = {
    shareSmall: !atStart,
    sharePublic: !atStart,
    shareCosts: Boolean(MandantConfig.getConfigValue('hasCosts')),
    shareCheckout: atStart,
  };
  const kinds: [id: KindName, code: number, key: string, picture: string][] = [
    ['shareBig', 1, 'share.big', 'korvalta_bg_001_s.jpg'],
    ['shareSmall', 2, 'share.small', 'newItem_wish.png'],
    ['sharePublic', 3, 'share.public', 'korvalta_bg_007_s.jpg'],
    ['shareCosts', 0, 'share.costs', 'korvalta_bg_006_s.jpg'],
    ['shareWish', 4, 'share.wish', getWishPicture()],
    ['shareCheckout', 5, 'checkout', 'korvalta_bg_004_s.jpg'],
  ];
  return kinds
    .filter(([id]) => isOffered[id] ?? true)
    .map(([id, code, key, picture]) => {
      // The key share.big gives entry.option.share.big.title as title and entry.option.share.big
      // as info. The checkout has a single text, entry.option.checkout, so its info stays empty.
      const isItem = id !== 'shareCheckout';
      const title = text(isItem ? `entry.option.${key}.title` : `entry.option.${key}`);
      return { id, code, title, info: isItem ? text(`entry.option.${key}`) : '', picture: getImageUrl(picture) };
    });
}

type Settings = Partial<Record<ItemSettingName, number>>;

const SHARED: Settings = { hasNotes: 1, hasNotesAll: 1, hasPricePer: 0, hasLocationUserChange: 0 };
/**
 * The spread has to come first so that the later lines win: hasPricePer goes from 0 to 1 and
 * hasNotesAll from 1 to 0.
 */
const FOR_PAY: Settings = {
  ...SHARED,
  isPublic: 2.5,
  hasBookings: 1,
  hasBookingsRepeat: 0,
  hasLocation: 1,
  hasCosts: 0,
  hasCostsAll: 0,
  hasMovementCosts: 0,
  hasBookingCosts: 0,
  hasPricePer: 1,
  valuePricePerDistance: 0,
  hasNotesAll: 0,
};

/** What is switched on in a new item of a kind. */
export function getKindSettings(name: KindName): Settings {
  const tenant = (setting: TenantSettingName): number => Number(MandantConfig.getConfigValue(setting));
  const settings: Partial<Record<KindName, Settings>> = {
    shareCosts: {
      ...SHARED,
      hasBookings: 0,
      hasBookingsRepeat: 0,
      hasLocation: 0,
      hasCosts: 1,
      category: EXPENSES,
    },
    shareBig: {
      ...SHARED,
      hasBookings: tenant('hasBookings'),
      hasBookingsRepeat: tenant('hasBookingsRepeat'),
      hasLocation: tenant('hasLocation'),
      hasLocationUserChange: 1,
      hasMovement: 1,
      hasCosts: tenant('hasCosts'),
    },
    shareSmall: { ...SHARED, isPublic: 0.1, hasBookings: 1, hasBookingsRepeat: 1, hasLocation: 1, hasCosts: 1 },
    sharePublic: { ...FOR_PAY, isAnonymized: 1 },
    shareEnvironment: FOR_PAY,
    shareWish: {
      ...SHARED,
      isPublic: 2.5,
      isWish: 1,
      hasBookings: 0,
      hasBookingsRepeat: 0,
      hasLocation: 1,
      hasCosts: 1,
      hasCostsAll: 1,
    },
  };
  // shareCheckout has no entry and gets an empty object. For shareEnvironment the result is
  // FOR_PAY itself, not a copy, so callers must not change it.
  return settings[name] ?? {};
}
