import { foldText } from '../../../src/i18n/holdsText';
import { notFound, Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { HandoffRecord, MessageRecord, ModelSelection } from '../../wire';

/** What a thread may carry besides its columns; a thread without a setting follows its bot. */
export interface ThreadSettings {
  projectId?: string;
  modelSelection?: ModelSelection;
  surface?: string;
  surfaceSource?: 'user' | 'auto';
  approvalMode?: string;
  pinned?: boolean;
  automation?: boolean;
  handoff?: HandoffRecord;
  /** The assistant with which this chat was held; here it can only be read. */
  importedFrom?: string;
  /** Here the owner reads what the guests of the bot want. */
  forGuests?: true;
  /** The message after which the bot reads the conversation, once its context was compacted. */
  contextFrom?: string;
  /** What a model has to know of the conversation before that message. */
  contextSummary?: string;
  /** When it was compacted last. */
  compactedAt?: number;
}

export interface Thread {
  id: string;
  /** Empty in a room, where the thread belongs to no bot. */
  botId: string;
  title: string;
  createdAt: number;
  updatedAt: number;
  /** 0 while its messages are still being copied: until then it stands in no list. */
  archivedAt: number | null;
  /** The message that ends the branch which the asking person reads. */
  leafId: string | null;
  /** The time of the newest message; later ones never carry an earlier time. */
  lastAt: number;
  settings: ThreadSettings;
}

type ThreadRow = Omit<Thread, 'settings'> & { record: string };

/** Its one value is the person who reads. Whoever has not read a thread yet begins with its newest
 * branch. */
const columns = `id, IFNULL(botId, '') AS botId, title, createdAt, updatedAt, archivedAt, lastAt, record,
  COALESCE(
    (SELECT leafId FROM branchesRead AS mine WHERE mine.threadId = threads.id AND mine.accountId = ?),
    (SELECT id FROM messages WHERE messages.threadId = threads.id ORDER BY seq DESC LIMIT 1)
  ) AS leafId`;
const readThread = ({ record, ...row }: ThreadRow): Thread => ({
  ...row,
  settings: JSON.parse(record),
});

export function findThread(w: Workspace, id: string): Thread {
  const row = w.db.first<ThreadRow>(
    `SELECT ${columns} FROM threads WHERE id = ? AND accountId = ?`,
    w.person,
    id,
    w.accountId,
  );
  if (!row) throw notFound('thread');
  return readThread(row);
}

export function findThreadOfBot(w: Workspace, botId: string, id: string): Thread {
  const thread = findThread(w, id);
  if (thread.botId !== botId) throw notFound('thread');
  return thread;
}

/** A folder shows all of its threads, however old they are. */
export const threadsInFolders = (w: Workspace, botId: string): string[] =>
  w.db
    .all<{ id: string }>(
      `SELECT id FROM threads
        WHERE botId = ? AND archivedAt IS NULL AND record ->> '$.projectId' IS NOT NULL
        ORDER BY updatedAt DESC LIMIT 500`,
      botId,
    )
    .map(({ id }) => id);

/** What was said with another assistant stays as it was. A fork of it goes on. */
export function needOwnChat(w: Workspace, id: string): void {
  if (!findThread(w, id).settings.importedFrom) return;
  throw new Refusal(409, 'read_only', 'This chat came from another assistant and is here to read.');
}

export interface NewThread {
  botId: string;
  title: string;
  sendId?: string;
  settings?: ThreadSettings;
}

/** Stores the thread once for each send id. */
export function createThread(w: Workspace, { botId, title, sendId, settings }: NewThread): Thread {
  const known =
    sendId !== undefined &&
    w.db.first<{ id: string }>(
      'SELECT id FROM threads WHERE accountId = ? AND sendId = ?',
      w.accountId,
      sendId,
    );
  if (known) return findThread(w, known.id);
  const [id, now] = [newId(), w.clock.now()];
  w.db.run(
    `INSERT INTO threads (id, accountId, botId, title, createdAt, updatedAt, sendId, record)
      VALUES (?, ?, NULLIF(?, ''), ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    botId,
    title,
    now,
    now,
    sendId ?? null,
    JSON.stringify(settings ?? {}),
  );
  return findThread(w, id);
}

/** A thread that nobody sees before `touchThread` shows it. */
export function createHiddenThread(w: Workspace, thread: NewThread): string {
  return w.db.transaction(() => {
    const { id } = createThread(w, thread);
    w.db.run('UPDATE threads SET archivedAt = 0 WHERE id = ?', id);
    return id;
  });
}

/** Deletes hidden threads: one of them, or all that an ended process has left unfinished. */
export const dropHiddenThreads = ({ db }: Pick<Workspace, 'db'>, id: string | null = null) =>
  db.run('DELETE FROM threads WHERE archivedAt = 0 AND id = IFNULL(?, id)', id);

export function changeThread(w: Workspace, id: string, change: ThreadSettings): void {
  const settings = { ...findThread(w, id).settings, ...change };
  w.db.run('UPDATE threads SET record = ? WHERE id = ?', JSON.stringify(settings), id);
}

/** Lets every thread of a bot use the bot's own approval mode again; only modes that were set up
 * by hand stay. */
export function followBot(w: Workspace, botId: string): void {
  w.db.run(
    `UPDATE threads SET record = json_remove(record, '$.approvalMode')
      WHERE botId = ? AND accountId = ? AND record ->> '$.approvalMode' IS NOT 'custom'`,
    botId,
    w.accountId,
  );
}

/** Whether a thread works elsewhere than its bot; without an id, whether any thread of the bot does. */
export const hasOwnPlace = (w: Workspace, botId: string, threadId?: string): boolean =>
  w.db.first(
    `SELECT id FROM threads
      WHERE botId = ? AND accountId = ? AND id = IFNULL(?, id) AND record ->> '$.surface' IS NOT NULL`,
    botId,
    w.accountId,
    threadId ?? null,
  ) !== undefined;

/** Puts a thread back among those that its bot shows first. What was said with another assistant is
 * only read, and keeps its own time. */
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

/** Shows the asking person the branch that ends at this message; a later time of the newest message
 * is noted too. */
export function moveLeaf(w: Workspace, id: string, leafId: string, lastAt = 0): void {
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

/** Whoever has read up to the message before reads on with the new one. */
export function growBranch(w: Workspace, id: string, message: MessageRecord): void {
  const sql = 'UPDATE branchesRead SET leafId = ? WHERE threadId = ? AND leafId = ?';
  w.db.run(sql, message.id, id, message.parentId);
}

export function nameThread(w: Workspace, id: string, title: string): void {
  w.db.run('UPDATE threads SET title = ? WHERE id = ? AND accountId = ?', title, id, w.accountId);
}

export interface ThreadQuery {
  state: 'open' | 'archived';
  limit?: number;
  /** Only threads that come after this one. */
  before?: string;
  text?: string;
}

/** Of what was put away, chats from another assistant can still be looked up. */
const isSought = `(archivedAt IS NULL
  OR (archivedAt > 0 AND record ->> '$.importedFrom' IS NOT NULL))`;

/** The threads of a bot, the last touched first. */
export function listThreads(w: Workspace, botId: string, query: ThreadQuery): Thread[] {
  const last = query.before ? findThread(w, query.before) : null;
  const text = foldText(query.text ?? '');
  const isOpen = text ? isSought : 'archivedAt IS NULL';
  const isInState = query.state === 'open' ? isOpen : 'archivedAt > 0';
  const rows = w.db.all<ThreadRow>(
    `SELECT ${columns} FROM threads
      WHERE botId = ? AND accountId = ? AND ${isInState} AND (updatedAt, id) < (?, ?)
      ORDER BY updatedAt DESC, id DESC LIMIT ?`,
    w.person,
    botId,
    w.accountId,
    last?.updatedAt ?? Number.MAX_SAFE_INTEGER,
    last?.id ?? '',
    // SQLite knows the capitals of English alone, so titles are compared here.
    text ? -1 : (query.limit ?? -1),
  );
  const found = text ? rows.filter(({ title }) => foldText(title).includes(text)) : rows;
  return found.slice(0, query.limit).map(readThread);
}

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

/** The threads in which something waits for the user's decision, each with its bot. */
export function waitingThreads(w: Workspace): Map<string, string> {
  const rows = w.db.all<{ threadId: string; botId: string }>(
    "SELECT DISTINCT threadId, botId FROM requests WHERE accountId = ? AND state = 'open'",
    w.accountId,
  );
  return new Map(rows.map((row) => [row.threadId, row.botId]));
}

export function describeThread(w: Workspace, thread: Thread, waiting = waitingThreads(w)) {
  const turn = w.turns.of(thread.id);
  return {
    ...thread.settings,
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
