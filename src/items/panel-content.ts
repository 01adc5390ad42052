import { isRegistered } from '../base/registry.ts';
import { hasView } from '../base/views.ts';
import { App } from '../core/app.ts';
import type { Item } from '../model/item.ts';
import { isUnapproved } from '../model/item-status.ts';
import { type ItemModule, listModules } from './item-modules.ts';
import { isMember } from './rights.ts';

/** What stands below the picture. */
export type PanelPart =
  | 'status'
  | 'accept'
  | 'inviter'
  | 'inviteUsers'
  | 'endBooking'
  | 'approval'
  | 'change'
  | 'contact'
  | 'message'
  | 'delete'
  | 'abuse';

/** An entry to something that there isn't is no use. */
const needed: Partial<Record<PanelPart, () => boolean>> = {
  inviteUsers: () => isRegistered('itemUsers'),
  endBooking: () => isRegistered('itemOptions'),
  change: () => isRegistered('controllerItemForm'),
  contact: () => hasView('panelFeedback'),
  message: () => isRegistered('controllerChat'),
};

/** What an item's main panel offers to the user. */
export interface PanelContent {
  /** From the top. */
  parts: PanelPart[];
  modules: ItemModule[];
  /** The button at the right of the title. */
  action?: 'settings' | 'info';
}

/** Members get the item's modules. The others learn what they need before they become one. */
export function getPanelContent(item: Item): PanelContent {
  if (isMember(item) && !isUnapproved(item)) {
    const canEdit = item.admin === 1 && isRegistered('controllerItemForm');
    return {
      parts: choose('status', ...listMemberParts(item)),
      modules: listModules(item),
      action: canEdit ? 'settings' : undefined,
    };
  }
  return { parts: listVisitorParts(item), modules: [], action: 'info' };
}

function listVisitorParts(item: Item): PanelPart[] {
  if (isUnapproved(item)) {
    // A private one is free at once, and one that was declined is looked at again.
    const canChange = isMember(item) && item.admin === 1;
    return choose('status', 'approval', ...(canChange ? (['change'] as const) : []), 'contact');
  }
  const first: PanelPart[] = item.invitation_accepted ? ['status'] : ['accept', 'inviter'];
  return choose(...first, 'message', 'delete', 'abuse');
}

function listMemberParts(item: Item): PanelPart[] {
  if (item.admin === 1 && item.getUsers(true, true).length === 0) return ['inviteUsers'];
  const isClosedByHand = !item.isOn('isBookingAutoClose');
  return isClosedByHand && item.getFinishedBookings(true, App.config.myUserCode).length > 0 ? ['endBooking'] : [];
}

function choose(...parts: PanelPart[]): PanelPart[] {
  return parts.filter((part) => needed[part]?.() ?? true);
}
