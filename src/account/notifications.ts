/*
 * Lists the items the user takes part in, each with a row for one notice setting, mail or push, as
 * the view config's mode says. One class serves two view names: the name decides between menu
 * toolbar and back button, the mode decides the title and the setting. The toolbar is made in
 * initComponent, the rows later in initComponentContent from the items handed over in the config.
 */
import '../toolkit/form-page.css';
import './settings.css';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { createNoticeRow, type Notice } from '../components/notice-row.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { NotificationPlugin } from '../core/push.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import type { OptionRow } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

declare module '../base/views.ts' {
  interface Views {
    panelNotification: ViewNotification;
    panelSubNotification: ViewNotification;
  }
}

/** Of which items the user gets news by mail, or on his phone. Stands in the menu, and below the settings. */
export class ViewNotification extends Panel {
  override cls = 'formPage settingsPage';
  override scroll = 'vertical' as const;
  declare viewConfig: Panel['viewConfig'] & {
    /** The setting, and the action that changes it. */
    mode: Notice;
    items: Item[];
  };

  protected override initComponent(): void {
    // Only the page opened from the settings has somewhere to go back to, so it trades the menu
    // toolbar for a back button.
    const isBelowSettings = this.viewName === 'panelSubNotification';
    this.hasMenuToolbar = !isBelowSettings;
    super.initComponent();
    const { mode } = this.viewConfig;
    this.addDocked(
      Toolbar.create({
        left: isBelowSettings ? [createBackButton(() => this.onBackAction())] : [],
        titleTop: text('notification'),
        titleBottom: text(mode === 'emailNotification' ? 'settings.notification.email' : 'settings.notification.push'),
      }),
    );
    sendEventTracking({ page: 'notifiacation', info: mode });
  }

  override initComponentContent(): void {
    const { mode, items } = this.viewConfig;
    if (mode === 'pushNotification') tellWhenPushIsOff();
    // Both sides must have agreed: an item with an accepted invitation but an open request is left
    // out. If none remains, the field set shows the text for an empty list.
    const joined = items.filter((item) => item.invitation_accepted && item.request_accepted);
    this.add(
      FieldSet.create({
        items: joined.map((item) => this.createRow(item)),
        instructions: joined.length === 0 ? text('app.messages.empty.list') : '',
      }),
    );
    super.initComponentContent();
  }

  private createRow(item: Item): OptionRow {
    return createNoticeRow({
      notice: this.viewConfig.mode,
      // Looked up at each call, so the row works with the item the store holds by then. If the
      // store has none for this code, the item from the config stands in.
      getItem: () => lookup('TreeStore').getItem(item.itemCode) ?? item,
      label: item.name,
      image: item.getPicture() || getImageUrl('transparent.png'),
    });
  }
}

function tellWhenPushIsOff(): void {
  // The plugin is asked last, so only on a device that is ready and runs iOS. Elsewhere the page
  // opens without a word.
  if (!device.deviceReady || App.config.appOS !== 'iOS' || NotificationPlugin.isPushEnabled()) return;
  alert({ title: text('alert.push.notActivated.title'), msg: text('alert.push.notActivated.msg') });
}

registerView('panelNotification', ViewNotification);
registerView('panelSubNotification', ViewNotification);
