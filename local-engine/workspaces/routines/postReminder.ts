import { formatMarkdown, type TextLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { publishBot } from '../bots/bots';
import { withoutAttachmentTags } from '../threads/attachments';
import { addAnswerToInbox, addReminderToInbox } from '../threads/inboxRows';
import { addMessage, listMessagesTo, requireMessage } from '../threads/messages';
import { touchThread } from '../threads/threads';
import { findRequest, isWaitingForUser } from '../threads/userRequests';
import { findRunOfThread, type Run, saveRun } from './routines';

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
 * Returns the messages of the turn that ends with the last one. If a restart has interrupted it,
 * they belong to two turns.
 */
function selectTurn(messages: MessageRecord[]): MessageRecord[] {
  const start = messages.slice(0, -1).findLastIndex(({ turnTerminal }) => turnTerminal) + 1;
  return messages.slice(start).filter(({ role }) => role === 'bot');
}

/**
 * Returns what the user has agreed to be told. It needs no model, so it arrives even if the bot
 * could not answer.
 */
function listAgreedWords({ routineName: name }: Run, task: string): TextLine[] {
  const reminder = { text: 'Your reminder: **{task}**', values: { task: name } };
  return task === name ? [reminder] : [reminder, task];
}

/** Returns the title of a question, or of a change with an Undo button. */
const getCardTitle = ({ card, widget, secret, signIn }: MessageRecord): TextLine | undefined => {
  if (card) return card.answered ? undefined : (card.words?.head ?? card.title);
  return widget ? String(widget.root.title ?? '') : (secret?.label ?? signIn?.site);
};

function joinLines(w: Workspace, all: TextLine[]) {
  const lines = all.filter((line) => formatMarkdown(w, line).trim() !== '');
  const places = lines.map((_, index) => `{${index}}`);
  const wording = { text: places.join('\n\n'), values: Object.fromEntries(lines.entries()) };
  return { text: formatMarkdown(w, wording), wording };
}

/** Joins everything that a turn has said, asked and made into one message. */
function joinTurn(
  w: Workspace,
  turn: MessageRecord[],
  agreedWords: TextLine[],
  wayToRun: TextLine,
) {
  const notice = turn.map((one) => one.notice ?? '').join('');
  const said = turn.map(
    (one): TextLine => one.wording ?? { text: one.text.slice(one.notice?.length ?? 0) },
  );
  const titles = turn.flatMap((one) => getCardTitle(one) ?? []);
  const { mutation, turnSucceeded } = turn.at(-1) ?? {};
  const hasFailed = turnSucceeded === false;
  const isOpen = titles.length > 0 || mutation !== undefined || hasFailed;
  const lines = [
    { text: notice.trimEnd() },
    ...(hasFailed ? agreedWords : []),
    ...said,
    ...titles,
    isOpen ? wayToRun : '',
  ];
  const files = turn.flatMap(({ attachments = [] }) => attachments);
  const attachments = [...new Map(files.map((file) => [file.path, file])).values()];
  return {
    ...joinLines(w, lines),
    ...(notice && { notice }),
    ...(attachments.length > 0 && { attachments }),
    html: turn.findLast(({ html }) => html)?.html,
  };
}

const makeWayToRun = ({ botId, threadId = '' }: Run): TextLine => ({
  text: WAY_TO_RUN,
  values: { botId: { text: botId }, threadId: { text: threadId } },
});

function addReminder(
  w: Workspace,
  { botId, threadId }: Run,
  chatId: string,
  parts: Pick<MessageRecord, 'text'> & Partial<MessageRecord>,
) {
  touchThread(w, chatId);
  // Without a turn, the message neither answers an open request nor belongs to a running answer.
  const message = { role: 'bot', ...parts, automation: true, runThreadId: threadId } as const;
  const reminder = addMessage(w, chatId, message);
  publishBot(w, botId, chatId);
  return { ...reminder, chatId };
}

/**
 * Tells the user at once what a reminder is about if its model may stay busy for hours. The answer
 * then stays in the thread of the run, so that nobody is reminded twice.
 */
export function announceWait(w: Workspace, threadId: string, firstMessage: string): void {
  const run = findRunOfThread(w, threadId);
  const chatId = run && !run.isAnnounced && findReminderChat(w, run);
  if (!chatId) return;
  const words = listAgreedWords(run, withoutAttachmentTags(firstMessage));
  const lines = [...words, { text: 'The model is busy.' }, makeWayToRun(run)];
  w.db.transaction(() => {
    saveRun(w, { ...run, isAnnounced: true });
    const reminder = addReminder(w, run, chatId, joinLines(w, lines));
    addReminderToInbox(w, run.botId, chatId, reminder.id);
  });
}

/**
 * Shows what a turn of a one-time run has left in the chat from which the routine comes. Returns
 * the message, or undefined if there is no such chat.
 */
function postReminder(w: Workspace, threadId: string, last: MessageRecord) {
  const run = findRunOfThread(w, threadId);
  // After the run, the user may go on talking in its thread.
  const chatId = run && !run.finishedAt && !run.isAnnounced && findReminderChat(w, run);
  if (!chatId) return undefined;
  const messages = listMessagesTo(w, threadId, last.id);
  const agreedWords = listAgreedWords(run, withoutAttachmentTags(messages[0]?.text ?? ''));
  const parts = joinTurn(w, selectTurn(messages), agreedWords, makeWayToRun(run));
  return addReminder(w, run, chatId, parts);
}

/** Returns the last message that a run has left in the chat from which its routine comes. */
export function findReminder(w: Workspace, runThreadId: string) {
  const run = findRunOfThread(w, runThreadId);
  const chatId = run && findReminderChat(w, run);
  if (!chatId) return undefined;
  const sql = `SELECT id FROM messages WHERE threadId = ? AND record ->> '$.runThreadId' = ?
    ORDER BY seq DESC LIMIT 1`;
  const found = w.db.first<{ id: string }>(sql, chatId, runThreadId);
  return found && { threadId: chatId, message: requireMessage(w, chatId, found.id) };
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
