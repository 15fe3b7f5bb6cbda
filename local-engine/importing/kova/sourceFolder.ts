import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';
import { ApiError } from '../../base/http/apiError';
import { asFields, type Fields } from '../../base/http/input';
import { hashOf } from '../../base/ids';
import { isInside } from '../../base/isInside';
import type { Workspace } from '../../context';
import { listSourceFolders } from './movedBots';

const MANIFEST_FILE = 'kova.json';
const FORMAT = 'kova.folder/v1';
const MAX_FILE_SIZE = 64 * 1024 * 1024;
/** A damaged file that changed more recently than this may still be in the middle of a write. */
const WRITE_GRACE_MS = 5000;

const systemFolders = ['bin', 'boot', 'dev', 'etc', 'lib', 'private/etc', 'proc', 'sbin', 'sys'];
const keyFolders = [
  '.aws',
  '.docker',
  '.gnupg',
  '.kube',
  '.password-store',
  '.ssh',
  'Library/Keychains',
];
/** No app stores its data in these folders, and some contain the keys of other programs. */
const blockedFolders = [
  ...[...systemFolders, 'usr'].map((name) => `/${name}`),
  'C:\\Windows',
  ...keyFolders.map((name) => join(homedir(), name)),
];

const orNull = <Value>(asked: Promise<Value>): Promise<Value | null> => asked.catch(() => null);

class SourceNotFoundError extends ApiError {
  constructor(private readonly places: string[]) {
    super(404, 'SOURCE_NOT_FOUND', 'No Kova data was found on this computer.');
  }

  override toBody() {
    return { ...super.toBody(), looked_in: this.places };
  }
}

/**
 * The data folder of Kova, Tolva's predecessor. It is only read, and symbolic links must not lead
 * out of it.
 */
export class SourceFolder {
  /** Identifies the folder without revealing its path. */
  readonly id: string;

  constructor(
    readonly root: string,
    readonly manifest: Fields = {},
  ) {
    this.id = hashOf(root).slice(0, 16);
  }

  private async resolvePath(path: string[]): Promise<string | null> {
    const place = await orNull(realpath(join(this.root, ...path)));
    if (place && !isInside(place, this.root)) {
      throw new ApiError(400, 'SYMLINK_ESCAPE', 'A link leads out of the Kova folder.');
    }
    return place;
  }

  /** Returns an empty list if the folder does not exist. */
  async list(...path: string[]): Promise<string[]> {
    const place = await this.resolvePath(path);
    const names = place ? await orNull(readdir(place)) : null;
    return (names ?? []).filter((name) => !name.startsWith('.')).sort();
  }

  async read(...path: string[]): Promise<Buffer | null> {
    const place = await this.resolvePath(path);
    if (!place) return null;
    const facts = await stat(place);
    return facts.isFile() && facts.size <= MAX_FILE_SIZE ? readFile(place) : null;
  }

  async readText(...path: string[]): Promise<string> {
    return (await this.read(...path))?.toString('utf8') ?? '';
  }

  /** Returns null if the file is missing or damaged. Throws if Kova may still be writing it. */
  async readRecord(...path: string[]): Promise<Fields | null> {
    const text = await this.readText(...path);
    if (!text) return null;
    try {
      return asFields(JSON.parse(text));
    } catch {
      const { mtimeMs } = await stat(join(this.root, ...path));
      if (Date.now() - mtimeMs > WRITE_GRACE_MS) return null;
      throw new ApiError(409, 'SOURCE_BUSY', 'Kova is writing its data right now.');
    }
  }
}

async function openAt(w: Workspace, place: string): Promise<SourceFolder | null> {
  const root = await orNull(realpath(place));
  if (
    blockedFolders.some((folder) => isInside(place, folder) || (root && isInside(root, folder)))
  ) {
    throw new ApiError(400, 'BLACKLISTED_PATH', 'This folder is not read.');
  }
  if (!root) return null;
  if (isInside(root, await realpath(w.settings.dataFolder))) {
    throw new ApiError(409, 'SAME_DATA_DIR', 'Tolva keeps its own data in this folder.');
  }
  const manifest = await new SourceFolder(root).readRecord(MANIFEST_FILE);
  return manifest?.format === FORMAT ? new SourceFolder(root, manifest) : null;
}

/**
 * Opens the folder that the user names. Without one it tries the usual folder, then those from
 * which bots have moved before.
 */
export async function openSource(w: Workspace, named = ''): Promise<SourceFolder> {
  const wanted = named.trim().replace(/^~(?=$|[\\/])/, homedir());
  const { kovaFolder } = w.settings;
  const places = wanted ? [wanted] : [...(kovaFolder ? [kovaFolder] : []), ...listSourceFolders(w)];
  for (const place of new Set(places)) {
    const source = isAbsolute(place) ? await openAt(w, resolve(place)) : null;
    if (source) return source;
  }
  throw new SourceNotFoundError([...new Set(places)]);
}
