CREATE TABLE accessRequests (
  id TEXT PRIMARY KEY,
  grantId TEXT NOT NULL REFERENCES grants (id) ON DELETE CASCADE,
  status TEXT NOT NULL,
  createdAt INTEGER NOT NULL,
  message TEXT NOT NULL
);

CREATE TABLE accounts (
  id TEXT PRIMARY KEY,
  email TEXT UNIQUE,
  createdAt INTEGER NOT NULL,
  config TEXT NOT NULL DEFAULT '{}',
  timeZone TEXT, confirmedAt INTEGER
);

CREATE TABLE allowed (
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  allowKey TEXT NOT NULL,
  threadId TEXT NOT NULL,
  PRIMARY KEY (botId, allowKey, threadId)
);

CREATE TABLE appTriggers (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  isEnabled INTEGER NOT NULL,
  record TEXT NOT NULL,
  known TEXT
);

CREATE TABLE authenticators (
  accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  sealed TEXT NOT NULL,
  confirmedAt INTEGER,
  lastStep INTEGER NOT NULL DEFAULT 0,
  backupCodes TEXT NOT NULL DEFAULT '[]'
);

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

CREATE TABLE bots (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  place INTEGER NOT NULL,
  threadId TEXT NOT NULL,
  record TEXT NOT NULL,
  formerIds TEXT NOT NULL DEFAULT ''
);

CREATE INDEX botsOfAccount ON bots (accountId, place);

CREATE TABLE branchesRead (
  threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  leafId TEXT NOT NULL,
  PRIMARY KEY (threadId, accountId)
);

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

CREATE TABLE computerSteps (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  computerId TEXT NOT NULL,
  record TEXT NOT NULL
);

CREATE INDEX stepsOfComputer ON computerSteps (accountId, computerId);

