import type { ModelMessage } from 'ai';
import type { Workspace } from '../../context';
import { type DeedKind, familyOf } from '../../workspaces/threads/deeds';
import { annotateMessage, requireMessage } from '../../workspaces/threads/messages';
import { closeDecisions } from '../../workspaces/threads/queue';
import { readBranch, readBranchFrom } from '../../workspaces/threads/threadContext';
import { changeThread, requireThread } from '../../workspaces/threads/threads';
import { describeAnswer } from './describeDecision';
import { formatNote, wrapInTag } from './notes';
import { isSaid } from './pendingCalls';
import { shorten } from './shorten';
import { countTokens } from './tokens';
import type { Turn } from './turn';

const MAX_NEWS = 20;
/** The largest share of the context window for one note. */
const MAX_SHARE = 1 / 8;
const MAX_LENGTH = { input: 300, result: 1000 };

interface Deed {
  id: string;
  threadId: string;
  messageId: string;
  what: DeedKind;
}

interface KnownMessage {
  id: string;
  copyOf: string | null;
  /** Whether the model reads there what has been done or decided. */
  hasOutcome: number;
  /** The last deed that the bot knew when it was told the news at this message. */
  upTo: string | null;
}

/**
 * Returns the messages of the visible branch from the last one at which the bot was told the news.
 * A deed can disappear with its chat. The one before it then counts.
 */
const readSinceNews = ({ w, botId, threadId }: Turn, leafId: string): KnownMessage[] => {
  const columns = (message: string) => `${message}.id, ${message}.parentId,
    ${message}.record ->> '$.copyOf', COALESCE(${message}.record -> '$.heardBy',
      ${message}.record -> '$.card.autoApplied', ${message}.record -> '$.tool') IS NOT NULL,
    ${message}.record ->> ?4`;
  return w.db.all<KnownMessage>(
    `WITH RECURSIVE branch (id, parentId, copyOf, hasOutcome, upTo) AS (
        SELECT ${columns('messages')} FROM messages WHERE id = ?1 AND threadId = ?2
        UNION ALL
        SELECT ${columns('above')} FROM branch JOIN messages AS above ON above.id = branch.parentId
          WHERE NOT EXISTS (SELECT 1 FROM deeds WHERE deeds.id = upTo AND accountId = ?3)
      ) SELECT id, copyOf, hasOutcome, upTo FROM branch`,
    leafId,
    threadId,
    w.accountId,
    `$.told."${botId}".upTo`,
  );
};

/**
 * Returns the deeds of a family after the given one. In a room, a bot has its own only. What has
 * begun becomes news with its result.
 */
const listDeedsAfter = (w: Workspace, family: string, upTo: string, authorId?: string): Deed[] =>
  w.db.all<Deed>(
    `SELECT deeds.id, deeds.threadId, messageId, what FROM deeds
        JOIN messages ON messages.id = messageId AND messages.accountId = deeds.accountId
      WHERE deeds.accountId = ?1 AND family = ?2 AND what <> 'begun'
        AND deeds.seq > IFNULL((SELECT seq FROM deeds WHERE id = ?3), 0)
        AND (?4 IS NULL OR record ->> '$.authorId' = ?4) ORDER BY deeds.seq`,
    w.accountId,
    family,
    upTo,
    authorId ?? null,
  );

/** Returns what a model reads about the result of a deed. */
export function describeOutcome(w: Workspace, deed: Omit<Deed, 'id'>): string {
  const { threadId, messageId, what } = deed;
  if (what === 'begun') return 'It has begun, and its result has not come yet.';
  const message = requireMessage(w, threadId, messageId);
  return message.tool ? message.tool.output || 'Done.' : describeAnswer(message);
}

function describeDeed(w: Workspace, deed: Deed): string {
  const { call, card } = requireMessage(w, deed.threadId, deed.messageId);
  const input = call && shorten(JSON.stringify(call.input), MAX_LENGTH.input);
  const subject = call ? `${call.name} ${input}` : (card?.title ?? 'A question');
  const outcome = deed.what === 'undone' ? 'The user has undone this.' : describeOutcome(w, deed);
  return wrapInTag('output', `${subject}\n${shorten(outcome, MAX_LENGTH.result)}`);
}

