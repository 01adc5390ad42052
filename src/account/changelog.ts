/*
 * Asks the service for the versions once the view is ready and lists each with its changes. Until
 * the answer has been shown the page stays in its waiting state, which showVersions ends. The
 * platform and the installed version decide how listVersions marks an entry, and a new one brings
 * the button for updating.
 */
import './changelog.css';
import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { formatDate, parseDate } from '../core/dates.ts';
import { device } from '../core/device/device.ts';
import { getFormFactor } from '../core/platform.ts';
import type { VersionsAnswer } from '../core/protocol.ts';
import { AppRes, text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { type ListedVersion, listVersions, VERSION_INSTALLED, VERSION_NEW } from './version-list.ts';

declare module '../base/views.ts' {
  interface Views {
    panelChangelog: ViewChangelog;
  }
}

/** What is new in each version of the client, and a way to a newer one. */
export class ViewChangelog extends Panel {
  override cls = 'changelogPage';
  override scroll = 'vertical' as const;
  /**
   * The content comes later than the view, so showVersions has to end the waiting itself, also
   * when the list is empty.
   */
  override autoRemoveWaiting = false;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({ left: [createBackButton(() => this.onBackAction())], titleBottom: text('about.changelog') }),
    );
    sendEventTracking({ page: 'changelog' });
  }

  override onViewReady(): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'bin/versions',
      commonUrl: true,
      params: { langCode: AppRes.langCode },
      // The page may have been closed before the answer comes, and then nothing is added. An
      // answer without versions counts as an empty list, so the waiting still ends.
      callbackFunction: (answer) => {
        if (!this.isDestroyed) this.showVersions((answer as VersionsAnswer).versions ?? []);
      },
    });
    super.onViewReady();
  }

  private showVersions(versions: VersionsAnswer['versions'] & object): void {
    const { appOS, clientVersion } = App.config;
    const listed = listVersions(versions, { appOS, clientVersion, isDesktop: getFormFactor() === 'desktop' });
    // One button is enough for any number of new versions, and being added first it stands above
    // them.
    if (listed.some(({ status }) => status === VERSION_NEW)) this.add(createUpdateButton());
    if (listed.length === 0) this.add(Component.create({ cls: 'versionNews', html: text('no.data.title') }));
    else this.add(...listed.map(createVersion));
    this.setWaiting(false);
  }
}

function createUpdateButton(): Button {
  return Button.create({
    text: text('about.changelog.button.update'),
    ui: 'confirm',
    cls: 'kv-button-big',
    // Every system other than Android gets the ios address. The key is put together here, as in
    // store.android.korvalta.link, so a search for the whole key doesn't find this use.
    handler: () => {
      const store = App.config.appOS === 'Android' ? 'android' : 'ios';
      device.openAddress(text(`store.${store}.korvalta.link`));
      sendEventTracking({ page: 'changeLogUpdate' });
    },
  });
}

function createVersion({ version, status, releaseDate, changes }: ListedVersion): Component {
  // Expects dates such as 2026-12-01; a version without a readable one is shown as "beta".
  const date = parseDate(releaseDate, 'Y-m-d');
  // For a version that is neither new nor installed this is false, and no span is made for it.
  const mark = status === VERSION_NEW ? text('new') : status === VERSION_INSTALLED && text('installed');
  return Component.create({
    cls: 'versionNews',
    html: markup`<div class="versionHeading"><h2>${version}</h2>${mark && markup`<span class="versionMark">${mark}</span>`}<span class="versionDate">${date ? formatDate(date, App.config.formatDate) : 'beta'}</span></div>
      <ul>${changes.map((change) => markup`<li>${change}</li>`)}</ul>`,
  });
}

// Runs on import, so the view can be opened by its name only after this module has been loaded.
registerView('panelChangelog', ViewChangelog);
