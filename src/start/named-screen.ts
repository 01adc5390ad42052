import { lookup } from '../base/registry.ts';
import { hasView, openViewByName } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { logError } from '../core/log.ts';
import { URLHelper } from '../core/urls.ts';

/**
 * In development the page's address opens a screen that nothing leads to yet, after the home list:
 * "?screen=panelFuel&about=Camper van". An item is named by its code or its name; `viewConfig` brings anything else as JSON.
 */
export function showNamedScreen(): void {
  const view = URLHelper.get('screen');
  if (!view) return;
  if (!hasView(view)) {
    logError(`There is no screen "${view}"`);
    return;
  }
  const name = URLHelper.get('about');
  const itemObject = lookup('TreeStore')
    .getItems()
    .find((item) => name && [String(item.itemCode), item.name].includes(name));
  if (itemObject) setActiveItemCode(itemObject.itemCode);
  const viewConfig = { ...(itemObject && { itemObject }), ...JSON.parse(URLHelper.get('viewConfig') ?? '{}') };
  openViewByName(view, viewConfig, { history: { view: 'panelItems' } });
}
