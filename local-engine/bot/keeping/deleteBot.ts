import { inSteps } from '../../base/database/inSteps';
import { passingTrouble } from '../../base/database/trouble';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { deleteRoutine, listRoutines } from '../../homes/routines/routines';
import { changeSecret, listSecrets } from '../../homes/safe/secrets';
import { dropAsideOfBot } from '../../homes/storage/setAside';
import { attachmentsIn } from '../../homes/threads/attachments';
import { readSpendRules, saveSpendRules } from '../../reach/models/spendCaps';
import { withdrawInvites } from '../../sharing/invites';
import type { MessageRecord } from '../../wire';

interface FileRow {
  id: string;
  path: string;
  botId: string | null;
}

/** What the bot has made and what it was given, as far as no other conversation shows it. */
function findOwnFiles(w: Workspace, botId: string): string[] {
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
    const { text, attachments = [], tool }: MessageRecord = JSON.parse(record);
    const paths = [...attachments, ...attachmentsIn(w, text)].map(({ path }) => path);
    for (const path of tool?.part?.path ? [...paths, tool.part.path] : paths) {
      (isOwn ? own : others).add(path);
    }
  }
  return files
    .filter((file) => (file.botId === botId || own.has(file.path)) && !others.has(file.path))
    .map(({ id }) => id);
}

function withdrawSecrets(w: Workspace, botId: string): void {
  for (const kind of ['secret', 'login'] as const) {
    for (const { id, bots } of listSecrets(w, kind)) {
      if (bots === 'all' || !bots.includes(botId)) continue;
      changeSecret(w, kind, id, { facts: { bots: bots.filter((other) => other !== botId) } });
    }
  }
}

function forgetCap(w: Workspace, botId: string): void {
  const { bots, ...rules } = readSpendRules(w);
  if (!(botId in bots)) return;
  const { [botId]: _, ...others } = bots;
  saveSpendRules(w, { ...rules, bots: others });
}

const FEW = 20;

/** Deletes threads that nobody sees any more. All messages at once would hold up everybody for as long
 * as that takes. */
function* dropThreads({ db }: Workspace, ids: string[]): Generator<void> {
  const sql = `DELETE FROM messages
    WHERE seq IN (SELECT seq FROM messages WHERE threadId = ? LIMIT ${FEW})`;
  for (const id of ids) {
    while (db.run(sql, id) > 0) yield;
    db.run('DELETE FROM threads WHERE id = ?', id);
  }
}

/**
 * Takes the bot away with everything that it owns. What it has cost stays in the books: otherwise a
 * deletion would refill a spending cap.
 */
export async function deleteBot(w: Workspace, id: string): Promise<void> {
  const { threadId } = findBot(w, id);
  const { files, threads } = w.db.transaction(() => {
    const own = findOwnFiles(w, id);
    for (const fileId of own) w.db.run('DELETE FROM files WHERE id = ?', fileId);
    dropAsideOfBot(w, id, own);
    w.db.run('UPDATE files SET botId = NULL WHERE botId = ?', id);
    for (const routine of listRoutines(w)) {
      if (routine.botId === id) deleteRoutine(w, routine.id);
    }
    w.db.run("DELETE FROM runs WHERE accountId = ? AND record ->> '$.botId' = ?", w.accountId, id);
    withdrawSecrets(w, id);
    withdrawInvites(w, id);
    forgetCap(w, id);
    const threads = w.db
      .all<{ id: string }>('SELECT id FROM threads WHERE botId = ?', id)
      .map((thread) => thread.id);
    w.db.afterCommit(() => {
      for (const one of threads) w.turns.giveUp(one);
    });
    // Hidden ones go at the latest when the engine starts again.
    w.db.run("UPDATE threads SET botId = NULL, archivedAt = 0, record = '{}' WHERE botId = ?", id);
    // Memory, skills, allowed actions and the like go with it.
    w.db.run('DELETE FROM bots WHERE id = ? AND accountId = ?', id, w.accountId);
    // Pages know no word for a bot that is gone. One that has moved away is in none of their lists.
    const bot = { id, threadId, name: '', hidden: true, movedTo: {}, busy: false, tasks: [] };
    w.events.publish(w.accountId, { kind: 'bot', bot, tasksPartial: false });
    return { files: own, threads };
  });
  const dropAll = async () => {
    await inSteps(w.db, dropThreads(w, threads));
    w.db.transaction(() => w.erasing.begin());
  };
  await Promise.all([
    w.browsers.remove(id),
    ...files.map((fileId) => w.files.remove(fileId)),
    // The bot is gone. What a full disk still keeps of it goes when the engine starts again.
    dropAll().catch((error) => {
      if (!passingTrouble(error)) throw error;
    }),
  ]);
}
