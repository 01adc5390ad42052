/*
 * Lists one row for each way the user can be told news of an item, and returns to the form when
 * left.
 */
import { registerView } from '../../base/views.ts';
import { createNoticeRow, type Notice } from '../../components/notice-row.ts';
import { device } from '../../core/device/device.ts';
import { MandantConfig } from '../../core/tenant.ts';
import { text } from '../../core/texts.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import type { OptionRow } from '../../toolkit/option-row.ts';
import { ItemSettingsPage } from './settings-page.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemSettings: ViewItemSettings;
  }
}

/** Which news of the item the user gets by mail, and on his phone. They are his own, so they are saved at once. */
export class ViewItemSettings extends ItemSettingsPage {
  protected override readonly page = 'itemSettings';

  protected override getTitle(): string {
    return text('news');
  }

  override initComponentContent(): void {
    // Mail depends on the tenant and push on a ready device, each on its own. If neither holds,
    // the list stays empty and the set has no rows.
    const notices: Notice[] = [];
    if (MandantConfig.getConfigValue('canChangeNotificationEmail')) notices.push('emailNotification');
    if (device.deviceReady) notices.push('pushNotification');
    this.add(FieldSet.create({ items: notices.map((notice) => this.createRow(notice)) }));
    super.initComponentContent();
  }

  private createRow(notice: Notice): OptionRow {
    // The row gets a function and not the item, so it can ask for the current one whenever it
    // needs it.
    return createNoticeRow({ notice, getItem: () => this.getItem(), label: text(`item.settings.${notice}`) });
  }

  override doBackAction(): void {
    this.returnToForm();
  }
}

registerView('panelItemSettings', ViewItemSettings);
