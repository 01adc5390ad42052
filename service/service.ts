/*
 * Opens the database, pictures and keys of one data folder and holds them for as long as the
 * service runs. The order in the constructor matters: the folder is claimed first, and the sample
 * and the rights come last because they work on the opened database.
 */
import { join } from 'node:path';
import { claimFolder } from './data-folder.ts';
import { Database } from './database.ts';
import { Outbox } from './outbox.ts';
import { Pictures } from './pictures.ts';
import { grantRights } from './rights.ts';
import { prepareSample } from './sample/sample-people.ts';
import { ConfirmationCodes, Passwords } from './secrets.ts';
import type { Settings } from './settings.ts';

/** What the answers to requests work with: everything that one data folder holds. */
export class Service {
  readonly settings: Settings;
  private readonly claim: ReturnType<typeof claimFolder>;
  readonly db: Database;
  readonly pictures: Pictures;
  readonly passwords: Passwords;
  readonly codes: ConfirmationCodes;
  readonly outbox = new Outbox();
  /** What super users switch while the service runs, by name. */
  readonly switches: Record<string, boolean> = { PUSH_TEST: false };

  constructor(settings: Settings) {
    const folder = settings.dataFolder;
    this.settings = settings;
    this.claim = claimFolder(folder);
    this.db = new Database(join(folder, 'korvalta.sqlite'));
    this.pictures = new Pictures(join(folder, 'kvi'));
    this.passwords = new Passwords(settings.passwordCost);
    // Creates `secret.key` in the folder if there is none. Codes stored under a lost key no longer
    // match.
    this.codes = new ConfirmationCodes(folder);
    prepareSample(this.db, this.pictures);
    grantRights(this.db, settings);
  }

  close(): void {
    // The claim is given up last, so the folder stays claimed until the database is closed.
    this.db.close();
    this.claim.close();
  }
}
