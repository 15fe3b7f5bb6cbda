import { earlierDeeds } from './earlierDeeds';
import { earlierImports } from './earlierImports';

/**
 * Each entry migrates the database to the next version. Never change a released entry: add a new
 * one at the end. Columns hold what queries search for; everything else is JSON in `record`, in
 * the form that the API sends.
 *
 * In most tables, `accountId` is the workspace to which a row belongs. `sendId` is an id that the
 * client gives to a message, so that a repeated request does not store it twice.
 *
 * Write comments between the statements, never inside a `CREATE TABLE`. SQLite stores the text of
 * that statement, and a backup can only be restored if its tables were created with the same text.
 */
export const migrations = [
  `
  -- Single values of the engine, such as the settings for remote access. In a backup, it also
  -- contains the date and the saved rooms.
  CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);

  -- People, rooms and demos. Each of them has a workspace with the same id. "config" contains its
  -- settings.
  CREATE TABLE accounts (
    id TEXT PRIMARY KEY,
    email TEXT UNIQUE,
    createdAt INTEGER NOT NULL,
    config TEXT NOT NULL DEFAULT '{}'
  );
  -- Signed-in devices. "trustedAt" is set if the device is known to belong to the owner of the
  -- account.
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
  -- Codes that sign in another device. "sessionId" is the session of the device that has used the
  -- code. If the response was lost, that device repeats the request with the same "attemptId".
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

  -- "place" is the position in the list, "threadId" the main thread.
  CREATE TABLE bots (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    place INTEGER NOT NULL,
    threadId TEXT NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX botsOfAccount ON bots (accountId, place);
  -- Conversations. "leafId" is the last message of the visible branch.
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
  -- "parentId" is the previous message in the same branch, "turnId" the turn that wrote the
  -- message.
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

  -- A turn is one question with its whole answer. "itemId" and "partialText" are the unfinished
  -- answer of a running or stopped turn.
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
  -- Messages that wait until the bot has finished its turn. If "requestId" is set, the next turn
  -- carries out an approved request.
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

  -- Messages that wait for a decision or an input of the user.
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
  -- Actions that a bot may do without asking. An empty "threadId" means all threads.
  CREATE TABLE allowed (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    allowKey TEXT NOT NULL,
    threadId TEXT NOT NULL,
    PRIMARY KEY (botId, allowKey, threadId)
  );
  -- The log of actions that were allowed or denied.
  CREATE TABLE decisions (
    seq INTEGER PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  CREATE INDEX decisionsOfAccount ON decisions (accountId, seq);
  -- Messages that the inbox shows.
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

  -- The parts of a job that several bots share. The job began in the thread "rootThreadId".
  CREATE TABLE jobs (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    rootThreadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    createdAt INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX jobsOfThread ON jobs (rootThreadId, createdAt);

  -- Uploaded files and files of bots. Messages refer to a file by its "path". A repeated upload
  -- has the same "uploadId" and creates no second file.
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

  -- Tasks that a bot runs by a schedule.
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
  -- The runs of routines. "threadId" is the thread of the run.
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

  -- The vault. "sealed" is the encrypted value.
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

  -- No longer used.
  CREATE TABLE feedback (
    seq INTEGER PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    at INTEGER NOT NULL,
    text TEXT NOT NULL,
    source TEXT NOT NULL
  );
  `,
  `
  -- The skills of a single bot. "isStaged" is no longer used.
  CREATE TABLE skills (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    text TEXT NOT NULL,
    source TEXT,
    isEnabled INTEGER NOT NULL,
    isStaged INTEGER NOT NULL,
    PRIMARY KEY (botId, name)
  );
  -- Connected mailboxes.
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
  -- The memory files of bots.
  CREATE TABLE notes (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    path TEXT NOT NULL,
    text TEXT NOT NULL,
    modifiedAt INTEGER NOT NULL,
    PRIMARY KEY (botId, path)
  );
  -- The changes of memory files, so that the user can revert them.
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
  -- Published pages. Each wrong PIN moves "pinTiredUntil" further into the future, until the page
  -- is locked for some time.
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
  -- The first bots had colours that the client does not support.
  UPDATE bots SET record = json_set(record, '$.color', 'yellow') WHERE record ->> '$.color' = 'amber';
  UPDATE bots SET record = json_set(record, '$.color', 'purple') WHERE record ->> '$.color' = 'violet';
  `,
  `
  -- Connected AI providers.
  CREATE TABLE providers (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    record TEXT NOT NULL,
    PRIMARY KEY (accountId, id)
  );
  -- The tokens of each model request.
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
  -- The message that the turn answers. A stopped answer is shown after it.
  ALTER TABLE turns ADD COLUMN afterId TEXT;
  `,
  `
  -- "costUsd" is null if the request was free or its price is unknown. "isBilled" is 0 for free
  -- requests.
  ALTER TABLE usage ADD COLUMN turnId TEXT;
  ALTER TABLE usage ADD COLUMN costUsd REAL;
  ALTER TABLE usage ADD COLUMN isBilled INTEGER NOT NULL DEFAULT 0;
  -- The spending caps of a workspace and its bots.
  CREATE TABLE spendRules (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  -- The limits that the user has changed, such as the size of uploads.
  CREATE TABLE limits (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  `,
  `
  -- Connected MCP servers.
  CREATE TABLE mcpServers (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    record TEXT NOT NULL,
    PRIMARY KEY (accountId, name)
  );
  -- The running tool call. If the engine stops during the call, it is unknown whether the action
  -- was carried out.
  ALTER TABLE turns ADD COLUMN call TEXT;
  -- The request whose decision the turn carries out.
  ALTER TABLE turns ADD COLUMN requestId TEXT;
  `,
  `
  -- Shared skills that the user has disabled. The skills themselves are a part of the engine.
  CREATE TABLE librarySkillsOff (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    PRIMARY KEY (accountId, name)
  );
  -- Shared skills that were assigned to a bot.
  CREATE TABLE givenSkills (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    PRIMARY KEY (botId, name)
  );
  `,
  `
  -- Groups of bots whose model is changed together.
  CREATE TABLE modelGroups (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    record TEXT NOT NULL,
    PRIMARY KEY (accountId, id)
  );
  `,
  `
  -- The free messages that an account has used.
  CREATE TABLE starterAllowances (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  `,
  `
  -- Requests of bots that change something at a connected service. They are only sent after the
  -- user has approved them.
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
  -- Earlier versions only simulated the connections to GitHub and to mailboxes. They stored no key
  -- or password, so the user has to connect again.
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
  -- The passkeys of an account, also revoked ones.
  CREATE TABLE passkeys (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    revokedAt INTEGER,
    record TEXT NOT NULL
  );
  `,
  `
  -- "heldFor" is the id of the spending cap that delays the next run of the routine.
  ALTER TABLE accounts ADD COLUMN timeZone TEXT;
  ALTER TABLE routines ADD COLUMN timeZone TEXT;
  ALTER TABLE routines ADD COLUMN heldFor TEXT;
  CREATE INDEX runsOfRoutine ON runs (routineId, scheduledFor);
  `,
  `
  -- Addresses that other programs call to start a bot.
  CREATE TABLE webhooks (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    secretHash TEXT NOT NULL,
    record TEXT NOT NULL
  );
  -- The calls of webhooks that were handled, so that a repeated call has no effect.
  CREATE TABLE webhookDeliveries (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    webhookId TEXT NOT NULL REFERENCES webhooks (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    at INTEGER NOT NULL,
    PRIMARY KEY (webhookId, id)
  );
  -- Start a bot when a connected app reports something new. "known" is what the last check has
  -- found.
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
  -- Facts that all bots of the workspace know.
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
  -- Servers on which bots can work.
  CREATE TABLE sshServers (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  -- The computer on which a bot works.
  CREATE TABLE workPlaces (
    botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  -- The log of what bots have done on a computer.
  CREATE TABLE computerSteps (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    computerId TEXT NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX stepsOfComputer ON computerSteps (accountId, computerId);
  `,
  `
  -- Macs on which bots can work through the desktop app.
  CREATE TABLE linkedMacs (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  -- Whether a bot works on a linked Mac or in its browser.
  CREATE TABLE surfaceGates (
    botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
    surface TEXT NOT NULL,
    macId TEXT REFERENCES linkedMacs (id) ON DELETE CASCADE
  );
  `,
  `
  -- Codes that link the desktop app of a Mac with an account. "accountId" is set when the user has
  -- answered.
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
  -- E-mail addresses that may open an account. "accountId" is the person who has invited them.
  CREATE TABLE invitations (
    email TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    expiresAt INTEGER NOT NULL
  );
  -- The members of workspaces: "home" is the workspace, "person" the account of a member. People
  -- are not listed as members of their own workspace. A room has a workspace of its own, so its
  -- owner is listed too.
  CREATE TABLE members (
    home TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    role TEXT NOT NULL,
    PRIMARY KEY (person, home)
  );
  CREATE INDEX membersOfHome ON members (home);
  -- The branch of a thread that each person sees. "leafId" is its last message. "accountId" is the
  -- person, not the workspace. This table replaces the column "leafId" of the threads.
  CREATE TABLE branchesRead (
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    leafId TEXT NOT NULL,
    PRIMARY KEY (threadId, accountId)
  );
  INSERT INTO branchesRead SELECT id, accountId, leafId FROM threads WHERE leafId IS NOT NULL;
  ALTER TABLE threads DROP COLUMN leafId;
  -- The inbox messages that a person has not read. "accountId" is the person, not the workspace.
  -- This table replaces the column "isUnread" of the inbox.
  CREATE TABLE unread (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    inboxId TEXT NOT NULL REFERENCES inbox (id) ON DELETE CASCADE,
    PRIMARY KEY (inboxId, accountId)
  );
  CREATE INDEX unreadOfAccount ON unread (accountId);
  INSERT INTO unread SELECT accountId, id FROM inbox WHERE isUnread = 1;
  ALTER TABLE inbox DROP COLUMN isUnread;
  -- The author of the message, unless it is the owner of the workspace.
  ALTER TABLE queue ADD COLUMN guestId TEXT REFERENCES accounts (id) ON DELETE SET NULL;
  ALTER TABLE turns ADD COLUMN guestId TEXT REFERENCES accounts (id) ON DELETE SET NULL;
  `,
  `
  -- The last four characters of the pairing code with which the device signed in. The owner
  -- compares them before confirming the device.
  ALTER TABLE sessions ADD COLUMN confirmationCode TEXT;
  `,
  `
  -- The bot that was created from an agent of another assistant. "owner" is the account at that
  -- assistant.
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
  -- The results of finished imports, so that a repeated import returns the same result.
  CREATE TABLE imports (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    id TEXT NOT NULL,
    answer TEXT NOT NULL,
    PRIMARY KEY (accountId, id)
  );
  -- Removes deleted messages from the index little by little, while new messages are added.
  -- Removing them at once would block the engine for seconds after many chats were deleted.
  INSERT INTO messageIndex (messageIndex, rank) VALUES ('deletemerge', 0);
  `,
  `
  -- The authenticator app of an account. Signing in requires its codes once "confirmedAt" is set,
  -- which happens when the user has entered the first one.
  CREATE TABLE authenticators (
    accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    sealed TEXT NOT NULL,
    confirmedAt INTEGER,
    lastStep INTEGER NOT NULL DEFAULT 0,
    backupCodes TEXT NOT NULL DEFAULT '[]'
  );
  `,
  `
  -- An invitation opens one account. A person who has its code can open the account with another
  -- e-mail address. "usedBy" is that account.
  ALTER TABLE invitations ADD COLUMN codeHash TEXT;
  ALTER TABLE invitations ADD COLUMN usedBy TEXT REFERENCES accounts (id) ON DELETE SET NULL;
  ALTER TABLE invitations ADD COLUMN revokedAt INTEGER;
  UPDATE invitations
    SET usedBy = (SELECT id FROM accounts WHERE accounts.email = invitations.email);
  `,
  `
  CREATE INDEX inboxOfThread ON inbox (threadId);
  -- Finds words by their first one or two letters. "messageIndex" needs at least three.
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
  -- What a clean-up has moved to the trash or copied to the archive. "source" is the id of a file,
  -- or the path of a browser folder.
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
  -- Clean-ups of the storage, with their previews and results.
  CREATE TABLE storageJobs (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    state TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  `,
  `
  -- The state of bots that were moved from Kova, Tolva's predecessor.
  CREATE TABLE movedBots (
    botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  `,
  `
  -- What the owner of a bot lends, and on which terms. "botId" has no foreign key, because
  -- restoring a backup deletes the bots and adds them again.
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
  -- What a guest has received through an invite. "botId" is the bot in the guest's own workspace,
  -- "setBy" the side that has set the status.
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
  -- Guests' requests for access to a lent bot or for a higher limit.
  CREATE TABLE accessRequests (
    id TEXT PRIMARY KEY,
    grantId TEXT NOT NULL REFERENCES grants (id) ON DELETE CASCADE,
    status TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    message TEXT NOT NULL
  );
  -- The idempotency keys of requests that must run only once, such as raising a budget.
  CREATE TABLE sharingKeys (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    key TEXT NOT NULL,
    at INTEGER NOT NULL,
    PRIMARY KEY (accountId, key)
  );
  -- Running model requests that are charged to the owner of a lent bot. If the engine stops before
  -- a request has ended, it is charged at the next start.
  CREATE TABLE lentRequests (
    id TEXT PRIMARY KEY,
    grantId TEXT NOT NULL REFERENCES grants (id) ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  -- The grant by which a guest has used the bot.
  ALTER TABLE usage ADD COLUMN grantId TEXT;
  CREATE INDEX usageOfGrant ON usage (grantId, at) WHERE grantId IS NOT NULL;
  `,
  `
  -- A room has a workspace of its own, to which nobody can sign in. Its thread belongs to no bot,
  -- so "botId" can now be null.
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
  -- Conversations of several people and their bots. "id" is also the workspace of the room.
  CREATE TABLE rooms (
    id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    ownerId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    threadId TEXT NOT NULL,
    endsAt INTEGER,
    record TEXT NOT NULL
  );
  -- Links that lead into a room.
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
  -- The "seq" of the last room message that the member has read.
  ALTER TABLE members ADD COLUMN readTo INTEGER NOT NULL DEFAULT 0;
  -- The person who has stopped the turn.
  ALTER TABLE turns ADD COLUMN stoppedBy TEXT;
  CREATE INDEX queueOfThread ON queue (threadId, seq);

  -- The public showcase: bots that anybody can try.
  CREATE TABLE listings (
    id TEXT PRIMARY KEY,
    slug TEXT NOT NULL UNIQUE,
    ownerId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  -- Complaints about bots in the showcase.
  CREATE TABLE listingReports (
    seq INTEGER PRIMARY KEY,
    listingId TEXT NOT NULL REFERENCES listings (id) ON DELETE CASCADE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    at INTEGER NOT NULL,
    reason TEXT NOT NULL,
    comment TEXT NOT NULL
  );
  -- Requests to get a bot from the showcase.
  CREATE TABLE listingRequests (
    id TEXT PRIMARY KEY,
    listingId TEXT NOT NULL REFERENCES listings (id) ON DELETE CASCADE,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    status TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    message TEXT NOT NULL
  );
  -- Each demo of a listed bot has a workspace of its own with the same id. Today's demos count
  -- towards the daily limits, even if their workspace was deleted.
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
  -- Telegram accounts that sign in without a code, and their rights.
  CREATE TABLE telegramLinks (
    telegramId TEXT PRIMARY KEY,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    scopes TEXT NOT NULL
  );
  ALTER TABLE sessions ADD COLUMN telegramId TEXT;
  `,
  `
  -- The address to which the invite was mailed. Such an invite admits one person.
  ALTER TABLE roomInvites ADD COLUMN email TEXT;
  -- People who were removed from a room. Invites up to "lastInvite" no longer admit them.
  CREATE TABLE roomRemovals (
    person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    lastInvite TEXT NOT NULL REFERENCES roomInvites (id) ON DELETE CASCADE,
    PRIMARY KEY (person, lastInvite)
  );
  -- Messages in a paused room no longer have a state of their own.
  UPDATE queue SET state = 'waiting' WHERE state = 'held';
  `,
  `
  -- Removes deleted messages little by little, as in "messageIndex".
  INSERT INTO wordIndex (wordIndex, rank) VALUES ('deletemerge', 0);
  `,
  `
  -- The e-mail address of the account at sign-in. By it, a page recognises the person whose unsent
  -- texts it keeps. Older sessions use "label" instead.
  ALTER TABLE sessions ADD COLUMN personName TEXT;
  `,
  `
  -- The newest room message that mentions the member and that no page has shown to them.
  ALTER TABLE members ADD COLUMN mentionId TEXT;
  -- The entry in the room's memory to which the answer was saved.
  ALTER TABLE turns ADD COLUMN memoryId TEXT;
  `,
  `
  -- Rooms and demos have no routines, because they have no page that lists them. Existing routines
  -- are disabled, and open proposals can no longer be accepted.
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
  -- Chats from other assistants are listed among the other chats of their bot, by the time of their
  -- last message.
  UPDATE threads SET archivedAt = NULL, updatedAt = MAX(createdAt, lastAt)
    WHERE archivedAt IS NOT 0 AND record LIKE '%"importedFrom":%';
  `,
  `
  -- The device that let this one in. If it is removed before it was confirmed, this one is removed
  -- too.
  ALTER TABLE sessions ADD COLUMN broughtBy TEXT;
  -- "madeBy" is the device that has requested the code. The code ends together with its session.
  -- "confirms" is set for codes that are shown on the engine's computer: they prove that the new
  -- device belongs to the owner.
  ALTER TABLE pairings ADD COLUMN madeBy TEXT;
  ALTER TABLE pairings ADD COLUMN confirms INTEGER NOT NULL DEFAULT 0;
  -- When the first device of the account was confirmed as the owner's.
  ALTER TABLE accounts ADD COLUMN confirmedAt INTEGER;
  UPDATE accounts SET confirmedAt = (
    SELECT min(trustedAt) FROM sessions
      WHERE accountId = accounts.id AND scopes LIKE '%admin%'
        AND expiresAt > strftime('%s', 'now') * 1000
  );
  -- The browsers that an account has used, also those that are signed out now.
  CREATE TABLE knownBrowsers (
    tokenHash TEXT NOT NULL,
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    sessionId TEXT NOT NULL,
    isConfirmed INTEGER NOT NULL,
    PRIMARY KEY (tokenHash, accountId)
  );
  `,
  `
  -- Changes nothing itself. Earlier versions have stored texts with half a character, which
  -- repairTexts() repairs whenever there is a new migration.
  `,
  `
  -- Who added the member to the room, and when. Both are cleared when the member opens the room.
  ALTER TABLE members ADD COLUMN letInBy TEXT;
  ALTER TABLE members ADD COLUMN letInAt INTEGER;
  `,
  `
  -- Who has used which invite or joined which room. The entry stays when the person leaves. "place"
  -- is the id of the invite or the room.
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
  `
  -- Finds the latest runs of each routine without reading the others.
  DROP INDEX runsOfRoutine;
  CREATE INDEX runsOfRoutine ON runs (accountId, routineId, scheduledFor);
  `,
  `
  -- A question to the owner of a lent bot stays open until its answer. This reopens those that are
  -- unanswered, but not those on a branch that the conversation has left.
  WITH RECURSIVE above (asked, id) AS (
    SELECT messageId, (SELECT id FROM messages
        WHERE messages.threadId = requests.threadId ORDER BY seq DESC LIMIT 1)
      FROM requests WHERE kind = 'owner'
    UNION ALL
    SELECT asked, parentId FROM above JOIN messages USING (id)
      WHERE asked <> id AND parentId IS NOT NULL
  )
  UPDATE requests SET state = 'open'
    WHERE messageId IN (SELECT id FROM above WHERE asked = id) AND EXISTS (
      SELECT 1 FROM messages WHERE id = messageId AND json_valid(record)
        AND record -> '$.ownerAsked' IS NOT NULL AND record -> '$.card' IS NULL
    );
  `,
  `
  -- Who kept a public bot after its demo has it for good, but the owner's model only for 30 days
  -- after the owner has agreed.
  UPDATE botInvites
    SET record = json_set(record, '$.cap.endsAt', IFNULL(record ->> '$.cap.countsFrom' + 2592000000, 0))
    WHERE json_valid(record) AND record ->> '$.tier' = 'public_sealed'
      AND record ->> '$.lent.providerLabel' = 'Tolva' AND record ->> '$.days' IS NULL
      AND record ->> '$.within' IS NULL;
  `,
  `
  -- The device that has linked the Telegram user. The link ends when the device is removed.
  ALTER TABLE telegramLinks ADD COLUMN madeBy TEXT;
  `,
  `
  -- After a room has ended, only its owner has access, so the bots of others end with the room.
  UPDATE grants SET endsAt = (SELECT endsAt FROM rooms WHERE rooms.id = guestId)
    WHERE endsAt IS NULL AND guestId IN (
      SELECT rooms.id FROM rooms JOIN botInvites ON botInvites.id = inviteId
        WHERE rooms.ownerId <> botInvites.ownerId
    );
  `,
  `
  -- The memory cards that a bot has received, as hashes of their texts. Later imports do not
  -- suggest them again, because the user may have removed or corrected them.
  CREATE TABLE importedCards (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    card TEXT NOT NULL,
    PRIMARY KEY (botId, card)
  );
  -- 1 until all chats of the agent are stored.
  ALTER TABLE importedAgents ADD COLUMN isIncomplete INTEGER NOT NULL DEFAULT 0;
  -- The ids that the bot had before its backup was restored into another account, separated by
  -- spaces. The ids of its imported chats depend on them.
  ALTER TABLE bots ADD COLUMN formerIds TEXT NOT NULL DEFAULT '';
  `,
  `
  -- Set while a turn waits for a free slot. Nothing was done for it yet, so it can start again
  -- after a restart.
  ALTER TABLE turns ADD COLUMN isWaiting INTEGER;
  `,
  `
  -- The first skill or routine that an interrupted import has not added. Null: they are all there.
  ALTER TABLE importedAgents ADD COLUMN nextPart INTEGER;
  `,
  `
  -- A long text would block the engine while it is indexed. It is therefore indexed in pieces after
  -- its transaction (LongTextIndexer). "start" is the position of the next piece.
  CREATE TABLE unindexedTexts (seq INTEGER PRIMARY KEY, start INTEGER NOT NULL DEFAULT 0);
  -- The rows that the pieces have in the search indexes.
  CREATE TABLE textPieces (id INTEGER PRIMARY KEY, seq INTEGER NOT NULL);
  CREATE INDEX piecesOfText ON textPieces (seq);
  DROP TRIGGER indexNewMessage;
  DROP TRIGGER indexNewWords;
  DROP TRIGGER indexChangedMessage;
  DROP TRIGGER indexChangedWords;
  DROP TRIGGER forgetMessage;
  DROP TRIGGER forgetWords;
  CREATE TRIGGER indexNewMessage AFTER INSERT ON messages WHEN length(new.record) <= 100000 BEGIN
    INSERT INTO messageIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
    INSERT INTO wordIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
  END;
  CREATE TRIGGER indexNewLongMessage AFTER INSERT ON messages WHEN length(new.record) > 100000 BEGIN
    INSERT INTO unindexedTexts (seq) VALUES (new.seq);
  END;
  CREATE TRIGGER forgetMessage AFTER DELETE ON messages BEGIN
    DELETE FROM messageIndex WHERE rowid = old.seq;
    DELETE FROM wordIndex WHERE rowid = old.seq;
    DELETE FROM messageIndex WHERE rowid IN (SELECT id FROM textPieces WHERE seq = old.seq);
    DELETE FROM wordIndex WHERE rowid IN (SELECT id FROM textPieces WHERE seq = old.seq);
    DELETE FROM textPieces WHERE seq = old.seq;
    DELETE FROM unindexedTexts WHERE seq = old.seq;
  END;
  CREATE TRIGGER indexChangedMessage AFTER UPDATE OF record ON messages
  WHEN old.record ->> '$.text' IS NOT new.record ->> '$.text' BEGIN
    DELETE FROM messageIndex WHERE rowid = new.seq;
    DELETE FROM wordIndex WHERE rowid = new.seq;
    DELETE FROM messageIndex WHERE rowid IN (SELECT id FROM textPieces WHERE seq = new.seq);
    DELETE FROM wordIndex WHERE rowid IN (SELECT id FROM textPieces WHERE seq = new.seq);
    DELETE FROM textPieces WHERE seq = new.seq;
    DELETE FROM unindexedTexts WHERE seq = new.seq;
    INSERT INTO unindexedTexts (seq) SELECT new.seq WHERE length(new.record) > 100000;
    INSERT INTO messageIndex (rowid, text) SELECT seq, text FROM messageTexts
      WHERE seq = new.seq AND length(new.record) <= 100000;
    INSERT INTO wordIndex (rowid, text) SELECT seq, text FROM messageTexts
      WHERE seq = new.seq AND length(new.record) <= 100000;
  END;
  `,
  `
  -- These rows are deleted with their thread, and the thread with its account. A second reference
  -- to the account made SQLite read the whole tables for each deleted account. An index for it
  -- would be worse: SQLite would often use it to find the messages of a single thread.
  ALTER TABLE messages ALTER COLUMN accountId TO accountId TEXT NOT NULL;
  ALTER TABLE turns ALTER COLUMN accountId TO accountId TEXT NOT NULL;
  ALTER TABLE queue ALTER COLUMN accountId TO accountId TEXT NOT NULL;
  ALTER TABLE requests ALTER COLUMN accountId TO accountId TEXT NOT NULL;
  CREATE INDEX turnsOfBot ON turns (botId, startedAt);
  CREATE INDEX turnsOfGuest ON turns (guestId) WHERE guestId IS NOT NULL;
  `,
  `
  CREATE INDEX messagesWithFiles ON messages (accountId) WHERE instr(record, '"attachments":');
  `,
  `
  -- The browsers on this computer that need no session, because the printed address has given them
  -- the owner's cookie. "id" is the hash of the cookie.
  CREATE TABLE ownerBrowsers (id TEXT PRIMARY KEY, expiresAt INTEGER NOT NULL);
  INSERT INTO meta (key, value) VALUES ('ownerCookie', lower(hex(randomblob(6))));
  DELETE FROM meta WHERE key = 'ownerUnaskedSince';
  `,
  `
  -- The name of the agent in its export. Team files and self-descriptions name no account, so their
  -- bots are recognised by it.
  ALTER TABLE importedAgents ADD COLUMN name TEXT;
  `,
  `
  -- What has become of the instructions, skills, documents and routines that a bot has received, so
  -- that a newer export adds only what is new. "name" and "version" identify a part in the export,
  -- "item" is what it became, and "content" the hash of that. A part that the user has deleted, or
  -- that a newer version has replaced, has no item.
  CREATE TABLE importedParts (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    name TEXT NOT NULL,
    version TEXT NOT NULL,
    item TEXT NOT NULL,
    content TEXT NOT NULL,
    PRIMARY KEY (botId, kind, name, version, item)
  );
  `,
  `
  -- The table of the bot that was exported as this file. The next export of it replaces the file.
  ALTER TABLE files ADD COLUMN exportedTable TEXT;
  `,
  `
  -- When an earlier version has imported the agent for the last time. It left nothing in
  -- "importedParts", so what the bot lacks may have been deleted.
  ALTER TABLE importedAgents ADD COLUMN unnotedImportAt INTEGER;
  UPDATE importedAgents SET unnotedImportAt = syncedAt WHERE nextPart IS NULL;
  ALTER TABLE importedAgents DROP COLUMN nextPart;
  `,
  `
  CREATE INDEX messagesWithRoutines ON messages (accountId)
    WHERE instr(record, '"routineRequest":');
  `,
  `
  -- Earlier versions took abilities and tools from a model because of a single file, or of a page of
  -- a proxy. What a model really lacks is learned again from its next error.
  UPDATE providers SET record = json_set(record, '$.measured', (
    SELECT json_group_object(key, json_remove(value, '$.lacks', '$.tools'))
      FROM json_each(providers.record, '$.measured') WHERE type = 'object'
  )) WHERE json_valid(record) AND json_type(record, '$.measured') = 'object';
  `,
  `
  -- A request to a model must not read all messages of a long conversation.
  CREATE INDEX messagesOfTurn ON messages (turnId) WHERE turnId IS NOT NULL;
  CREATE INDEX undoneChanges ON messages (threadId) WHERE instr(record, '"undoneAt":');
  CREATE INDEX messagesWithParts ON messages (threadId) WHERE instr(record, '"part":');
  DROP INDEX messagesWithFiles;
  CREATE INDEX messagesWithFiles ON messages (accountId, threadId)
    WHERE instr(record, '"attachments":');
  `,
  `
  -- What bots have done and users have decided, besides the words of a chat. All copies of a chat
  -- have one list, the "family", whose name is the id of the first chat.
  CREATE TABLE deeds (
    seq INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    accountId TEXT NOT NULL,
    family TEXT NOT NULL,
    threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
    messageId TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
    what TEXT NOT NULL
  );
  CREATE INDEX deedsOfFamily ON deeds (accountId, family);
  CREATE INDEX deedsOfThread ON deeds (threadId);
  CREATE INDEX deedsOfMessage ON deeds (messageId);
  DROP INDEX undoneChanges;

  -- Earlier versions did not store which chat was copied, but a copy has turns of its original.
  CREATE TABLE copiedThreads AS
    SELECT messages.threadId AS id, turns.threadId AS family, MIN(messages.seq) AS seq
      FROM messages JOIN turns ON turns.id = turnId AND turns.accountId = messages.accountId
      WHERE turns.threadId <> messages.threadId GROUP BY messages.threadId;
  UPDATE threads SET record = json_set(record, '$.family', copiedThreads.family)
    FROM copiedThreads WHERE copiedThreads.id = threads.id AND json_valid(record);
  -- Copied messages keep their time, which no two messages of a chat share.
  CREATE TABLE familyMessages AS
    SELECT IFNULL(family, threadId) AS family, at, messages.seq, messages.id
      FROM messages LEFT JOIN copiedThreads ON copiedThreads.id = threadId
      WHERE family IS NOT NULL OR threadId IN (SELECT family FROM copiedThreads);
  CREATE INDEX familyMessagesByTime ON familyMessages (family, at, seq);
  UPDATE messages SET record = json_set(record, '$.copyOf', original.id)
    FROM familyMessages AS copy JOIN familyMessages AS original
      ON original.seq = (SELECT MIN(seq) FROM familyMessages AS one
        WHERE one.family = copy.family AND one.at = copy.at)
    WHERE messages.seq = copy.seq AND original.seq < copy.seq AND json_valid(record);
  DROP TABLE familyMessages;

  -- Decisions stay at their questions, where models have read them until now.
  UPDATE messages SET record = json_set(record, '$.heardBy', IFNULL(turnId, id))
    WHERE (instr(record, '"card":') OR instr(record, '"widget":') OR instr(record, '"secret":')
        OR instr(record, '"signIn":') OR instr(record, '"mutation":'))
      AND json_valid(record) AND COALESCE(record ->> '$.card.answered',
        record ->> '$.widget.settled.values', record ->> '$.secret.savedAt',
        record ->> '$.secret.provided', record ->> '$.secret.dismissed', record ->> '$.signIn.done',
        record ->> '$.signIn.cancelled', record ->> '$.mutation.outcome') IS NOT NULL;

  INSERT INTO deeds (id, accountId, family, threadId, messageId, what)
    SELECT lower(hex(randomblob(16))), accountId, IFNULL(family, threadId), threadId, messages.id,
        'done'
      FROM messages LEFT JOIN copiedThreads ON copiedThreads.id = threadId
      WHERE instr(record, '"call":') AND json_valid(record) AND record ->> '$.copyOf' IS NULL AND (
        record ->> '$.card.autoApplied'
        OR record ->> '$.mutation.state' IN ('succeeded', 'uncertain')
        OR (record ->> '$.kind' = 'activity'
          AND (record ->> '$.tool.ok'
            OR record ->> '$.tool.output' LIKE 'This was cut off before its result came.%')
          AND record ->> '$.tool.name' <> 'data_sql'
          AND IIF(record ->> '$.call.name' GLOB 'agent_browser_*'
              OR record ->> '$.call.name' = 'fill_login',
            record ->> '$.call.name' = 'agent_browser_send' OR record ->> '$.call.input.sends' IS 1,
            record ->> '$.call.name' NOT IN ('attach_file', 'data_describe', 'data_export',
              'data_show', 'find_tools', 'generate_speech', 'github_read', 'list_bots',
              'memory_read', 'memory_update', 'read', 'read_chat', 'read_file', 'read_mail',
              'session_search', 'skill', 'write_file')))
      ) ORDER BY messages.seq;
  -- Some cards show what other calls of their turn have changed.
  INSERT INTO deeds (id, accountId, family, threadId, messageId, what)
    SELECT lower(hex(randomblob(16))), card.accountId, IFNULL(family, card.threadId), card.threadId,
        IFNULL(step.id, card.id), 'undone'
      FROM messages AS card LEFT JOIN copiedThreads ON copiedThreads.id = card.threadId
        LEFT JOIN messages AS step ON step.turnId = card.turnId AND step.threadId = card.threadId
          AND step.id IN (SELECT messageId FROM deeds) AND card.record -> '$.call' IS NULL
          AND step.record ->> '$.call.name' GLOB
            IIF(card.record -> '$.card.dataRequest' IS NULL,
              card.record ->> '$.card.tool', 'data_*')
      WHERE instr(card.record, '"undone":') AND json_valid(card.record)
        AND card.record ->> '$.card.undone' AND card.record ->> '$.copyOf' IS NULL
      ORDER BY card.seq;
  DROP TABLE copiedThreads;

  -- Copies held what was done in their originals. It is only needed if the original is gone.
  UPDATE messages SET record = json_set(record, '$.told', json_object(lost.botId, json_object(
      'upTo', '', 'after', '[You have done this outside of this copy of the conversation:]'
        || char(10) || '<output>' || char(10) || lost.steps || char(10) || '</output>')))
    FROM (
      SELECT messages.seq, botId, group_concat(replace(step.value ->> '$.call.name' || ' '
          || (step.value -> '$.call.input') || ': '
          || IFNULL(step.value ->> '$.tool.output', 'Done.'), '</', '<\\/'), char(10)) AS steps
        FROM messages JOIN threads ON threads.id = threadId
          JOIN json_each(IIF(json_valid(messages.record), messages.record, '{}'), '$.elsewhere')
            AS step
        WHERE instr(messages.record, '"elsewhere":') AND botId IS NOT NULL
          AND step.value ->> '$.tool.ok' AND step.value -> '$.call' IS NOT NULL
          AND NOT EXISTS (SELECT 1 FROM messages AS one WHERE one.id = step.value ->> '$.id')
        GROUP BY messages.seq
    ) AS lost WHERE messages.seq = lost.seq;
  UPDATE messages SET record = json_remove(record, '$.elsewhere')
    WHERE instr(record, '"elsewhere":') AND json_valid(record);
  UPDATE threads SET record = json_set(record, '$.contextOutcomes',
      '[This has become of earlier calls:]' || char(10) || '<output>' || char(10)
        || replace(record ->> '$.contextOutcomes', '</', '<\\/') || char(10) || '</output>')
    WHERE instr(record, '"contextOutcomes":') AND json_valid(record);
  UPDATE turns SET call = json_set(call, '$.isDeed', json('true')) WHERE json_valid(call);
  `,
  `
  DROP TABLE importedCards;
  ALTER TABLE importedAgents DROP COLUMN unnotedImportAt;
  UPDATE movedBots SET record = json_remove(record, '$.routines') WHERE json_valid(record);
  `,
  `
  -- The list of files and pages begins with the newest ones.
  CREATE INDEX messagesWithFilesByTime ON messages (accountId, at)
    WHERE instr(record, '"attachments":');
  CREATE INDEX messagesWithPages ON messages (accountId, at)
    WHERE instr(record, '"html":') OR record LIKE '%\`\`\`html%';
  `,
  earlierDeeds,
  earlierImports,
  `
  -- Nobody knows where the earlier ones were opened, so they go on counting everywhere.
  ALTER TABLE sessions ADD COLUMN isOpenedHere INTEGER NOT NULL DEFAULT 0;
  UPDATE sessions SET isOpenedHere = 1;
  `,
  `
  -- Nobody knows which of the owner's browsers had a session before.
  ALTER TABLE ownerBrowsers ADD COLUMN hasSession INTEGER NOT NULL DEFAULT 0;
  UPDATE ownerBrowsers SET hasSession = 1;
  `,
  `
  CREATE TABLE ownAddresses (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    hash TEXT NOT NULL,
    isTold INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (accountId, hash)
  );
  CREATE TABLE toldLengths (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    cause TEXT NOT NULL,
    since INTEGER NOT NULL,
    length INTEGER NOT NULL,
    PRIMARY KEY (accountId, cause)
  );
  `,
  `
  -- Lent folders belong to the address of their server, which its owner can edit.
  CREATE TEMP TABLE servers AS
    SELECT json_quote(id) AS id, (record ->> '$.username') || '@' || (record ->> '$.host') || ':'
        || (record ->> '$.port') AS address
      FROM sshServers WHERE json_valid(record);
  -- One grant can name several servers, and UPDATE FROM would replace only one of them.
  CREATE TEMP TRIGGER nameByAddress AFTER DELETE ON servers WHEN old.address IS NOT NULL BEGIN
    UPDATE botInvites SET record = replace(record, old.id, json_quote(old.address))
      WHERE instr(record, old.id);
    UPDATE grants SET record = replace(record, old.id, json_quote(old.address))
      WHERE instr(record, old.id);
  END;
  DELETE FROM servers;
  DROP TABLE servers;
  `,
];
