import './log-in-screen.css';
import { Button } from '../base/button.ts';
import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { cleanMarkup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { activateAccount, setAppStatus } from '../core/app-status.ts';
import { device } from '../core/device/device.ts';
import { setAppLanguage } from '../core/language.ts';
import type { AccountAnswer, LicenceAnswer, RememberedUser } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { AppRes, text } from '../core/texts.ts';
import { getUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { RememberedAccount } from '../net/account-flows.ts';
import type { ClientAnswer, Params } from '../net/request.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { CheckboxField } from '../toolkit/checkbox.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { TextField } from '../toolkit/text-field.ts';
import { TextSpacer } from '../toolkit/text-spacer.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { type EntryForm, type EntryMode, findMistake, setsPassword } from './entry-form.ts';

const ACCOUNTS = 'vexa.com.app.ac';
const USER_IDENTIFICATION_WEB = 2;
const FAILURE_PAUSE = 5000;

interface LogInConfig extends EntryForm {
  /** The accounts remembered on this device, and what the service says of them. */
  ac?: RememberedAccount[];
  acUsers?: (RememberedUser & { aid?: string })[];
}

const slideLeft = { type: 'slide', direction: 'left' } as const;

/** Every way into an account: logging in, also into a remembered one, signing up, and setting a new password. */
export class ViewWelcomeWeb extends Panel {
  override cls = 'background_nomask entryScreen';
  override scroll = 'vertical' as const;
  override backgroundNoForm = true;
  override autoRemoveWaiting = false;
  declare viewConfig: Panel['viewConfig'] & LogInConfig;
  private emailField?: TextField;
  private passwordField!: TextField;
  private repeatField?: TextField;

  override initComponentContent(): void {
    this.addCls(this.viewConfig.transparent === false ? '' : 'transparentBackground');
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: text('app.name'),
        titleBottom: text(this.mode === 'passwordReset' ? 'settings.profile.change.password' : 'logon'),
      }),
    );
    sendEventTracking({ page: 'browserLogin' });
    super.initComponentContent();
  }

  private get mode(): EntryMode {
    return this.viewConfig.mode;
  }

  override onViewReady(): void {
    const { ac, acUsers } = this.viewConfig;
    if (this.mode !== 'passwordReset' && ac && !acUsers) {
      this.loadUsers(ac);
      return;
    }
    if (this.items.length === 0) this.add(this.createForm());
    super.onViewReady();
    this.setWaiting(false);
  }

  /** Names and pictures of the remembered accounts come from the service. Without them the form stands alone. */
  private loadUsers(accounts: RememberedAccount[]): void {
    this.send(
      { action: 'getUsers', ac: JSON.stringify(accounts.map(({ uid }) => ({ uid }))) },
      ({ success, users }) => {
        if (success && users) {
          this.viewConfig.acUsers = users.map((user) => ({
            ...user,
            aid: accounts.find(({ uid }) => uid === user.email)?.aid,
          }));
        } else {
          this.viewConfig.ac = undefined;
        }
        this.onViewReady();
      },
      false,
    );
  }

  private send(params: Params, onAnswer: (answer: ClientAnswer & AccountAnswer) => void, resume = true): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'account',
      resume,
      params: { appVersion: App.config.serverVersion, ...params },
      callbackFunction: (answer) => {
        if (!this.isDestroyed) onAnswer(answer);
      },
    });
  }

  // ----------------------------------------------------------------------------------------------- the form

  private createForm(): Container {
    const card = Container.create({ tag: 'form', cls: 'loginCard' });
    this.listen(card.el, 'submit', (event) => event.preventDefault());
    if (this.mode === 'signIn' || this.mode === 'signOn') card.add(...this.createAccountRows());
    if (this.mode === 'acLogin') {
      card.add(createLink('profile.remove.login', () => this.removeRememberedAccount()));
    }
    card.add(this.createFields(), this.createSubmitButton());
    if (!setsPassword(this.mode))
      card.add(createLink('settings.profile.password.forgot.link', () => this.resetPassword()));
    if (this.mode === 'signOn') card.add(createLink('signUp.legal.info', () => this.showLicence()));
    return card;
  }

  private createAccountRows(): Component[] {
    const users = this.viewConfig.acUsers ?? [];
    if (users.length === 0) return [];
    const rows = users.map((user) =>
      TextFieldOption.create({
        label: user.name,
        hasNarrow: true,
        image: user.pic
          ? { img: getUrl(`kvi/user/small/${encodeURIComponent(user.pic)}`), cls: 'roundImage' }
          : undefined,
        handler: () => this.onAccountTapped(user),
      }),
    );
    return [FieldSet.create({ items: rows }), TextSpacer.create({ text: text('or') })];
  }

  private onAccountTapped({ email, aid }: { email: string; aid?: string }): void {
    if (!device.deviceReady) {
      this.signUp({ mode: 'acLogin', email });
      return;
    }
    Object.assign(this.viewConfig, { email, password: aid });
    this.onSubmitAction(true);
  }

  private createFields(): FieldSet {
    const { viewConfig, mode } = this;
    viewConfig.rememberPassword = device.deviceReady || Boolean(viewConfig.rememberPassword);
    const keep = (name: 'password' | 'passwordRepeat') => (_field: unknown) => {
      const field = name === 'password' ? this.passwordField : this.repeatField;
      viewConfig[name] = field?.getValue() ?? '';
    };
    if (viewConfig.emailFieldVisible !== false) {
      this.emailField = TextField.create({
        name: 'email',
        inputType: 'email',
        placeHolder: text('emailAddress'),
        autoComplete: 'username',
        value: viewConfig.email ?? '',
        disabled: mode === 'acLogin',
      });
      this.emailField.addListener('blur', () => {
        viewConfig.email = this.emailField?.getValue();
      });
    }
    this.passwordField = TextField.create({
      name: 'password',
      inputType: 'password',
      placeHolder: text(mode === 'passwordReset' ? 'settings.profile.password.new.placeholder' : 'password'),
      autoComplete: setsPassword(mode) ? 'new-password' : 'current-password',
      value: viewConfig.password ?? '',
      listeners: { keyup: keep('password'), change: keep('password') },
    });
    this.passwordField.addListener('action', () => this.onLoginButtonPressed());
    if (setsPassword(mode)) {
      this.repeatField = TextField.create({
        name: 'passwordRepeat',
        inputType: 'password',
        placeHolder: text('passwordRepeat'),
        autoComplete: 'new-password',
        value: viewConfig.passwordRepeat ?? '',
        listeners: { keyup: keep('passwordRepeat'), change: keep('passwordRepeat') },
      });
      this.repeatField.addListener('action', () => this.onLoginButtonPressed());
    }
    const fields = [this.emailField, this.passwordField, this.repeatField, this.createRememberField()];
    return FieldSet.create({ items: fields.filter((field) => field !== undefined) });
  }

  private createRememberField(): CheckboxField | undefined {
    if (device.deviceReady || this.mode === 'passwordReset') return undefined;
    this.viewConfig.rememberPassword = false;
    return CheckboxField.create({
      label: text('login.remember.password.label'),
      listeners: {
        change: (_field, checked) => {
          this.viewConfig.rememberPassword = checked;
        },
      },
    });
  }

  private createSubmitButton(): Button {
    const keys: Record<EntryMode, string> = {
      signIn: 'login',
      acLogin: 'login',
      signOn: 'signup',
      passwordReset: 'settings.profile.password.forgot.button.save',
    };
    return Button.create({
      text: text(keys[this.mode]),
      ui: 'confirm',
      cls: 'kv-button-big',
      handler: () => this.onLoginButtonPressed(),
    });
  }

  // ------------------------------------------------------------------------------------------------ sending

  onLoginButtonPressed(): void {
    this.viewConfig.password = this.passwordField.getValue();
    if (this.emailField) this.viewConfig.email = this.emailField.getValue();
    if (this.validateInput()) this.onSubmitAction();
  }

  validateInput(): boolean {
    const mistake = findMistake(this.viewConfig);
    if (!mistake) return true;
    if (mistake.clearsPasswords) this.clearPasswords();
    alert({ title: text(mistake.title), msg: text(mistake.msg), ui: 'decline' });
    return false;
  }

  clearPasswords(): void {
    Object.assign(this.viewConfig, { password: '', passwordRepeat: '' });
    this.passwordField.setValue('');
    this.repeatField?.setValue('');
  }

  /** `isRemembered`: the password is the credential that the phone keeps. */
  onSubmitAction(isRemembered = false): void {
    const { email, password: pw } = this.viewConfig;
    const params = setsPassword(this.mode)
      ? { action: 'add', email, pw }
      : { action: 'weblogin', email, pw, enc: isRemembered };
    this.setWaiting(true);
    this.send(params, (answer) => this.createAccountCallback(answer));
  }

  private createAccountCallback({ success, timeout, aid }: AccountAnswer): void {
    if (!success) {
      this.later(timeout ? timeout * 1000 : FAILURE_PAUSE, () => this.showFailure());
    } else if (setsPassword(this.mode)) {
      this.showConfirmation();
    } else {
      this.setWaiting(false);
      this.setWaiting(true, true);
      this.loadAccount(aid as string);
    }
  }

  private showFailure(): void {
    this.setWaiting(false);
    alert({ title: text('login.failed.title'), msg: text('login.failed.msg'), ui: 'decline' });
  }

  private loadAccount(aid: string): void {
    const { email = '', rememberPassword = false } = this.viewConfig;
    this.send({ action: 'init', langVersion: AppRes.langVersion, email }, (answer) => {
      if (!answer.success) {
        this.showFailure();
        return;
      }
      activateAccount({ aid, uid: email, authBy: USER_IDENTIFICATION_WEB, remember: rememberPassword });
      dispatch({ controller: 'controllerOfflineStore', action: 'initStore', data: answer });
      if (answer.config?.lang) setAppLanguage(answer.config.lang);
      lookup('TreeStore').initTree(answer.sync, () =>
        dispatch({ controller: 'startApp', action: 'startApp', anim: { type: 'cube', direction: 'left' } }),
      );
    });
  }

  private showConfirmation(): void {
    this.setWaiting(false);
    if (App.config.appStatus !== 2) setAppStatus(1);
    const {
      password: _secret,
      passwordRepeat: _too,
      activeElement: _place,
      ac: _accounts,
      acUsers: _users,
      ...form
    } = this.viewConfig;
    StoreLocalStorage.setItem('vexa.com.app.config', form);
    const isInApp = this.viewName === 'panelPasswordResetAppContainer';
    dispatch({
      controller: 'controllerViews',
      action: 'showView',
      view: isInApp ? 'panelConfirmationAppContainer' : 'panelConfirmation',
      anim: slideLeft,
      config: { viewConfig: this.viewConfig },
      history: { view: this.viewName, config: { viewConfig: this.viewConfig } },
    });
  }

  // ------------------------------------------------------------------------------------------- other ways on

  signUp(viewConfig: EntryForm): void {
    dispatch({
      controller: 'controllerViews',
      action: 'showView',
      view: viewConfig.mode === 'acLogin' ? 'panelAcLogin' : 'panelPasswordReset',
      anim: slideLeft,
      config: { viewConfig },
      history: { view: this.viewName, config: { viewConfig: this.viewConfig } },
    });
  }

  private resetPassword(): void {
    if (this.emailField) this.viewConfig.email = this.emailField.getValue();
    this.signUp({ mode: 'passwordReset', email: this.viewConfig.email, emailFieldVisible: this.mode !== 'acLogin' });
  }

  private removeRememberedAccount(): void {
    const accounts = StoreLocalStorage.getItem<RememberedAccount[]>(ACCOUNTS) ?? [];
    const ac = accounts.filter(({ uid }) => uid !== this.viewConfig.email);
    StoreLocalStorage.setItem(ACCOUNTS, ac);
    lookup('StoreViewHistory').applyToViewConfig({ ac, acUsers: undefined });
    this.onBackAction();
  }

  private showLicence(): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'eula',
      callbackFunction: ({ data }: ClientAnswer & LicenceAnswer) =>
        dispatch({
          controller: 'controllerInstructions',
          action: 'showMessages',
          messages: {
            title: { text: text('eula') },
            text: cleanMarkup(data ?? ''),
            hideOnMaskTap: false,
            cls: 'hideScrollBar darkTransparent',
          },
        }),
    });
  }
}

function createLink(key: string, handler: () => void): Button {
  return Button.create({ text: text(key), ui: 'plain', cls: 'entryLink', handler });
}

for (const name of ['panelWelcomeWeb', 'panelAcLogin', 'panelPasswordReset', 'panelPasswordResetAppContainer']) {
  registerView(name, ViewWelcomeWeb);
}
