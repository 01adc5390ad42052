import { slideLeft, slideRight } from '../../base/animation.ts';
import { lookup } from '../../base/registry.ts';
import { hasView, openView, openViewByName } from '../../base/views.ts';
import { setActiveItemCode } from '../../core/active-item.ts';
import { App } from '../../core/app.ts';
import { getDevice } from '../../core/platform.ts';
import { AppRes, text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { getRequest, MENU } from '../../shell/menu-entries.ts';

/** Screens to which only the home of those who look after the service leads, and that home. */
const FOR_SUPER_USERS = [
  'panelSuperUser',
  'panelItemApproval',
  'panelItemActivity',
  'panelUserActivity',
  'panelSearchUserActivity',
  'panelActivity',
  'panelLinking',
  'panelAppStatistics',
  'panelAppActivity',
  'panelSharingActivity',
  'panelKorvaltaOverview',
  'panelErrorStatistics',
  'panelDebug',
  'panelLog',
];

/** Where a tap on a promotion leads: "inapp:panelFeedback", "item", "appres:link.app.iOS", or an address. */
export function splitTarget(target: string): { kind: 'inapp' | 'item' | 'appres' | 'address'; name: string } {
  const [kind = '', name = ''] = target.split(':');
  return { kind: kind === 'inapp' || kind === 'item' || kind === 'appres' ? kind : 'address', name };
}

/** Fills in what the address of a promotion wants to know: "[os]", "[lang]", "[follow]". */
export function getAppResText(written: string, trackingKey = ''): string {
  const follow = trackingKey && encodeURIComponent(`tid=${trackingKey}`);
  return written
    .replaceAll('[os]', getDevice())
    .replaceAll('[lang]', AppRes.getLang() ?? '')
    .replaceAll('[follow]', follow);
}

/** The address behind a text key, or the target itself. */
export function getAddress(target: string, trackingKey?: string): string {
  const { kind, name } = splitTarget(target);
  const written = kind === 'appres' ? text(getAppResText(name, trackingKey)) : target;
  return withScheme(getAppResText(written, trackingKey));
}

/** People write "example.org" or "example.org:8080", which the browser would look for on this page's own site. */
function withScheme(address: string): string {
  return /^\s*[a-z][a-z\d+-]*:/i.test(address) ? address : `https://${address.trim()}`;
}

/** Whatever somebody has written there: only a screen that he could reach himself. */
export function showScreen(view: string): void {
  const isForbidden = FOR_SUPER_USERS.includes(view) && !App.config.superUser;
  if (isForbidden || !hasView(view)) return;
  const entry = Object.values(MENU).find((code) => getRequest(code)?.view === view);
  if (entry !== undefined) {
    // As a tap in the menu: what it leads to has no way back.
    lookup('viewport').onItemtap(entry, true);
    return;
  }
  startHistory('panelAbout');
  openViewByName(view, { facebook: true, rateApp: true }, { anim: slideRight, history: false, showRendered: false });
}

export function showOwnItem(itemObject: Item): void {
  setActiveItemCode(itemObject.itemCode);
  openView('panelItem', { itemObject }, { anim: slideLeft, history: false });
}

/** From here on, back leads to this screen. */
export function startHistory(view: string): void {
  const history = lookup('StoreViewHistory');
  history.clearHistory();
  history.add({ view });
}
