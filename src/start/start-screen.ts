/*
 * Shows the start of the client as a sheet with a status text and a progress ring, and swaps the
 * ring for a message with one button when the start is held up. Building the view hands the ring
 * to the viewport, so its progress is driven from outside. Notices go through `setNotice`, whether
 * they come from a caller or from a `newVersion` in the view's configuration, which is read once
 * the view is ready.
 */
import './start-screen.css';
import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { App, page } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { initMandant, MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { Panel } from '../toolkit/panel.ts';
import { ProgressLoader } from '../toolkit/progress-loader.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

declare module '../base/views.ts' {
  interface Views {
    panelInit: ViewInit;
  }
}

/** Why the client can't go on, and the one thing to do about it. */
export interface StartNotice {
  title: string;
  info: string;
  action: string;
  handler: () => void;
}

interface NewVersionNotice {
  text: string;
  buttons: { text: string; callback: () => void }[];
}

/** What the user sees while the client starts: a ring that fills, or what keeps it from going on. */
export class ViewInit extends Panel {
  /**
   * `declare` narrows the type without creating a field. A real field could be set to undefined
   * after the base constructor and wipe out what that had stored.
   */
  declare viewConfig: Panel['viewConfig'] & { newVersion?: NewVersionNotice };
  override cls = 'background_nomask startScreen';
  override autoRemoveWaiting = false;
  override backgroundNoForm = true;
  override layout: Container['layout'] = { type: 'vertical', align: 'center', pack: 'center' };
  private readonly sheet = Container.create({ cls: 'startSheet' });
  private readonly status = Component.create({ cls: 'status_text', role: 'status' });
  private readonly progress = ProgressLoader.create({ autoShowValue: false });
  private notice?: StartNotice;
  private button?: Button;

  protected override initComponent(): void {
    super.initComponent();
    // Has to come before the logo is built, because `createLogo` reads the picture from the
    // tenant's settings.
    if (page.mandant) initMandant(page.mandant);
    const { tabletMode } = lookup('viewport');
    if (tabletMode) this.sheet.add(createLogo());
    else if (device.deviceReady) this.addDocked(Toolbar.create());
    this.sheet.add(this.status, this.progress);
    this.add(this.sheet);
    lookup('viewport').registerProgress(this.progress);
    sendEventTracking({ page: 'viewInit' });
  }

  override onViewReady(): void {
    const { newVersion } = this.viewConfig;
    if (newVersion) this.showVersionExpiredInfo(newVersion);
    super.onViewReady();
  }

  /**
   * Only the first button counts, as a notice has room for one. With an empty list no notice is
   * set and the ring stays.
   */
  private showVersionExpiredInfo({ text: info, buttons: [button] }: NewVersionNotice): void {
    if (button) {
      this.setNotice({ title: text('app.update.title'), info, action: button.text, handler: button.callback });
    }
    this.setWaiting(false);
  }

  /** Takes the place of the ring; without a notice the ring goes on. */
  setNotice(notice?: StartNotice): void {
    // A second failure of the same kind must not take the focus from the button.
    if (notice?.info === this.notice?.info) return;
    // Notices are told apart by `info` alone. If a second one comes with the same `info` but
    // another handler, this point isn't reached, and the first button stays with its first
    // handler.
    this.notice = notice;
    this.button?.destroy();
    this.sheet.el.classList.toggle('hasNotice', notice !== undefined);
    this.status.setHTML(notice ? markup`<h1>${notice.title}</h1><p>${notice.info}</p>` : '');
    this.progress.setVisible(!notice);
    if (!notice) return;
    const { action, handler } = notice;
    this.button = Button.create({ text: action, ui: 'confirm', cls: 'kv-button-big', handler });
    this.sheet.add(this.button);
  }
}

/**
 * A tenant marked `isKorvalta` is treated like a page without a tenant: the service's own picture
 * and no title.
 */
function createLogo(): Component {
  const isTenant = page.mandant && !MandantConfig.getConfigValue('isKorvalta');
  const picture = isTenant
    ? getImageUrl(String(MandantConfig.getConfigValue('logo')), App.config.resourcePathMandant)
    : getImageUrl('web_korvalta_name_shadow_small.png');
  const title = isTenant && page.mandant?.displayText?.title;
  return Component.create({
    cls: 'startLogo',
    html: markup`${title && markup`<div class="title">${title}</div>`}<img src="${picture}" alt="Korvalta" width="300">`,
  });
}

registerView('panelInit', ViewInit);
