import type { PlatformPath } from 'node:path';
import type { Readable } from 'node:stream';
import { findFreeName } from '../../base/fileNames';
import { ApiError, notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { isInside } from '../../base/isInside';

export interface DiskEntry {
  name: string;
  /** Links and devices are "other". */
  kind: 'dir' | 'file' | 'other';
  size: number;
  modifiedAt: number;
}

interface Stats {
  isDirectory(): boolean;
  isFile(): boolean;
}

export const getKind = (stats: Stats): DiskEntry['kind'] =>
  stats.isDirectory() ? 'dir' : stats.isFile() ? 'file' : 'other';

export interface Disk {
  /** How the paths of this disk are written. */
  paths: PlatformPath;
  root: string;
  resolve(path: string): Promise<string | null>;
  /** Returns what a link says, which can lead nowhere. Fails if this is no link. */
  readLink(path: string): Promise<string>;
  stat(path: string): Promise<DiskEntry>;
  list(path: string): Promise<DiskEntry[]>;
  makeFolder(path: string): Promise<void>;
  read(path: string): Readable;
  write(path: string, content: Uint8Array): Promise<void>;
  /**
   * Replaces the content of an existing file and keeps its permissions. After an error, the file
   * has either its old or its new content.
   */
  replace(path: string, content: Uint8Array): Promise<void>;
  /** Moves a file. Fails if the new name is taken. */
  rename(path: string, newPath: string): Promise<void>;
  remove(path: string): Promise<void>;
}

export const SHARED_FOLDER = 'Tolva-Shared';

const DRAFT_PREFIX = '.tolva-draft-';
export const newDraftPath = (folder: string): string => `${folder}/${DRAFT_PREFIX}${newId()}`;

// biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern rejects control characters
const isName = (name: string): boolean => /^(?!\.{1,2}$)[^/\\\u0000-\u001f]{1,200}$/.test(name);

/**
 * Returns the real path of a file. Throws if it leads out of the shared folder, by its name or by
 * a link.
 */
async function resolvePath(disk: Disk, path: string): Promise<string> {
  if (path !== '' && !path.split('/').every(isName)) {
    throw new ApiError(400, 'bad_path', 'This path does not lead into the shared folder.');
  }
  const root = await disk.resolve(disk.root);
  const realPath = root && (await disk.resolve(path ? `${root}/${path}` : root));
  if (!realPath || !isInside(realPath, root, disk.paths)) throw notFound('file');
  return realPath;
}

export async function listSharedFolder(disk: Disk, path: string) {
  if (path === '' && (await disk.resolve(disk.root)) === null) return [];
  const entries = await disk.list(await resolvePath(disk, path));
  return entries
    .filter(({ name, kind }) => kind !== 'other' && !name.startsWith(DRAFT_PREFIX))
    .map(({ kind, ...entry }) => ({
      ...entry,
      type: kind,
      path: path ? `${path}/${entry.name}` : entry.name,
    }));
}

export async function readSharedFile(disk: Disk, path: string) {
  const realPath = await resolvePath(disk, path);
  const { kind, size } = await disk.stat(realPath);
  if (kind !== 'file') throw notFound('file');
  return { size, content: disk.read(realPath) };
}

/**
 * Reads a small file. Its size alone does not limit this, because the file can grow, and a server
 * can send more than it has announced.
 */
export async function readSmallFile(content: Readable, maxBytes: number): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of content) {
    size += piece.length;
    if (size > maxBytes) throw new Error('The file is too large.');
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/** Writes a draft and renames it when it is complete. Never overwrites a file. */
export async function saveAtomically(
  disk: Pick<Disk, 'write' | 'rename' | 'remove'>,
  folder: string,
  content: Uint8Array,
  findName: () => Promise<string>,
): Promise<string> {
  const draft = newDraftPath(folder);
  try {
    await disk.write(draft, content);
    const name = await findName();
    await disk.rename(draft, `${folder}/${name}`);
    return name;
  } catch (error) {
    await disk.remove(draft).catch(() => {});
    throw error;
  }
}

export async function addSharedFile(
  disk: Disk,
  path: string,
  { name, content }: { name: string; content: Uint8Array },
): Promise<string> {
  if (!isName(name)) throw new ApiError(400, 'bad_path', 'A file cannot have this name.');
  if ((await disk.resolve(disk.root)) === null) await disk.makeFolder(disk.root);
  const folder = await resolvePath(disk, path);
  return saveAtomically(disk, folder, content, async () =>
    findFreeName(name, new Set((await disk.list(folder)).map((entry) => entry.name))),
  );
}
