import { Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { AttachmentRecord } from '../../wire';
import { limitsOf } from '../settings/limits';

export interface StoredFile {
  id: string;
  /** The name under which messages know the file. */
  path: string;
  name: string;
  mime: string;
  bytes: number;
  botId: string | null;
  createdAt: number;
}

export interface NewFile {
  name: string;
  mime: string;
  content: AsyncIterable<Uint8Array> | Uint8Array;
  /** For kinds of files that are held smaller than all others. */
  maxBytes?: number;
  uploadId?: string;
  /** The bot that made the file. */
  botId?: string;
}

const IMAGE_ENDS: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
};

const columns = 'id, path, name, mime, bytes, botId, createdAt';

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

/** The latest file of a bot with this name. */
export const findFileOfBot = (w: Workspace, botId: string, name: string): StoredFile | undefined =>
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

/** A picture's path ends in a name that has an address of its own; any other file keeps its name. */
function pathOf(id: string, { name, mime }: Pick<NewFile, 'name' | 'mime'>): string {
  const end = IMAGE_ENDS[mime];
  if (end) return `attachments/${id}.${end}`;
  return `files/${id}/${name.replace(/[\\/\p{Cc}]/gu, '_')}`;
}

const MB = 1024 * 1024;

export const storageSize = (w: Workspace): number => limitsOf(w).fileStorageGb * 1024 * MB;

async function writeContent(w: Workspace, id: string, file: NewFile): Promise<number> {
  const most = Math.min(file.maxBytes ?? Number.POSITIVE_INFINITY, limitsOf(w).maxFileSizeMb * MB);
  const room = storageSize(w) - usedBytes(w);
  try {
    return await w.files.write(id, file.content, Math.min(most, room));
  } catch (error) {
    if (!(error instanceof Refusal) || room >= most) throw error;
    throw new Refusal(507, 'storage_full', 'The file storage has no room for this file.');
  }
}

/** Stores a file once for each upload id, also when it arrives twice at the same time. */
export async function addFile(w: Workspace, file: NewFile): Promise<StoredFile> {
  const known = file.uploadId && findUpload(w, file.uploadId);
  if (known) return known;
  const id = newId();
  const bytes = await writeContent(w, id, file);
  const twin = file.uploadId && findUpload(w, file.uploadId);
  if (twin) {
    await w.files.remove(id);
    return twin;
  }
  return noteFile(w, id, { ...file, bytes });
}

export function noteFile(
  w: Workspace,
  id: string,
  file: Omit<NewFile, 'content'> & Pick<StoredFile, 'bytes'>,
): StoredFile {
  const path = pathOf(id, file);
  w.db.run(
    `INSERT INTO files (id, accountId, path, name, mime, bytes, uploadId, botId, createdAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    path,
    file.name,
    file.mime,
    file.bytes,
    file.uploadId ?? null,
    file.botId ?? null,
    w.clock.now(),
  );
  return findFileByPath(w, path) as StoredFile;
}

/** Gives a file to another home, where it outlives the first; nothing when there is no room for it. */
export function giveFile({ id, name, mime, bytes }: StoredFile, to: Workspace) {
  if (usedBytes(to) + bytes > storageSize(to)) return undefined;
  const ownId = newId();
  try {
    to.files.share(id, ownId);
  } catch {
    // It is gone from the disk, or the disk keeps no file under two names.
    return undefined;
  }
  return noteFile(to, ownId, { name, mime, bytes });
}

export async function removeFile(w: Workspace, { id }: StoredFile): Promise<void> {
  w.db.run('DELETE FROM files WHERE id = ? AND accountId = ?', id, w.accountId);
  await w.files.remove(id);
}

/** What the bot has made and not sent lies in its folder; its tables are no file for people. */
export const listUnsentFiles = (w: Workspace, botId: string): StoredFile[] =>
  w.db.all<StoredFile>(
    `SELECT ${columns} FROM files
      WHERE accountId = ? AND botId = ? AND path NOT LIKE 'data/%' AND path NOT IN (
        SELECT part.value ->> 'path' FROM messages
        JOIN json_each(messages.record, '$.attachments') AS part
        WHERE messages.accountId = files.accountId
      ) ORDER BY createdAt DESC`,
    w.accountId,
    botId,
  );

/** The names of what a bot has made or was given for good, the newest first. */
export const namesOfFiles = (w: Workspace, botId: string): string[] =>
  w.db
    .all<{ name: string }>(
      `SELECT name FROM files WHERE accountId = ? AND botId = ? AND path NOT LIKE 'data/%'
        GROUP BY name ORDER BY MAX(createdAt) DESC LIMIT 40`,
      w.accountId,
      botId,
    )
    .map(({ name }) => name);

/** Where such a file stands in the list of the folder. */
export const folderPathOf = (name: string): string => `exports/${name}`;

export function usedBytes(w: Workspace): number {
  const row = w.db.first<{ bytes: number | null }>(
    'SELECT SUM(bytes) AS bytes FROM files WHERE accountId = ?',
    w.accountId,
  );
  return row?.bytes ?? 0;
}

export const attachmentOf = ({ name, path, mime }: StoredFile): AttachmentRecord => ({
  kind: mime.startsWith('image/') ? 'image' : 'file',
  name,
  path,
  mime,
});
