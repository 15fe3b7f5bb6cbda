import type { Workspace } from '../../context';
import { requireBot } from '../bots/bots';

/** Allows an action permanently, in all threads or only in one. */
export function allowAction(w: Workspace, botId: string, allowKey: string, threadId = ''): void {
  w.db.run(
    'INSERT OR IGNORE INTO allowed (botId, allowKey, threadId) VALUES (?, ?, ?)',
    requireBot(w, botId).id,
    allowKey,
    threadId,
  );
}

export const isActionAllowed = (w: Workspace, botId: string, allowKey: string, threadId: string) =>
  w.db.first(
    "SELECT 1 FROM allowed WHERE botId = ? AND allowKey = ? AND threadId IN ('', ?)",
    botId,
    allowKey,
    threadId,
  ) !== undefined;

export interface AllowedAction {
  allowKey: string;
  /** Empty if the action is allowed in all threads. */
  threadId: string;
  threadTitle: string | null;
}

/** Returns the actions that the bot may do without asking, newest first. */
export const listAllowedActions = (w: Workspace, botId: string): AllowedAction[] =>
  w.db.all<AllowedAction>(
    `SELECT allowKey, threadId, threads.title AS threadTitle
      FROM allowed LEFT JOIN threads ON threads.id = threadId
      WHERE allowed.botId = ? AND (threadId = '' OR threads.id IS NOT NULL)
      ORDER BY allowed.rowid DESC`,
    requireBot(w, botId).id,
  );

/**
 * Removes the permissions of all bots whose key begins with `prefix`. Call it when such keys
 * would now allow something else.
 */
export function disallowActionsByPrefix({ db, accountId }: Workspace, prefix: string): void {
  db.run(
    `DELETE FROM allowed WHERE substr(allowKey, 1, ?) = ?
      AND botId IN (SELECT id FROM bots WHERE accountId = ?)`,
    prefix.length,
    prefix,
    accountId,
  );
}

export function disallowAction(w: Workspace, botId: string, allowKey: string, threadId = ''): void {
  w.db.run(
    'DELETE FROM allowed WHERE botId = ? AND allowKey = ? AND threadId = ?',
    requireBot(w, botId).id,
    allowKey,
    threadId,
  );
}
