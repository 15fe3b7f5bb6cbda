import { formatCodeBlock } from '../../src/engine/formatCodeBlock';
import { messageDedupKey } from '../../src/engine/migration/buildDocument';
import type { ArchiveCounts } from '../../src/engine/migration/ledger';
import {
  type ArchiveMessage,
  type ArchiveThread,
  MAX_FILE_TEXT,
} from '../../src/engine/migration/migrationDocument';
import { cutText } from '../../src/engine/migration/text';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { assignParents, type ImportedMessage } from './assignParents';

export interface ChatOwner {
  botId: string;
  /** The name of the other assistant. */
  maker: string;
}

/** A message gets the same id in every import, so that a later export recognises it. */
const stableIdOf = (owner: ChatOwner, ...parts: string[]): string =>
  hashOf([owner.botId, ...parts].join('\0')).slice(0, 32);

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

/**
 * An edited first question starts the chat again. Both versions name the same parent, which the
 * export does not contain.
 */
function findAnsweredMessage(
  owner: ChatOwner,
  { dedup, parent_source_id, branch_id }: ArchiveMessage,
  first: ArchiveMessage | undefined,
): string | null | undefined {
  const isNamed = parent_source_id || branch_id;
  if (isNamed && parent_source_id === first?.parent_source_id) return null;
  if (!parent_source_id) return undefined;
  return stableIdOf(owner, messageDedupKey({ ...dedup, source_message_id: parent_source_id }));
}

function storeThread(w: Workspace, owner: ChatOwner, thread: ArchiveThread): string {
  const id = stableIdOf(owner, 'chat', thread.source_thread_id);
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
  return id;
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
  const threadId = storeThread(w, owner, thread);
  const isKnown = w.db.first('SELECT 1 FROM messages WHERE threadId = ? LIMIT 1', threadId);
  const [first] = thread.messages;
  const messages: (ImportedMessage & { message: ArchiveMessage })[] = [];
  for (const message of thread.messages) {
    messages.push({
      message,
      id: stableIdOf(owner, messageDedupKey(message.dedup)),
      isQuestion: message.role === 'user',
      answersTo: findAnsweredMessage(owner, message, first),
    });
    yield;
  }
  const parents = assignParents(messages);
  const seen = new Set<string>();
  let main: string | null = null;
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
    if (!message.branch_id || message.branch_id === 'main') main = id;
    yield;
  }
  if (!main) return;
  // Opens the main branch. By default the newest branch is shown, which may be an abandoned one.
  w.db.run(
    'INSERT OR REPLACE INTO branchesRead (threadId, accountId, leafId) VALUES (?, ?, ?)',
    ...[threadId, w.person, main],
  );
}
