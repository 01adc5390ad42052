import { CODE_DIGITS, SHORTEST_PASSWORD } from '../core/text-lengths.ts';

/** What somebody wants who isn't in yet. */
export type EntryMode = 'signIn' | 'signOn' | 'acLogin' | 'passwordReset';

/** The form's memory. It lies in the view configuration, so that going back finds the form as it was left. */
export interface EntryForm {
  mode: EntryMode;
  email?: string;
  password?: string;
  passwordRepeat?: string;
  /** The log-in survives the end of the page. */
  rememberPassword?: boolean;
  /** false: the address is known already. */
  emailFieldVisible?: boolean;
  /** A logged-in user changes the password. */
  inAppChange?: boolean;
  /** false: the form has a ground of its own. */
  transparent?: boolean;
  confirmationCode?: string;
}

const ADDRESS = /^[a-zA-Z0-9_.-]+@(?:[a-zA-Z0-9-]+\.)+[a-zA-Z0-9]{2,}$/;

/** The text keys of a mistake. */
export interface EntryMistake {
  title: string;
  msg: string;
  /** The passwords have to be typed again. */
  clearsPasswords: boolean;
}

export function setsPassword(mode: EntryMode): boolean {
  return mode === 'signOn' || mode === 'passwordReset';
}

export function findMistake({
  mode,
  email = '',
  password = '',
  passwordRepeat = '',
}: EntryForm): EntryMistake | undefined {
  if (!ADDRESS.test(email)) {
    return {
      title: 'create.account.email.error.title',
      msg: 'create.account.email.error.text',
      clearsPasswords: false,
    };
  }
  if (!setsPassword(mode)) return undefined;
  const title = 'create.account.email.match.error.title';
  if (password !== passwordRepeat) return { title, msg: 'create.account.email.match.error.msg', clearsPasswords: true };
  if (password.length >= SHORTEST_PASSWORD) return undefined;
  return { title, msg: 'create.account.email.length.error.msg', clearsPasswords: true };
}

export function isConfirmationCode(code: string): boolean {
  return code.length === CODE_DIGITS && /^\d+$/.test(code);
}
