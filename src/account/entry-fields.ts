/*
 * Builds the input fields of an entry form and keeps them in step with the EntryForm object handed
 * in. The mode decides which fields exist: a second password where one is being set, and no check
 * box on a device or for a reset. Passwords and the check box write to the form as they change,
 * whereas the address is stored when its field is left. read() therefore picks up whatever no
 * event has reported.
 */
import type { Component } from '../base/component.ts';
import { device } from '../core/device/device.ts';
import { text } from '../core/texts.ts';
import { CheckboxField } from '../toolkit/checkbox.ts';
import { TextField } from '../toolkit/text-field.ts';
import { type EntryForm, setsPassword } from './entry-form.ts';

/** Where somebody who wants in types his address and password. What he types goes into the form's memory. */
export class EntryFields {
  private readonly email?: TextField;
  private readonly password: TextField;
  private readonly repeat?: TextField;
  private readonly remember?: CheckboxField;

  constructor(
    private readonly form: EntryForm,
    /** The user has pressed Enter in the last field. */
    submit: () => void,
  ) {
    const { mode, emailFieldVisible } = form;
    this.password = this.createPassword(
      'password',
      mode === 'passwordReset' ? 'settings.profile.password.new.placeholder' : 'password',
    );
    if (setsPassword(mode)) {
      this.repeat = this.createPassword('passwordRepeat', 'passwordRepeat');
      this.repeat.addListener('action', submit);
    }
    // The listener looks for the repetition only when Enter is pressed: with a second field the
    // focus moves there, without one the form is submitted.
    this.password.addListener('action', () => (this.repeat ? this.repeat.focus() : submit()));
    // Only an explicit false leaves the address out; undefined shows the field.
    if (emailFieldVisible !== false) this.email = this.createEmail();
    this.remember = this.createRemember();
  }

  get components(): Component[] {
    // This is the order of the fields on the screen, which differs from the order in which the
    // constructor creates them.
    return [this.email, this.password, this.repeat, this.remember].filter((field) => field !== undefined);
  }

  private createEmail(): TextField {
    const field = TextField.create({
      name: 'email',
      inputType: 'email',
      placeHolder: text('emailAddress'),
      autoComplete: 'username',
      value: this.form.email ?? '',
      disabled: this.form.mode === 'acLogin',
    });
    field.addListener({ blur: () => this.readEmail(), action: () => this.password.focus() });
    return field;
  }

  private createPassword(name: 'password' | 'passwordRepeat', placeHolder: string): TextField {
    const { form } = this;
    const field = TextField.create({
      name,
      inputType: 'password',
      placeHolder: text(placeHolder),
      autoComplete: setsPassword(form.mode) ? 'new-password' : 'current-password',
      value: form[name] ?? '',
    });
    const keep = (): void => {
      form[name] = field.getValue();
    };
    field.addListener({ keyup: keep, change: keep });
    return field;
  }

  /** Only a browser can be somebody else's. */
  private createRemember(): CheckboxField | undefined {
    const { form } = this;
    // On a device this becomes true without asking, since no check box follows. In a browser a
    // missing value becomes false.
    form.rememberPassword = device.deviceReady || Boolean(form.rememberPassword);
    if (device.deviceReady || form.mode === 'passwordReset') return undefined;
    const field = CheckboxField.create({
      label: text('login.remember.password.label'),
      checked: form.rememberPassword,
    });
    field.addListener('change', (_field, checked) => {
      form.rememberPassword = checked;
    });
    return field;
  }

  /** Takes over what stands in the fields; a browser may have filled them in by itself. */
  read(): void {
    this.form.password = this.password.getValue();
    this.readEmail();
  }

  readEmail(): void {
    if (this.email) this.form.email = this.email.getValue();
  }

  setEmail(email: string): void {
    // Changes the field alone; form.email follows when the field is left or read.
    this.email?.setValue(email);
  }

  clearPasswords(): void {
    // The form has to be emptied too, because it outlives the fields and would fill new ones with
    // the old passwords.
    Object.assign(this.form, { password: '', passwordRepeat: '' });
    this.password.setValue('');
    this.repeat?.setValue('');
  }
}
