/*
 * Builds a bottom navigation bar from a fixed table of tabs, leaving out those whose menu entry
 * doesn't show. The buttons are kept by code, so that texts, icons and counts can change later
 * without building the bar again. The active code comes from the viewport, which also receives the
 * taps.
 */
import { Button } from '../base/button.ts';
import { lookup, register } from '../base/registry.ts';
import { BaseToolbar } from '../base/toolbar.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { getDirectBadges, getItemBadges, hasEntry, MENU } from './menu-entries.ts';

interface Tab {
  code: number;
  key: string;
  icon: string;
  badge?: () => number;
}

const TABS: Tab[] = [
  { code: MENU.search, key: 'search', icon: 'Button_items_search' },
  { code: MENU.users, key: 'alert.contacts.notAvailable.title', icon: 'Button_users' },
  { code: MENU.messages, key: 'item.button.chat', icon: 'Button_chat', badge: getDirectBadges },
  { code: MENU.items, key: 'items', icon: 'Button_items', badge: getItemBadges },
  { code: MENU.profile, key: 'settings', icon: 'Button_settings' },
];

/** The row of buttons below the top-level screens of a phone. */
export class MenuToolbar extends BaseToolbar {
  override dock = 'bottom' as const;
  private buttons = new Map<number, Button>();

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('optionBar', 'mainToolbar', 'safearea');
    this.el.setAttribute('role', 'navigation');
    const { activeCode } = lookup('viewport');
    for (const tab of TABS.filter(({ code }) => hasEntry(code))) {
      const button = Button.create({
        baseCls: 'x-button',
        cls: tab.code === activeCode ? 'active' : '',
        iconMask: true,
        iconAlign: 'top',
        handler: () => lookup('viewport').onItemtap(tab.code),
      });
      if (tab.code === activeCode) button.el.setAttribute('aria-current', 'page');
      this.buttons.set(tab.code, button);
      this.add(button);
      // Has to follow the entry into the map, because setBadges looks for the button there.
      this.setBadges(tab.code, tab.badge?.() ?? 0);
    }
    // The buttons were made without text or icon; both come from here.
    this.changeLang();
  }

  /** Texts and pictures again, after the language has changed. */
  changeLang(): void {
    const { activeCode } = lookup('viewport');
    for (const { code, key, icon } of TABS) {
      // With messages active, the icons are Button_chat.png, Button_users_empty.png and so on.
      // Search keeps Button_items_search.png whether it is active or not.
      const isEmpty = code !== activeCode && code !== MENU.search;
      this.buttons
        .get(code)
        ?.setText(text(key))
        .setIcon(getImageUrl(`${icon}${isEmpty ? '_empty' : ''}.png`));
    }
  }

  /**
   * A count of 0 clears the badge with an empty text. A code whose tab was left out has no button
   * and is passed over.
   */
  setBadges(code: number, value: number): void {
    this.buttons.get(code)?.setBadge(value > 0 ? value : '');
  }
}

register('menuToolbar', { create: () => MenuToolbar.create() });
