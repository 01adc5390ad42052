import type { Answer, LanguageAnswer, UserDataAnswer } from '../../src/core/protocol.ts';
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { getUser } from '../accounts.ts';
import { Refused, type UserCall } from '../calls.ts';
import { showPerson } from '../items/members.ts';
import { userPath } from '../path.ts';
import { userSettings } from '../people.ts';
import { readCropInfo } from '../pictures.ts';
import { isPreview, keepPreview } from '../preview-account.ts';
import { rankSharing } from '../sharing-performance.ts';
import { language, toLanguageCode } from '../texts.ts';

/** What users change about themselves. */
export default userPath('userData', {
  insert,
  config,
  changeLang,
  position,
  addPicture,
  // There is one picture, so there is nothing to choose.
  setDisplayPicture: () => ({ success: true }),
  setDemo,
  statistics,
});

/** The name is only sent when it is another one. */
function insert({ params, service: { db }, user }: UserCall): Answer {
  if (!params.has('name')) return { success: true };
  const name = params.text('name').trim();
  if (name === '' || name.length > MOST_LETTERS.userName) throw new Refused();
  keepPreview(user);
  db.change((rev) => {
    db.run('UPDATE users SET name = ?, rev = ? WHERE userCode = ?', name, rev, user.userCode);
    showPerson(db, user.userCode);
  });
  return { success: true };
}

/** Without a value, the client decides by itself again. */
function config({ params, service: { db }, user }: UserCall): Answer {
  const name = params.text('config');
  const text = params.value('value');
  const allowed = Object.hasOwn(userSettings, name) ? userSettings[name]! : [];
  const value = allowed.find((choice) => String(choice) === text);
  if (allowed.length === 0 || (text !== undefined && value === undefined)) throw new Refused();
  // Whoever comes to the preview account next finds it as it was.
  if (isPreview(user)) return { success: true };
  const settings = JSON.stringify({ ...JSON.parse(user.settings), [name]: value });
  db.change((rev) =>
    db.run('UPDATE users SET settings = ?, settingsRev = ? WHERE userCode = ?', settings, rev, user.userCode),
  );
  return { success: true };
}

function changeLang({ params, service: { db }, user }: UserCall): LanguageAnswer {
  const langCode = toLanguageCode(params.number('langCode'));
  if (!langCode) throw new Refused();
  // Everybody gets into the preview account: it goes on speaking as the page does.
  const langChosen = isPreview(user) ? 0 : 1;
  db.run('UPDATE users SET langCode = ?, langChosen = ? WHERE userCode = ?', langCode, langChosen, user.userCode);
  return { success: true, langObject: language(langCode) };
}

function position({ params, service: { db }, user }: UserCall): Answer {
  const [lat, lng] = [params.number('lat'), params.number('lng')];
  if (lat === undefined || lng === undefined || Math.abs(lat) > 90 || Math.abs(lng) > 180) throw new Refused();
  // Whoever comes to the preview account next isn't told where somebody else was.
  if (isPreview(user) || (lat === user.lat && lng === user.lng)) return { success: true };
  db.change((rev) =>
    db.run('UPDATE users SET lat = ?, lng = ?, settingsRev = ? WHERE userCode = ?', lat, lng, rev, user.userCode),
  );
  return { success: true };
}

/** Without a file, the picture is removed. */
async function addPicture({ params, file, service: { db, pictures }, user }: UserCall): Promise<Answer> {
  keepPreview(user);
  const picture = file ? await pictures.add('user', file, readCropInfo(params.json('cropInfo'))) : null;
  if (picture === undefined) throw new Refused();
  const former = db.change((rev) => {
    const { picture: stored } = getUser(db, user.userCode)!;
    db.run('UPDATE users SET picture = ?, rev = ? WHERE userCode = ?', picture, rev, user.userCode);
    showPerson(db, user.userCode);
    return stored;
  });
  pictures.remove('user', former);
  return { success: true };
}

/** Drops the sample item from the account. */
function setDemo({ service: { db }, user }: UserCall): Answer {
  if (isPreview(user)) return { success: true };
  db.change((rev) => db.run('UPDATE users SET sampleDroppedRev = ? WHERE userCode = ?', rev, user.userCode));
  return { success: true };
}

/** Super users see how others do, too. */
function statistics({ params, service: { db }, user }: UserCall): UserDataAnswer {
  const userCode = params.number('userCode') ?? user.userCode;
  if (userCode !== user.userCode && user.superUser !== 1) throw new Refused();
  return { success: true, statistics: { performanceMax: rankSharing(db, userCode) } };
}