CREATE TABLE decisions (
  seq INTEGER PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

CREATE INDEX decisionsOfAccount ON decisions (accountId, seq);

CREATE TABLE deeds (
  seq INTEGER PRIMARY KEY,
  id TEXT NOT NULL UNIQUE,
  accountId TEXT NOT NULL,
  family TEXT NOT NULL,
  threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  messageId TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
  what TEXT NOT NULL,
  at INTEGER NOT NULL DEFAULT 0, action TEXT
);

CREATE INDEX deedsByAction ON deeds (family, action) WHERE action IS NOT NULL;

CREATE INDEX deedsOfFamily ON deeds (accountId, family);

CREATE INDEX deedsOfMessage ON deeds (messageId);

CREATE INDEX deedsOfThread ON deeds (threadId);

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

CREATE TABLE feedback (
  seq INTEGER PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  at INTEGER NOT NULL,
  text TEXT NOT NULL,
  source TEXT NOT NULL
);

CREATE TABLE files (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  path TEXT NOT NULL,
  name TEXT NOT NULL,
  mime TEXT NOT NULL,
  bytes INTEGER NOT NULL,
  uploadId TEXT,
  botId TEXT,
  createdAt INTEGER NOT NULL, exportedTable TEXT,
  UNIQUE (accountId, path)
);

CREATE UNIQUE INDEX filesByUpload ON files (accountId, uploadId) WHERE uploadId IS NOT NULL;

CREATE TABLE githubSignIns (
  accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

CREATE TABLE givenSkills (
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  PRIMARY KEY (botId, name)
);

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

CREATE INDEX grantsOfBot ON grants (botId);

CREATE INDEX grantsOfInvite ON grants (inviteId);

CREATE TABLE importedAgents (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  platform TEXT NOT NULL,
  owner TEXT NOT NULL,
  agentId TEXT NOT NULL,
  name TEXT NOT NULL,
  botId TEXT NOT NULL,
  syncedAt INTEGER NOT NULL,
  isIncomplete INTEGER NOT NULL,
  PRIMARY KEY (accountId, platform, owner, agentId, botId)
);

CREATE INDEX importedAgentsOfBot ON importedAgents (botId);

CREATE TABLE importedParts (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  botId TEXT NOT NULL,
  hash TEXT NOT NULL,
  PRIMARY KEY (accountId, botId, hash)
);

CREATE INDEX importedPartsByHash ON importedParts (accountId, hash);

CREATE TABLE imports (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  id TEXT NOT NULL,
  answer TEXT NOT NULL,
  PRIMARY KEY (accountId, id)
);

CREATE TABLE inbox (
  seq INTEGER PRIMARY KEY,
  id TEXT NOT NULL UNIQUE,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  messageId TEXT NOT NULL UNIQUE,
  isDone INTEGER NOT NULL
);

CREATE INDEX inboxOfAccount ON inbox (accountId, seq);

CREATE INDEX inboxOfThread ON inbox (threadId);

CREATE TABLE invitations (
  email TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  expiresAt INTEGER NOT NULL,
  codeHash TEXT, usedBy TEXT REFERENCES accounts (id) ON DELETE SET NULL, revokedAt INTEGER
);

CREATE TABLE jobs (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  rootThreadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  createdAt INTEGER NOT NULL,
  record TEXT NOT NULL
);

CREATE INDEX jobsOfThread ON jobs (rootThreadId, createdAt);

CREATE TABLE knownBrowsers (
  tokenHash TEXT NOT NULL,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  sessionId TEXT NOT NULL,
  isConfirmed INTEGER NOT NULL,
  PRIMARY KEY (tokenHash, accountId)
);

CREATE TABLE lentRequests (
  id TEXT PRIMARY KEY,
  grantId TEXT NOT NULL REFERENCES grants (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

CREATE TABLE librarySkillsOff (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  PRIMARY KEY (accountId, name)
);

CREATE TABLE limits (
  accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

CREATE TABLE linkedMacs (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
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

CREATE TABLE listings (
  id TEXT PRIMARY KEY,
  slug TEXT NOT NULL UNIQUE,
  ownerId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  botId TEXT NOT NULL,
  createdAt INTEGER NOT NULL,
  record TEXT NOT NULL
);

CREATE TABLE mailAccounts (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  address TEXT NOT NULL,
  record TEXT NOT NULL,
  PRIMARY KEY (accountId, address)
);

CREATE TABLE mcpServers (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  record TEXT NOT NULL,
  PRIMARY KEY (accountId, name)
);

CREATE TABLE members (
  home TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  role TEXT NOT NULL, readTo INTEGER NOT NULL DEFAULT 0, mentionId TEXT, letInBy TEXT, letInAt INTEGER,
  PRIMARY KEY (person, home)
);

CREATE INDEX membersOfHome ON members (home);

CREATE VIRTUAL TABLE messageIndex USING fts5 (
  text, content = '', contentless_delete = 1, tokenize = 'trigram remove_diacritics 1'
);

CREATE TABLE messages (
  seq INTEGER PRIMARY KEY,
  id TEXT NOT NULL UNIQUE,
  accountId TEXT NOT NULL,
  threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  parentId TEXT,
  sendId TEXT,
  turnId TEXT,
  at INTEGER NOT NULL,
  record TEXT NOT NULL
);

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

CREATE TRIGGER indexNewLongMessage AFTER INSERT ON messages WHEN length(new.record) > 100000 BEGIN
  INSERT INTO unindexedTexts (seq) VALUES (new.seq);
END;

CREATE TRIGGER indexNewMessage AFTER INSERT ON messages WHEN length(new.record) <= 100000 BEGIN
  INSERT INTO messageIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
  INSERT INTO wordIndex (rowid, text) SELECT seq, text FROM messageTexts WHERE seq = new.seq;
END;

CREATE UNIQUE INDEX messagesBySend ON messages (accountId, sendId) WHERE sendId IS NOT NULL;

CREATE INDEX messagesOfThread ON messages (threadId, seq);

CREATE INDEX messagesOfTurn ON messages (turnId) WHERE turnId IS NOT NULL;

CREATE INDEX messagesWithFiles ON messages (accountId, threadId)
  WHERE instr(record, '"attachments":');

CREATE INDEX messagesWithFilesByTime ON messages (accountId, at)
  WHERE instr(record, '"attachments":');

CREATE INDEX messagesWithPages ON messages (accountId, at)
  WHERE instr(record, '"html":') OR record LIKE '%```html%';

CREATE INDEX messagesWithParts ON messages (threadId) WHERE instr(record, '"part":');

CREATE INDEX messagesWithRoutines ON messages (accountId)
  WHERE instr(record, '"routineRequest":');

CREATE VIEW messageTexts AS
  SELECT seq, replace(replace(concat_ws(char(10),
    record ->> '$.text', record ->> '$.card.title', record ->> '$.card.subtitle'
  ), 'ё', 'е'), 'Ё', 'Е') AS text FROM messages;

CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);

CREATE TABLE modelGroups (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  id TEXT NOT NULL,
  record TEXT NOT NULL,
  PRIMARY KEY (accountId, id)
);

CREATE TABLE movedBots (
  botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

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

CREATE TABLE notes (
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  path TEXT NOT NULL,
  text TEXT NOT NULL,
  modifiedAt INTEGER NOT NULL,
  PRIMARY KEY (botId, path)
);

CREATE TABLE ownAddresses (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  hash TEXT NOT NULL,
  isTold INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (accountId, hash)
);

CREATE TABLE ownerBrowsers (id TEXT PRIMARY KEY, expiresAt INTEGER NOT NULL, hasSession INTEGER NOT NULL DEFAULT 0);

CREATE TABLE pairings (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  codeHash TEXT NOT NULL UNIQUE,
  scopes TEXT NOT NULL,
  label TEXT,
  expiresAt INTEGER NOT NULL,
  attemptId TEXT,
  sessionId TEXT,
  madeBy TEXT, confirms INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE passkeys (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  revokedAt INTEGER,
  record TEXT NOT NULL
);

CREATE TABLE providers (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  id TEXT NOT NULL,
  record TEXT NOT NULL,
  PRIMARY KEY (accountId, id)
);

CREATE TABLE queue (
  seq INTEGER PRIMARY KEY,
  id TEXT NOT NULL UNIQUE,
  accountId TEXT NOT NULL,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  state TEXT NOT NULL,
  sendId TEXT,
  requestId TEXT,
  text TEXT NOT NULL,
  replyToId TEXT,
  guestId TEXT REFERENCES accounts (id) ON DELETE SET NULL
);

CREATE UNIQUE INDEX queueBySend ON queue (accountId, sendId) WHERE sendId IS NOT NULL;

CREATE INDEX queueOfThread ON queue (threadId, seq);

CREATE INDEX waitingInQueue ON queue (accountId, threadId, seq) WHERE state = 'waiting';

CREATE TABLE requests (
  messageId TEXT PRIMARY KEY,
  id TEXT NOT NULL,
  accountId TEXT NOT NULL,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  state TEXT NOT NULL
);

CREATE INDEX openRequests ON requests (accountId, threadId) WHERE state = 'open';

CREATE INDEX requestsById ON requests (id);

CREATE TABLE roomInvites (
  id TEXT PRIMARY KEY,
  roomId TEXT NOT NULL REFERENCES rooms (id) ON DELETE CASCADE,
  token TEXT NOT NULL UNIQUE,
  ttl TEXT NOT NULL,
  expiresAt INTEGER NOT NULL,
  uses INTEGER NOT NULL DEFAULT 0,
  revokedAt INTEGER,
  email TEXT
);

CREATE INDEX invitesOfRoom ON roomInvites (roomId);

CREATE TABLE roomRemovals (
  person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  lastInvite TEXT NOT NULL REFERENCES roomInvites (id) ON DELETE CASCADE,
  PRIMARY KEY (person, lastInvite)
);

CREATE TABLE rooms (
  id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  ownerId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  threadId TEXT NOT NULL,
  endsAt INTEGER,
  record TEXT NOT NULL
);

CREATE TABLE routines (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  prompt TEXT NOT NULL,
  isEnabled INTEGER NOT NULL,
  schedule TEXT NOT NULL,
  nextRunAt INTEGER,
  updatedAt INTEGER NOT NULL,
  timeZone TEXT, heldFor TEXT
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

CREATE INDEX runsOfRoutine ON runs (accountId, routineId, scheduledFor);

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
  trustedAt INTEGER,
  confirmationCode TEXT, telegramId TEXT, personName TEXT, broughtBy TEXT, isOpenedHere INTEGER NOT NULL DEFAULT 0
);

CREATE INDEX sessionsOfAccount ON sessions (accountId);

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

CREATE TABLE sharingKeys (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  key TEXT NOT NULL,
  at INTEGER NOT NULL,
  PRIMARY KEY (accountId, key)
);

CREATE TABLE skills (
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  name TEXT NOT NULL,
  text TEXT NOT NULL,
  source TEXT,
  isEnabled INTEGER NOT NULL,
  isStaged INTEGER NOT NULL,
  PRIMARY KEY (botId, name)
);

CREATE TABLE spendRules (
  accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

CREATE TABLE sshServers (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

CREATE TABLE starterAllowances (
  accountId TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);

CREATE TABLE storageJobs (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  state TEXT NOT NULL,
  createdAt INTEGER NOT NULL,
  record TEXT NOT NULL
);

CREATE TABLE surfaceGates (
  botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
  surface TEXT NOT NULL,
  macId TEXT REFERENCES linkedMacs (id) ON DELETE CASCADE
);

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

CREATE TABLE telegramLinks (
  telegramId TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  scopes TEXT NOT NULL,
  madeBy TEXT
);

CREATE TABLE textPieces (id INTEGER PRIMARY KEY, seq INTEGER NOT NULL);

CREATE INDEX piecesOfText ON textPieces (seq);

CREATE TABLE "threads" (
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

CREATE UNIQUE INDEX threadsBySend ON threads (accountId, sendId) WHERE sendId IS NOT NULL;

CREATE INDEX threadsOfBot ON threads (botId, archivedAt, updatedAt);

CREATE TABLE toldLengths (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  cause TEXT NOT NULL,
  since INTEGER NOT NULL,
  length INTEGER NOT NULL,
  PRIMARY KEY (accountId, cause)
);

CREATE TABLE turns (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  threadId TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
  state TEXT NOT NULL,
  startedAt INTEGER NOT NULL,
  endedAt INTEGER,
  itemId TEXT,
  partialText TEXT,
  afterId TEXT, call TEXT, requestId TEXT, guestId TEXT REFERENCES accounts (id) ON DELETE SET NULL, stoppedBy TEXT, memoryId TEXT, isWaiting INTEGER
);

CREATE INDEX runningTurns ON turns (state) WHERE state = 'running';

CREATE INDEX turnsOfBot ON turns (botId, startedAt);

CREATE INDEX turnsOfGuest ON turns (guestId) WHERE guestId IS NOT NULL;

CREATE INDEX turnsOfThread ON turns (threadId);

CREATE TABLE unindexedTexts (seq INTEGER PRIMARY KEY, start INTEGER NOT NULL DEFAULT 0);

CREATE TABLE unread (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  inboxId TEXT NOT NULL REFERENCES inbox (id) ON DELETE CASCADE,
  PRIMARY KEY (inboxId, accountId)
);

CREATE INDEX unreadOfAccount ON unread (accountId);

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
  cachedInput INTEGER NOT NULL,
  turnId TEXT, costUsd REAL, isBilled INTEGER NOT NULL DEFAULT 0, grantId TEXT
);

CREATE INDEX usageOfAccount ON usage (accountId, at);

CREATE INDEX usageOfGrant ON usage (grantId, at) WHERE grantId IS NOT NULL;

CREATE TABLE visits (
  place TEXT NOT NULL,
  person TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  PRIMARY KEY (place, person)
);

CREATE TABLE webhookDeliveries (
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  webhookId TEXT NOT NULL REFERENCES webhooks (id) ON DELETE CASCADE,
  id TEXT NOT NULL,
  at INTEGER NOT NULL,
  PRIMARY KEY (webhookId, id)
);

CREATE TABLE webhooks (
  id TEXT PRIMARY KEY,
  accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
  secretHash TEXT NOT NULL,
  record TEXT NOT NULL
);

CREATE VIRTUAL TABLE wordIndex USING fts5 (
  text, content = '', contentless_delete = 1, detail = none, prefix = '1 2',
  tokenize = 'unicode61 remove_diacritics 1'
);

CREATE TABLE workPlaces (
  botId TEXT PRIMARY KEY REFERENCES bots (id) ON DELETE CASCADE,
  record TEXT NOT NULL
);
