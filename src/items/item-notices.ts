/*
 * Builds the settings screen for the news of one item: a toolbar with the item's name and a way
 * back, and one row for each kind of news that applies. The viewConfig of the item's form comes in
 * and goes back unchanged when the user leaves. Importing the module is enough to register the
 * screen.
 */
import '../toolkit/form-page.css';
import { slideRight } from '../base/animation.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch } from '../base/registry.ts';
import { registerView, type ViewConfigOf } from '../base/views.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { createNoticeRow, type Notice } from '../components/notice-row.ts';
import { device } from '../core/device/device.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import type { OptionRow } from '../toolkit/option-row.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/**
 * Gives the name its type; registerView at the end makes it work at run time, under the same name.
 */
declare module '../base/views.ts' {
  interface Views {
    panelItemSettings: ViewItemSettings;
  }
}

/** Which news of one item the user gets by mail, and on his phone. Belongs to the item's form. */
export class ViewItemSettings extends ItemScreen {
  declare viewConfig: ViewConfig & ViewConfigOf<'panelItemForm'>;
  override cls = 'formPage';
  override scroll = 'vertical' as const;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: this.viewConfig.itemObject.name,
        titleBottom: text('news'),
      }),
    );
    sendEventTracking({ page: 'itemSettings' });
  }

  override initComponentContent(): void {
    // Mail depends on the tenant's configuration, the phone on deviceReady at this moment. If
    // neither applies, the field set is created without rows.
    const notices: Notice[] = [];
    if (MandantConfig.getConfigValue('canChangeNotificationEmail')) notices.push('emailNotification');
    if (device.deviceReady) notices.push('pushNotification');
    this.add(FieldSet.create({ items: notices.map((notice) => this.createRow(notice)) }));
    super.initComponentContent();
  }

  private createRow(notice: Notice): OptionRow {
    // The row gets a function instead of the item, so it can ask for the current one whenever it
    // needs it.
    return createNoticeRow({ notice, getItem: () => this.getItem(), label: text(`item.settings.${notice}`) });
  }

  override doBackAction(): void {
    dispatch({
      controller: 'controllerItemForm',
      action: 'showItemForm',
      config: { viewConfig: this.viewConfig },
      anim: slideRight,
    });
  }
}

registerView('panelItemSettings', ViewItemSettings);
