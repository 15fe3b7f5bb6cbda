import { collapseText } from '../../../src/engine/migration/text';
import { normalizeForSearch } from '../../../src/i18n/includesText';
import { ApiError, notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { HandoffRecord, MessageRecord, ModelSelection } from '../../wire';

/** Stored as JSON. A thread without a setting uses that of its bot. */
export interface ThreadSettings {
  projectId?: string;
  modelSelection?: ModelSelection;
  surface?: string;
  surfaceSource?: 'user' | 'auto';
  approvalMode?: string;
  pinned?: boolean;
  automation?: boolean;
  handoff?: HandoffRecord;
  /**
   * The threads in which other bots wait, or have waited, for what the bot does here: that of the
   * bot that has given it the task, and those in which that one had got its own.
   */
  askedFrom?: string[] | undefined;
  /** The assistant from which the chat was imported. Imported chats are read-only. */
  importedFrom?: string;
  /** The title with which the chat was imported last. */
  importedTitle?: string;
  /** Whether the thread contains the requests of the bot's guests to its owner. */
  forGuests?: true;
  /**
   * Id of the last message that the model no longer gets, after earlier messages were summarized.
   */
  contextFrom?: string;
  /** Summary of the conversation up to that message. */
  contextSummary?: string;
  /**
   * What the bot was told after the summary at the last message that it covers. It can contain
   * results of tools, which guests do not get with the summary.
   */
  contextOutcomes?: string | undefined;
  compactedAt?: number;
  /** In a copied chat: the id of the first chat, with which it shares the list of deeds. */
  family?: string;
}

export interface Thread {
  id: string;
  /** Empty in a room, where threads belong to no bot. */
  botId: string;
  title: string;
  createdAt: number;
  updatedAt: number;
  /** 0 while messages are still being copied into the thread. Such a thread is in no list. */
  archivedAt: number | null;
  /** The last message of the branch that the current person sees. */
  leafId: string | null;
  /** Time of the newest message. A later message never has an earlier time. */
  lastAt: number;
  settings: ThreadSettings;
}

type ThreadRow = Omit<Thread, 'settings'> & { record: string };

/**
 * The parameter is the id of the person who reads. A person who has not opened the thread yet
 * sees its newest branch.
 */
const columns = `id, IFNULL(botId, '') AS botId, title, createdAt, updatedAt, archivedAt, lastAt, record,
  COALESCE(
    (SELECT leafId FROM branchesRead AS mine WHERE mine.threadId = threads.id AND mine.accountId = ?),
    (SELECT id FROM messages WHERE messages.threadId = threads.id ORDER BY seq DESC LIMIT 1)
  ) AS leafId`;
const parseThread = ({ record, ...row }: ThreadRow): Thread => ({
  ...row,
  settings: JSON.parse(record),
});

/** Returns the name under which the user sees the thread. */
export const getShownTitle = (w: Workspace, { title }: Thread): string =>
  title === 'Main' ? translate(w, 'Main chat') : title;

export function requireThread(w: Workspace, id: string): Thread {
  const row = w.db.first<ThreadRow>(
    `SELECT ${columns} FROM threads WHERE id = ? AND accountId = ?`,
    w.person,
    id,
    w.accountId,
  );
  if (!row) throw notFound('thread');
  return parseThread(row);
}

export function requireThreadOfBot(w: Workspace, botId: string, id: string): Thread {
  const thread = requireThread(w, id);
  if (thread.botId !== botId) throw notFound('thread');
  return thread;
}

/**
 * Returns the ids of all threads in folders. A folder shows all of its threads, not only the
 * latest.
 */
export const listThreadsInFolders = (w: Workspace, botId: string): string[] =>
  w.db
    .all<{ id: string }>(
      `SELECT id FROM threads
        WHERE botId = ? AND archivedAt IS NULL AND record ->> '$.projectId' IS NOT NULL
        ORDER BY updatedAt DESC LIMIT 500`,
      botId,
    )
    .map(({ id }) => id);

/** Throws for an imported chat, which is read-only. A fork of it can be continued. */
export function requireWritableThread(w: Workspace, id: string): void {
  if (!requireThread(w, id).settings.importedFrom) return;
  throw new ApiError(
    409,
    'read_only',
    'This chat came from another assistant and can only be read.',
  );
}

export interface NewThread {
  botId: string;
  title: string;
  sendId?: string;
  settings?: ThreadSettings;
}

/** If a thread was created with the same `sendId` before, it is returned. */
export function createThread(w: Workspace, { botId, title, sendId, settings }: NewThread): Thread {
  const known =
    sendId !== undefined &&
    w.db.first<{ id: string }>(
      'SELECT id FROM threads WHERE accountId = ? AND sendId = ?',
      w.accountId,
      sendId,
    );
  if (known) return requireThread(w, known.id);
  const [id, now] = [newId(), w.clock.now()];
  w.db.run(
    `INSERT INTO threads (id, accountId, botId, title, createdAt, updatedAt, sendId, record)
      VALUES (?, ?, NULLIF(?, ''), ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    botId,
    collapseText(title),
    now,
    now,
    sendId ?? null,
    JSON.stringify(settings ?? {}),
  );
  return requireThread(w, id);
}

/** Creates a thread that is in no list until `touchThread` is called. */
export function createHiddenThread(w: Workspace, thread: NewThread): string {
  return w.db.transaction(() => {
    const { id } = createThread(w, thread);
    w.db.run('UPDATE threads SET archivedAt = 0 WHERE id = ?', id);
    return id;
  });
}

/**
 * Deletes one hidden thread. Without an id, deletes all that an earlier process has left
 * unfinished.
 */
export const deleteHiddenThreads = ({ db }: Pick<Workspace, 'db'>, id: string | null = null) =>
  db.run('DELETE FROM threads WHERE archivedAt = 0 AND id = IFNULL(?, id)', id);

export function changeThread(w: Workspace, id: string, change: ThreadSettings): void {
  const settings = { ...requireThread(w, id).settings, ...change };
  w.db.run('UPDATE threads SET record = ? WHERE id = ?', JSON.stringify(settings), id);
}

/**
 * Lets all threads of a bot use the bot's approval mode again. Threads with a custom mode keep
 * it.
 */
export function resetApprovalModes(w: Workspace, botId: string): void {
  removeThreadSetting(
    w,
    'approvalMode',
    (thread) => thread.botId === botId && thread.settings.approvalMode !== 'custom',
  );
}

/**
 * Removes a setting from all matching threads of the account. The record is parsed and written
 * anew: the JSON functions of SQL would remove only the first of two equal keys, and the engine
 * reads the last.
 */
export function removeThreadSetting(
  w: Workspace,
  name: keyof ThreadSettings,
  isMeant: (thread: { botId: string; settings: ThreadSettings }) => boolean,
): void {
  const rows = w.db.all<{ id: string; botId: string; record: string }>(
    "SELECT id, IFNULL(botId, '') AS botId, record FROM threads WHERE accountId = ?",
    w.accountId,
  );
  for (const { id, botId, record } of rows) {
    const settings: ThreadSettings = JSON.parse(record);
    if (settings[name] === undefined || !isMeant({ botId, settings })) continue;
    changeThread(w, id, { [name]: undefined });
  }
}

/**
 * Whether a thread works on another computer than its bot. Without `threadId`, whether any thread
 * of the bot does.
 */
export const hasOwnSurface = (w: Workspace, botId: string, threadId?: string): boolean =>
  w.db.first(
    `SELECT id FROM threads
      WHERE botId = ? AND accountId = ? AND id = IFNULL(?, id) AND record ->> '$.surface' IS NOT NULL`,
    botId,
    w.accountId,
    threadId ?? null,
  ) !== undefined;

/**
 * Moves a thread to the top of its bot's list, also out of the archive. An imported chat keeps
 * its time.
 */
export function touchThread(w: Workspace, id: string): void {
  w.db.run(
    `UPDATE threads SET archivedAt = NULL,
        updatedAt = IIF(record ->> '$.importedFrom' IS NULL, ?, updatedAt)
      WHERE id = ? AND accountId = ?`,
    w.clock.now(),
    id,
    w.accountId,
  );
}

/**
 * Shows the current person the branch that ends at `leafId`. `lastAt` is the time of a new
 * message.
 */
export function setLeaf(w: Workspace, id: string, leafId: string, lastAt = 0): void {
  w.db.run(
    `INSERT INTO branchesRead (threadId, accountId, leafId) VALUES (?, ?, ?)
      ON CONFLICT (threadId, accountId) DO UPDATE SET leafId = excluded.leafId`,
    id,
    w.person,
    leafId,
  );
  const sql = 'UPDATE threads SET lastAt = ? WHERE id = ? AND accountId = ? AND lastAt < ?';
  w.db.run(sql, lastAt, id, w.accountId, lastAt);
}

/** People who see the branch up to the parent message now see it up to the new one. */
export function extendBranch(w: Workspace, id: string, message: MessageRecord): void {
  const sql = 'UPDATE branchesRead SET leafId = ? WHERE threadId = ? AND leafId = ?';
  w.db.run(sql, message.id, id, message.parentId);
}

export function renameThread(w: Workspace, id: string, title: string): void {
  w.db.run(
    'UPDATE threads SET title = ? WHERE id = ? AND accountId = ?',
    collapseText(title),
    id,
    w.accountId,
  );
}

export interface ThreadQuery {
  state: 'open' | 'archived';
  limit?: number;
  /** Id of the last thread of the previous page. */
  before?: string;
  text?: string;
}

/** SQL condition for a search: it also finds imported chats that were archived. */
const isSearchable = `(archivedAt IS NULL
  OR (archivedAt > 0 AND record ->> '$.importedFrom' IS NOT NULL))`;

/** Selects the threads of a bot, those with the latest activity first. */
function selectThreads<Row>(
  w: Workspace,
  botId: string,
  { state, before, text, limit }: ThreadQuery,
  selection: string,
  ...values: string[]
): Row[] {
  const last = before ? requireThread(w, before) : null;
  const isOpen = text ? isSearchable : 'archivedAt IS NULL';
  const isInState = state === 'open' ? isOpen : 'archivedAt > 0';
  return w.db.all<Row>(
    `SELECT ${selection} FROM threads
      WHERE botId = ? AND accountId = ? AND ${isInState} AND (updatedAt, id) < (?, ?)
      ORDER BY updatedAt DESC, id DESC LIMIT ?`,
    ...values,
    botId,
    w.accountId,
    last?.updatedAt ?? Number.POSITIVE_INFINITY,
    last?.id ?? '',
    limit ?? -1,
  );
}

/** Returns the ids of the threads whose title contains the text. */
export function findThreadsByTitle(w: Workspace, botId: string, query: ThreadQuery): string[] {
  const text = normalizeForSearch(query.text ?? '');
  // SQLite ignores case only in English letters, so titles are compared here.
  return selectThreads<Thread>(w, botId, { ...query, limit: -1 }, 'id, title')
    .filter(({ title }) => normalizeForSearch(title).includes(text))
    .map(({ id }) => id);
}

/** Returns the threads of a bot that match the query, those with the latest activity first. */
export const listThreads = (w: Workspace, botId: string, query: ThreadQuery): Thread[] =>
  query.text
    ? findThreadsByTitle(w, botId, query)
        .slice(0, query.limit)
        .map((id) => requireThread(w, id))
    : selectThreads<ThreadRow>(w, botId, query, columns, w.person).map(parseThread);

export function countThreads(w: Workspace, botId: string) {
  const count = w.db.first<{ open: number; archived: number }>(
    `SELECT COUNT(*) FILTER (WHERE archivedAt IS NULL) AS open,
        COUNT(*) FILTER (WHERE archivedAt > 0) AS archived
      FROM threads WHERE botId = ? AND accountId = ?`,
    botId,
    w.accountId,
  );
  return { open: count?.open ?? 0, archived: count?.archived ?? 0 };
}

/**
 * Returns the ids of the threads that wait for a decision of the user, with the ids of their
 * bots, those with the latest request last. Requests of the kind "owner" wait for another person.
 */
export function findWaitingThreads(w: Workspace): Map<string, string> {
  const rows = w.db.all<{ threadId: string; botId: string }>(
    `SELECT threadId, botId FROM requests
      WHERE accountId = ? AND state = 'open' AND kind != 'owner'
      GROUP BY threadId ORDER BY MAX(rowid)`,
    w.accountId,
  );
  return new Map(rows.map((row) => [row.threadId, row.botId]));
}

export function describeThread(w: Workspace, thread: Thread, waiting = findWaitingThreads(w)) {
  const turn = w.turns.get(thread.id);
  // Only models get these.
  const { contextSummary: _, contextOutcomes: __, ...settings } = thread.settings;
  return {
    ...settings,
    threadId: thread.id,
    title: thread.title,
    createdAt: thread.createdAt,
    updatedAt: thread.updatedAt,
    ...(thread.archivedAt !== null && { archivedAt: thread.archivedAt }),
    busy: turn !== undefined,
    ...(turn && { activity: 'working', turnStartedAt: turn.startedAt }),
    ...(turn?.isWaitingForTeammates && { waitingForTeammates: true }),
    ...(waiting.has(thread.id) && { waiting: true }),
  };
}
