/**
 * Each entry migrates the database to the next version. Never change a released entry: add a new
 * one at the end. Columns hold what queries search for; everything else is JSON in `record`, in
 * the form that the API sends.
 */
export const migrations = [
  `
  CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);

  CREATE TABLE accounts (
    id TEXT PRIMARY KEY,
    email TEXT UNIQUE,
    createdAt INTEGER NOT NULL,
    config TEXT NOT NULL DEFAULT '{}'
  );
  CREATE TABLE sessions (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    tokenHash TEXT NOT NULL UNIQUE,
    label TEXT NOT NULL,
    scopes TEXT NOT NULL,
    agent TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    lastSeenAt INTEGER NOT NULL,
    expiresAt INTEGER NOT NULL,
    trustedAt INTEGER
  );
  CREATE INDEX sessionsOfAccount ON sessions (accountId);
  CREATE TABLE pairings (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    codeHash TEXT NOT NULL UNIQUE,
    scopes TEXT NOT NULL,
    label TEXT,
    expiresAt INTEGER NOT NULL,
    attemptId TEXT,
    sessionId TEXT
  );

  CREATE TABLE bots (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    place INTEGER NOT NULL,
    threadId TEXT NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX botsOfAccount ON bots (accountId, place);
  CREATE TABLE threads (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    title TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    updatedAt INTEGER NOT NULL,
    archivedAt INTEGER,
    leafId TEXT,
    lastAt INTEGER NOT NULL DEFAULT 0,
    sendId TEXT,
    record TEXT NOT NULL
  );
  CREATE INDEX threadsOfBot ON threads (botId, archivedAt, updatedAt);
  CREATE UNIQUE INDEX threadsBySend ON threads (accountId, sendId) WHERE sendId IS NOT NULL;
  CREATE TABLE messages (
    seq INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    parentId TEXT,
    sendId TEXT,
    turnId TEXT,
    at INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX messagesOfThread ON messages (threadId, seq);
  CREATE UNIQUE INDEX messagesBySend ON messages (accountId, sendId) WHERE sendId IS NOT NULL;

  CREATE TABLE turns (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    state TEXT NOT NULL,
    startedAt INTEGER NOT NULL,
    endedAt INTEGER,
    itemId TEXT,
    partialText TEXT
  );
  CREATE INDEX runningTurns ON turns (state) WHERE state = 'running';
  CREATE INDEX turnsOfThread ON turns (threadId);
  CREATE TABLE queue (
    seq INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    state TEXT NOT NULL,
    sendId TEXT,
    requestId TEXT,
    text TEXT NOT NULL,
    replyToId TEXT
  );
  CREATE INDEX waitingInQueue ON queue (accountId, threadId, seq) WHERE state = 'waiting';
  CREATE UNIQUE INDEX queueBySend ON queue (accountId, sendId) WHERE sendId IS NOT NULL;

  CREATE TABLE requests (
    messageId TEXT PRIMARY KEY,
    id TEXT NOT NULL,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    state TEXT NOT NULL
  );
  CREATE INDEX requestsById ON requests (id);
  CREATE INDEX openRequests ON requests (accountId, threadId) WHERE state = 'open';
  CREATE TABLE allowed (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    allowKey TEXT NOT NULL,
    threadId TEXT NOT NULL,
    PRIMARY KEY (botId, allowKey, threadId)
  );
  CREATE TABLE decisions (
    seq INTEGER PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  CREATE INDEX decisionsOfAccount ON decisions (accountId, seq);
  CREATE TABLE inbox (
    seq INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    messageId TEXT NOT NULL UNIQUE,
    isUnread INTEGER NOT NULL,
    isDone INTEGER NOT NULL
  );
  CREATE INDEX inboxOfAccount ON inbox (accountId, seq);

  CREATE TABLE jobs (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    rootThreadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    createdAt INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX jobsOfThread ON jobs (rootThreadId, createdAt);

  CREATE TABLE files (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    path TEXT NOT NULL,
    name TEXT NOT NULL,
    mime TEXT NOT NULL,
    bytes INTEGER NOT NULL,
    uploadId TEXT,
    botId TEXT,
    createdAt INTEGER NOT NULL,
    UNIQUE (accountId, path)
  );
  CREATE UNIQUE INDEX filesByUpload ON files (accountId, uploadId) WHERE uploadId IS NOT NULL;

  CREATE TABLE routines (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    prompt TEXT NOT NULL,
    isEnabled INTEGER NOT NULL,
    schedule TEXT NOT NULL,
    nextRunAt INTEGER,
    updatedAt INTEGER NOT NULL
  );
  CREATE INDEX routinesDue ON routines (nextRunAt) WHERE isEnabled = 1;
  CREATE TABLE runs (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    routineId TEXT NOT NULL,
    scheduledFor INTEGER NOT NULL,
    threadId TEXT,
    record TEXT NOT NULL
  );
  CREATE INDEX runsOfAccount ON runs (accountId, scheduledFor);
  CREATE INDEX runsOfThread ON runs (threadId);

  CREATE TABLE secrets (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    name TEXT NOT NULL,
    sealed TEXT NOT NULL,
    record TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    updatedAt INTEGER NOT NULL
  );
  CREATE INDEX secretsOfAccount ON secrets (accountId, kind, name);

  CREATE TABLE feedback (
    seq INTEGER PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    at INTEGER NOT NULL,
    text TEXT NOT NULL,
    source TEXT NOT NULL
  );
  `,
  `
  CREATE TABLE skills (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    text TEXT NOT NULL,
    source TEXT,
    isEnabled INTEGER NOT NULL,
    isStaged INTEGER NOT NULL,
    PRIMARY KEY (botId, name)
  );
  CREATE TABLE mailAccounts (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    address TEXT NOT NULL,
    record TEXT NOT NULL,
    PRIMARY KEY (accountId, address)
  );
  CREATE TABLE githubSignIns (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    userCode TEXT,
    endsAt INTEGER NOT NULL
  );
  `,
  `
  CREATE TABLE notes (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    path TEXT NOT NULL,
    text TEXT NOT NULL,
    modifiedAt INTEGER NOT NULL,
    PRIMARY KEY (botId, path)
  );
  CREATE TABLE noteChanges (
    seq INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    path TEXT NOT NULL,
    at INTEGER NOT NULL,
    actor TEXT NOT NULL,
    threadId TEXT,
    before TEXT,
    after TEXT
  );
  CREATE INDEX noteChangesOfBot ON noteChanges (botId, seq);
  `,
  `
  CREATE TABLE shares (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    title TEXT NOT NULL,
    html TEXT NOT NULL,
    brandMode TEXT NOT NULL,
    pinHash TEXT,
    pinTiredUntil INTEGER NOT NULL DEFAULT 0,
    createdAt INTEGER NOT NULL,
    expiresAt INTEGER NOT NULL,
    revokedAt INTEGER
  );
  CREATE INDEX sharesOfAccount ON shares (accountId, createdAt);
  `,
  // This index finds parts of words: it stores each run of three letters, but not the text
  // itself.
  `
  CREATE VIRTUAL TABLE messageIndex USING fts5 (
    text, content = '', contentless_delete = 1, tokenize = 'trigram remove_diacritics 1'
  );
  CREATE VIEW messageTexts AS
    SELECT seq, replace(replace(concat_ws(char(10),
      record ->> '$.text', record ->> '$.card.title', record ->> '$.card.subtitle'
    ), 'ё', 'е'), 'Ё', 'Е') AS text FROM messages;
  INSERT INTO messageIndex (rowid, text) SELECT seq, text FROM messageTexts;
  CREATE TRIGGER indexNewMessage AFTER INSERT ON messages BEGIN
    INSERT INTO messageIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
  END;
  CREATE TRIGGER indexChangedMessage AFTER UPDATE OF record ON messages
  WHEN old.record ->> '$.text' IS NOT new.record ->> '$.text' BEGIN
    DELETE FROM messageIndex WHERE rowid = new.seq;
    INSERT INTO messageIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
  END;
  CREATE TRIGGER forgetMessage AFTER DELETE ON messages BEGIN
    DELETE FROM messageIndex WHERE rowid = old.seq;
  END;
  `,
  `
  -- The first bots bore colours that no client knows.
  UPDATE bots SET record = json_set(record, '$.color', 'yellow') WHERE record ->> '$.color' = 'amber';
  UPDATE bots SET record = json_set(record, '$.color', 'purple') WHERE record ->> '$.color' = 'violet';
  `,
  `
  CREATE TABLE providers (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    record TEXT NOT NULL,
    PRIMARY KEY (accountId, id)
  );
  CREATE TABLE usage (
    seq INTEGER PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL,
    threadId TEXT NOT NULL,
    at INTEGER NOT NULL,
    instanceId TEXT NOT NULL,
    model TEXT NOT NULL,
    input INTEGER NOT NULL,
    output INTEGER NOT NULL,
    cachedInput INTEGER NOT NULL
  );
  CREATE INDEX usageOfAccount ON usage (accountId, at);
  -- The message that a turn answers; a stopped turn keeps what it had written.
  ALTER TABLE turns ADD COLUMN afterId TEXT;
  `,
  `
  ALTER TABLE usage ADD COLUMN turnId TEXT;
  ALTER TABLE usage ADD COLUMN costUsd REAL;
  ALTER TABLE usage ADD COLUMN isBilled INTEGER NOT NULL DEFAULT 0;
  CREATE TABLE spendRules (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  CREATE TABLE limits (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  `,
  `
  CREATE TABLE mcpServers (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    record TEXT NOT NULL,
    PRIMARY KEY (accountId, name)
  );
  -- The tool call under way: if the turn breaks off here, nobody knows whether it has happened.
  ALTER TABLE turns ADD COLUMN call TEXT;
  -- The decision of the user on which a turn acts.
  ALTER TABLE turns ADD COLUMN requestId TEXT;
  `,
  `
  -- The shared skills themselves come with the engine.
  CREATE TABLE librarySkillsOff (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    PRIMARY KEY (accountId, name)
  );
  CREATE TABLE givenSkills (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    PRIMARY KEY (botId, name)
  );
  `,
  `
  CREATE TABLE modelGroups (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    record TEXT NOT NULL,
    PRIMARY KEY (accountId, id)
  );
  `,
  `
  CREATE TABLE starterAllowances (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  `,
  `
  CREATE TABLE mutations (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    state TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    expiresAt INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX mutationsWaiting ON mutations (expiresAt) WHERE state = 'pending_approval';
  -- These were only played: no key was kept with which they could be opened.
  DROP TABLE githubSignIns;
  CREATE TABLE githubSignIns (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  UPDATE mailAccounts SET record = json_object(
    'state', 'failed', 'error', 'Connect this mailbox again with its app password.'
  );
  `,
  `
  CREATE TABLE passkeys (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    revokedAt INTEGER,
    record TEXT NOT NULL
  );
  `,
  `
  ALTER TABLE accounts ADD COLUMN timeZone TEXT;
  ALTER TABLE routines ADD COLUMN timeZone TEXT;
  ALTER TABLE routines ADD COLUMN heldFor TEXT;
  CREATE INDEX runsOfRoutine ON runs (routineId, scheduledFor);
  `,
  `
  CREATE TABLE webhooks (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    secretHash TEXT NOT NULL,
    record TEXT NOT NULL
  );
  CREATE TABLE webhookDeliveries (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    webhookId TEXT NOT NULL REFERENCES webhooks (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    at INTEGER NOT NULL,
    PRIMARY KEY (webhookId, id)
  );
  CREATE TABLE appTriggers (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    isEnabled INTEGER NOT NULL,
    record TEXT NOT NULL,
    known TEXT
  );
  `,
  `
  CREATE TABLE teamMemory (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    name TEXT NOT NULL,
    detail TEXT NOT NULL,
    status TEXT NOT NULL,
    revision INTEGER NOT NULL,
    updatedAt INTEGER NOT NULL
  );
  CREATE INDEX teamMemoryOfAccount ON teamMemory (accountId, name);
  `,
  `
  CREATE TABLE sshServers (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  CREATE TABLE workPlaces (
    botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  CREATE TABLE computerSteps (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    computerId TEXT NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX stepsOfComputer ON computerSteps (accountId, computerId);
  `,
  `
  CREATE TABLE linkedMacs (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  CREATE TABLE surfaceGates (
    botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
    surface TEXT NOT NULL,
    macId TEXT REFERENCES linkedMacs (id) ON DELETE CASCADE
  );
  `,
  `
  CREATE TABLE bridgePairings (
    deviceHash TEXT PRIMARY KEY,
    codeHash TEXT NOT NULL,
    label TEXT NOT NULL,
    appVersion TEXT,
    expiresAt INTEGER NOT NULL,
    accountId TEXT REFERENCES accounts (id) ON DELETE CASCADE,
    isRefused INTEGER NOT NULL DEFAULT 0,
    macId TEXT
  );
  `,
  `
  CREATE TABLE invitations (
    email TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    expiresAt INTEGER NOT NULL
  );
  -- Further homes that a person belongs to, besides the own one.
  CREATE TABLE members (
    home TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    role TEXT NOT NULL,
    PRIMARY KEY (person, home)
  );
  CREATE INDEX membersOfHome ON members (home);
  -- What differs from person to person; the account is that of the reader.
  CREATE TABLE branchesRead (
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    leafId TEXT NOT NULL,
    PRIMARY KEY (threadId, accountId)
  );
  INSERT INTO branchesRead SELECT id, accountId, leafId FROM threads WHERE leafId IS NOT NULL;
  ALTER TABLE threads DROP COLUMN leafId;
  CREATE TABLE unread (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    inboxId TEXT NOT NULL REFERENCES inbox (id) ON DELETE CASCADE,
    PRIMARY KEY (inboxId, accountId)
  );
  CREATE INDEX unreadOfAccount ON unread (accountId);
  INSERT INTO unread SELECT accountId, id FROM inbox WHERE isUnread = 1;
  ALTER TABLE inbox DROP COLUMN isUnread;
  -- Who asked, where it was somebody else than the owner.
  ALTER TABLE queue ADD COLUMN guestId TEXT REFERENCES accounts (id) ON DELETE SET NULL;
  ALTER TABLE turns ADD COLUMN guestId TEXT REFERENCES accounts (id) ON DELETE SET NULL;
  `,
  `
  -- The end of the code that let a device in: its owner saw it, and is asked about it.
  ALTER TABLE sessions ADD COLUMN confirmationCode TEXT;
  `,
  `
  -- Which bot an agent of another assistant has become; the owner is its account there.
  CREATE TABLE importedAgents (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    platform TEXT NOT NULL,
    owner TEXT NOT NULL,
    agentId TEXT NOT NULL,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    syncedAt INTEGER NOT NULL,
    PRIMARY KEY (accountId, platform, owner, agentId)
  );
  CREATE INDEX importedAgentsOfBot ON importedAgents (botId);
  CREATE TABLE imports (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    answer TEXT NOT NULL,
    PRIMARY KEY (accountId, id)
  );
  -- What was deleted leaves the index with the next messages that come. To tidy up at once holds up
  -- everything for seconds when somebody deletes the chats of years.
  INSERT INTO messageIndex (messageIndex, rank) VALUES ('deletemerge', 0);
  `,
  `
  -- The app that gives an account its second codes. It counts once a code of it was seen.
  CREATE TABLE authenticators (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    sealed TEXT NOT NULL,
    confirmedAt INTEGER,
    lastStep INTEGER NOT NULL DEFAULT 0,
    backupCodes TEXT NOT NULL DEFAULT '[]'
  );
  `,
  `
  -- An invitation opens one account, also for somebody who comes by another address with its code.
  ALTER TABLE invitations ADD COLUMN codeHash TEXT;
  ALTER TABLE invitations ADD COLUMN usedBy TEXT REFERENCES accounts (id) ON DELETE SET NULL;
  ALTER TABLE invitations ADD COLUMN revokedAt INTEGER;
  UPDATE invitations
    SET usedBy = (SELECT id FROM accounts WHERE accounts.email = invitations.email);
  `,
  `
  CREATE INDEX inboxOfThread ON inbox (threadId);
  -- Finds words by their first one or two letters, of which the other index knows nothing.
  CREATE VIRTUAL TABLE wordIndex USING fts5 (
    text, content = '', contentless_delete = 1, detail = none, prefix = '1 2',
    tokenize = 'unicode61 remove_diacritics 1'
  );
  INSERT INTO wordIndex (rowid, text) SELECT seq, text FROM messageTexts;
  CREATE TRIGGER indexNewWords AFTER INSERT ON messages BEGIN
    INSERT INTO wordIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
  END;
  CREATE TRIGGER indexChangedWords AFTER UPDATE OF record ON messages
  WHEN old.record ->> '$.text' IS NOT new.record ->> '$.text' BEGIN
    DELETE FROM wordIndex WHERE rowid = new.seq;
    INSERT INTO wordIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
  END;
  CREATE TRIGGER forgetWords AFTER DELETE ON messages BEGIN
    DELETE FROM wordIndex WHERE rowid = old.seq;
  END;
  `,
  `
  -- What was taken out of use or copied, and lies in folders of its own. The source of a file is its
  -- id, that of a browser's folder its path.
  CREATE TABLE setAside (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    source TEXT NOT NULL,
    botId TEXT,
    name TEXT NOT NULL,
    bytes INTEGER NOT NULL,
    at INTEGER NOT NULL,
    record TEXT NOT NULL DEFAULT '{}'
  );
  CREATE INDEX setAsideOfAccount ON setAside (accountId, kind);
  CREATE TABLE storageJobs (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    state TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  `,
  `
  -- How far a bot of the predecessor app has moved.
  CREATE TABLE movedBots (
    botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  `,
  `
  -- What the owner of a bot lends, and to whom. The bots are named without a reference: a backup that
  -- comes back puts them into their places anew.
  CREATE TABLE botInvites (
    id TEXT PRIMARY KEY,
    ownerId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL,
    token TEXT NOT NULL UNIQUE,
    code TEXT NOT NULL UNIQUE,
    status TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    expiresAt INTEGER,
    record TEXT NOT NULL
  );
  CREATE INDEX botInvitesOfOwner ON botInvites (ownerId, createdAt);
  CREATE TABLE grants (
    id TEXT PRIMARY KEY,
    inviteId TEXT NOT NULL REFERENCES botInvites (id) ON DELETE CASCADE,
    guestId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL,
    claimId TEXT NOT NULL,
    status TEXT NOT NULL,
    setBy TEXT NOT NULL,
    takenAt INTEGER NOT NULL,
    endsAt INTEGER,
    record TEXT NOT NULL,
    UNIQUE (guestId, claimId)
  );
  CREATE INDEX grantsOfInvite ON grants (inviteId);
  CREATE INDEX grantsOfBot ON grants (botId);
  CREATE TABLE accessRequests (
    id TEXT PRIMARY KEY,
    grantId TEXT NOT NULL REFERENCES grants (id) ON DELETE CASCADE,
    status TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    message TEXT NOT NULL
  );
  -- What was asked for once with a key of its own, such as more money.
  CREATE TABLE sharingKeys (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    key TEXT NOT NULL,
    at INTEGER NOT NULL,
    PRIMARY KEY (accountId, key)
  );
  -- Requests that run on what somebody lends: the process may end before they are paid.
  CREATE TABLE lentRequests (
    id TEXT PRIMARY KEY,
    grantId TEXT NOT NULL REFERENCES grants (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  ALTER TABLE usage ADD COLUMN grantId TEXT;
  CREATE INDEX usageOfGrant ON usage (grantId, at) WHERE grantId IS NOT NULL;
  `,
  `
  -- A room is a home to which nobody signs in. Its thread belongs to no bot.
  CREATE TABLE newThreads (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT REFERENCES bots (id) ON DELETE CASCADE,
    title TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    updatedAt INTEGER NOT NULL,
    archivedAt INTEGER,
    lastAt INTEGER NOT NULL DEFAULT 0,
    sendId TEXT,
    record TEXT NOT NULL
  );
  INSERT INTO newThreads
    SELECT id, accountId, botId, title, createdAt, updatedAt, archivedAt, lastAt, sendId, record
    FROM threads;
  DROP TABLE threads;
  ALTER TABLE newThreads RENAME TO threads;
  CREATE INDEX threadsOfBot ON threads (botId, archivedAt, updatedAt);
  CREATE UNIQUE INDEX threadsBySend ON threads (accountId, sendId) WHERE sendId IS NOT NULL;
  CREATE TABLE rooms (
    id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    ownerId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL,
    endsAt INTEGER,
    record TEXT NOT NULL
  );
  CREATE TABLE roomInvites (
    id TEXT PRIMARY KEY,
    roomId TEXT NOT NULL REFERENCES rooms (id) ON DELETE CASCADE,
    token TEXT NOT NULL UNIQUE,
    ttl TEXT NOT NULL,
    expiresAt INTEGER NOT NULL,
    uses INTEGER NOT NULL DEFAULT 0,
    revokedAt INTEGER
  );
  CREATE INDEX invitesOfRoom ON roomInvites (roomId);
  -- The last message of the room that a member has read, by its seq.
  ALTER TABLE members ADD COLUMN readTo INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE turns ADD COLUMN stoppedBy TEXT;
  CREATE INDEX queueOfThread ON queue (threadId, seq);

  -- The bots that anybody may try.
  CREATE TABLE listings (
    id TEXT PRIMARY KEY,
    slug TEXT NOT NULL UNIQUE,
    ownerId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  CREATE TABLE listingReports (
    seq INTEGER PRIMARY KEY,
    listingId TEXT NOT NULL REFERENCES listings (id) ON DELETE CASCADE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    at INTEGER NOT NULL,
    reason TEXT NOT NULL,
    comment TEXT NOT NULL
  );
  CREATE TABLE listingRequests (
    id TEXT PRIMARY KEY,
    listingId TEXT NOT NULL REFERENCES listings (id) ON DELETE CASCADE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    status TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    message TEXT NOT NULL
  );
  -- Each demo has a home of its own, which goes after a while. The row stays and counts.
  CREATE TABLE demos (
    id TEXT PRIMARY KEY,
    listingId TEXT NOT NULL REFERENCES listings (id) ON DELETE CASCADE,
    claimHash TEXT NOT NULL,
    visitor TEXT NOT NULL,
    address TEXT NOT NULL,
    startedAt INTEGER NOT NULL,
    turns INTEGER NOT NULL DEFAULT 0,
    claimedBy TEXT,
    imported INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX demosByTime ON demos (startedAt);
  `,
  `
  -- Which accounts of Telegram come in by themselves, and with which rights.
  CREATE TABLE telegramLinks (
    telegramId TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    scopes TEXT NOT NULL
  );
  ALTER TABLE sessions ADD COLUMN telegramId TEXT;
  `,
  `
  -- Whom a letter has invited into a room. Its link lets one person in.
  ALTER TABLE roomInvites ADD COLUMN email TEXT;
  -- Who was put out of a room, and its last link at that moment: none up to it lets them in again.
  CREATE TABLE roomRemovals (
    person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    lastInvite TEXT NOT NULL REFERENCES roomInvites (id) ON DELETE CASCADE,
    PRIMARY KEY (person, lastInvite)
  );
  -- What waits in a paused room simply waits.
  UPDATE queue SET state = 'waiting' WHERE state = 'held';
  `,
  `
  -- As in the other index: what was deleted leaves it little by little.
  INSERT INTO wordIndex (wordIndex, rank) VALUES ('deletemerge', 0);
  `,
  `
  -- The same at each sign-in, whatever the device is called: by it a page knows again whose unsent
  -- texts it keeps. A session from before goes by its label.
  ALTER TABLE sessions ADD COLUMN personName TEXT;
  `,
  `
  -- The newest message of a room that names this member and that no page has shown to them.
  ALTER TABLE members ADD COLUMN mentionId TEXT;
  -- As which memory a room keeps what was said in a turn.
  ALTER TABLE turns ADD COLUMN memoryId TEXT;
  `,
  `
  -- Rooms and demos have no routines: nobody could find them there. What was planned rests, and what was
  -- proposed can no longer be agreed to.
  UPDATE routines SET isEnabled = 0, nextRunAt = NULL, heldFor = NULL WHERE botId IN (
    SELECT grants.botId FROM grants JOIN botInvites ON botInvites.id = inviteId
      WHERE botInvites.record ->> '$.within' IS NOT NULL
  );
  UPDATE messages
    SET record = json_set(json_remove(record, '$.card.requestId'), '$.card.stopped', json('true'))
    WHERE record ->> '$.card.routineRequest' IS NOT NULL AND id IN (
      SELECT messageId FROM requests JOIN rooms ON rooms.id = accountId WHERE state = 'open'
    );
  UPDATE requests SET state = 'closed' WHERE state = 'open' AND accountId IN (SELECT id FROM rooms)
    AND (SELECT record ->> '$.card.routineRequest' FROM messages WHERE id = messageId) IS NOT NULL;
  `,
  `
  -- Chats from other assistants stand among those of their bot, at their own time.
  UPDATE threads SET archivedAt = NULL, updatedAt = MAX(createdAt, lastAt)
    WHERE archivedAt IS NOT 0 AND record LIKE '%"importedFrom":%';
  `,
  `
  -- Which device has let another one in: what comes from one that nobody has confirmed goes with it.
  ALTER TABLE sessions ADD COLUMN broughtBy TEXT;
  -- A code ends with the device that has asked for it. One that is shown at the engine's computer also
  -- says that the device is its owner's.
  ALTER TABLE pairings ADD COLUMN madeBy TEXT;
  ALTER TABLE pairings ADD COLUMN confirms INTEGER NOT NULL DEFAULT 0;
  -- Since when the account has had a device that is known to be its owner's.
  ALTER TABLE accounts ADD COLUMN confirmedAt INTEGER;
  UPDATE accounts SET confirmedAt = (
    SELECT min(trustedAt) FROM sessions
      WHERE accountId = accounts.id AND scopes LIKE '%admin%'
        AND expiresAt > strftime('%s', 'now') * 1000
  );
  -- The browsers that each account has used, also when nobody is signed in there.
  CREATE TABLE knownBrowsers (
    tokenHash TEXT NOT NULL,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    sessionId TEXT NOT NULL,
    isConfirmed INTEGER NOT NULL,
    PRIMARY KEY (tokenHash, accountId)
  );
  `,
  `
  -- Earlier versions have stored half characters. Each update mends what it finds of them.
  `,
  `
  -- Who has let this member into the room, and when, until the member has looked in.
  ALTER TABLE members ADD COLUMN letInBy TEXT;
  ALTER TABLE members ADD COLUMN letInAt INTEGER;
  `,
  `
  -- Who has come by which link, to a bot or into a room, and into which room. It stays when they leave.
  CREATE TABLE visits (
    place TEXT NOT NULL,
    person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    PRIMARY KEY (place, person)
  );
  INSERT INTO visits SELECT home, person FROM members;
  INSERT OR IGNORE INTO visits
    SELECT roomId, person FROM roomRemovals JOIN roomInvites ON id = lastInvite;
  INSERT OR IGNORE INTO visits SELECT inviteId, guestId FROM grants;
  `,
];
