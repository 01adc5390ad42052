import { isRegistered } from '../base/registry.ts';
import { hasView, type ViewName } from '../base/views.ts';
import { App } from '../core/app.ts';
import type { Item } from '../model/item.ts';

export interface ItemModule {
  name: 'info' | 'chat' | 'notes' | 'booking' | 'position' | 'expenses';
  /** Key of its name. */
  text: string;
  image: string;
  /** Records have a colour. */
  color?: string;
  /** The screen that it opens; the chat has a controller. */
  view?: ViewName;
  /** The hint about it: its key, and the key of its text. */
  hint: { key: string; version?: string; msg: string };
  isUsed?: (item: Item) => boolean;
}

/** The parts of an item, in the order in which the main panel shows them. */
const modules: ItemModule[] = [
  {
    name: 'info',
    text: 'item.button.info',
    image: 'buttonModuleInfo.png',
    view: 'panelItemPreview',
    hint: { key: 'viewItem22', version: '2.0', msg: 'app.demo.viewItem22.msg' },
  },
  {
    name: 'chat',
    text: 'item.button.chat',
    image: 'buttonModuleChat.png',
    hint: { key: 'viewItem23', msg: 'app.demo.viewItem23.msg' },
  },
  {
    name: 'notes',
    text: 'item.button.notes',
    image: 'buttonModuleNotes.png',
    color: 'var(--kv-notes)',
    view: 'panelItemNotes',
    hint: { key: 'viewItem29', msg: 'app.demo.viewItem29.msg' },
    isUsed: (item) => item.isOn('hasNotes'),
  },
  {
    name: 'booking',
    text: 'item.button.booking',
    image: 'buttonModuleBooking_mask.png',
    color: 'var(--kv-booking)',
    view: 'panelItemBookings',
    hint: { key: 'viewItem25', msg: 'app.demo.viewItem25.msg' },
    isUsed: (item) => item.isOn('hasBookings'),
  },
  {
    name: 'position',
    text: 'item.button.position',
    image: 'buttonModuleLocation_mask.png',
    color: 'var(--kv-location)',
    view: 'panelItemPosition',
    hint: { key: 'viewItem26', msg: 'app.demo.viewItem26.msg' },
    isUsed: (item) => item.hasPositionOrTrips(App.config.myUserCode),
  },
  {
    name: 'expenses',
    text: 'item.button.expenses',
    image: 'buttonModuleCosts_mask.png',
    color: 'var(--kv-costs)',
    view: 'panelItemCosts',
    hint: { key: 'viewItem27', msg: 'app.demo.viewItem27.msg' },
    isUsed: (item) => item.hasBalances(),
  },
];

/** What the item is used for, as far as there is a screen for it. */
export function listModules(item: Item): ItemModule[] {
  return modules.filter(
    ({ view, isUsed }) => (view ? hasView(view) : isRegistered('controllerChat')) && (!isUsed || isUsed(item)),
  );
}
