import { type Database, seconds } from '../database.ts';
import { demoPicture } from '../demo/pictures.ts';
import type { Pictures } from '../pictures.ts';

/** The service's own people, who share the sample item with every new account. Nobody can write to them. */
export const owner = { userCode: 193, name: 'Ines', picture: 'sample-ines.jpg' };
export const driver = { userCode: 195, name: 'Paul', picture: 'sample-paul.jpg' };
export const friend = { userCode: 196, name: 'Ruth', picture: 'sample-ruth.jpg' };
export const samplePeople = [owner, driver, friend];

export const samplePicture = 'sample-van.jpg';

/** Has the people and the pictures ready, whatever the data folder held before. */
export function prepareSample(db: Database, pictures: Pictures): void {
  pictures.put('item', samplePicture, demoPicture('van'));
  const sql =
    'INSERT OR IGNORE INTO users (userCode, name, picture, joinTime, rev, settingsRev) VALUES (?, ?, ?, ?, 0, 0)';
  for (const { userCode, name, picture } of samplePeople) {
    pictures.put('user', picture, demoPicture(`person-${name.toLowerCase()}`));
    db.run(sql, userCode, name, picture, seconds());
  }
}
