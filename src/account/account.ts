/*
 * Shows the address of the log-in and since when the user has been there, and offers to change the
 * password, log out or delete the account. The facts come from App.config.userConfig as it is when
 * the content is built. The rows carry out nothing themselves: they open a view, ask first, or
 * hand the task to controllerApp.
 */
import '../toolkit/form-page.css';
import './settings.css';
import './account.css';
import { Component } from '../base/component.ts';
import { type MarkupValue, markup } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { formatDate, getNiceTime, parseDate } from '../core/dates.ts';
import { isPreviewAccount, tellPreview } from '../core/demo-guard.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text, writeHeading } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { askForLogout } from '../shell/menu.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/**
 * Makes the name known to the type checker; without registerView below, no class would stand
 * behind it.
 */
declare module '../base/views.ts' {
  interface Views {
    panelProfileAccount: ViewProfileAccount;
  }
}

/** The user's log-in: its address, its password, and the ways out of it. */
export class ViewProfileAccount extends Panel {
  override cls = 'formPage settingsPage';
  override scroll = 'vertical' as const;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({ left: [createBackButton(() => this.onBackAction())], titleBottom: text('account') }),
    );
    sendEventTracking({ page: 'profileAccount' });
  }

  override initComponentContent(): void {
    // Without a userConfig the address is an empty string, and its box is shown all the same.
    const { email = '', joinTime } = App.config.userConfig ?? {};
    const joined = parseDate(joinTime);
    const facts = [createInfoBox('emailAddress', email)];
    // The box with the date is left out when there is no date that parseDate can read.
    if (joined) {
      const date = formatDate(joined, App.config.formatDateTime);
      const ago = getNiceTime(joined, undefined, 1, true);
      facts.push(createInfoBox('my.sharing.performance.general.joinDate', `${ago} (${date})`));
    }
    const changePassword = TextFieldOption.create({
      id: 'toggleChangePassword',
      label: text('settings.profile.change.password'),
      hasNarrow: true,
      // The id comes from the row that was tapped, while the address is the one read when the page
      // was built.
      handler: ({ id }) => this.onChangePasswordAction(id, email),
    });
    this.add(FieldSet.create({ items: facts }), FieldSet.create({ items: [changePassword] }));
    // This one setting governs both ways out: where it is off, the row for deleting the account is
    // missing too.
    if (MandantConfig.getConfigValue('hasLogout')) this.add(this.createWaysOut());
    super.initComponentContent();
  }

  private createWaysOut(): FieldSet {
    const logout = TextFieldOption.create({
      label: text('logout'),
      centered: true,
      autoRemoveClick: true,
      handler: () => askForLogout(),
    });
    const deleteAccount = TextFieldOption.create({
      label: text('profile.account.delete.title'),
      ui: 'decline',
      centered: true,
      autoRemoveClick: true,
      handler: () => dispatch({ controller: 'controllerApp', action: 'deleteAccount' }),
    });
    return FieldSet.create({ items: [logout, deleteAccount] });
  }

  /**
   * The check for a preview account comes first, so that such a user gets the notice while no row
   * is marked and no form opens.
   */
  private onChangePasswordAction(id: string, email: string): void {
    if (isPreviewAccount()) {
      tellPreview();
      return;
    }
    this.setActiveElement(id);
    // The address is handed over because the form is told not to show a field for it.
    openView('panelPasswordResetAppContainer', {
      transparent: false,
      mode: 'passwordReset',
      email,
      rememberPassword: true,
      emailFieldVisible: false,
      inAppChange: true,
    });
  }
}

/**
 * The title is a key that is looked up here, whereas the info is put in as given.
 */
function createInfoBox(title: string, info: MarkupValue): Component {
  return Component.create({
    baseCls: 'infoBox',
    html: markup`<div class="infoBoxTitle">${writeHeading(text(title))}</div><div class="infoBoxText">${info}</div>`,
  });
}

registerView('panelProfileAccount', ViewProfileAccount);
