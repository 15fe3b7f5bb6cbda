import type { ArchiveCounts } from '../../src/engine/migration/ledger';
import type { ArchiveMessage, ArchiveThread } from '../../src/engine/migration/migrationDocument';
import { placeInSteps } from '../../src/engine/placeAfterParents';
import type { Workspace } from '../context';
import { createImportedIds } from '../workspaces/threads/importedIds';
import { setLeaf } from '../workspaces/threads/threads';
import { assignParents } from './assignParents';
import { type IdentifiedMessage, identifyMessages, recogniseUnnamed } from './identifyMessages';
import { notePart } from './importedParts';

export interface ChatOwner {
  botId: string;
  /** The name of the other assistant. */
  maker: string;
}

/** Where a chat is stored, and how its messages were identified there. */
interface ChatPlace extends ChatOwner {
  /** The agent under which the bot has received the chat. */
  agentId: string;
  /** By this hash, later imports recognise the chat. */
  hash: string;
  /** When the export was converted. Messages without a time have this one. */
  convertedAt: number;
}

/**
 * An edited first question starts the chat again. Both versions name the same parent, which the
 * export does not contain.
 */
function findAnsweredMessage(
  { parentId, message }: IdentifiedMessage,
  first: IdentifiedMessage | undefined,
): string | null | undefined {
  const isNamed = parentId || message.branch_id;
  return isNamed && parentId === first?.parentId ? null : parentId;
}

function storeThread(
  w: Workspace,
  { botId, hash, maker, convertedAt }: ChatPlace,
  id: string,
  thread: ArchiveThread,
  last: number,
): void {
  const createdAt = thread.created_at ?? thread.messages[0]?.at ?? last;
  // A log without times would seem new after each import.
  const updatedAt = thread.updated_at === convertedAt ? last : (thread.updated_at ?? last);
  // The title follows the source as long as the user has not renamed the chat here.
  w.db.run(
    `UPDATE threads SET title = ?, record = json_set(record, '$.importedTitle', ?)
      WHERE id = ? AND title = record ->> '$.importedTitle' AND updatedAt <= ?`,
    ...[thread.title, thread.title, id, updatedAt],
  );
  w.db.run(
    `INSERT INTO threads
        (id, accountId, botId, title, createdAt, updatedAt, lastAt, record)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET updatedAt = MAX(updatedAt, excluded.updatedAt),
        lastAt = MAX(lastAt, excluded.lastAt)`,
    ...[id, w.accountId, botId, thread.title, createdAt, updatedAt, last],
    JSON.stringify({ importedFrom: maker, importedTitle: thread.title }),
  );
  notePart(w, botId, hash);
}

/**
 * Opens the main branch up to its last message. By default the newest branch is shown, which may
 * be an abandoned one. An older export ends earlier than the chat does, which then stays open up
 * to its present end.
 */
function openMainBranch(
  w: Workspace,
  threadId: string,
  last: string,
  parents: ReadonlyMap<string, string | null>,
  hasNew: boolean,
): void {
  const open = w.db.first<{ leafId: string }>(
    'SELECT leafId FROM branchesRead WHERE threadId = ? AND accountId = ?',
    ...[threadId, w.person],
  );
  const path = new Set<string | null>([last]);
  for (const id of path) if (id) path.add(parents.get(id) ?? null);
  if (!open || hasNew || path.has(open.leafId)) setLeaf(w, threadId, last);
}

/**
 * Stores the new and changed messages of a chat, with a pause after each one. `nextSeq` returns
 * the sequence number of the next message in a new chat; messages that are added to a known chat
 * go to the end. Returns the new messages, and whether the chat is new.
 */
export function* storeChat(
  w: Workspace,
  place: ChatPlace,
  thread: ArchiveThread,
  counts: ArchiveCounts,
  nextSeq: () => number,
): Generator<void, { isNew: boolean; added: ArchiveMessage[] }> {
  const createId = createImportedIds(w, place.botId);
  const threadId = createId('chat', thread.source_thread_id);
  const identified = yield* identifyMessages(createId, place.agentId, thread.messages);
  const isKnown = w.db.first('SELECT 1 FROM messages WHERE threadId = ? LIMIT 1', threadId);
  if (isKnown) yield* recogniseUnnamed(w, threadId, identified);
  const last = identified.reduce((latest, { at }) => Math.max(latest, at), 0);
  storeThread(w, place, threadId, thread, last);
  // Some exports give an answer an earlier time than its question.
  const placed = yield* placeInSteps(identified);
  const messages = [];
  for (const one of placed) {
    const isQuestion = one.message.role === 'user';
    messages.push({ ...one, isQuestion, answersTo: findAnsweredMessage(one, placed[0]) });
    yield;
  }
  const parents = yield* assignParents(messages);
  const seen = new Set<string>();
  const added: ArchiveMessage[] = [];
  let lastId: string | undefined;
  let hasNew = false;
  for (const { message, id, at, text, isQuestion } of messages) {
    const old = w.db.first<{ text: string; parentId: string | null }>(
      "SELECT record ->> '$.text' AS text, parentId FROM messages WHERE id = ? AND threadId = ?",
      ...[id, threadId],
    );
    const parentId = parents.get(id) ?? null;
    const role = isQuestion ? 'user' : 'bot';
    const record = JSON.stringify({ kind: 'text', role, text, id, at, parentId });
    if (seen.has(id)) counts.unchanged += 1;
    else if (old) {
      const isSame = old.text === text;
      if (!isSame || old.parentId !== parentId) {
        const sql = 'UPDATE messages SET record = ?, parentId = ? WHERE id = ?';
        w.db.run(sql, record, parentId, id);
      }
      counts[isSame ? 'unchanged' : 'updated'] += 1;
    } else {
      w.db.run(
        `INSERT INTO messages (seq, id, accountId, threadId, parentId, at, record)
          VALUES (?, ?, ?, ?, ?, ?, ?)`,
        ...[isKnown ? null : nextSeq(), id, w.accountId, threadId, parentId, at, record],
      );
      counts.added += 1;
      added.push(message);
    }
    seen.add(id);
    if (!message.branch_id || message.branch_id === 'main') {
      lastId = id;
      hasNew ||= !old;
    }
    yield;
  }
  if (lastId) openMainBranch(w, threadId, lastId, parents, hasNew);
  return { isNew: !isKnown, added };
}
