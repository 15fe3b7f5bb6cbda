import { readReferences } from '../../../src/i18n/characterReferences';
import type { Workspace } from '../../context';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { attachmentOf, findFileByPath } from '../files/files';

const TAG = /<attached-(?:image|file) path="([^"]*)" name="([^"]*)" \/>/g;

/** The files named by the tags in a text. A tag that somebody typed counts only when it names a
 * file that this account has been given. */
export function attachmentsIn(w: Workspace, text: string): AttachmentRecord[] {
  return [...text.matchAll(TAG)].flatMap(([, path = '', name = '']) => {
    const file = findFileByPath(w, readReferences(path));
    return file ? [attachmentOf({ ...file, name: readReferences(name) || file.name })] : [];
  });
}

export const withoutTags = (text: string): string => text.replace(TAG, '').trim();

/** The words of a message for those who get no files: they read at least which ones came with it. */
export function withFileNames({ text, attachments = [] }: MessageRecord): string {
  const names = attachments.map(({ name }) => `📎 ${name}`).join('\n');
  return [withoutTags(text), names].filter(Boolean).join('\n\n');
}

/** The files that a conversation holds, the oldest first; with a message only those up to it. */
export const filesOfThread = (
  w: Workspace,
  threadId: string,
  lastId?: string,
): AttachmentRecord[] =>
  w.db
    .all<{ record: string }>(
      `SELECT part.value AS record FROM messages JOIN json_each(messages.record, '$.attachments') AS part
        WHERE threadId = ?1 AND accountId = ?2 AND messages.record ->> 'kind' IS NOT 'screen'
          AND (?3 IS NULL OR seq <= (SELECT seq FROM messages WHERE id = ?3))
        ORDER BY seq`,
      threadId,
      w.accountId,
      lastId ?? null,
    )
    .map(({ record }) => JSON.parse(record));
