/*
 * Runs one panel under four view names, with `viewConfig.mode` deciding which rows, links and
 * requests it uses. Before the form appears, remembered accounts may be looked up, and
 * `onViewReady` runs again after that. Submitting reads the fields into `viewConfig`, checks them
 * and sends them; the answer leads to a message, to the confirmation screen or to `loadAccount`.
 * That last path sends a second request, fills the stores and starts the app. `viewConfig` is the
 * state that all these steps share, so the fields have to be read before it is checked or passed
 * on.
 */
import './log-in-screen.css';
import { Button } from '../base/button.ts';
import { now } from '../base/clock.ts';
import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { cleanMarkup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { activateAccount, setAppStatus } from '../core/app-status.ts';
import { device } from '../core/device/device.ts';
import { borrowLanguage } from '../core/language.ts';
import { writeTimeUntil } from '../core/lengths.ts';
import type { AccountAnswer, LicenceAnswer, RememberedUser } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { AppRes, text, textMarkup } from '../core/texts.ts';
import { tellUnanswered } from '../core/unanswered.ts';
import { sendEventTracking } from '../core/usage.ts';
import { User } from '../model/user.ts';
import { forgetAccount, getAccounts, type RememberedAccount, storeAccounts } from '../net/remembered-accounts.ts';
import { type ClientAnswer, isAnswered, type Params } from '../net/request.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { ClickableText } from '../toolkit/clickable-text.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { TextSpacer } from '../toolkit/text-spacer.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { EntryFields } from './entry-fields.ts';
import { type EntryForm, type EntryMode, findMistake, setsPassword } from './entry-form.ts';
import { LOG_IN_TIMEOUT } from './log-in-timeout.ts';

/**
 * Four names lead to the same class, so code that must tell them apart asks for `viewName` or the
 * mode.
 */
declare module '../base/views.ts' {
  interface Views {
    panelWelcomeWeb: ViewWelcomeWeb;
    panelAcLogin: ViewWelcomeWeb;
    panelPasswordReset: ViewWelcomeWeb;
    panelPasswordResetAppContainer: ViewWelcomeWeb;
  }
}

const USER_IDENTIFICATION_WEB = 2;
/**
 * In milliseconds. It applies when a failed answer names no `timeout`, or one of 0.
 */
const FAILURE_PAUSE = 5000;

interface LogInConfig extends EntryForm {
  /** The accounts remembered on this device, and what the service says of them. */
  ac?: RememberedAccount[];
  /**
   * Undefined means that the service hasn't been asked yet. An empty list counts as an answer and
   * isn't asked for again.
   */
  acUsers?: (RememberedUser & { aid?: string })[];
}

/**
 * The `Record` makes the compiler demand a text for a mode that is added to `EntryMode`.
 */
const SUBMIT_TEXTS: Record<EntryMode, string> = {
  signIn: 'login',
  acLogin: 'login',
  signOn: 'signup',
  passwordReset: 'settings.profile.password.forgot.button.save',
};

/** Every way into an account: logging in, also into a remembered one, signing up, and setting a new password. */
export class ViewWelcomeWeb extends Panel {
  override cls = 'background_nomask entryScreen';
  override scroll = 'vertical' as const;
  override backgroundNoForm = true;
  /**
   * The waiting state is ended by hand here, as it has to last through the pause after a failure
   * and through the second request of a login.
   */
  override autoRemoveWaiting = false;
  /**
   * `declare` narrows the type without creating a field, which could otherwise overwrite the value
   * set by the base class.
   */
  declare viewConfig: Panel['viewConfig'] & LogInConfig;
  /**
   * Set in `createForm`. While the remembered accounts are being loaded there are no fields yet.
   */
  private fields!: EntryFields;

  protected override initComponent(): void {
    super.initComponent();
    // An explicit false alone makes the background opaque; a missing value counts as transparent.
    this.addCls(this.viewConfig.transparent === false ? '' : 'transparentBackground');
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: text('app.name'),
        titleBottom: text(this.mode === 'passwordReset' ? 'settings.profile.change.password' : 'logon'),
      }),
    );
  }

  override initComponentContent(): void {
    sendEventTracking({ page: 'browserLogin' });
    super.initComponentContent();
  }

  private get mode(): EntryMode {
    return this.viewConfig.mode;
  }

  /**
   * May run twice: `loadUsers` calls it again after changing `viewConfig`. The early return keeps
   * the base class from being told that the view is ready before the form exists.
   */
  override onViewReady(): void {
    const { ac, acUsers } = this.viewConfig;
    if (this.mode !== 'passwordReset' && ac?.length && !acUsers) {
      this.loadUsers(ac);
      return;
    }
    // A panel that already has its form keeps it, together with what was typed.
    if (this.items.length === 0) this.add(this.createForm());
    super.onViewReady();
    this.setWaiting(false);
  }

  /** Names and pictures of the remembered accounts come from the service. Without them the form stands alone. */
  private loadUsers(accounts: RememberedAccount[]): void {
    // The service gets the `uid` of the accounts and nothing else; the `aid` stays here and is
    // joined to the answer below.
    let asked: string;
    try {
      asked = JSON.stringify(accounts.map(({ uid }) => ({ uid })));
    } catch {
      // A list that can't be read, for instance with a null entry, is dropped from the storage as
      // well, or it would fail again next time. With `ac` undefined the next call goes straight to
      // the form.
      storeAccounts([]);
      this.viewConfig.ac = undefined;
      this.onViewReady();
      return;
    }
    this.setWaiting(true);
    this.send(
      { action: 'getUsers', ac: asked },
      ({ success, users }) => {
        // Joins a user with the local `aid` by comparing the address with the `uid`. Without a
        // match the `aid` is undefined.
        const withToken = (user: RememberedUser) => ({
          ...user,
          aid: accounts.find(({ uid }) => uid === user.email)?.aid,
        });
        // Both branches change what `onViewReady` tests: either `acUsers` is set or `ac` is gone.
        // If neither happened, it would ask the service again without end.
        if (success && users) this.viewConfig.acUsers = users.map(withToken);
        else this.viewConfig.ac = undefined;
        this.onViewReady();
      },
      false,
    );
  }

  /**
   * The common way to the account service for looking up, submitting and loading. The request
   * `init` alone gets a timeout of its own.
   */
  private send(params: Params, onAnswer: (answer: ClientAnswer & AccountAnswer) => void, resume = true): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'account',
      resume,
      timeout: params.action === 'init' ? LOG_IN_TIMEOUT : undefined,
      params: { appVersion: App.config.serverVersion, ...params },
      callbackFunction: (answer) => {
        // An answer may come after the user has left. Then the panel is gone and must not be
        // changed or open other views.
        if (!this.isDestroyed) onAnswer(answer);
      },
    });
  }

  // ----------------------------------------------------------------------------------------------- the form

  private createForm(): Container {
    const { mode } = this;
    const card = Container.create({ tag: 'form', cls: 'loginCard' });
    // A real form would be submitted by the browser, which loads a new page and loses the state of
    // the app. The data is sent by `onLoginButtonPressed` instead.
    this.listen(card.el, 'submit', (event) => event.preventDefault());
    if (mode === 'signIn' || mode === 'signOn') card.add(...this.createAccountRows());
    if (mode === 'acLogin') {
      const link = createLink('profile.remove.login', () => this.removeRememberedAccount());
      link.addCls('leftAligned');
      card.add(link);
    }
    // The fields get the same action as the button below, and `isWaiting` stops a second call
    // while the first is under way.
    this.fields = new EntryFields(this.viewConfig, () => this.onLoginButtonPressed());
    card.add(
      FieldSet.create({ items: this.fields.components }),
      Button.create({
        text: text(SUBMIT_TEXTS[mode]),
        ui: 'confirm',
        cls: 'kv-button-big',
        handler: () => this.onLoginButtonPressed(),
      }),
    );
    // Where a new password is being set anyway, there is no link for a forgotten one.
    if (!setsPassword(mode)) card.add(createLink('settings.profile.password.forgot.link', () => this.resetPassword()));
    if (mode === 'signOn') card.add(createLink('signUp.legal.info', () => this.showLicence()));
    return card;
  }

  private createAccountRows(): Component[] {
    const users = this.viewConfig.acUsers ?? [];
    // Without users the word "or" is left out too, as there would be nothing above it.
    if (users.length === 0) return [];
    const rows = users.map((user) =>
      TextFieldOption.create({
        label: user.name || user.email,
        hasNarrow: true,
        autoRemoveClick: true,
        image: { img: new User(undefined, user.name, user.pic).getPicture(), cls: 'user' },
        handler: () => this.onAccountTapped(user),
      }),
    );
    return [FieldSet.create({ items: rows }), TextSpacer.create({ text: text('or') })];
  }

  /** A phone keeps the credential and needs no password. */
  private onAccountTapped({ email, aid }: { email: string; aid?: string }): void {
    // In a browser the tap opens a form for this one account, where the password is typed. On a
    // device it submits at once.
    if (!device.deviceReady) {
      this.signUp({ mode: 'acLogin', email });
      return;
    }
    this.fields.setEmail(email);
    // The `aid` takes the place of the password, and `true` in the next line tells the service so
    // by way of `enc`. The check of the input is skipped, since nothing was typed.
    Object.assign(this.viewConfig, { email, password: aid });
    this.onSubmitAction(true);
  }

  // ------------------------------------------------------------------------------------------------ sending

  onLoginButtonPressed(): void {
    if (this.isWaiting) return;
    // Has to come before the check, which looks at `viewConfig` and not at the fields.
    this.fields.read();
    if (this.validateInput()) this.onSubmitAction();
  }

  validateInput(): boolean {
    // No mistake found means valid. Otherwise the message is shown here, so the caller has nothing
    // more to do than stop.
    const mistake = findMistake(this.viewConfig);
    if (!mistake) return true;
    if (mistake.clearsPasswords) this.fields.clearPasswords();
    alert({ title: text(mistake.title), msg: text(mistake.msg), ui: 'decline' });
    return false;
  }

  /** `isRemembered`: the password is the credential that the phone keeps. */
  onSubmitAction(isRemembered = false): void {
    const { email, password: pw } = this.viewConfig;
    // Modes that set a password send `add` with the language; the others send `weblogin`. `enc` is
    // true just for a tapped account on a device.
    const params = setsPassword(this.mode)
      ? { action: 'add', email, pw, langCode: AppRes.langCode }
      : { action: 'weblogin', email, pw, enc: isRemembered };
    this.setWaiting(true);
    this.send(params, (answer) => this.createAccountCallback(answer));
  }

  private createAccountCallback(answer: ClientAnswer & AccountAnswer): void {
    const { success, timeout, aid, nextCode, hasCode } = answer;
    // The order matters. A request without an answer says nothing about the password, so it is
    // sorted out first. `nextCode` comes before `success`, or a limit on codes could be shown as a
    // failed login.
    if (!isAnswered(answer)) {
      this.onUnanswered();
    } else if (nextCode) {
      this.tellNextCode(nextCode, hasCode);
    } else if (!success) {
      // `timeout` is in seconds: 3 becomes 3000 ms, and without it the pause is 5000 ms. The panel
      // goes on waiting meanwhile, so the button does nothing until the message appears.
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

  /** After so many codes for one address, the last one has to do. It confirms the password that was typed for it. */
  private tellNextCode(seconds: number, hasCode = false): void {
    this.setWaiting(false);
    // Works on a copy without passwords, as the code belongs to the password typed earlier and not
    // to the one in the form now. `viewConfig` itself keeps its values.
    if (hasCode) this.showConfirmation({ ...this.viewConfig, password: undefined, passwordRepeat: undefined });
    // The service sends a span and the message names its end: 120 seconds become the current time
    // plus 120000 ms.
    const time = writeTimeUntil(new Date(now() + seconds * 1000));
    const msg = hasCode ? 'create.account.tooManyCodes.hasCode.text' : 'create.account.tooManyCodes.text';
    alert({ title: text('create.account.tooManyCodes.title'), msg: text(msg, [time]), ui: 'decline' });
  }

  private onUnanswered(): void {
    this.setWaiting(false);
    tellUnanswered();
  }

  private loadAccount(aid: string): void {
    const { email: uid = '', rememberPassword: remember = false } = this.viewConfig;
    // Where the page keeps no cookie, this request has to say itself who has logged in.
    Object.assign(App.config, { aid, uid, autoLogin: false });
    this.send({ action: 'init', langVersion: AppRes.langVersion, email: uid }, (answer) => {
      // The identity was put into the configuration before the request, so a failure has to take
      // it out again. Otherwise later requests would go out under an account that never got
      // loaded.
      if (!answer.success) {
        Object.assign(App.config, { aid: undefined, uid: undefined });
        if (isAnswered(answer)) this.showFailure();
        else this.onUnanswered();
        return;
      }
      // Who has left the page before he gave his name is asked for it now.
      const newUser = answer.sync?.data.some(({ code, object }) => code === 0 && object.name === '');
      // From here on the login counts. The stores are filled first, then the language is taken
      // over, then the tree is built. `newUser` is undefined if the answer has no `sync`.
      activateAccount({ aid, uid, authBy: USER_IDENTIFICATION_WEB, remember, newUser });
      dispatch({ controller: 'controllerOfflineStore', action: 'initStore', data: answer });
      if (answer.config?.lang) borrowLanguage(answer.config.lang);
      // The start waits for the callback of `initTree`, so that the app doesn't open before its
      // tree is ready.
      lookup('TreeStore').initTree(answer.sync, () =>
        dispatch({ controller: 'startApp', action: 'startApp', anim: { type: 'cube', direction: 'left' } }),
      );
    });
  }

  private showConfirmation(viewConfig = this.viewConfig): void {
    this.setWaiting(false);
    // A status of 2 is kept; any other becomes 1.
    if (App.config.appStatus !== 2) setAppStatus(1);
    // Neither password nor code: after a restart the user types them again.
    const { mode, email, rememberPassword, inAppChange } = viewConfig;
    // Four named fields are picked rather than the whole object stored, so a field added to
    // `viewConfig` later isn't written by accident. The next view still gets the complete object.
    StoreLocalStorage.setItem('vexa.com.app.config', { mode, email, rememberPassword, inAppChange });
    const isInApp = this.viewName === 'panelPasswordResetAppContainer';
    openView(isInApp ? 'panelConfirmationAppContainer' : 'panelConfirmation', viewConfig);
  }

  // ------------------------------------------------------------------------------------------- other ways on

  signUp(viewConfig: EntryForm): void {
    // Modes other than `acLogin` open the view for resetting a password.
    openView(viewConfig.mode === 'acLogin' ? 'panelAcLogin' : 'panelPasswordReset', viewConfig);
  }

  private resetPassword(): void {
    // Takes over the address typed so far, so that it needn't be typed again. For a remembered
    // account the address is fixed, and its field stays hidden in the next view.
    this.fields.readEmail();
    this.signUp({ mode: 'passwordReset', email: this.viewConfig.email, emailFieldVisible: this.mode !== 'acLogin' });
  }

  private removeRememberedAccount(): void {
    forgetAccount(this.viewConfig.email);
    // The earlier view would otherwise come back with its old list. Clearing `acUsers` makes its
    // `onViewReady` ask the service again for the accounts that are left.
    lookup('StoreViewHistory').applyToViewConfig({ ac: getAccounts(), acUsers: undefined });
    this.onBackAction();
  }

  private showLicence(): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'eula',
      params: { langCode: AppRes.langCode },
      // The licence arrives as markup and passes through `cleanMarkup` before it is shown. An
      // answer without data gives an empty text.
      callbackFunction: ({ data }: ClientAnswer & LicenceAnswer) =>
        dispatch({
          controller: 'controllerInstructions',
          action: 'showMessages',
          messages: {
            title: { text: text('eula') },
            text: cleanMarkup(data ?? ''),
            hideOnMaskTap: false,
          },
        }),
    });
  }
}

function createLink(key: string, action: () => void): ClickableText {
  return ClickableText.create({ html: textMarkup(key), functions: [action] });
}

// The names are bound when the module is loaded, so it has to be imported before one of them is
// opened.
registerView('panelWelcomeWeb', ViewWelcomeWeb);
registerView('panelAcLogin', ViewWelcomeWeb);
registerView('panelPasswordReset', ViewWelcomeWeb);
registerView('panelPasswordResetAppContainer', ViewWelcomeWeb);
