import { writtenTagPattern } from '../../../src/engine/attachmentTags';
import { decodeHtmlEntities } from '../../../src/i18n/decodeHtmlEntities';
import type { Workspace } from '../../context';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { findFileByPath, HAS_FILES, toAttachment } from '../files/files';

/**
 * Returns the files to which the tags in a text refer. A tag that a person has typed counts only
 * if the account has the file.
 */
export function parseAttachments(w: Workspace, text: string): AttachmentRecord[] {
  return [...text.matchAll(writtenTagPattern)].flatMap(([, path = '', name = '']) => {
    const file = findFileByPath(w, decodeHtmlEntities(path));
    return file ? [toAttachment({ ...file, name: decodeHtmlEntities(name) || file.name })] : [];
  });
}

export const withoutAttachmentTags = (text: string): string =>
  text.replace(writtenTagPattern, '').trim();

/** Returns the files that the readers of a message see below it. */
export const listShownFiles = ({
  attachments = [],
  cardPicture,
}: Pick<MessageRecord, 'attachments' | 'cardPicture'>): AttachmentRecord[] =>
  cardPicture ? [...attachments, cardPicture] : attachments;

/**
 * Returns the text of a message with the names of its files, for readers that do not get the
 * files themselves.
 */
export function withFileNames({ text, attachments = [] }: MessageRecord): string {
  const names = attachments.map(({ name }) => `📎 ${name}`).join('\n');
  return [withoutAttachmentTags(text), names].filter(Boolean).join('\n\n');
}

/** Returns the files in a thread, oldest first. With `lastId`, only those up to that message. */
export const listThreadFiles = (
  w: Workspace,
  threadId: string,
  lastId?: string,
): AttachmentRecord[] =>
  w.db
    .all<{ record: string }>(
      `SELECT part.value AS record FROM messages JOIN json_each(messages.record, '$.attachments') AS part
        WHERE threadId = ?1 AND accountId = ?2 AND ${HAS_FILES}
          AND messages.record ->> 'kind' IS NOT 'screen'
          AND (?3 IS NULL OR seq <= (SELECT seq FROM messages WHERE id = ?3))
        ORDER BY seq`,
      threadId,
      w.accountId,
      lastId ?? null,
    )
    .map(({ record }) => JSON.parse(record));
