import './start-screen.css';
import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import type { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { App, page } from '../core/app.ts';
import { initMandant, MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { getAppURL } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { Panel } from '../toolkit/panel.ts';
import { ProgressLoader } from '../toolkit/progress-loader.ts';

interface NewVersionNotice {
  text: string;
  buttons: { text: string; callback: () => void }[];
}

/** What the user sees while the client starts: a ring that fills, or why it can't go on. */
export class ViewInit extends Panel {
  override cls = 'background_nomask startScreen';
  override autoRemoveWaiting = false;
  override backgroundNoForm = true;
  override layout: Container['layout'] = { type: 'vertical', align: 'center', pack: 'center' };
  readonly progress = ProgressLoader.create({ autoShowValue: false });
  private notice?: Component[];

  protected override initComponent(): void {
    super.initComponent();
    if (page.mandant) initMandant(page.mandant);
    if (lookup('viewport').tabletMode) this.add(createLogo());
    this.add(this.progress);
    lookup('viewport').registerProgress(this.progress);
    sendEventTracking({ page: 'viewInit' });
  }

  override onViewReady(): void {
    const notice = this.viewConfig.newVersion as NewVersionNotice | undefined;
    if (notice) this.showVersionExpiredInfo(notice);
    super.onViewReady();
  }

  private showVersionExpiredInfo({ text: info, buttons: [button] }: NewVersionNotice): void {
    this.progress.hide();
    if (button) this.showNotice(text('app.update.title'), info, button.text, button.callback);
    this.setWaiting(false);
  }

  /** A title, an explanation and one thing to do. */
  showNotice(title: string, info: string, action: string, handler: () => void): void {
    this.removeNotice();
    const message = Component.create({
      cls: 'status_text',
      role: 'status',
      html: markup`<h1>${title}</h1><p>${info}</p>`,
    });
    const button = Button.create({ text: action, ui: 'confirm', cls: 'kv-button-big', handler });
    this.notice = [message, button];
    this.add(message, button);
  }

  removeNotice(): void {
    for (const component of this.notice ?? []) component.destroy();
    this.notice = undefined;
  }
}

function createLogo(): Component {
  const { resourcePath, resourcePathMandant } = App.config;
  const isTenant = page.mandant && !MandantConfig.getConfigValue('isKorvalta');
  const picture = isTenant
    ? `${resourcePathMandant}images/${MandantConfig.getConfigValue('logo')}`
    : `${resourcePath}images/web_korvalta_name_shadow_small.png`;
  const title = isTenant && page.mandant?.displayText?.title;
  return Component.create({
    cls: 'startLogo',
    html: markup`${title && markup`<div class="title">${title}</div>`}<img src="${getAppURL(picture, { resource: true })}" alt="Korvalta" width="300">`,
  });
}

registerView('panelInit', ViewInit);
