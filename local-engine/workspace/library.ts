/*
 * One query turns the attachments stored inside message records into a flat list of files, one
 * entry for each attachment, together with its bot and thread. SQLite unpacks the JSON array, and
 * the mapping parses each part back into an object.
 */
import type { Workspace } from '../context';
import type { AttachmentRecord } from '../wire';

interface FileRow {
  threadId: string;
  messageId: string;
  at: number;
  botId: string;
  botName: string;
  threadTitle: string;
  attachment: string;
  /**
   * Null when the attachment's path has no row in files; the LEFT JOIN lists it all the same.
   */
  bytes: number | null;
}

interface LibraryQuery {
  /** Absent: the files of all bots. */
  botId?: string;
  withHidden: boolean;
  limit: number;
}

/** The files that messages carry, the newest first. */
export function listLibrary(w: Workspace, { botId, withHidden, limit }: LibraryQuery) {
  // The limit counts attachments: a message with three of them takes up three rows.
  const rows = w.db.all<FileRow>(
    `SELECT messages.threadId, messages.id AS messageId, messages.at, bots.id AS botId,
        bots.record ->> 'name' AS botName, threads.title AS threadTitle,
        part.value AS attachment, files.bytes
      FROM messages
      JOIN json_each(messages.record, '$.attachments') AS part
      JOIN threads ON threads.id = messages.threadId
      JOIN bots ON bots.id = threads.botId
      LEFT JOIN files
        ON files.accountId = messages.accountId AND files.path = part.value ->> 'path'
      WHERE messages.accountId = ? AND (? IS NULL OR bots.id = ?)
        AND (? OR NOT COALESCE(bots.record ->> 'hidden', 0))
      ORDER BY messages.seq DESC LIMIT ?`,
    w.accountId,
    botId ?? null,
    botId ?? null,
    Number(withHidden),
    limit,
  );
  // Spreading false adds nothing, so an unknown size is absent from the entry instead of null.
  const files = rows.map(({ attachment, bytes, ...row }) => ({
    ...row,
    ...(bytes !== null && { bytes }),
    attachments: [JSON.parse(attachment) as AttachmentRecord],
  }));
  return { pages: [], apps: [], files, folderFiles: [] };
}
