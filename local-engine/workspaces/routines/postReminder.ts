import { formatMarkdown, type TextLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { publishBot } from '../bots/bots';
import { addAnswerToInbox, addReminderToInbox } from '../threads/inboxRows';
import { addMessage, listMessagesTo } from '../threads/messages';
import { touchThread } from '../threads/threads';
import { findRequest, isWaitingForUser } from '../threads/userRequests';
import { findRunOfThread, type Run } from './routines';

const WAY_TO_RUN = '[See the run](tolva://chat/{botId}/{threadId})';

/**
 * Returns the chat in which the user has agreed to a routine that runs once. A copy of its card has
 * no `requestId`. The thread of another run only serves if no chat has such a card.
 */
const findReminderChat = (w: Workspace, { routineId, botId, threadId }: Run): string | undefined =>
  w.db.first<{ id: string }>(
    `SELECT threads.id
      FROM routines JOIN messages ON messages.accountId = routines.accountId
        JOIN requests ON messageId = messages.id JOIN threads ON threads.id = messages.threadId
      WHERE routines.id = ? AND routines.accountId = ? AND schedule ->> '$.type' = 'once'
        AND instr(messages.record, '"routineRequest":')
        AND messages.record ->> '$.card.routineRequest.routineId' = routines.id
        AND messages.record ->> '$.card.requestId' IS NOT NULL
        AND (messages.record ->> '$.card.answered' = 'Allow'
          OR messages.record ->> '$.card.autoApplied' IS 1)
        AND messages.record ->> '$.card.undone' IS NOT 1
        AND threads.botId = ? AND threads.id <> ?
      ORDER BY threads.record ->> '$.automation' IS 1, messages.seq DESC LIMIT 1`,
    routineId,
    w.accountId,
    botId,
    threadId ?? '',
  )?.id;

/**
 * Returns the messages of the turn that ends with the given one. If a restart has interrupted it,
 * they belong to two turns.
 */
function readTurn(w: Workspace, threadId: string, last: MessageRecord): MessageRecord[] {
  const earlier = listMessagesTo(w, threadId, last.id).slice(0, -1);
  const start = earlier.findLastIndex(({ turnTerminal }) => turnTerminal) + 1;
  return [...earlier.slice(start).filter(({ role }) => role === 'bot'), last];
}

/** Returns the title of a question, or of a change with an Undo button. */
const getCardTitle = ({ card, widget, secret, signIn }: MessageRecord): TextLine | undefined => {
  if (card) return card.answered ? undefined : (card.words?.head ?? card.title);
  return widget ? String(widget.root.title ?? '') : (secret?.label ?? signIn?.site);
};

/** Joins everything that a turn has said, asked and made into one message. */
function joinTurn(w: Workspace, turn: MessageRecord[], wayToRun: TextLine) {
  const notice = turn.map((one) => one.notice ?? '').join('');
  const said = turn.map(
    (one): TextLine => one.wording ?? { text: one.text.slice(one.notice?.length ?? 0) },
  );
  const titles = turn.flatMap((one) => getCardTitle(one) ?? []);
  const { mutation, turnSucceeded } = turn.at(-1) ?? {};
  const isOpen = titles.length > 0 || mutation !== undefined || turnSucceeded === false;
  const lines = [{ text: notice.trimEnd() }, ...said, ...titles, isOpen ? wayToRun : ''].filter(
    (line) => formatMarkdown(w, line).trim() !== '',
  );
  const places = lines.map((_, index) => `{${index}}`);
  const wording = { text: places.join('\n\n'), values: Object.fromEntries(lines.entries()) };
  const files = turn.flatMap(({ attachments = [] }) => attachments);
  const attachments = [...new Map(files.map((file) => [file.path, file])).values()];
  return {
    text: formatMarkdown(w, wording),
    wording,
    ...(notice && { notice }),
    ...(attachments.length > 0 && { attachments }),
    html: turn.findLast(({ html }) => html)?.html,
  };
}

/**
 * Shows what a turn of a one-time run has left in the chat from which the routine comes. Returns
 * the message, or undefined if there is no such chat.
 */
function postReminder(w: Workspace, threadId: string, last: MessageRecord) {
  const run = findRunOfThread(w, threadId);
  // After the run, the user may go on talking in its thread.
  const chatId = run && !run.finishedAt && findReminderChat(w, run);
  if (!chatId) return undefined;
  const place = { botId: { text: run.botId }, threadId: { text: threadId } };
  const parts = joinTurn(w, readTurn(w, threadId, last), { text: WAY_TO_RUN, values: place });
  touchThread(w, chatId);
  // Without a turn, the message neither answers an open request nor belongs to a running answer.
  const message = { role: 'bot', ...parts, automation: true, runThreadId: threadId } as const;
  const reminder = addMessage(w, chatId, message);
  publishBot(w, run.botId, chatId);
  return { ...reminder, chatId };
}

/** Tells the user that a turn has ended with the given message. */
export function announceEnd(
  w: Workspace,
  botId: string,
  threadId: string,
  last: MessageRecord,
): void {
  const reminder = postReminder(w, threadId, last);
  const request = findRequest(w, threadId, last.id);
  // A question is in the inbox already.
  if (request && isWaitingForUser(request)) return;
  if (reminder) addReminderToInbox(w, botId, reminder.chatId, reminder.id);
  else addAnswerToInbox(w, botId, threadId, last.id);
}
