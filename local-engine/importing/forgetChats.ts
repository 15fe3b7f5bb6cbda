import type { Workspace } from '../context';
import { inSteps } from './inSteps';

const FEW = 20;

function* forgetAll(w: Workspace, botId: string): Generator<void> {
  const chats = w.db.all<{ id: string }>(
    "SELECT id FROM threads WHERE botId = ? AND record ->> '$.importedFrom' IS NOT NULL",
    botId,
  );
  const sql = `DELETE FROM messages
    WHERE seq IN (SELECT seq FROM messages WHERE threadId = ? LIMIT ${FEW})`;
  for (const { id } of chats) {
    while (w.db.run(sql, id) > 0) yield;
    w.db.run('DELETE FROM threads WHERE id = ?', id);
  }
}

/** Deletes the chats that a bot was given from elsewhere. All at once, together with the bot, they
 * would hold up the others for many seconds. */
export const forgetChats = (w: Workspace, botId: string): Promise<void> =>
  inSteps(w, forgetAll(w, botId));
