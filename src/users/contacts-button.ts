import { Button } from '../base/button.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { getStartOptions } from '../core/local-config.ts';
import { PermissionHelper } from '../core/permissions.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';

/** Brings the device's contacts into a list of people. It shows when the user has something to do for that. */
export class ContactsButton extends Button {
  override cls = 'barIcon';
  override ariaLabel = text('app.demo.viewServerUser2.title');
  override icon = getImageUrl('refresh.png');
  override iconMask = true;
  override hidden = true;
  /** There are other contacts than before. */
  onContacts!: () => void;

  protected override initComponent(): void {
    this.handler = () => this.ask();
    super.initComponent();
    this.listenTo(App, 'resume', () => {
      if (hasDeviceContacts() && PermissionHelper.getPermissions().contacts) this.synchronize();
    });
  }

  /** Contacts that the user has allowed are read again without a word. */
  start(): void {
    const isAllowed = Boolean(PermissionHelper.getPermissions().contacts);
    if (isAllowed) this.synchronize();
    else this.setVisible(hasDeviceContacts(), false);
  }

  private synchronize(): void {
    PermissionHelper.handleContactsPermission({ silent: true, callback: (success) => this.finish(success) });
  }

  private ask(): void {
    this.setTurning(true);
    PermissionHelper.handleContactsPermission({
      callback: (success) => {
        if (this.isDestroyed) return;
        this.setTurning(false);
        this.finish(success);
      },
    });
  }

  private finish(success: boolean): void {
    if (this.isDestroyed) return;
    this.setVisible(!success && hasDeviceContacts(), false);
    this.onContacts();
  }
}

/** A browser has contacts for developers only. */
export function hasDeviceContacts(): boolean {
  return device.deviceReady || Boolean(getStartOptions().dev);
}
