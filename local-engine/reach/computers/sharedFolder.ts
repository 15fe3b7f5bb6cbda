import type { Readable } from 'node:stream';
import { notFound, Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';

export interface DiskEntry {
  name: string;
  /** Links and devices are neither. */
  kind: 'dir' | 'file' | 'other';
  size: number;
  modifiedAt: number;
}

interface Stats {
  isDirectory(): boolean;
  isFile(): boolean;
}

export const kindOf = (stats: Stats): DiskEntry['kind'] =>
  stats.isDirectory() ? 'dir' : stats.isFile() ? 'file' : 'other';

/** What the shared folder needs of the disk on which it lies. */
export interface Disk {
  /** The way to the shared folder. */
  root: string;
  /** Where a path really leads, with every link followed; null when there is nothing. */
  locate(path: string): Promise<string | null>;
  look(path: string): Promise<DiskEntry>;
  list(path: string): Promise<DiskEntry[]>;
  makeFolder(path: string): Promise<void>;
  read(path: string): Readable;
  write(path: string, content: Uint8Array): Promise<void>;
  /** Puts other content into a file that exists, and keeps its rights. Whatever fails, the file is there
   * whole: as it was, or as it shall be. */
  replace(path: string, content: Uint8Array): Promise<void>;
  /** Moves a file. Fails when something has the new name already. */
  rename(path: string, newPath: string): Promise<void>;
  remove(path: string): Promise<void>;
}

/** Its name in the home folder of a server. */
export const SHARED_FOLDER = 'Tolva-Shared';

/** Files that are still arriving. */
const DRAFT = '.tolva-draft-';
export const draftIn = (folder: string): string => `${folder}/${DRAFT}${newId()}`;

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is refused
const isName = (name: string): boolean => /^(?!\.{1,2}$)[^/\\\u0000-\u001f]{1,200}$/.test(name);

/** The real place of what is asked for. Nothing outside the folder is ever touched, whatever the
 * path or a link in the folder says. */
async function find(disk: Disk, path: string): Promise<string> {
  if (path !== '' && !path.split('/').every(isName)) {
    throw new Refusal(400, 'bad_path', 'This path does not lead into the shared folder.');
  }
  const root = await disk.locate(disk.root);
  const place = root && (await disk.locate(path ? `${root}/${path}` : root));
  if (!place || !`${place}/`.startsWith(`${root}/`)) throw notFound('file');
  return place;
}

export async function listShared(disk: Disk, path: string) {
  if (path === '' && (await disk.locate(disk.root)) === null) return [];
  const entries = await disk.list(await find(disk, path));
  return entries
    .filter(({ name, kind }) => kind !== 'other' && !name.startsWith(DRAFT))
    .map(({ kind, ...entry }) => ({
      ...entry,
      type: kind,
      path: path ? `${path}/${entry.name}` : entry.name,
    }));
}

export async function readShared(disk: Disk, path: string) {
  const place = await find(disk, path);
  const { kind, size } = await disk.look(place);
  if (kind !== 'file') throw notFound('file');
  return { size, content: disk.read(place) };
}

/** "report.pdf", then "report (2).pdf". */
function findFreeName(name: string, taken: Set<string>): string {
  const [, start = name, end = ''] = /^(.+?)(\.\w{1,8})?$/.exec(name) ?? [];
  let free = name;
  for (let copy = 2; taken.has(free); copy++) free = `${start} (${copy})${end}`;
  return free;
}

/** The file appears once it is complete, and takes the place of none. */
export async function addWhole(
  disk: Disk,
  folder: string,
  content: Uint8Array,
  findName: () => Promise<string>,
): Promise<string> {
  const draft = draftIn(folder);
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

export async function addShared(
  disk: Disk,
  path: string,
  { name, content }: { name: string; content: Uint8Array },
): Promise<string> {
  if (!isName(name)) throw new Refusal(400, 'bad_path', 'A file cannot have this name.');
  if ((await disk.locate(disk.root)) === null) await disk.makeFolder(disk.root);
  const folder = await find(disk, path);
  return addWhole(disk, folder, content, async () =>
    findFreeName(name, new Set((await disk.list(folder)).map((entry) => entry.name))),
  );
}
