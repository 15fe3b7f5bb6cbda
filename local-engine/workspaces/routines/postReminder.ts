import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { publishBot } from '../bots/bots';
import { addReminderToInbox } from '../threads/inboxRows';
import { addMessage } from '../threads/messages';
import { readBranch } from '../threads/threadContext';
import { findRunOfThread, type Run } from './routines';

/**
 * Returns the open chat in which the user has agreed to a routine that runs once. The thread of
 * another routine does not count, because nobody looks there.
 */
function findReminderChat(w: Workspace, { routineId, botId }: Run): string | undefined {
  const chat = w.db.first<{ id: string; isOpen: number }>(
    `SELECT threads.id, archivedAt IS NULL AND threads.record ->> '$.automation' IS NOT 1 AS isOpen
      FROM routines JOIN messages ON messages.accountId = routines.accountId
        JOIN requests ON messageId = messages.id JOIN threads ON threads.id = messages.threadId
      WHERE routines.id = ? AND routines.accountId = ? AND schedule ->> '$.type' = 'once'
        AND instr(messages.record, '"routineRequest":')
        AND messages.record ->> '$.card.routineRequest.routineId' = routines.id
        AND (messages.record ->> '$.card.answered' = 'Allow'
          OR messages.record ->> '$.card.autoApplied' IS 1)
        AND threads.botId = ?
      ORDER BY messages.seq DESC LIMIT 1`,
    routineId,
    w.accountId,
    botId,
  );
  return chat?.isOpen ? chat.id : undefined;
}

/**
 * Also shows the answer of a one-time routine in the chat from which the routine comes, with the
 * files that the run has made. Returns false if there is no such chat.
 */
export function postReminder(w: Workspace, runThreadId: string, answer: MessageRecord): boolean {
  const run = findRunOfThread(w, runThreadId);
  // After the run, the user may go on talking in its thread.
  if (!run || run.finishedAt) return false;
  const threadId = findReminderChat(w, run);
  if (!threadId) return false;
  const { text, notice, wording } = answer;
  const files = readBranch(w, runThreadId)
    .filter(({ role }) => role === 'bot')
    .flatMap(({ attachments = [] }) => attachments);
  const attachments = [...new Map(files.map((file) => [file.path, file])).values()];
  const parts = { text, notice, wording, ...(attachments.length > 0 && { attachments }) };
  // Without a turn, the message neither answers an open request nor belongs to a running answer.
  const { id } = addMessage(w, threadId, { role: 'bot', ...parts, automation: true });
  addReminderToInbox(w, run.botId, threadId, id);
  publishBot(w, run.botId, threadId);
  return true;
}
