import type { ArchiveThread } from '../../engine/migration/migrationDocument';
import type { ChatStore } from './chatStore';

/**
 * Converts an object that contains a document to JSON, and inserts the chats, which are stored
 * outside the document.
 */
export function jsonBody(value: object, chats: ChatStore): Blob {
  const lists: ArchiveThread[][] = [];
  const placeholder = `chats ${Math.random()} ${Math.random()} `;
  const text = JSON.stringify(value, (key, content) =>
    key === 'archive_threads' && Array.isArray(content)
      ? placeholder + String(lists.push(content) - 1)
      : content,
  );
  const parts = text.split(new RegExp(`"${placeholder}\\d+"`));
  return new Blob(
    parts.flatMap((part, at) =>
      at > 0 ? [...chats.buildJsonList(lists[at - 1] ?? []), part] : [part],
    ),
  );
}
