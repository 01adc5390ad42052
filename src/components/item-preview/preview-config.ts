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
  const isPublic = item.getConfig('isPublic');
  return {
    title: item.name,
    info: item.info,
    pics: item.getPictures(),
    owner: item.getItemOwner(),
    isWish: item.isOn('isWish'),
    activeUsers: item.activeUsers ?? item.getUsers(false, true).length,
    wishPersons: item.getConfig('wishPersons'),
    wishPrice: item.getConfig('wishPrice'),
    pricePer: item.isOn('hasPricePer'),
    costsPerHour: item.getConfig('valuePricePerHour'),
    costsPerDistance: item.isOn('hasMovement') ? item.getConfig('valuePricePerDistance') : 0,
    distanceUnit: item.hasMotorHours() ? text('item.motorhour') : item.getDistanceUnit(),
    isBooking24h: item.isOn('isBooking24h'),
    currency: item.getCurrencySymbol(),
    isPublic,
    hasLocation: item.isOn('hasLocation') && isPublic > 0,
    location: item.isOn('hasLocation') ? item.getLocation() : undefined,
    exactPosition: item.invitation_accepted && item.request_accepted,
  };
}
