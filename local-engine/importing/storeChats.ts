import { messageDedupKey } from '../../src/engine/migration/buildDocument';
import {
  type ArchiveMessage,
  type ArchiveThread,
  MAX_FILE_TEXT,
} from '../../src/engine/migration/document';
import type { ArchiveCounts } from '../../src/engine/migration/ledger';
import { cutText } from '../../src/engine/migration/text';
import { quoteAsCode } from '../../src/engine/quoteAsCode';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { type Placed, placeMessages } from './placeMessages';

export interface ChatOwner {
  botId: string;
  /** The name of the assistant with which the chats were held. */
  maker: string;
}

/** The same message always has the same id, so that a later export knows it again. */
const idOf = (owner: ChatOwner, ...parts: string[]): string =>
  hashOf([owner.botId, ...parts].join('\0')).slice(0, 32);

/** A page that a tool has read is no speech of the assistant, with headings and all. */
const isOutput = ({ role, text }: ArchiveMessage) =>
  role === 'system_event' && /\n|^#/.test(text.trim());

function textOf(message: ArchiveMessage): string {
  const { attachments = [] } = message;
  const text = isOutput(message) ? quoteAsCode(message.text) : message.text;
  // A picture may be named twice: by its place in the text, which ends in its id, and as a file.
  const files = attachments.filter(
    ({ source_id: place }) =>
      !attachments.some(({ source_id }) => String(place).endsWith(`/${source_id}`)),
  );
  const parts = files.flatMap(({ name, text: content }) => [
    `📎 ${name}`,
    typeof content === 'string' && quoteAsCode(cutText(content, MAX_FILE_TEXT)),
  ]);
  return [text, ...parts].filter(Boolean).join('\n\n');
}

/** An edit of the first question begins the chat anew: it has the same parent, which is not there. */
function answersTo(
  owner: ChatOwner,
  { dedup, parent_source_id, branch_id }: ArchiveMessage,
  first: ArchiveMessage | undefined,
): string | null | undefined {
  const isNamed = parent_source_id || branch_id;
  if (isNamed && parent_source_id === first?.parent_source_id) return null;
  if (!parent_source_id) return undefined;
  return idOf(owner, messageDedupKey({ ...dedup, source_message_id: parent_source_id }));
}

function storeThread(w: Workspace, owner: ChatOwner, thread: ArchiveThread): string {
  const id = idOf(owner, 'chat', thread.source_thread_id);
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

/** Stores what of a chat is new or has changed. It can stop after each message and go on later.
 * `nextSeq` gives the place of a new message among all; chats that are known go on at the end. */
export function* storeChat(
  w: Workspace,
  owner: ChatOwner,
  thread: ArchiveThread,
  counts: ArchiveCounts,
  nextSeq: () => number,
): Generator<void> {
  const threadId = storeThread(w, owner, thread);
  const stored = new Map(
    w.db
      .all<{ id: string; text: string; parentId: string | null }>(
        "SELECT id, record ->> '$.text' AS text, parentId FROM messages WHERE threadId = ?",
        threadId,
      )
      .map((row) => [row.id, row]),
  );
  const isKnown = stored.size > 0;
  const [first] = thread.messages;
  const messages: (Placed & { message: ArchiveMessage })[] = [];
  for (const message of thread.messages) {
    messages.push({
      message,
      id: idOf(owner, messageDedupKey(message.dedup)),
      isQuestion: message.role === 'user',
      answersTo: answersTo(owner, message, first),
    });
    yield;
  }
  const parents = placeMessages(messages);
  const seen = new Set<string>();
  let main: string | null = null;
  for (const { message, id, isQuestion } of messages) {
    const text = textOf(message);
    const old = stored.get(id);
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
  // Without a choice the newest branch would show, which may be one that was given up.
  w.db.run(
    'INSERT OR REPLACE INTO branchesRead (threadId, accountId, leafId) VALUES (?, ?, ?)',
    ...[threadId, w.person, main],
  );
}
