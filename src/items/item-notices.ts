import { slideRight } from '../base/animation.ts';
import './item-notices.css';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView, type ViewConfigOf } from '../base/views.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { device } from '../core/device/device.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { OptionRow } from '../toolkit/option-row.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemSettings: ViewItemSettings;
  }
}

type Notice = 'emailNotification' | 'pushNotification';

/** Which news of one item the user gets by mail, and on his phone. Belongs to the item's form. */
export class ViewItemSettings extends ItemScreen {
  declare viewConfig: ViewConfig & ViewConfigOf<'panelItemForm'>;
  override cls = 'itemNotices';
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
    const notices: Notice[] = [];
    if (MandantConfig.getConfigValue('canChangeNotificationEmail')) notices.push('emailNotification');
    if (device.deviceReady) notices.push('pushNotification');
    this.add(FieldSet.create({ items: notices.map((notice) => this.createRow(notice)) }));
    super.initComponentContent();
  }

  private createRow(notice: Notice): OptionRow {
    const isOn = Number(this.getItem().settings?.[notice]) === 1;
    const row: OptionRow = OptionRow.create({
      label: text(`item.settings.${notice}`),
      toggle: { value: isOn ? 1 : 0, handler: (_toggle, _thumb, value) => this.change(row, notice, value) },
    });
    return row;
  }

  /** The item that the form works on is a copy: it follows by hand. */
  private change(row: OptionRow, notice: Notice, value: 0 | 1): void {
    const { itemObject } = this.viewConfig;
    const { settings } = this.getItem();
    if (!settings || Number(settings[notice]) === value) return;
    row.setLoading(true).setDisabled(true);
    lookup('TreeStore').synchronize({
      url: 'itemUserSettings',
      params: { action: notice, itemCode: itemObject.itemCode, value },
      callbackFunction: () => {
        for (const { settings: known } of [this.getItem(), itemObject]) {
          if (known) Object.assign(known, { [notice]: String(value) });
        }
        if (!row.isDestroyed) row.setLoading(false).setDisabled(false);
      },
    });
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
