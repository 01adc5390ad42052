/*
 * Checks the rules for addresses, passwords and confirmation codes with tables of input and
 * expected result.
 */
import { expect, it } from 'vitest';
import { type EntryMode, findMistake, isConfirmationCode } from './entry-form.ts';

// The columns are mode, address, password, repetition, message key and whether the passwords are
// cleared. Two undefined mean that no mistake is found, as for signing in with an empty password,
// which only the modes that set one look at.
it.each<[EntryMode, string, string, string, string | undefined, boolean | undefined]>([
  ['signIn', 'mia@example.org', '', '', undefined, undefined],
  ['signIn', 'mia@example', 'x', '', 'create.account.email.error.text', false],
  ['signIn', 'mia+1@example.org', 'x', '', 'create.account.email.error.text', false],
  ['signIn', ' mia@example.org', 'x', '', 'create.account.email.error.text', false],
  ['signOn', 'mia@sub.example.org', 'abcd', 'abcd', undefined, undefined],
  ['signOn', 'mia@example.org', 'abcd', 'abce', 'create.account.email.match.error.msg', true],
  ['passwordReset', 'mia@example.org', 'abc', 'abc', 'create.account.email.length.error.msg', true],
])('%s with "%s", "%s", "%s"', (mode, email, password, passwordRepeat, msg, clearsPasswords) => {
  const mistake = findMistake({ mode, email, password, passwordRepeat });
  expect([mistake?.msg, mistake?.clearsPasswords]).toEqual([msg, clearsPasswords]);
});

it('takes three digits as a code and nothing else', () => {
  // Leading zeros count, so "007" passes; "1 2" has the right length and fails for its blank.
  expect(['007', '12', '1234', '12a', '1 2'].map(isConfirmationCode)).toEqual([true, false, false, false, false]);
});
