import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join, relative, resolve, sep } from 'node:path';
import { asFields, type Fields } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import { hashOf } from '../../base/ids';
import type { Workspace } from '../../context';
import { foldersOfMoved } from './movedBots';

const HEAD = 'kova.json';
const FORMAT = 'kova.folder/v1';
const LARGEST = 64 * 1024 * 1024;
/** So long after it was written a file may still be on its way to the disk. */
const FRESH_MS = 5000;

const system = ['bin', 'boot', 'dev', 'etc', 'lib', 'private/etc', 'proc', 'sbin', 'sys'];
const keys = ['.aws', '.docker', '.gnupg', '.kube', '.password-store', '.ssh', 'Library/Keychains'];
/** No app keeps its data there, and others keep their keys. */
const blocked = [
  ...[...system, 'usr'].map((name) => `/${name}`),
  'C:\\Windows',
  ...keys.map((name) => join(homedir(), name)),
];

function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

const orNull = <Value>(asked: Promise<Value>): Promise<Value | null> => asked.catch(() => null);

class NoSource extends Refusal {
  constructor(private readonly places: string[]) {
    super(404, 'SOURCE_NOT_FOUND', 'No data of Kova was found on this computer.');
  }

  override toBody() {
    return { ...super.toBody(), looked_in: this.places };
  }
}

/** The data of the predecessor app. It is only read, and no link leads out of it. */
export class SourceFolder {
  /** Names the folder without telling where it lies. */
  readonly id: string;

  constructor(
    readonly root: string,
    readonly head: Fields = {},
  ) {
    this.id = hashOf(root).slice(0, 16);
  }

  private async locate(path: string[]): Promise<string | null> {
    const place = await orNull(realpath(join(this.root, ...path)));
    if (place && !isInside(place, this.root)) {
      throw new Refusal(400, 'SYMLINK_ESCAPE', 'A link leads out of the folder of Kova.');
    }
    return place;
  }

  /** The names in a folder; none where there is no such folder. */
  async list(...path: string[]): Promise<string[]> {
    const place = await this.locate(path);
    const names = place ? await orNull(readdir(place)) : null;
    return (names ?? []).filter((name) => !name.startsWith('.')).sort();
  }

  async read(...path: string[]): Promise<Buffer | null> {
    const place = await this.locate(path);
    if (!place) return null;
    const facts = await stat(place);
    return facts.isFile() && facts.size <= LARGEST ? readFile(place) : null;
  }

  async readText(...path: string[]): Promise<string> {
    return (await this.read(...path))?.toString('utf8') ?? '';
  }

  /** Null for a file that is missing or damaged. One that is just being written is worth a wait. */
  async readRecord(...path: string[]): Promise<Fields | null> {
    const text = await this.readText(...path);
    if (!text) return null;
    try {
      return asFields(JSON.parse(text));
    } catch {
      const { mtimeMs } = await stat(join(this.root, ...path));
      if (Date.now() - mtimeMs > FRESH_MS) return null;
      throw new Refusal(409, 'SOURCE_BUSY', 'Kova is writing its data right now.');
    }
  }
}

async function openAt(w: Workspace, place: string): Promise<SourceFolder | null> {
  const root = await orNull(realpath(place));
  if (blocked.some((folder) => isInside(place, folder) || (root && isInside(root, folder)))) {
    throw new Refusal(400, 'BLACKLISTED_PATH', 'This folder is not read.');
  }
  if (!root) return null;
  if (isInside(root, await realpath(w.settings.dataFolder))) {
    throw new Refusal(409, 'SAME_DATA_DIR', 'Tolva keeps its own data in this folder.');
  }
  const head = await new SourceFolder(root).readRecord(HEAD);
  return head?.format === FORMAT ? new SourceFolder(root, head) : null;
}

/** Opens the folder that the user names; else the usual one, else one from which bots came before. */
export async function openSource(w: Workspace, named = ''): Promise<SourceFolder> {
  const wanted = named.trim().replace(/^~(?=$|[\\/])/, homedir());
  const { kovaFolder } = w.settings;
  const places = wanted ? [wanted] : [...(kovaFolder ? [kovaFolder] : []), ...foldersOfMoved(w)];
  for (const place of new Set(places)) {
    const source = isAbsolute(place) ? await openAt(w, resolve(place)) : null;
    if (source) return source;
  }
  throw new NoSource([...new Set(places)]);
}
