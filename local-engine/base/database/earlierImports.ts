/*
 * Rebuilds the tables that remember which agents and texts bots were imported from. The SQL
 * creates `importedParts` anew and empty, and copies the agents into a table whose key includes
 * the bot. The function then reads the bots from that table and notes their present texts as
 * received, so it has to run after the SQL.
 */
import type { Database } from './database';
import { notePresentTexts } from './importedTexts';

/** An entry of the migrations. `noteEarlierImports` completes it, because SQL has no hashes. */
export const earlierImports = `
  -- The hashes of the texts that each bot has received from exports. They stay when the bot is
  -- deleted, because its chats must not come back in another one.
  DROP TABLE importedParts;
  CREATE TABLE importedParts (
    accountId TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    botId TEXT NOT NULL,
    hash TEXT NOT NULL,
    PRIMARY KEY (accountId, botId, hash)
  );
  CREATE INDEX importedPartsByHash ON importedParts (accountId, hash);
  -- It also stays known from which agent a deleted bot came.
  ALTER TABLE importedAgents RENAME TO earlierAgents;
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
  -- Files that name no account were identified by all of their agents.
  INSERT INTO importedAgents
    SELECT earlierAgents.accountId, platform, IIF(owner GLOB 'mig_*', botId, owner), agentId,
        COALESCE(earlierAgents.name, IIF(json_valid(record), record ->> '$.name', NULL), ''), botId,
        syncedAt, isIncomplete
      FROM earlierAgents JOIN bots ON bots.id = botId ORDER BY earlierAgents.rowid;
  DROP TABLE earlierAgents;
  CREATE INDEX importedAgentsOfBot ON importedAgents (botId);
`;

/**
 * Reaches only bots that still exist, because the SQL joins the earlier agents with `bots`. For a
 * bot that is already deleted, no texts are noted.
 */
export function noteEarlierImports(db: Database): void {
  // A bot can have several rows, one for each agent it came from, but its texts need noting once.
  const sql = 'SELECT DISTINCT accountId, botId FROM importedAgents';
  for (const bot of db.all<{ accountId: string; botId: string }>(sql)) notePresentTexts(db, bot);
}
