import { isRegistered } from '../base/registry.ts';
import { isTenantAdmin, MandantConfig } from '../core/tenant.ts';
import type { Item } from '../model/item.ts';

export function canCreateItems(): boolean {
  const isAllowed = isTenantAdmin() || Boolean(MandantConfig.getConfigValue('canUsersCreateItems'));
  return isAllowed && isRegistered('controllerItemForm');
}

/** An organisation may want to keep its things, and those who use them. */
export function canRemoveItem(item: Item): boolean {
  return Boolean(MandantConfig.getConfigValue('canMandantItemBeDeleted')) || !item.isMandantItem() || isTenantAdmin();
}

/** The user was invited and has said yes, or has asked and was let in. */
export function isMember({ invitation_accepted, request_accepted }: Item): boolean {
  return invitation_accepted && request_accepted;
}
