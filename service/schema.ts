/**
 * The database's tables, as the steps that lead to them. A step that has been released stays as it is: a change is
 * a new step at the end.
 *
 * Columns have the names of the protocol. Times are seconds since 1970. A row that clients know about has a `rev`:
 * the tick of the change that it last took part in.
 */
export const schema: readonly string[] = [
  `
  CREATE TABLE clock (tick INTEGER NOT NULL);
  INSERT INTO clock VALUES (0);

  -- People. Codes below 10000 are reserved for the service's own.
  CREATE TABLE users (
    userCode INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL DEFAULT '',
    picture TEXT,
    -- As typed, and as it is looked up; both go with the account.
    email TEXT,
    emailKey TEXT UNIQUE,
    password TEXT,
    superUser INTEGER NOT NULL DEFAULT 0,
    langCode INTEGER NOT NULL DEFAULT 1,
    joinTime INTEGER NOT NULL,
    -- The user's own settings by name, as JSON.
    settings TEXT NOT NULL DEFAULT '{}',
    lat REAL,
    lng REAL,
    deleted INTEGER NOT NULL DEFAULT 0,
    -- What others see of this user, and what only the user does.
    rev INTEGER NOT NULL,
    settingsRev INTEGER NOT NULL,
    -- When the sample item was dropped from the account.
    sampleDroppedRev INTEGER
  );
  INSERT INTO sqlite_sequence (name, seq) VALUES ('users', 10000);
  CREATE INDEX usersByRev ON users (rev);

  -- One row for each time that somebody has logged in; its token logs in again without the password.
  CREATE TABLE logins (
    loginCode INTEGER PRIMARY KEY,
    userCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    token TEXT UNIQUE,
    device TEXT NOT NULL CHECK (device IN ('web', 'phone')),
    createTime INTEGER NOT NULL,
    useTime INTEGER NOT NULL
  );
  CREATE INDEX loginsByUser ON logins (userCode);

  CREATE TABLE sessions (
    session TEXT PRIMARY KEY,
    loginCode INTEGER NOT NULL REFERENCES logins ON DELETE CASCADE,
    useTime INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX sessionsByLogin ON sessions (loginCode);

  -- Values that log in by the page's address, for a limited time.
  CREATE TABLE autoLogins (
    value TEXT PRIMARY KEY,
    userCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    expires INTEGER NOT NULL
  ) WITHOUT ROWID;

  -- Who has logged in on a device, so that its log-in form may show them.
  CREATE TABLE devices (
    device TEXT NOT NULL,
    userCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    useTime INTEGER NOT NULL,
    PRIMARY KEY (device, userCode)
  ) WITHOUT ROWID;

  -- Sign-ups and new passwords that wait for the code from the mail.
  CREATE TABLE pending (
    pending TEXT PRIMARY KEY,
    email TEXT NOT NULL,
    emailKey TEXT NOT NULL,
    password TEXT NOT NULL,
    code TEXT NOT NULL,
    failures INTEGER NOT NULL DEFAULT 0,
    createTime INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX pendingByEmail ON pending (emailKey);

  CREATE TABLE throttles (
    source TEXT PRIMARY KEY,
    count INTEGER NOT NULL,
    until INTEGER NOT NULL,
    useTime INTEGER NOT NULL
  ) WITHOUT ROWID;

  -- Where notices to a phone go.
  CREATE TABLE pushDevices (
    deviceToken TEXT PRIMARY KEY,
    loginCode INTEGER NOT NULL REFERENCES logins ON DELETE CASCADE,
    os TEXT NOT NULL,
    createTime INTEGER NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE feedback (
    feedbackCode INTEGER PRIMARY KEY,
    userCode INTEGER,
    type TEXT NOT NULL,
    feedback TEXT NOT NULL,
    additionalParams TEXT,
    createTime INTEGER NOT NULL
  );

  -- Which pages are used, while that is reported.
  CREATE TABLE usage (
    userCode INTEGER,
    type INTEGER NOT NULL,
    text TEXT NOT NULL,
    device TEXT NOT NULL,
    clientVersion TEXT NOT NULL,
    createTime INTEGER NOT NULL
  );
  `,
];
