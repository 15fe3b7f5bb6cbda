import { formatCodeBlock } from '../../src/engine/formatCodeBlock';
import { messageDedupKey } from '../../src/engine/migration/buildDocument';
import { type ArchiveMessage, MAX_FILE_TEXT } from '../../src/engine/migration/migrationDocument';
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
 * chat was stored first. Entries of a log may have no id there, and their times can depend on the time
 * zone, so they are known by their text. Equal ones are numbered.
 */
export function* identifyMessages(
  createId: ReturnType<typeof createImportedIds>,
  agentId: string,
  messages: ArchiveMessage[],
): Generator<undefined, IdentifiedMessage[]> {
  const identified: IdentifiedMessage[] = [];
  const counts = new Map<string, number>();
  for (const message of messages) {
    const { parent_source_id: parent, at, role } = message;
    const dedup = { ...message.dedup, source_agent: agentId };
    const idOf = (source_message_id: string) =>
      createId(messageDedupKey({ ...dedup, source_message_id }));
    const text = messageTextOf(message);
    let id = idOf(dedup.source_message_id);
    if (!dedup.source_message_id) {
      id = createId('text', dedup.source_thread, role, text);
      const count = counts.get(id) ?? 0;
      counts.set(id, count + 1);
      if (count > 0) id = createId('text', id, String(count));
    }
    identified.push({ id, parentId: parent ? idOf(parent) : undefined, at, text, message });
    yield;
  }
  return identified;
}

const PAGE = 100;

/**
 * Gives messages without an id in the export the ids and times that they have here. Earlier versions
 * made these ids from the time.
 */
export function* recogniseUnnamed(
  w: Workspace,
  threadId: string,
  messages: IdentifiedMessage[],
): Generator<undefined> {
  const hasId = ({ message }: IdentifiedMessage) => message.dedup.source_message_id !== '';
  const unnamed = messages.filter((one) => !hasId(one));
  if (unnamed.length === 0) return;
  const named = new Set(messages.filter(hasId).map(({ id }) => id));
  const stored = new Map<string, { id: string; at: number }[]>();
  for (let last = Number.MIN_SAFE_INTEGER; ; ) {
    const rows = w.db.all<{ seq: number; id: string; at: number; text: string }>(
      `SELECT seq, id, at, record ->> '$.text' AS text FROM messages
        WHERE threadId = ? AND seq > ? ORDER BY seq LIMIT ${PAGE}`,
      ...[threadId, last],
    );
    for (const { id, at, text } of rows) {
      if (named.has(id)) continue;
      const same = stored.get(text);
      if (same) same.push({ id, at });
      else stored.set(text, [{ id, at }]);
    }
    last = rows.at(-1)?.seq ?? last;
    yield;
    if (rows.length < PAGE) break;
  }
  for (const same of stored.values()) same.reverse();
  for (const one of unnamed) Object.assign(one, stored.get(one.text)?.pop());
}
