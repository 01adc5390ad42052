import { openView, type ViewName } from '../base/views.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { ItemSwitchName } from '../model/item-config.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import type { ItemFormPage } from './item-form-page.ts';

/** What an item can be used for, and the page with the settings of that. */
export interface ModulePage {
  id: string;
  label: string;
  view: ViewName;
  icon: string;
  color: string;
  /** It is on when one of these is. */
  settings: ItemSwitchName[];
}

export const modulePages: ModulePage[] = [
  {
    id: 'itemFormBookings',
    label: 'item.edit.bookings',
    view: 'panelItemFormBookings',
    icon: 'Button_kv_calendar.png',
    color: 'var(--kv-booking)',
    settings: ['hasBookings'],
  },
  {
    id: 'itemFormLocation',
    label: 'item.edit.location',
    view: 'panelItemFormLocation',
    icon: 'Button_kv_location.png',
    color: 'var(--kv-location)',
    settings: ['hasLocation', 'hasMovement'],
  },
  {
    id: 'itemFormCosts',
    label: 'item.form.title.costsAndExpenses',
    view: 'panelItemFormCosts',
    icon: 'Button_kv_costs.png',
    color: 'var(--kv-costs)',
    settings: ['hasCosts', 'hasPricePer'],
  },
  {
    id: 'itemFormNotes',
    label: 'item.button.notes',
    view: 'panelItemFormNotes',
    icon: 'Button_kv_notes.png',
    color: 'var(--kv-notes)',
    settings: ['hasNotes'],
  },
];

/** The row that says whether something is on, and leads to its settings. */
export function createModuleRow(screen: ItemFormPage, module: ModulePage, label = text(module.label)): TextFieldOption {
  const { id, view, icon, color, settings } = module;
  const { itemObject } = screen.viewConfig;
  const isOn = settings.some((setting) => itemObject.isOn(setting));
  return TextFieldOption.create({
    id,
    label,
    value: text(isOn ? 'on' : 'off'),
    image: { img: getImageUrl(icon), mask: true, style: { backgroundColor: color } },
    hasNarrow: true,
    handler: () => openPage(screen, id, view),
  });
}

/** Opens a page of settings. Some pages find their own way back to the form; for the others the way is noted. */
export function openPage(screen: ItemFormPage, rowId: string, view: ViewName, isNoted = true): void {
  screen.setActiveElement(rowId, screen.viewName);
  openView(view, screen.viewConfig, { history: isNoted });
}
