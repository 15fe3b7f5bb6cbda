import type { ArchiveThread } from '../../engine/migration/migrationDocument';
import type { ChatStore } from './chatStore';

/** The JSON of a value that holds a document, together with the messages of its chats. */
export function jsonBody(value: object, chats: ChatStore): Blob {
  const lists: ArchiveThread[][] = [];
  const mark = `chats ${Math.random()} ${Math.random()} `;
  const text = JSON.stringify(value, (key, content) =>
    key === 'archive_threads' && Array.isArray(content)
      ? mark + String(lists.push(content) - 1)
      : content,
  );
  const parts = text.split(new RegExp(`"${mark}\\d+"`));
  return new Blob(
    parts.flatMap((part, at) => (at > 0 ? [...chats.list(lists[at - 1] ?? []), part] : [part])),
  );
}
