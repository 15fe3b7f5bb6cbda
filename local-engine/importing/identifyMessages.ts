import { formatCodeBlock } from '../../src/engine/formatCodeBlock';
import { messageDedupKey } from '../../src/engine/migration/buildDocument';
import {
  type ArchiveMessage,
  MAX_FILE_TEXT,
  type MessageDedup,
} from '../../src/engine/migration/migrationDocument';
import { cutText } from '../../src/engine/migration/text';
import type { Workspace } from '../context';
import type { createImportedIds } from '../workspaces/threads/importedIds';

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

export interface IdentifiedMessage {
  id: string;
  /** The id of the answered message, if the export names it. */
  parentId: string | undefined;
  at: number;
  text: string;
  message: ArchiveMessage;
}

/**
 * Gives each message an id that is the same in every import. `agentId` is the agent under which the
 * chat was stored first.
 */
export function* identifyMessages(
  createId: ReturnType<typeof createImportedIds>,
  agentId: string,
  messages: ArchiveMessage[],
): Generator<undefined, IdentifiedMessage[]> {
  const identified: IdentifiedMessage[] = [];
  const counts = new Map<string, number>();
  for (const message of messages) {
    const { parent_source_id: parent, at } = message;
    const dedup = { ...message.dedup, source_agent: agentId };
    const idOf = (one: MessageDedup, ...more: string[]) => createId(messageDedupKey(one), ...more);
    const parentId = parent ? idOf({ ...dedup, source_message_id: parent }) : undefined;
    // A log can have several equal entries of one second.
    const repeats = dedup.source_message_id ? 0 : (counts.get(dedup.fallback_hash) ?? 0);
    if (!dedup.source_message_id) counts.set(dedup.fallback_hash, repeats + 1);
    const id = repeats > 0 ? idOf(dedup, String(repeats)) : idOf(dedup);
    identified.push({ id, parentId, at, text: messageTextOf(message), message });
    yield;
  }
  return identified;
}

const PAGE = 100;

/**
 * Entries of a log may have neither an id nor a time. Those that a chat has already are recognised
 * by their text, and by how often it stands there. They get the id and the time that they have.
 */
export function* recogniseUndated(
  w: Workspace,
  threadId: string,
  messages: IdentifiedMessage[],
  convertedAt: number,
): Generator<undefined> {
  const isUndated = ({ at, message }: IdentifiedMessage) =>
    at === convertedAt && !message.dedup.source_message_id;
  const undated = messages.filter(isUndated);
  if (undated.length === 0) return;
  const dated = new Set(messages.filter((one) => !isUndated(one)).map(({ id }) => id));
  const stored = new Map<string, { id: string; at: number }[]>();
  for (let last = Number.MIN_SAFE_INTEGER; ; ) {
    const rows = w.db.all<{ seq: number; id: string; at: number; text: string }>(
      `SELECT seq, id, at, record ->> '$.text' AS text FROM messages
        WHERE threadId = ? AND seq > ? ORDER BY seq LIMIT ${PAGE}`,
      ...[threadId, last],
    );
    for (const { id, at, text } of rows) {
      if (dated.has(id)) continue;
      const same = stored.get(text);
      if (same) same.push({ id, at });
      else stored.set(text, [{ id, at }]);
    }
    last = rows.at(-1)?.seq ?? last;
    yield;
    if (rows.length < PAGE) break;
  }
  for (const same of stored.values()) same.reverse();
  for (const one of undated) Object.assign(one, stored.get(one.text)?.pop());
}
