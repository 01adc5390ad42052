/*
 * Takes a mailed confirmation code, sends it together with the password and ends either a sign-up
 * or a change of password. The view config doubles as the working form: code and password are
 * written into it first, then checked and sent from there. A submission runs through
 * onConfirmationInput, validateInput and onSubmitAction, and its answer comes back to onAnswer,
 * which chooses one outcome. The waiting state begins with the sending and blocks another
 * submission while it lasts.
 */
import './log-in-screen.css';
import './confirmation.css';
import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { activateAccount, setAppStatus } from '../core/app-status.ts';
import { device } from '../core/device/device.ts';
import { borrowLanguage } from '../core/language.ts';
import { toLatinDigits } from '../core/number-format.ts';
import type { AccountAnswer } from '../core/protocol.ts';
import { CODE_DIGITS } from '../core/text-lengths.ts';
import { AppRes, text, textMarkup, writeOfApp } from '../core/texts.ts';
import { tellUnanswered } from '../core/unanswered.ts';
import { sendEventTracking } from '../core/usage.ts';
import { type ClientAnswer, isAnswered } from '../net/request.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { Panel } from '../toolkit/panel.ts';
import { TextField } from '../toolkit/text-field.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { type EntryForm, isConfirmationCode } from './entry-form.ts';
import { LOG_IN_TIMEOUT } from './log-in-timeout.ts';

/**
 * Declaration merging makes the two names, which are registered for the same class at the end of
 * the file, known to the type checker.
 */
declare module '../base/views.ts' {
  interface Views {
    panelConfirmation: ViewConfirmation;
    panelConfirmationAppContainer: ViewConfirmation;
  }
}

/**
 * In milliseconds. The form keeps waiting for this long after a refused code or password, so it
 * sends at most one wrong guess in five seconds.
 */
const WRONG_CODE_PAUSE = 5000;

/** The keys of title and text. */
const MISTAKES = {
  noCode: ['create.account.confirmation.wrongCode.title', 'create.account.confirmation.wrongCode.text'],
  noPassword: ['create.account.email.match.error.title', 'create.account.confirmation.noPassword.text'],
  code: [
    'create.account.confirmation.wrongCode.submitted.title',
    'create.account.confirmation.wrongCode.submitted.text',
  ],
  password: ['create.account.email.match.error.title', 'create.account.confirmation.wrongPassword.text'],
  codeOrPassword: ['login.failed.title', 'create.account.confirmation.codeOrPassword.text'],
} as const;

