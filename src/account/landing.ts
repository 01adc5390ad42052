/*
 * Shows a welcome with buttons for signing up and logging in, plus an explanation for visitors
 * whose address carries the parameter `i`. The panel puts the parts together, while the functions
 * below it choose logo, greeting and message from the configuration. Both buttons end in `enter`,
 * which hands the chosen mode and the panel itself to the controller. Loading the module registers
 * the panel under its view name.
 */
import './landing.css';
import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { App, page } from '../core/app.ts';
import { buildSettings } from '../core/build-settings.ts';
import { device } from '../core/device/device.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl, URLHelper } from '../core/urls.ts';
import { ClickableText } from '../toolkit/clickable-text.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import type { EntryMode } from './entry-form.ts';

/**
 * Adds the name to the shared interface, so that the compiler knows which class belongs to it. The
 * registration at the end uses the same name.
 */
declare module '../base/views.ts' {
  interface Views {
    panelWebWelcome: ViewWebWelcome;
  }
}

/** The first screen of somebody who isn't logged in: a welcome and the two ways in. */
export class ViewWebWelcome extends Panel {
  override cls = 'background_nomask transparentBackground landing';
  override backgroundNoForm = true;

  protected override initComponent(): void {
    super.initComponent();
    // The toolbar is there on a device alone; in a browser the sheet stands without it.
    if (device.deviceReady) this.addDocked(Toolbar.create());
  }

  override initComponentContent(): void {
    const sheet = Container.create({ cls: 'welcomeSheet' });
    sheet.add(createWelcome());
    // A missing or empty parameter leaves the introduction out.
    if (URLHelper.get('i')) sheet.add(createIntroduction());
    sheet.add(
      Button.create({ text: text('signup'), ui: 'confirm', cls: 'kv-button-big', handler: () => this.enter('signOn') }),
      Button.create({ text: text('login'), cls: 'kv-button-big', handler: () => this.enter('signIn') }),
    );
    this.add(sheet);
    super.initComponentContent();
  }

  private enter(mode: EntryMode): void {
    lookup('controllerWebWelcome').showSignIn({ mode, view: this });
  }
}

function createWelcome(): Component {
  // The configured logo decides on both text and picture. With one, the greeting is the title of
  // `page.mandant`, or the text for the configured title key if that is null or undefined, and the
  // picture comes from the tenant's resource path. Without one, both are the service's own.
  const logo = MandantConfig.getConfigValue('logo');
  const greeting = logo
    ? (page.mandant?.displayText?.title ?? text(String(MandantConfig.getConfigValue('title'))))
    : text('app.web.welcome.welcome');
  const picture = logo
    ? getImageUrl(String(logo), App.config.resourcePathMandant)
    : getImageUrl('web_korvalta_name_shadow_small.png');
  return Component.create({
    html: markup`<div class="welcomeText">${greeting}</div>
      <img class="welcomeLogo" src="${picture}" alt="${text('app.name')}">`,
  });
}

/** For somebody who was invited and has never heard of it. */
function createIntroduction(): ClickableText {
  const site = buildSettings.publicWebAddress;
  // Without a configured address `new URL` isn't reached, which would throw on an empty one.
  // Origins compare scheme, host and port, so the same host on another port counts as elsewhere.
  // On the site itself the link would lead back to where the reader is.
  const isElsewhere = site && new URL(site).origin !== location.origin;
  const more = markup`<p><a href="${site}" target="_blank" rel="noopener noreferrer">${text('app.web.welcome.more')}</a></p>`;
  // The message is put together when the link is tapped, not when the panel is built.
  const introduce = (): void =>
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      messages: {
        text: markup`${textMarkup('app.web.welcome.introduction')}${isElsewhere && more}`,
        hideOnMaskTap: false,
      },
    });
  return ClickableText.create({ html: textMarkup('app.web.welcome.whatIsKorvalta'), functions: [introduce] });
}

registerView('panelWebWelcome', ViewWebWelcome);
