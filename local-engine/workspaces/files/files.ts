import { ApiError } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { AttachmentRecord } from '../../wire';
import { getLimits } from '../settings/limits';

export interface StoredFile {
  id: string;
  /** The path under which messages refer to the file. */
  path: string;
  name: string;
  mime: string;
  bytes: number;
  botId: string | null;
  createdAt: number;
  /** Set if the file is an export of one of the bot's tables. */
  exportedTable?: string | null;
}

export interface NewFile {
  name: string;
  mime: string;
  content: AsyncIterable<Uint8Array> | Uint8Array;
  /** A lower limit than the general one, for certain kinds of files. */
  maxBytes?: number;
  uploadId?: string;
  /** The bot that created the file. */
  botId?: string;
  exportedTable?: string;
}

export const IMAGE_EXTENSIONS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
};

const columns = 'id, path, name, mime, bytes, botId, createdAt, exportedTable';

export const findFileByPath = (w: Workspace, path: string): StoredFile | undefined =>
  w.db.first<StoredFile>(
    `SELECT ${columns} FROM files WHERE accountId = ? AND path = ?`,
    w.accountId,
    path,
  );

export const findFile = (w: Workspace, id: string): StoredFile | undefined =>
  w.db.first<StoredFile>(
    `SELECT ${columns} FROM files WHERE accountId = ? AND id = ?`,
    w.accountId,
    id,
  );

/** Returns the newest file of a bot with this name. */
export const findBotFile = (w: Workspace, botId: string, name: string): StoredFile | undefined =>
  w.db.first<StoredFile>(
    `SELECT ${columns} FROM files WHERE accountId = ? AND botId = ? AND name = ?
      ORDER BY createdAt DESC`,
    w.accountId,
    botId,
    name,
  );

const findUpload = (w: Workspace, uploadId: string): StoredFile | undefined =>
  w.db.first<StoredFile>(
    `SELECT ${columns} FROM files WHERE accountId = ? AND uploadId = ?`,
    w.accountId,
    uploadId,
  );

/**
 * The last part of an image's path is unique, because the client requests images by it. Other
 * files keep their names.
 */
function createPath(id: string, { name, mime }: Pick<NewFile, 'name' | 'mime'>): string {
  const extension = IMAGE_EXTENSIONS[mime];
  if (extension) return `attachments/${id}.${extension}`;
  return `files/${id}/${name.replace(/[\\/\p{Cc}]/gu, '_')}`;
}

const MB = 1024 * 1024;

export const storageLimit = (w: Workspace): number => getLimits(w).fileStorageGb * 1024 * MB;

/** Returns how many bytes a new file may have, and how many all new files together. */
export const readFileLimits = (w: Workspace) => ({
  file: getLimits(w).maxFileSizeMb * MB,
  total: storageLimit(w) - usedBytes(w),
});

async function writeContent(w: Workspace, id: string, file: NewFile): Promise<number> {
  const limits = readFileLimits(w);
  const maxBytes = Math.min(file.maxBytes ?? Number.POSITIVE_INFINITY, limits.file);
  try {
    return await w.files.write(id, file.content, Math.min(maxBytes, limits.total));
  } catch (error) {
    if (!(error instanceof ApiError) || limits.total >= maxBytes) throw error;
    throw new ApiError(507, 'storage_full', 'The file storage has no room for this file.');
  }
}

/**
 * Stores a file only once for each upload id, even if the same upload arrives twice at the same
 * time.
 */
export async function addFile(w: Workspace, file: NewFile): Promise<StoredFile> {
  const known = file.uploadId && findUpload(w, file.uploadId);
  if (known) return known;
  const id = newId();
  const bytes = await writeContent(w, id, file);
  const duplicate = file.uploadId && findUpload(w, file.uploadId);
  if (duplicate) {
    await w.files.remove(id);
    return duplicate;
  }
  return addFileRow(w, id, { ...file, bytes });
}

export function addFileRow(
  w: Workspace,
  id: string,
  file: Omit<NewFile, 'content'> & Pick<StoredFile, 'bytes'>,
): StoredFile {
  const path = createPath(id, file);
  // "holiday-exe.jpg" could be a program whose name is turned round from somewhere on.
  const name = file.name.replace(/\p{Bidi_Control}/gu, '');
  w.db.run(
    `INSERT INTO files
        (id, accountId, path, name, mime, bytes, uploadId, botId, createdAt, exportedTable)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    path,
    name,
    file.mime,
    file.bytes,
    file.uploadId ?? null,
    file.botId ?? null,
    w.clock.now(),
    file.exportedTable ?? null,
  );
  return findFileByPath(w, path) as StoredFile;
}

/**
 * Adds a file to another workspace, where it remains when the original is deleted. Returns
 * undefined if there is no room for it.
 */
export function copyFileTo({ id, name, mime, bytes }: StoredFile, to: Workspace) {
  if (usedBytes(to) + bytes > storageLimit(to)) return undefined;
  const newFileId = newId();
  try {
    to.files.link(id, newFileId);
  } catch {
    // The file is missing on the disk, or the file system has no hard links.
    return undefined;
  }
  return addFileRow(to, newFileId, { name, mime, bytes });
}

export async function removeFile(w: Workspace, { id }: StoredFile): Promise<void> {
  w.db.run('DELETE FROM files WHERE id = ? AND accountId = ?', id, w.accountId);
  await w.files.remove(id);
}

/** SQL condition for messages with files. There is an index for it, because they are rare. */
export const HAS_FILES = `instr(messages.record, '"attachments":')`;

/**
 * Files of a bot that no message contains. The client shows them as the bot's folder, without the
 * tables in `data/`.
 */
export const listUnsentFiles = (w: Workspace, botId: string): StoredFile[] =>
  w.db.all<StoredFile>(
    `SELECT ${columns} FROM files
      WHERE accountId = ?1 AND botId = ?2 AND path NOT LIKE 'data/%' AND path NOT IN (
        SELECT part.value ->> 'path' FROM messages
        JOIN json_each(messages.record, '$.attachments') AS part
        WHERE messages.accountId = ?1 AND ${HAS_FILES}
      ) ORDER BY createdAt DESC`,
    w.accountId,
    botId,
  );

/** Names of the files that a bot has created or keeps permanently, newest first. */
export const listFileNames = (w: Workspace, botId: string): string[] =>
  w.db
    .all<{ name: string }>(
      `SELECT name FROM files WHERE accountId = ? AND botId = ? AND path NOT LIKE 'data/%'
        GROUP BY name ORDER BY MAX(createdAt) DESC LIMIT 40`,
      w.accountId,
      botId,
    )
    .map(({ name }) => name);

/** The path under which the client lists a file of the bot's folder. */
export const folderPathOf = (name: string): string => `exports/${name}`;

export function usedBytes(w: Workspace): number {
  const row = w.db.first<{ bytes: number | null }>(
    'SELECT SUM(bytes) AS bytes FROM files WHERE accountId = ?',
    w.accountId,
  );
  return row?.bytes ?? 0;
}

export const toAttachment = ({ name, path, mime }: StoredFile): AttachmentRecord => ({
  kind: mime.startsWith('image/') ? 'image' : 'file',
  name,
  path,
  mime,
});