/** Takes the code that was sent by mail and completes a sign-up or a new password. */
export class ViewConfirmation extends Panel {
  override cls = 'background_nomask transparentBackground entryScreen';
  override scroll = 'vertical' as const;
  override backgroundNoForm = true;
  /**
   * Only narrows the type. Without "declare", the class could get a field of its own that resets
   * what the base class has stored.
   */
  declare viewConfig: Panel['viewConfig'] & EntryForm;
  private fields!: FieldSet;
  private code!: TextField;
  /**
   * Exists only if the form came without a password or the server has refused it. From then on
   * submit reads the password from here.
   */
  private password?: TextField;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: writeOfApp('account'),
        titleBottom: text('confirmation'),
      }),
    );
  }

  override initComponentContent(): void {
    // A code that came with the config is dropped, because the field starts empty as well.
    this.viewConfig.confirmationCode = '';
    this.add(this.createForm());
    sendEventTracking({ page: 'appConfirmAccount' });
    super.initComponentContent();
  }

  private createForm(): Container {
    // The code stays a string throughout, so leading zeros as in 007 survive. The placeholder
    // shows one dash for each digit: three digits would give "- - -" after the trim.
    this.code = TextField.create({
      name: 'code',
      cls: 'confirmationCode',
      inputType: 'tel',
      maxLength: CODE_DIGITS,
      placeHolder: ' -'.repeat(CODE_DIGITS).trim(),
      ariaLabel: text('confirmation'),
      autoComplete: 'one-time-code',
      useClearIcon: false,
      showMaxLengthIndicator: false,
    });
    this.code.addListener('action', () => this.submit());
    this.fields = FieldSet.create({ items: [this.code] });
    // Has to follow the creation of the field set, to which askForPassword adds its field.
    if (!this.viewConfig.password) this.askForPassword();
    const card = Container.create({ tag: 'form', cls: 'loginCard' });
    // Without this the browser would submit the form itself and reload the page. Sending is left
    // to the button and to the action event of the fields.
    this.listen(card.el, 'submit', (event) => event.preventDefault());
    card.add(
      createInfo(textMarkup('create.account.byemail.confirmation.info')),
      this.fields,
      Button.create({ text: text('confirm'), ui: 'confirm', cls: 'kv-button-big', handler: () => this.submit() }),
      createInfo(textMarkup('create.account.byemail.confirmation.info2', [this.viewConfig.email])),
    );
    return card;
  }

  /** After a restart, or when it is wrong, only the user knows it. */
  private askForPassword(): void {
    // Emptying both the config and the field keeps a refused password from going out again: the
    // next submit finds nothing and validateInput asks for one. A field that is already there is
    // reused, so a second refusal doesn't add another.
    this.viewConfig.password = '';
    this.password?.setValue('');
    if (this.password) return;
    this.password = TextField.create({
      name: 'password',
      inputType: 'password',
      placeHolder: text('password'),
      autoComplete: 'current-password',
    });
    this.password.addListener('action', () => this.submit());
    this.fields.add(this.password);
  }

  private submit(): void {
    // Once the field exists it outranks the config, even when it is empty.
    if (this.password) this.viewConfig.password = this.password.getValue();
    this.onConfirmationInput(this.code.getValue());
  }

  onConfirmationInput(code: string): void {
    if (this.isWaiting) return;
    // Converted before the check, since validateInput and the request both read the code from the
    // config.
    this.viewConfig.confirmationCode = toLatinDigits(code);
    if (this.validateInput()) this.onSubmitAction();
  }

  /**
   * The code is judged first, so if both are missing the message is about the code. A proper code
   * with an empty password gives noPassword.
   */
  validateInput(): boolean {
    const { confirmationCode = '', password } = this.viewConfig;
    const isCode = isConfirmationCode(confirmationCode);
    if (isCode && password) return true;
    tell(isCode ? MISTAKES.noPassword : MISTAKES.noCode);
    return false;
  }

  onSubmitAction(): void {
    const { confirmationCode, password: pw, email } = this.viewConfig;
    this.setWaiting(true);
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'account',
      resume: true,
      timeout: LOG_IN_TIMEOUT,
      params: {
        action: 'confirm',
        appVersion: App.config.serverVersion,
        confirmationCode,
        pw,
        // Finds the sign-up again when the browser has lost its cookie.
        email,
        langCode: AppRes.langCode,
        device: device.deviceReady ? device.info.name : undefined,
      },
      // The answer may arrive after the user has left the screen; then it changes nothing.
      callbackFunction: (answer) => {
        if (!this.isDestroyed) this.onAnswer(answer);
      },
    });
  }

  /**
   * The order of the branches matters. A changed password leads to a log-out before the normal
   * entry is considered, and a request without an answer is sorted out before the last branch,
   * which would otherwise blame the user's input for a lost connection.
   */
  private onAnswer(answer: ClientAnswer & AccountAnswer): void {
    const { success, status, count } = answer;
    if (success && this.viewConfig.inAppChange)
      dispatch({ controller: 'controllerApp', action: 'logout', forced: true, callback: tellPasswordChanged });
    else if (success) this.enter(answer);
    else if (status === 'invalid') this.giveUp(count);
    else if (!isAnswered(answer)) {
      this.setWaiting(false);
      tellUnanswered();
    } else {
      // The waiting state is lifted only after the pause, together with the message.
      this.later(WRONG_CODE_PAUSE, () => {
        this.setWaiting(false);
        // Without a status the code alone is blamed and the password is kept. With the status
        // "password", for example, the password is asked for again and the matching message is
        // shown.
        if (status) this.askForPassword();
        tell(MISTAKES[status ?? 'code']);
      });
    }
  }

  /**
   * The account is activated before the tree is loaded, and the app starts only in the callback of
   * initTree. The form stays blocked until then.
   */
  private enter({ aid = '', newUser = false, sync, config }: AccountAnswer): void {
    const { email: uid = '', rememberPassword = false } = this.viewConfig;
    // On a device the account is remembered whatever the form says; a browser follows the user's
    // choice, and no choice means no.
    const remember = device.deviceReady || rememberPassword;
    activateAccount({ aid, uid, authBy: App.config.authenticateBy, remember, newUser });
    if (config?.lang) borrowLanguage(config.lang);
    lookup('TreeStore').initTree(sync, () => {
      dispatch({ controller: 'startApp', action: 'startApp', anim: { type: 'cube', direction: 'left' }, newUser });
      this.setWaiting(false);
    });
  }

  private giveUp(count?: number): void {
    this.setWaiting(false);
    this.onBackAction('', true);
    // Only a sign-up falls back to status 0. Somebody who changes the password while logged in
    // keeps the status he has.
    if (!this.viewConfig.inAppChange) setAppStatus(0);
    // A count of 3 selects the text about invalid codes and is filled into it; a missing count or
    // 0 selects the one about expiry.
    const msg = count ? 'create.account.confirmation.invalid.text' : 'create.account.confirmation.expired.text';
    alert({ title: text('create.account.confirmation.invalid.title'), msg: text(msg, [count]), ui: 'decline' });
  }
}

function tell([title, msg]: readonly [string, string]): void {
  alert({ title: text(title), msg: text(msg), ui: 'decline' });
}

/** Otherwise nothing would say why one has to log in again. */
function tellPasswordChanged(): void {
  alert({
    title: text('settings.profile.change.password'),
    msg: text('settings.profile.password.changed.msg'),
    ui: 'confirm',
  });
}

function createInfo(html: Component['html']): Component {
  return Component.create({ cls: 'entryInfo', html });
}

registerView('panelConfirmation', ViewConfirmation);
registerView('panelConfirmationAppContainer', ViewConfirmation);
