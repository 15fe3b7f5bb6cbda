import { formatCodeBlock } from '../../src/engine/formatCodeBlock';
import { messageDedupKey } from '../../src/engine/migration/buildDocument';
import type { ArchiveCounts } from '../../src/engine/migration/ledger';
import {
  type ArchiveMessage,
  type ArchiveThread,
  MAX_FILE_TEXT,
  type MessageDedup,
} from '../../src/engine/migration/migrationDocument';
import { cutText } from '../../src/engine/migration/text';
import { placeInSteps } from '../../src/engine/placeAfterParents';
import type { Workspace } from '../context';
import { createImportedIds } from '../workspaces/threads/importedIds';
import { setLeaf } from '../workspaces/threads/threads';
import { assignParents } from './assignParents';

export interface ChatOwner {
  botId: string;
  /** The name of the other assistant. */
  maker: string;
}

type CreateId = ReturnType<typeof createImportedIds>;

/**
 * Text that a tool has read, such as a web page with headings. It is shown as code, not as words
 * of the assistant.
 */
const isToolOutput = ({ role, text }: ArchiveMessage) =>
  role === 'system_event' && /\n|^#/.test(text.trim());

function messageTextOf(message: ArchiveMessage): string {
  const { attachments = [] } = message;
  const text = isToolOutput(message) ? formatCodeBlock(message.text) : message.text;
  // Some exports list a picture twice: as a file, and by its place in the text, whose id ends
  // with a slash and that of the file.
  const ids = new Set(attachments.map(({ source_id }) => String(source_id)));
  const files = attachments.filter(({ source_id }) => {
    const place = String(source_id);
    return !place.includes('/') || !ids.has(place.slice(place.lastIndexOf('/') + 1));
  });
  const parts = files.flatMap(({ name, text: content }) => [
    `📎 ${name}`,
    typeof content === 'string' && formatCodeBlock(cutText(content, MAX_FILE_TEXT)),
  ]);
  return [text, ...parts].filter(Boolean).join('\n\n');
}

interface IdentifiedMessage {
  id: string;
  /** The id of the answered message, if the export names it. */
  parentId: string | undefined;
  message: ArchiveMessage;
}

function identify(createId: CreateId, message: ArchiveMessage): IdentifiedMessage {
  const { dedup, parent_source_id: parent } = message;
  const idOf = (one: MessageDedup) => createId(messageDedupKey(one));
  const parentId = parent ? idOf({ ...dedup, source_message_id: parent }) : undefined;
  return { id: idOf(dedup), parentId, message };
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

function storeThread(w: Workspace, owner: ChatOwner, id: string, thread: ArchiveThread): void {
  const last = thread.messages.reduce((latest, { at }) => Math.max(latest, at), 0);
  const [createdAt, updatedAt] = [
    thread.created_at ?? thread.messages[0]?.at ?? last,
    thread.updated_at ?? last,
  ];
  w.db.run(
    `INSERT INTO threads
        (id, accountId, botId, title, createdAt, updatedAt, lastAt, record)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET updatedAt = MAX(updatedAt, excluded.updatedAt),
        lastAt = MAX(lastAt, excluded.lastAt)`,
    ...[id, w.accountId, owner.botId, thread.title, createdAt, updatedAt, last],
    JSON.stringify({ importedFrom: owner.maker }),
  );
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
  isNew: boolean,
): void {
  const open = w.db.first<{ leafId: string }>(
    'SELECT leafId FROM branchesRead WHERE threadId = ? AND accountId = ?',
    ...[threadId, w.person],
  );
  const path = new Set<string | null>([last]);
  for (const id of path) if (id) path.add(parents.get(id) ?? null);
  if (!open || isNew || path.has(open.leafId)) setLeaf(w, threadId, last);
}

/**
 * Stores the new and changed messages of a chat, with a pause after each one. `nextSeq` returns
 * the sequence number of the next message in a new chat; messages that are added to a known chat
 * go to the end.
 */
export function* storeChat(
  w: Workspace,
  owner: ChatOwner,
  thread: ArchiveThread,
  counts: ArchiveCounts,
  nextSeq: () => number,
): Generator<void> {
  const createId = createImportedIds(w, owner.botId);
  const threadId = createId('chat', thread.source_thread_id);
  storeThread(w, owner, threadId, thread);
  const isKnown = w.db.first('SELECT 1 FROM messages WHERE threadId = ? LIMIT 1', threadId);
  const identified: IdentifiedMessage[] = [];
  for (const message of thread.messages) {
    identified.push(identify(createId, message));
    yield;
  }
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
  let main: { id: string; isNew: boolean } | undefined;
  for (const { message, id, isQuestion } of messages) {
    const text = messageTextOf(message);
    const old = w.db.first<{ text: string; parentId: string | null }>(
      "SELECT record ->> '$.text' AS text, parentId FROM messages WHERE id = ? AND threadId = ?",
      ...[id, threadId],
    );
    const parentId = parents.get(id) ?? null;
    const role = isQuestion ? 'user' : 'bot';
    const record = JSON.stringify({ kind: 'text', role, text, id, at: message.at, parentId });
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
        ...[isKnown ? null : nextSeq(), id, w.accountId, threadId, parentId, message.at, record],
      );
      counts.added += 1;
    }
    seen.add(id);
    if (!message.branch_id || message.branch_id === 'main') main = { id, isNew: !old };
    yield;
  }
  if (main) openMainBranch(w, threadId, main.id, parents, main.isNew);
}
