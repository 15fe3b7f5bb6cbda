import { asTemporaryError } from '../../base/database/databaseErrors';
import { runInSteps } from '../../base/database/runInSteps';
import type { Workspace } from '../../context';
import { readSpendRules, saveSpendRules } from '../../integrations/models/spendCaps';
import { leaveDeletedBot, revokeInvitesOfBot } from '../../sharing/manageSharing';
import type { MessageRecord } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { deleteRoutine, listRoutines } from '../../workspaces/routines/routines';
import { deleteSetAsideItemsOfBot } from '../../workspaces/storage/setAsideItems';
import { listShownFiles, parseAttachments } from '../../workspaces/threads/attachments';
import { changeSecret, listSecrets } from '../../workspaces/vault/secrets';

interface FileRow {
  id: string;
  path: string;
  botId: string | null;
}

/** Returns the files that the bot created or received and that no other conversation uses. */
function findExclusiveFiles(w: Workspace, botId: string): string[] {
  const files = w.db.all<FileRow>(
    'SELECT id, path, botId FROM files WHERE accountId = ?',
    w.accountId,
  );
  if (files.length === 0) return [];
  const rows = w.db.all<{ record: string; isOwn: number }>(
    `SELECT messages.record, botId = ? AS isOwn FROM messages JOIN threads ON threads.id = threadId
      WHERE messages.accountId = ?
        AND (instr(messages.record, 'attachments/') OR instr(messages.record, 'files/'))`,
    botId,
    w.accountId,
  );
  const [own, others] = [new Set<string>(), new Set<string>()];
  for (const { record, isOwn } of rows) {
    const message: MessageRecord = JSON.parse(record);
    const { text, tool } = message;
    const paths = [...listShownFiles(message), ...parseAttachments(w, text)].map(
      ({ path }) => path,
    );
    for (const path of tool?.part?.path ? [...paths, tool.part.path] : paths) {
      (isOwn ? own : others).add(path);
    }
  }
  return files
    .filter((file) => (file.botId === botId || own.has(file.path)) && !others.has(file.path))
    .map(({ id }) => id);
}

function revokeSecrets(w: Workspace, botId: string): void {
  for (const kind of ['secret', 'login'] as const) {
    for (const { id, bots } of listSecrets(w, kind)) {
      if (bots === 'all' || !bots.includes(botId)) continue;
      changeSecret(w, kind, id, { facts: { bots: bots.filter((other) => other !== botId) } });
    }
  }
}

function removeSpendingCap(w: Workspace, botId: string): void {
  const { bots, ...rules } = readSpendRules(w);
  if (!(botId in bots)) return;
  const { [botId]: _, ...others } = bots;
  saveSpendRules(w, { ...rules, bots: others });
}

const BATCH_SIZE = 20;

/**
 * Deletes the messages of hidden threads in small batches, because one large statement would
 * block all other requests.
 */
function* deleteThreads({ db }: Workspace, ids: string[]): Generator<void> {
  const sql = `DELETE FROM messages
    WHERE seq IN (SELECT seq FROM messages WHERE threadId = ? LIMIT ${BATCH_SIZE})`;
  for (const id of ids) {
    while (db.run(sql, id) > 0) yield;
    db.run('DELETE FROM threads WHERE id = ?', id);
  }
}

/**
 * Deletes the bot with everything that belongs to it. Its usage records stay: otherwise deleting
 * a bot would reset a spending cap.
 */
export async function deleteBot(w: Workspace, id: string): Promise<void> {
  const { threadId } = requireBot(w, id);
  const { files, threads } = w.db.transaction(() => {
    const own = findExclusiveFiles(w, id);
    for (const fileId of own) w.db.run('DELETE FROM files WHERE id = ?', fileId);
    deleteSetAsideItemsOfBot(w, id, own);
    w.db.run('UPDATE files SET botId = NULL WHERE botId = ?', id);
    for (const routine of listRoutines(w)) {
      if (routine.botId === id) deleteRoutine(w, routine.id);
    }
    w.db.run("DELETE FROM runs WHERE accountId = ? AND record ->> '$.botId' = ?", w.accountId, id);
    revokeSecrets(w, id);
    revokeInvitesOfBot(w, id);
    leaveDeletedBot(w, id);
    removeSpendingCap(w, id);
    const threads = w.db
      .all<{ id: string }>('SELECT id FROM threads WHERE botId = ?', id)
      .map((thread) => thread.id);
    w.db.afterCommit(() => {
      for (const one of threads) w.turns.cancelWait(one);
    });
    // This only hides the threads. Their messages are deleted below, or at the latest at the next
    // start of the engine.
    w.db.run("UPDATE threads SET botId = NULL, archivedAt = 0, record = '{}' WHERE botId = ?", id);
    // Memory, skills and allowed actions are deleted by the foreign keys.
    w.db.run('DELETE FROM bots WHERE id = ? AND accountId = ?', id, w.accountId);
    // The event protocol has no "deleted" event for bots. A hidden bot that has moved away
    // disappears from all lists.
    const bot = { id, threadId, name: '', hidden: true, movedTo: {}, busy: false, tasks: [] };
    w.events.publish(w.accountId, { kind: 'bot', bot, tasksPartial: false });
    return { files: own, threads };
  });
  const deleteMessages = async () => {
    await runInSteps(w.db, deleteThreads(w, threads));
    w.db.transaction(() => w.eraser.start());
  };
  await Promise.all([
    w.browsers.remove(id),
    ...files.map((fileId) => w.files.remove(fileId)),
    // The bot is already deleted. If the disk is full, the remaining messages are deleted at the
    // next start.
    deleteMessages().catch((error) => {
      if (!asTemporaryError(error)) throw error;
    }),
  ]);
}
