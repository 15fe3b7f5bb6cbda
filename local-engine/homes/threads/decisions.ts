import type { Workspace } from '../../context';
import { findBot } from '../bots/bots';

interface Decision {
  decision: 'card-shown' | 'user-approved' | 'user-denied' | 'auto-approved' | 'user-undone';
  requestId: string;
  tool: string;
  source: 'card' | 'user' | 'allowlist' | 'mode' | 'rule';
  botId: string;
  threadId: string;
}

/** The log of what bots were allowed to do, and by whom. */
export function logDecision(w: Workspace, decision: Decision): void {
  const botName = findBot(w, decision.botId).settings.name;
  const record = { ...decision, via: 'chat', botName, at: w.clock.now() };
  w.db.run(
    'INSERT INTO decisions (accountId, botId, record) VALUES (?, ?, ?)',
    w.accountId,
    decision.botId,
    JSON.stringify(record),
  );
}

export const listDecisions = (w: Workspace, limit: number): unknown[] =>
  w.db
    .all<{ record: string }>(
      'SELECT record FROM decisions WHERE accountId = ? ORDER BY seq DESC LIMIT ?',
      w.accountId,
      limit,
    )
    .map(({ record }) => JSON.parse(record));

/** Allows an action for good, or in one thread only. */
export function allow(w: Workspace, botId: string, allowKey: string, threadId = ''): void {
  w.db.run(
    'INSERT OR IGNORE INTO allowed (botId, allowKey, threadId) VALUES (?, ?, ?)',
    findBot(w, botId).id,
    allowKey,
    threadId,
  );
}

export const isAllowed = (w: Workspace, botId: string, allowKey: string, threadId: string) =>
  w.db.first(
    "SELECT 1 FROM allowed WHERE botId = ? AND allowKey = ? AND threadId IN ('', ?)",
    botId,
    allowKey,
    threadId,
  ) !== undefined;

export interface AllowedAction {
  allowKey: string;
  /** The only thread in which it is allowed; empty where that is everywhere. */
  threadId: string;
  threadTitle: string | null;
}

/** What a bot may do without asking, the newest first. */
export const listAllowed = (w: Workspace, botId: string): AllowedAction[] =>
  w.db.all<AllowedAction>(
    `SELECT allowKey, threadId, threads.title AS threadTitle
      FROM allowed LEFT JOIN threads ON threads.id = threadId
      WHERE allowed.botId = ? AND (threadId = '' OR threads.id IS NOT NULL)
      ORDER BY allowed.rowid DESC`,
    findBot(w, botId).id,
  );

/** Takes back from all bots what begins so, because it would now mean something else. */
export function disallowAll({ db, accountId }: Workspace, start: string): void {
  db.run(
    `DELETE FROM allowed WHERE substr(allowKey, 1, ?) = ?
      AND botId IN (SELECT id FROM bots WHERE accountId = ?)`,
    start.length,
    start,
    accountId,
  );
}

/** Takes a permission back: the bot asks again. */
export function disallow(w: Workspace, botId: string, allowKey: string, threadId = ''): void {
  w.db.run(
    'DELETE FROM allowed WHERE botId = ? AND allowKey = ? AND threadId = ?',
    findBot(w, botId).id,
    allowKey,
    threadId,
  );
}
