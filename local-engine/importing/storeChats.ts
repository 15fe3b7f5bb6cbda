import { messageDedupKey } from '../../src/migration/formats/buildDocument';
import type { ArchiveMessage, ArchiveThread } from '../../src/migration/formats/document';
import type { ArchiveCounts } from '../../src/migration/formats/ledger';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';

export interface ChatOwner {
  botId: string;
  /** The name of the assistant with which the chats were held. */
  maker: string;
}

/** The same message always has the same id, so that a later export knows it again. */
const idOf = (owner: ChatOwner, ...parts: string[]): string =>
  hashOf([owner.botId, ...parts].join('\0')).slice(0, 32);

const textOf = ({ text, attachments = [] }: ArchiveMessage): string =>
  [text, ...attachments.map(({ name }) => `📎 ${name}`)].filter(Boolean).join('\n\n');

/** The message to which one answers: the one that the source names, else the one before it. */
function parentOf(
  owner: ChatOwner,
  { dedup, parent_source_id }: ArchiveMessage,
  known: Set<string>,
) {
  if (!parent_source_id) return undefined;
  const parent = { ...dedup, source_message_id: parent_source_id };
  const id = idOf(owner, messageDedupKey(parent));
  return known.has(id) ? id : undefined;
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
        (id, accountId, botId, title, createdAt, updatedAt, archivedAt, lastAt, record)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET updatedAt = MAX(updatedAt, excluded.updatedAt),
        lastAt = MAX(lastAt, excluded.lastAt)`,
    ...[id, w.accountId, owner.botId, thread.title, createdAt, updatedAt, w.clock.now(), last],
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
      .all<{ id: string; text: string }>(
        "SELECT id, record ->> '$.text' AS text FROM messages WHERE threadId = ?",
        threadId,
      )
      .map(({ id, text }) => [id, text]),
  );
  const isKnown = stored.size > 0;
  const known = new Set(stored.keys());
  let before: string | null = null;
  let main: string | null = null;
  for (const message of thread.messages) {
    const id = idOf(owner, messageDedupKey(message.dedup));
    const text = textOf(message);
    const old = stored.get(id);
    const parentId: string | null = parentOf(owner, message, known) ?? before;
    const role = message.role === 'user' ? 'user' : 'bot';
    const record = JSON.stringify({ kind: 'text', role, text, id, at: message.at, parentId });
    if (old === text || (old === undefined && known.has(id))) counts.unchanged += 1;
    else if (old !== undefined) {
      w.db.run('UPDATE messages SET record = ? WHERE id = ?', record, id);
      counts.updated += 1;
    } else {
      w.db.run(
        `INSERT INTO messages (seq, id, accountId, threadId, parentId, at, record)
          VALUES (?, ?, ?, ?, ?, ?, ?)`,
        ...[isKnown ? null : nextSeq(), id, w.accountId, threadId, parentId, message.at, record],
      );
      counts.added += 1;
    }
    known.add(id);
    before = id;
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
