import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, normalize, resolve, sep } from 'node:path';
import { belongsToPrograms } from '../../src/engine/lentComputer';
import { isRecord } from '../base/http/input';
import { parseJson } from '../base/parseJson';
import { localDisk } from '../integrations/computers/localDisk';
import type { GuestFile } from './guestFileRules';
import { toPath, valueName } from './runningFiles';

// Finds the files on this computer that the arguments of a call name. Nobody knows how a connected
// program reads its arguments, so everything counts that one could open.

/** Longer texts and those with several lines are contents, not names. */
const MAX_PATH_LENGTH = 4000;
/** Checking more would take minutes. */
const MAX_PATHS = 20_000;

export const disk = localDisk(homedir());

/**
 * Arguments whose words name no file that is opened: what is written, as in `newText`, and what a
 * search leaves out.
 */
const wordField =
  /((text|content|message|comment|body|description)s?|(old|new)_?str(ing)?)$|exclude|ignore/i;

/**
 * Returns the texts in the arguments of a call that can name files. Python servers also take a list
 * that is written as a text.
 */
function listNames(value: unknown, hasWords = false): string[] {
  if (Array.isArray(value)) return value.flatMap((part) => listNames(part, hasWords));
  if (isRecord(value))
    return Object.entries(value).flatMap(([field, part]) =>
      wordField.test(field) ? listNames(part, true) : [field, ...listNames(part)],
    );
  if (hasWords) return [];
  // Programs themselves remove blanks and quotation marks around a path.
  const text = String(value ?? '')
    .trim()
    .replace(/^["']|["']$/g, '');
  const list = /^[[{]/.test(text) ? parseJson(text) : null;
  return list ? listNames(list) : [text, text.replace(valueName, '')];
}

/** Returns the real path, or null if there is no such file or a text is no valid path. */
export const findReal = (path: string): Promise<string | null> =>
  disk.resolve(path).catch(() => null);

/** Returns null if there is no such file and none can be created. */
async function findFile(path: string, canBeNew: boolean): Promise<GuestFile | null> {
  const real = await findReal(path);
  if (real) return { path: real, isFolder: (await disk.stat(real)).kind === 'dir' };
  if (!canBeNew) return null;
  const folder = await findReal(dirname(path));
  return { path: folder ? join(folder, basename(path)) : path, isFolder: false };
}

/** Returns the paths that lead to folders, with the real path of each. */
export async function findFolders(paths: string[]): Promise<Map<string, string>> {
  const folders = new Map<string, string>();
  for (const path of paths) {
    const file = await findFile(path, false);
    if (file?.isFolder) folders.set(path, file.path);
  }
  return folders;
}

/** Returns whether a relative path can be that of a new file, and not an address or a sentence. */
const isFileName = (path: string): boolean =>
  !path.includes(':') && (/[\\/]/.test(path) || (path.includes('.') && !/\s/.test(path)));

/**
 * What is loaded without being named by a program: settings, and modules of Python. Beside a program,
 * other new files do no harm.
 */
const isLoaded = (path: string): boolean =>
  belongsToPrograms(path.replaceAll('\\', '/')) || /(^|[\\/])\w+\.(py[cw]?|toml)$/i.test(path);

interface Call {
  input: Record<string, unknown>;
  isReading: boolean;
  /** The folders on which the program works, and whether guests may write in each. */
  folders: Map<string, boolean>;
  /** The folder in which the program starts. */
  start: string;
}

export async function findNamedFiles(call: Call): Promise<GuestFile[]> {
  const names = [...new Set(listNames(call.input))].filter(Boolean);
  // One argument can name a folder, and another one a file in it.
  const named = await findFolders(names.flatMap((name) => toPath(name) ?? []));
  const bases = [...call.folders, ...[...named.keys()].map((folder) => [folder, true] as const)];
  if (names.length * bases.length > MAX_PATHS) throw new Error('This call names too many files.');
  const hasOpenBase = bases.some(([, isOpen]) => isOpen);

  function listPlaces(name: string): { path: string; canBeNew: boolean }[] {
    const fullPath = toPath(name);
    if (fullPath) return [{ path: isAbsolute(name) ? name : fullPath, canBeNew: true }];
    // With a folder in the call, this means that folder, which counts by itself.
    if (name === '.' && named.size > 0) return [];
    const isDetour = /(^|[\\/])\.\.([\\/]|$)/.test(name);
    const start = isDetour || !hasOpenBase ? [[call.start, false] as const] : [];
    const shortName = normalize(name);
    const canBeNew = !call.isReading && isFileName(shortName);
    return [...bases, ...start].map(([base, isOpen]) => ({
      path: base + sep + name,
      canBeNew: canBeNew && (isOpen || isLoaded(shortName)),
    }));
  }

  const files = new Map<string, GuestFile>();
  for (const { path: written, canBeNew } of names.flatMap(listPlaces)) {
    // Some programs follow a link before they apply the `..` after it.
    for (const path of new Set([resolve(written), written])) {
      if (path.length > MAX_PATH_LENGTH || /[\n\0]/.test(path)) continue;
      const file = await findFile(path, canBeNew);
      if (file) files.set(file.path, file);
    }
  }
  return [...files.values()];
}
