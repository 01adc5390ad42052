import { text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import type { ItemPicture } from '../../model/item-pictures.ts';
import type { ItemUser } from '../../model/item-user.ts';
import type { Position } from '../../model/location.ts';

/** What a preview tells; everything may be missing. */
export interface PreviewConfig {
  title?: string;
  info?: string;
  pics?: readonly ItemPicture[];
  owner?: ItemUser;
  isWish?: boolean;
  activeUsers?: number;
  wishPersons?: number;
  wishPrice?: number;
  /** The item has prices. */
  pricePer?: boolean;
  costsPerHour?: number;
  costsPerDistance?: number;
  /** What the second price is for: "km", "motor hour". */
  distanceUnit?: string;
  /** Booked, and paid, by whole days. */
  isBooking24h?: boolean;
  currency?: string;
  /** Kilometres around it in which people find the item; 0: only members see it, -1: everybody finds it. */
  isPublic?: number;
  /** Others may see where it is. */
  hasLocation?: boolean;
  location?: Position;
  /** The user is a member. */
  exactPosition?: boolean;
  mapZoom?: number;
  /** The map shows all of them. */
  mapZoomByPoints?: readonly Position[];
}

export function getPreviewConfig(item: Item): PreviewConfig {
  const read = (setting: string): number => Number(item.getConfig(setting) ?? 0);
  const isOn = (setting: string): boolean => read(setting) !== 0;
  const isPublic = read('isPublic');
  return {
    title: item.name,
    info: item.info,
    pics: item.getPictures(),
    owner: item.getItemOwner(),
    isWish: isOn('isWish'),
    activeUsers: item.getUsers(false, true).length,
    wishPersons: read('wishPersons'),
    wishPrice: read('wishPrice'),
    pricePer: isOn('hasPricePer'),
    costsPerHour: read('valuePricePerHour'),
    costsPerDistance: read('valuePricePerDistance'),
    distanceUnit: item.hasMotorHours() ? text('item.motorhour') : item.getDistanceUnit(),
    isBooking24h: read('isBooking24h') === 1,
    currency: item.getCurrencySymbol(),
    isPublic,
    hasLocation: isOn('hasLocation') && isPublic > 0,
    location: isOn('hasLocation') ? item.getLocation() : undefined,
    exactPosition: item.invitation_accepted && item.request_accepted,
  };
}