function formatNews(w: Workspace, news: Deed[]): string {
  const shown = news.slice(-MAX_NEWS);
  const hidden = news.length - shown.length;
  const more = hidden > 0 ? ` ${hidden} earlier ones are not listed.` : '';
  const beginning = `This is new to you: it was done or decided in another version or a copy of this conversation, or after you had gone on here. Nothing of it is lost, so repeat a call only if the user wants it twice.${more}`;
  return formatNote(beginning, shown.map((deed) => describeDeed(w, deed)).join('\n'));
}

/**
 * Returns a note for a model. Its first deeds are left out if it is too long for a small context
 * window.
 */
export function makeNewsMessage(note: string, window: number): ModelMessage {
  const [beginning = '', ...deeds] = note.split(/\n(?=<output>\n)/);
  const sizes = deeds.map(countTokens);
  let [first, rest] = [deeds.length - 1, window * MAX_SHARE - (sizes.at(-1) ?? 0)];
  while (first > 0 && rest >= (sizes[first - 1] ?? 0)) {
    first -= 1;
    rest -= sizes[first] ?? 0;
  }
  return { role: 'user', content: [beginning, ...deeds.slice(first)].join('\n') };
}

/** Whether a model may have read these messages, in a turn that then left nothing. */
const wereRead = ({ w, id, threadId }: Turn, messageIds: string[]): boolean =>
  w.db.first(
    `SELECT 1 FROM turns WHERE threadId = ? AND id <> ?
      AND afterId IN (SELECT value FROM json_each(?))`,
    threadId,
    id,
    JSON.stringify(messageIds),
  ) !== undefined;

/**
 * Stores at the newest message what the bot does not know yet of the deeds in this chat and its
 * copies. The note stays as it is, because what was once sent to a model must not change.
 */
export function tellNews(turn: Turn): void {
  const { w, botId, threadId } = turn;
  const thread = requireThread(w, threadId);
  const { leafId, settings } = thread;
  const family = familyOf(thread);
  const sql = 'SELECT id FROM deeds WHERE accountId = ? AND family = ? ORDER BY seq DESC LIMIT 1';
  const latest = w.db.first<{ id: string }>(sql, w.accountId, family);
  if (!leafId || !latest) return;
  const branch = readSinceNews(turn, leafId);
  const outcomes = new Map(
    branch.flatMap(({ id, copyOf, hasOutcome }) => [
      [id, hasOutcome],
      [copyOf, hasOutcome],
    ]),
  );
  const deeds = listDeedsAfter(
    w,
    family,
    branch.at(-1)?.upTo ?? '',
    thread.botId ? undefined : botId,
  );
  const fresh = deeds.filter(
    ({ what, messageId }) => what === 'undone' || !outcomes.get(messageId),
  );
  // What was done and then undone is only news once.
  const news = [...new Map(fresh.map((deed) => [deed.messageId, deed])).values()];
  closeDecisions(
    w,
    threadId,
    news.map(({ messageId }) => messageId),
  );
  const { told, role } = requireMessage(w, threadId, leafId);
  const known = told?.[botId];
  const place = role === 'user' && !wereRead(turn, [leafId]) ? 'before' : 'after';
  const addNews = (earlier = '') => `${earlier}\n${formatNews(w, news)}`.trim();
  const note = news.length > 0 && { [place]: addNews(known?.[place]) };
  annotateMessage(w, threadId, leafId, {
    told: { ...told, [botId]: { ...known, ...note, upTo: latest.id } },
  });
  // The model does not get the newest message itself if it has just been summarized.
  if (settings.contextFrom === leafId && news.length > 0)
    changeThread(w, threadId, { contextOutcomes: addNews(settings.contextOutcomes) });
}

/**
 * Lets the model read a decision at its question if nothing was said in between. Otherwise it has
 * already read that the question was open, so the decision is news.
 */
export function hearDecision(turn: Turn, questionId: string): void {
  const { w, threadId } = turn;
  const [question, ...since] = readBranchFrom(w, threadId, questionId);
  // The values of a form are also a message of the user below it.
  const isNext =
    since.filter(isSaid).length <= (question?.widget ? 1 : 0) &&
    !wereRead(turn, [questionId, ...since.map(({ id }) => id)]);
  const isHeard = question && (question.heardBy || isNext);
  const isShown = readBranch(w, threadId).some(({ id }) => id === questionId);
  if (!isHeard || !isShown) tellNews(turn);
  if (isHeard) annotateMessage(w, threadId, questionId, { heardBy: question.heardBy ?? turn.id });
}
