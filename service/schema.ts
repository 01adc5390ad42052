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
  `
  -- Lists that every client has whole: when they last changed.
  ALTER TABLE clock ADD COLUMN groupsRev INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE clock ADD COLUMN checklistsRev INTEGER NOT NULL DEFAULT 0;

  -- Somebody who was invited by his address and has no account yet: the address, as a hash.
  ALTER TABLE users ADD COLUMN invitedKey TEXT;
  CREATE UNIQUE INDEX usersByInvitedKey ON users (invitedKey);
  -- When the invitation to the sample item was accepted.
  ALTER TABLE users ADD COLUMN sampleAcceptedRev INTEGER;

  -- Whom a user has ever had to do with: his client keeps their names and pictures.
  CREATE TABLE acquaintances (
    userCode INTEGER NOT NULL,
    otherCode INTEGER NOT NULL,
    rev INTEGER NOT NULL,
    PRIMARY KEY (userCode, otherCode)
  ) WITHOUT ROWID;

  -- What people share. Codes up to 1000 are reserved for the service's own.
  CREATE TABLE items (
    itemCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCodePublic TEXT NOT NULL UNIQUE,
    -- The owner.
    userCode INTEGER NOT NULL REFERENCES users,
    name TEXT NOT NULL,
    info TEXT NOT NULL,
    -- All settings by name, as JSON.
    config TEXT NOT NULL,
    lat REAL,
    lng REAL,
    modifyTime INTEGER NOT NULL,
    -- The last change of the item itself, and of each of its lists.
    rev INTEGER NOT NULL,
    sharesRev INTEGER NOT NULL,
    costsRev INTEGER NOT NULL,
    notesRev INTEGER NOT NULL,
    locationRev INTEGER NOT NULL,
    movementRev INTEGER NOT NULL,
    -- A trip was begun or ended, and how far it has come.
    trackingRev INTEGER NOT NULL,
    trackRev INTEGER NOT NULL
  );
  INSERT INTO sqlite_sequence (name, seq) VALUES ('items', 1000);
  CREATE INDEX itemsByOwner ON items (userCode);

  -- Who has to do with an item. Those who left stay, so that clients hear of it.
  CREATE TABLE members (
    memberCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCode INTEGER NOT NULL,
    userCode INTEGER NOT NULL REFERENCES users,
    admin INTEGER NOT NULL DEFAULT 0,
    -- A member has accepted the invitation, and an administrator the member.
    invitation_accepted INTEGER NOT NULL,
    request_accepted INTEGER NOT NULL,
    -- A member, or an administrator, only because of a group of people that has the item.
    throughGroup INTEGER NOT NULL DEFAULT 0,
    adminThroughGroup INTEGER NOT NULL DEFAULT 0,
    removed INTEGER NOT NULL DEFAULT 0,
    banned INTEGER NOT NULL DEFAULT 0,
    emailNotification INTEGER NOT NULL DEFAULT 1,
    pushNotification INTEGER NOT NULL DEFAULT 1,
    settingsRev INTEGER NOT NULL,
    -- What the others see of the member.
    rev INTEGER NOT NULL,
    -- What the member may see of the item: after a change the client needs all of it again.
    viewRev INTEGER NOT NULL,
    -- The last change of anything in the item that the member hears of.
    newsRev INTEGER NOT NULL,
    UNIQUE (itemCode, userCode)
  );
  CREATE INDEX membersByNews ON members (userCode, newsRev);

  CREATE TABLE itemPictures (
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    pictureId INTEGER NOT NULL,
    reference TEXT NOT NULL,
    displayPic INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (itemCode, pictureId)
  ) WITHOUT ROWID;

  CREATE TABLE bookings (
    shareCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    userCode INTEGER NOT NULL,
    bookingType INTEGER NOT NULL,
    fromDate INTEGER NOT NULL,
    toDate INTEGER NOT NULL,
    interval INTEGER NOT NULL,
    interval_end INTEGER,
    timezone TEXT NOT NULL,
    -- Lists of codes, as JSON.
    split TEXT NOT NULL,
    splitReceiver TEXT NOT NULL,
    costsPer REAL NOT NULL,
    info TEXT NOT NULL,
    closeTime INTEGER,
    -- When it closes by itself.
    closesAt INTEGER,
    createTime INTEGER NOT NULL,
    modifyTime INTEGER NOT NULL
  );
  CREATE INDEX bookingsByItem ON bookings (itemCode, toDate);
  CREATE INDEX bookingsToClose ON bookings (closesAt) WHERE closesAt IS NOT NULL;

  CREATE TABLE costs (
    costsCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    userCode INTEGER NOT NULL,
    costType INTEGER NOT NULL,
    split TEXT NOT NULL,
    value REAL NOT NULL,
    valuta INTEGER NOT NULL,
    info TEXT NOT NULL,
    savings INTEGER NOT NULL,
    movements INTEGER NOT NULL,
    bookings INTEGER NOT NULL,
    createTime INTEGER NOT NULL,
    modifyTime INTEGER NOT NULL,
    rev INTEGER NOT NULL
  );
  CREATE INDEX costsByItem ON costs (itemCode, rev);

  -- Costs that recur. What they have brought about so far stands in costs.
  CREATE TABLE costIntervals (
    costsIntervalCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    userCode INTEGER NOT NULL,
    costType INTEGER NOT NULL,
    split TEXT NOT NULL,
    value REAL NOT NULL,
    -- The next date.
    valuta INTEGER NOT NULL,
    info TEXT NOT NULL,
    savings INTEGER NOT NULL,
    movements INTEGER NOT NULL,
    bookings INTEGER NOT NULL,
    interval INTEGER NOT NULL,
    -- The first date, the zone whose calendar counts, and how many dates have passed.
    firstValuta INTEGER NOT NULL,
    timezone TEXT NOT NULL,
    steps INTEGER NOT NULL,
    lastProcessDate INTEGER,
    createTime INTEGER NOT NULL,
    modifyTime INTEGER NOT NULL,
    rev INTEGER NOT NULL
  );
  CREATE INDEX costIntervalsByItem ON costIntervals (itemCode, rev);
  CREATE INDEX costIntervalsDue ON costIntervals (valuta);

  -- Receipts. A recurring cost shares its own with what it brings about.
  CREATE TABLE costPictures (
    picCode INTEGER PRIMARY KEY AUTOINCREMENT,
    costsCode INTEGER REFERENCES costs ON DELETE CASCADE,
    costsIntervalCode INTEGER REFERENCES costIntervals ON DELETE CASCADE,
    reference TEXT NOT NULL
  );
  CREATE INDEX costPicturesByCost ON costPictures (costsCode) WHERE costsCode IS NOT NULL;
  CREATE INDEX costPicturesByInterval ON costPictures (costsIntervalCode) WHERE costsIntervalCode IS NOT NULL;
  CREATE INDEX costPicturesByReference ON costPictures (reference);

  -- Files that no record names any more.
  CREATE TABLE discardedPictures (kind TEXT NOT NULL, reference TEXT NOT NULL);
  CREATE TRIGGER discardItemPicture AFTER DELETE ON itemPictures
    BEGIN INSERT INTO discardedPictures VALUES ('item', OLD.reference); END;
  CREATE TRIGGER discardCostPicture AFTER DELETE ON costPictures
    WHEN NOT EXISTS (SELECT 1 FROM costPictures WHERE reference = OLD.reference)
    BEGIN INSERT INTO discardedPictures VALUES ('cost', OLD.reference); END;

  CREATE TABLE movements (
    movementCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    userCode INTEGER NOT NULL,
    movementType INTEGER NOT NULL,
    -- 1: a trip that is being recorded; its distance is in kilometres until it ends.
    tracking INTEGER NOT NULL DEFAULT 0,
    split TEXT NOT NULL,
    splitReceiver TEXT NOT NULL,
    distance REAL NOT NULL,
    costsPer REAL NOT NULL,
    info TEXT NOT NULL,
    createTime INTEGER NOT NULL,
    modifyTime INTEGER NOT NULL
  );
  CREATE INDEX movementsByItem ON movements (itemCode);

  CREATE TABLE trackPoints (
    movementCode INTEGER NOT NULL REFERENCES movements ON DELETE CASCADE,
    id INTEGER NOT NULL,
    lat REAL NOT NULL,
    lng REAL NOT NULL,
    PRIMARY KEY (movementCode, id)
  ) WITHOUT ROWID;

  -- Where an item was left.
  CREATE TABLE places (
    placeCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    userCode INTEGER NOT NULL,
    lat REAL NOT NULL,
    lng REAL NOT NULL,
    createTime INTEGER NOT NULL
  );
  CREATE INDEX placesByItem ON places (itemCode);

  CREATE TABLE notes (
    noteCode INTEGER PRIMARY KEY AUTOINCREMENT,
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    userCode INTEGER NOT NULL,
    title TEXT NOT NULL,
    info TEXT NOT NULL,
    sticky INTEGER NOT NULL,
    createTime INTEGER NOT NULL,
    modifyTime INTEGER NOT NULL,
    rev INTEGER NOT NULL,
    -- The last change of its comments.
    commentsRev INTEGER NOT NULL
  );
  CREATE INDEX notesByItem ON notes (itemCode);

  CREATE TABLE noteComments (
    itemNoteChatCode INTEGER PRIMARY KEY AUTOINCREMENT,
    noteCode INTEGER NOT NULL REFERENCES notes ON DELETE CASCADE,
    fromUserCode INTEGER NOT NULL,
    text TEXT NOT NULL,
    chatObject TEXT,
    createTime INTEGER NOT NULL
  );
  CREATE INDEX noteCommentsByNote ON noteComments (noteCode);

  CREATE TABLE messages (
    chatCode INTEGER PRIMARY KEY AUTOINCREMENT,
    -- Names the conversation for everybody who takes part in it.
    channel TEXT NOT NULL,
    fromUserCode INTEGER NOT NULL,
    -- The sender as he was then.
    fromUserName TEXT NOT NULL,
    fromUserPicture TEXT,
    text TEXT NOT NULL,
    -- A card or a picture.
    object TEXT,
    createTime INTEGER NOT NULL,
    -- When the other one of two people had read it.
    readRev INTEGER
  );
  CREATE INDEX messagesByChannel ON messages (channel, chatCode);
  CREATE INDEX messagesByReading ON messages (fromUserCode, readRev) WHERE readRev IS NOT NULL;

  -- A conversation as one of those who take part in it has it.
  CREATE TABLE conversations (
    userCode INTEGER NOT NULL,
    -- 0: it isn't about an item.
    itemCode INTEGER NOT NULL,
    -- 1: everybody who shares the item.
    otherCode INTEGER NOT NULL,
    -- The chat codes of the last message, and of the last one that the user has read.
    newest INTEGER NOT NULL DEFAULT 0,
    readUpTo INTEGER NOT NULL DEFAULT 0,
    -- When the user came to it: his client then needs what was said before.
    joinRev INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (userCode, itemCode, otherCode)
  ) WITHOUT ROWID;
  CREATE INDEX conversationsByNews ON conversations (userCode, newest);
  CREATE INDEX conversationsByJoining ON conversations (userCode, joinRev);
  CREATE INDEX conversationsByItem ON conversations (itemCode, otherCode);

  CREATE TABLE checklists (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    userCode INTEGER NOT NULL,
    name TEXT NOT NULL,
    -- The entries, as JSON.
    list TEXT NOT NULL
  );

  CREATE TABLE userGroups (
    userGroupCode INTEGER PRIMARY KEY AUTOINCREMENT,
    owner INTEGER NOT NULL,
    name TEXT NOT NULL,
    description TEXT NOT NULL,
    -- 1: its people administer its items.
    admin INTEGER NOT NULL,
    -- 1: everybody may choose it.
    isPublic INTEGER NOT NULL,
    createTime INTEGER NOT NULL,
    modifyTime INTEGER NOT NULL
  );
  CREATE TABLE groupUsers (
    userGroupCode INTEGER NOT NULL REFERENCES userGroups ON DELETE CASCADE,
    userCode INTEGER NOT NULL,
    PRIMARY KEY (userGroupCode, userCode)
  ) WITHOUT ROWID;
  CREATE TABLE groupItems (
    userGroupCode INTEGER NOT NULL REFERENCES userGroups ON DELETE CASCADE,
    itemCode INTEGER NOT NULL REFERENCES items ON DELETE CASCADE,
    PRIMARY KEY (userGroupCode, itemCode)
  ) WITHOUT ROWID;
  CREATE INDEX groupItemsByItem ON groupItems (itemCode);

  -- What a client has added under an id of its own: when it asks again, the same records are meant.
  CREATE TABLE additions (
    userCode INTEGER NOT NULL,
    insertId TEXT NOT NULL,
    -- The codes of the records, as JSON.
    codes TEXT NOT NULL,
    PRIMARY KEY (userCode, insertId)
  ) WITHOUT ROWID;
  `,
  `
  ALTER TABLE users ADD COLUMN tenantAdmin INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- What is older than the column counts as added now.
  ALTER TABLE additions ADD COLUMN createTime INTEGER NOT NULL DEFAULT 0;
  UPDATE additions SET createTime = unixepoch();
  `,
  `
  -- Public items waited for an approval that nobody could give.
  UPDATE clock SET tick = max(tick + 1, unixepoch());
  UPDATE members SET newsRev = (SELECT tick FROM clock) WHERE removed = 0 AND itemCode IN
    (SELECT itemCode FROM items WHERE json_extract(config, '$.isApproved') IN (0, 3));
  UPDATE items SET config = json_set(config, '$.isApproved', 1), rev = (SELECT tick FROM clock)
    WHERE json_extract(config, '$.isApproved') IN (0, 3);
  `,
  `
  -- The last search of each kind, for its next page.
  CREATE TABLE searches (
    loginCode INTEGER NOT NULL REFERENCES logins ON DELETE CASCADE,
    mode TEXT NOT NULL,
    -- Those of its request, as JSON.
    params TEXT NOT NULL,
    shown INTEGER NOT NULL,
    PRIMARY KEY (loginCode, mode)
  ) WITHOUT ROWID;

  -- Whom a search has shown to somebody: he may look at them, invite them and write to them.
  CREATE TABLE foundPeople (
    userCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    otherCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (userCode, otherCode)
  ) WITHOUT ROWID;
  `,
  `
  -- Links that users have shared, and what became of them.
  CREATE TABLE links (
    linkCode INTEGER PRIMARY KEY,
    -- What the link carries.
    trackingId TEXT NOT NULL UNIQUE,
    userCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    itemCode INTEGER REFERENCES items ON DELETE CASCADE,
    createTime INTEGER NOT NULL,
    -- How often it was opened, by whomever.
    showed INTEGER NOT NULL DEFAULT 0
  );

  -- Who has followed it with an account, and where he was.
  CREATE TABLE linkViews (
    linkCode INTEGER NOT NULL REFERENCES links ON DELETE CASCADE,
    userCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    lat REAL,
    lng REAL,
    createTime INTEGER NOT NULL,
    PRIMARY KEY (linkCode, userCode)
  ) WITHOUT ROWID;
  `,
  `
  -- Which log-in records a trip, and when its last points came.
  ALTER TABLE movements ADD COLUMN loginCode INTEGER REFERENCES logins ON DELETE SET NULL;
  ALTER TABLE movements ADD COLUMN pointTime INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Of older items the first message tells.
  ALTER TABLE items ADD COLUMN createTime INTEGER NOT NULL DEFAULT 0;
  UPDATE items SET createTime = min(modifyTime, ifnull(
    (SELECT min(createTime) FROM messages WHERE channel = CAST(itemCode AS TEXT)), modifyTime));
  `,
  `
  -- Pages that are looked at, errors, and what people add. Nobody knows from where they have added what is there.
  CREATE TABLE events (
    eventCode INTEGER PRIMARY KEY AUTOINCREMENT,
    userCode INTEGER,
    type INTEGER NOT NULL,
    text TEXT NOT NULL,
    device TEXT NOT NULL,
    clientVersion TEXT NOT NULL,
    ip TEXT,
    createTime INTEGER NOT NULL
  );
  INSERT INTO events (userCode, type, text, device, clientVersion, createTime)
    SELECT * FROM (
      SELECT userCode, type, text, device, clientVersion, createTime FROM usage
      UNION ALL SELECT userCode, 20, 'users', '', '', joinTime FROM users WHERE emailKey IS NOT NULL AND userCode > 10000
      UNION ALL SELECT userCode, 20, 'items', '', '', createTime FROM items WHERE itemCode > 1000
      UNION ALL SELECT userCode, 20, 'bookings', '', '', createTime FROM bookings
      UNION ALL SELECT userCode, 20, 'costs', '', '', createTime FROM costs
      UNION ALL SELECT userCode, 20, 'costsInterval', '', '', createTime FROM costIntervals
      UNION ALL SELECT userCode, 20, 'location', '', '', createTime FROM places
      UNION ALL SELECT userCode, 20, 'movements', '', '', createTime FROM movements
      UNION ALL SELECT userCode, 20, 'notes', '', '', createTime FROM notes
      UNION ALL SELECT fromUserCode, 20, 'notesChat', '', '', createTime FROM noteComments
      UNION ALL SELECT fromUserCode, 20, 'chat', '', '', createTime FROM messages WHERE text <> ''
    ) ORDER BY createTime;
  DROP TABLE usage;
  CREATE INDEX eventsByTime ON events (createTime);
  CREATE INDEX eventsByUser ON events (userCode, eventCode);

  -- Which client it was when it last started.
  ALTER TABLE logins ADD COLUMN deviceInfo TEXT NOT NULL DEFAULT '';
  ALTER TABLE logins ADD COLUMN clientVersion TEXT NOT NULL DEFAULT '';
  `,
  `
  -- What people advertise; and each item that strangers can find, since it can be promoted, too.
  CREATE TABLE promotions (
    promoCode INTEGER PRIMARY KEY AUTOINCREMENT,
    -- Whoever advertises. An item has an owner of its own, and a name, and a place: its row is for counting only.
    userCode INTEGER REFERENCES users ON DELETE CASCADE,
    itemCode INTEGER UNIQUE REFERENCES items ON DELETE CASCADE,
    title TEXT NOT NULL DEFAULT '',
    -- How it looks and what a tap does, as JSON.
    link TEXT NOT NULL DEFAULT '{}',
    -- File name of its picture.
    reference TEXT NOT NULL DEFAULT '',
    -- What the owner is told about it.
    message TEXT NOT NULL DEFAULT '',
    lat REAL,
    lng REAL,
    -- Kilometres around the place; 0: everywhere.
    radius INTEGER NOT NULL DEFAULT 0,
    -- 0 active, 1 deleted, 2 in review, 3 paused, 4 declined.
    status INTEGER NOT NULL DEFAULT 2,
    createTime INTEGER NOT NULL,
    modifyTime INTEGER NOT NULL
  );
  CREATE INDEX promotionsByUser ON promotions (userCode);
  CREATE TRIGGER discardPromotionPicture AFTER UPDATE OF reference ON promotions
    WHEN OLD.reference NOT IN ('', NEW.reference)
    BEGIN INSERT INTO discardedPictures VALUES ('ad', OLD.reference); END;

  -- Each time that somebody was given a promotion to look at.
  CREATE TABLE promotionShowings (
    adShowCode INTEGER PRIMARY KEY AUTOINCREMENT,
    promoCode INTEGER NOT NULL REFERENCES promotions ON DELETE CASCADE,
    userCode INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    lat REAL,
    lng REAL,
    createTime INTEGER NOT NULL,
    -- When he saw it and when he tapped it, if he did.
    showTime INTEGER,
    tapTime INTEGER
  );
  CREATE INDEX showingsByPromotion ON promotionShowings (promoCode);
  CREATE INDEX showingsByUser ON promotionShowings (userCode, createTime);

  -- The link was in a promotion.
  ALTER TABLE links ADD COLUMN adShowCode INTEGER REFERENCES promotionShowings ON DELETE SET NULL;
  `,
  `
  -- Promotions that are seen or tapped are events, too.
  INSERT INTO events (userCode, type, text, device, clientVersion, createTime)
    SELECT userCode, 30, 'Showed', '', '', showTime FROM promotionShowings WHERE showTime IS NOT NULL ORDER BY showTime;
  INSERT INTO events (userCode, type, text, device, clientVersion, createTime)
    SELECT userCode, 30, 'Tapped', '', '', tapTime FROM promotionShowings WHERE tapTime IS NOT NULL ORDER BY tapTime;
  CREATE TRIGGER noteShowedOnInsert AFTER INSERT ON promotionShowings WHEN NEW.showTime IS NOT NULL
    BEGIN INSERT INTO events (userCode, type, text, device, clientVersion, createTime)
      VALUES (NEW.userCode, 30, 'Showed', '', '', NEW.showTime); END;
  CREATE TRIGGER noteShowedOnUpdate AFTER UPDATE OF showTime ON promotionShowings WHEN NEW.showTime IS NOT NULL AND OLD.showTime IS NULL
    BEGIN INSERT INTO events (userCode, type, text, device, clientVersion, createTime)
      VALUES (NEW.userCode, 30, 'Showed', '', '', NEW.showTime); END;
  CREATE TRIGGER noteTappedOnInsert AFTER INSERT ON promotionShowings WHEN NEW.tapTime IS NOT NULL
    BEGIN INSERT INTO events (userCode, type, text, device, clientVersion, createTime)
      VALUES (NEW.userCode, 30, 'Tapped', '', '', NEW.tapTime); END;
  CREATE TRIGGER noteTappedOnUpdate AFTER UPDATE OF tapTime ON promotionShowings WHEN NEW.tapTime IS NOT NULL AND OLD.tapTime IS NULL
    BEGIN INSERT INTO events (userCode, type, text, device, clientVersion, createTime)
      VALUES (NEW.userCode, 30, 'Tapped', '', '', NEW.tapTime); END;
  `,
  `
  -- When a shared link was last opened, by whomever; and where, as far as that is known.
  ALTER TABLE links ADD COLUMN showTime INTEGER;
  CREATE TABLE linkShowings (
    linkCode INTEGER NOT NULL REFERENCES links ON DELETE CASCADE,
    lat REAL NOT NULL,
    lng REAL NOT NULL,
    createTime INTEGER NOT NULL,
    PRIMARY KEY (linkCode, lat, lng)
  ) WITHOUT ROWID;
  `,
  `
  CREATE INDEX eventsByType ON events (type, createTime);
  `,
  `
  -- A log-out, an item that goes and a new booking search no whole table.
  CREATE INDEX pushDevicesByLogin ON pushDevices (loginCode);
  CREATE INDEX movementsByLogin ON movements (loginCode) WHERE loginCode IS NOT NULL;
  CREATE INDEX linksByItem ON links (itemCode) WHERE itemCode IS NOT NULL;
  CREATE INDEX linksByShowing ON links (adShowCode) WHERE adShowCode IS NOT NULL;
  CREATE INDEX itemsByCheckList ON items (CAST(json_extract(config, '$.checkList') AS INTEGER));
  CREATE INDEX publicItems ON items (itemCode) WHERE json_extract(config, '$.isPublic') <> 0;
  `,
  `
  -- From where to where an entry has moved the item's meter, if it has.
  ALTER TABLE movements ADD COLUMN counterBefore REAL;
  ALTER TABLE movements ADD COLUMN counterAfter REAL;
  `,
  `
  -- Wrong passwords beside the right code, and the tries of browsers that haven't asked for it.
  ALTER TABLE pending ADD COLUMN passwordFailures INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE pending ADD COLUMN strangerFailures INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Whom an item's entries name, also those who have left.
  CREATE VIEW entryPeople AS
    SELECT itemCode, userCode FROM bookings
    UNION ALL SELECT itemCode, people.value FROM bookings, json_each(split) AS people
    UNION ALL SELECT itemCode, people.value FROM bookings, json_each(splitReceiver) AS people
    UNION ALL SELECT itemCode, userCode FROM costs
    UNION ALL SELECT itemCode, people.value FROM costs, json_each(split) AS people
    UNION ALL SELECT itemCode, userCode FROM movements
    UNION ALL SELECT itemCode, people.value FROM movements, json_each(split) AS people
    UNION ALL SELECT itemCode, people.value FROM movements, json_each(splitReceiver) AS people
    UNION ALL SELECT itemCode, userCode FROM notes
    UNION ALL SELECT itemCode, fromUserCode FROM noteComments JOIN notes USING (noteCode);

  -- Whoever came after somebody had left knew neither his name nor his picture.
  UPDATE clock SET tick = max(tick + 1, unixepoch());
  INSERT OR IGNORE INTO acquaintances
    WITH named AS MATERIALIZED (SELECT DISTINCT itemCode, userCode FROM entryPeople)
    SELECT members.userCode, named.userCode, tick FROM clock, named
      JOIN items USING (itemCode) JOIN members USING (itemCode)
    WHERE json_extract(config, '$.isAnonymized') IS NOT 1 AND members.userCode <> named.userCode
      AND members.removed = 0 AND members.invitation_accepted = 1 AND members.request_accepted = 1;
  `,
  `
  -- Strangers find it only when a super user lets them, whatever the settings of the service say.
  ALTER TABLE items ADD COLUMN isDeclined INTEGER NOT NULL DEFAULT 0;
  UPDATE items SET isDeclined = 1 WHERE json_extract(config, '$.isApproved') = 2;

  -- Those who have only asked to join knew where an item was that nobody else could find.
  UPDATE clock SET tick = max(tick + 1, unixepoch());
  UPDATE members SET viewRev = (SELECT tick FROM clock), newsRev = (SELECT tick FROM clock)
    WHERE removed = 0 AND request_accepted = 0;

  -- Strangers had found people who were only invited.
  DELETE FROM foundPeople WHERE otherCode IN (SELECT userCode FROM users WHERE invitedKey IS NOT NULL);
  `,
  `
  CREATE INDEX runningTrips ON movements (itemCode) WHERE tracking = 1;
  `,
  `
  -- 1: langCode was chosen in the settings. Otherwise it follows the page.
  ALTER TABLE users ADD COLUMN langChosen INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- What somebody has done is counted for many people at once.
  CREATE INDEX eventsByUserAndType ON events (userCode, type, createTime);
  `,
  `
  -- When the user has read it: his other devices then hear of it.
  ALTER TABLE conversations ADD COLUMN readRev INTEGER NOT NULL DEFAULT 0;
  CREATE INDEX conversationsByReading ON conversations (userCode, readRev);
  `,
  `
  -- For the form of each record, as JSON: digests of its fields, as they came last.
  ALTER TABLE additions ADD COLUMN said TEXT NOT NULL DEFAULT '[]';

  -- The recurring cost that has brought it about.
  ALTER TABLE costs ADD COLUMN originCode INTEGER;
  CREATE INDEX costsByOrigin ON costs (originCode) WHERE originCode IS NOT NULL;
  `,
  `
  -- Of an entry that comes from a recorded trip: how far that was. Its driver may have corrected the distance since.
  ALTER TABLE movements ADD COLUMN recordedDistance REAL;
  UPDATE movements SET recordedDistance = distance WHERE tracking = 0 AND modifyTime = createTime;
  `,
  `
  -- Of a later part of a series that was cut: the booking as which it began. Until now, parts shared their createTime.
  ALTER TABLE bookings ADD COLUMN seriesCode INTEGER;
  UPDATE bookings SET seriesCode = first FROM (
    SELECT shareCode AS code, min(shareCode) OVER (
      PARTITION BY itemCode, userCode, bookingType, interval, createTime
    ) AS first FROM bookings WHERE interval <> 0
  ) WHERE code = shareCode AND first <> code;
  CREATE INDEX bookingsBySeries ON bookings (coalesce(seriesCode, shareCode));
  `,
  `
  -- Of a cost: its item, with which the user's clients hear that it has arrived.
  ALTER TABLE additions ADD COLUMN itemCode INTEGER;
  CREATE INDEX additionsByItem ON additions (userCode, itemCode) WHERE itemCode IS NOT NULL;
  `,
  `
  -- The key by which the client of its sender knows it until it hears that it has arrived.
  ALTER TABLE messages ADD COLUMN tempKey TEXT;
  ALTER TABLE noteComments ADD COLUMN tempKey TEXT;
  `,
  `
  -- The request in which it came last: browsers repeat one by themselves.
  ALTER TABLE additions ADD COLUMN requestId TEXT;
  `,
];
