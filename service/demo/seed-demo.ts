import { addUser, findUser, PREVIEW_USER } from '../accounts.ts';
import type { Service } from '../service.ts';

/** The members of the demonstration household. They all have the demonstration's password. */
export const household = [
  { name: 'Mia Sommer', email: 'mia@example.org' },
  { name: 'Anna Berger', email: 'anna@example.org' },
  { name: 'Ben Lindner', email: 'ben@example.org' },
];

/** Fills a new database with the demonstration: all of it or, when the service is killed meanwhile, nothing. */
export async function seedDemo({ db, passwords, settings }: Service): Promise<void> {
  const password = await passwords.hash(settings.demonstrationPassword);
  db.change(() => {
    for (const member of household) addUser(db, { ...member, password, langCode: 1 });
    addUser(db, { userCode: PREVIEW_USER, name: 'Korvalta', email: settings.previewEmail, password, langCode: 1 });
  });
}

/** The address to try Korvalta with, while the demonstration is there and has its first password. */
export async function demoLogIn({ db, passwords, settings }: Service): Promise<string | undefined> {
  const { email } = household[0]!;
  const user = findUser(db, email);
  return user && (await passwords.isRight(settings.demonstrationPassword, user.password)) ? email : undefined;
}
