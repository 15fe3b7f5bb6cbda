import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import paths, { basename, dirname, normalize, resolve, sep } from 'node:path';
import { belongsToPrograms } from '../../src/engine/lentComputer';
import { isInside } from '../base/isInside';
import { fileEnding } from '../integrations/connectors/isReadOnlyTool';
import { manifest } from '../integrations/connectors/programFolder';
import {
  findClosedMatches,
  findExisting,
  findNew,
  findWithEnding,
  type NamedFile,
} from './findFiles';
import { createLister, findPaths, type ListNames, type NamedPath, toPath } from './findPaths';
import { findClosedName } from './guestFileRules';
import { isForeignAddress } from './lentFolders';
import { type ArgumentName, listNames } from './readArguments';
import { rememberAnswers } from './rememberAnswers';

// Finds the files on this computer that the arguments of a call name. Nobody knows how a connected
// program reads its arguments, so everything counts that one could open.

/** Longer texts are contents, not names. */
const isPath = (text: string): boolean => text.length <= 5000 && !text.includes('\0');
/** Checking more would take minutes. */
const MAX_PATHS = 20_000;

const isDetour = (path: string): boolean => /(^|[\\/])\.\.([\\/]|$)/.test(path);

/** These new files do harm beside a program, because they are loaded without being named. */
const isLoaded = (path: string): boolean =>
  /(^|[\\/])(\.|\w+\.(py[cw]?|toml)$)/i.test(path) || manifest.test(basename(path));

/**
 * Returns the folder in which a text names something that guests never write, such as `docs` for
 * `docs/.vscode/tasks.json`, or null. Texts that only mention such a path do not begin with a folder.
 */
function findFolderOfClosed(text: string): string | null {
  const names = isPath(text) ? text.split(/[\\/]/) : [];
  const index = names.findIndex((name) => belongsToPrograms(name) || name === 'node_modules');
  const isNamed = index >= 0 && names.length > 1 && !/\s/.test(names.slice(index).join(''));
  return isNamed ? names.slice(0, index).join(sep) : null;
}

/** Some programs name the files in their folder as `/May.txt`. */
const isFromElsewhere = (name: string): boolean =>
  /^[\\/]./.test(name) && !existsSync(sep + normalize(name).split(/[\\/]+/)[1]);

/** Whether a text says itself where a file is, whatever folder a program works in. */
export const isFullPath = (text: string): boolean =>
  toPath(text) !== null && !isFromElsewhere(text);

/** Browsers leave out line breaks and tabs in an address. */
const isFileAddress = (text: string): boolean => /\bfile:\S/i.test(text.replace(/[\t\r\n]/g, ''));

interface Call {
  input: Record<string, unknown>;
  /** Returns what else a text in the call can mean. */
  translate: (text: string) => string[];
  isReading: boolean;
  /** The folders in which the program may look for names. */
  folders: Set<string>;
  /** The folder in which the program starts. */
  start: string;
}

/** A name in a closed folder or with an ending. Without one, it could also be that of a folder. */
const clearFile = /(^|[\\/])\.[^.\\/]|[^.\\/]\.\w+$/;

interface NamingCall extends Pick<Call, 'input' | 'isReading'> {
  /** Whether nobody knows in which folder the program looks for names. */
  isUnknown: boolean;
}

/**
 * Returns why something that a call names is closed, wherever its program looks for it, or null. What is
 * searched for opens no file.
 */
export function findClosedWord({ input, isReading, isUnknown }: NamingCall): string | null {
  for (const { text, canBeNew } of listNames(input, isReading).filter((one) => !one.isSearched)) {
    const isClear = (isUnknown ? /[\\/.]/ : clearFile).test(text);
    // ".ts" and ".card" can be an ending and a style.
    const isFile = isReading ? isClear && /.[\\/.]/.test(text) : findFolderOfClosed(text) !== null;
    const isNamed = canBeNew ? isUnknown || isClear : isFile && !/\s|^https?:/i.test(text);
    const file = { path: resolve(sep, text), isFolder: false };
    const reason = isNamed && findClosedName({ home: homedir(), linked: [] }, file);
    if (reason) return reason;
  }
  return null;
}

export async function findNamedFiles(call: Call): Promise<NamedFile[]> {
  const allNames = new Map<string, ArgumentName>();
  for (const name of listNames(call.input, call.isReading))
    for (const text of name.text ? [name.text, ...call.translate(name.text)] : []) {
      const { canBeNew = false, isSearched = true } = allNames.get(text) ?? {};
      allNames.set(text, {
        ...{ text, argument: name.argument },
        canBeNew: canBeNew || name.canBeNew,
        isSearched: isSearched && name.isSearched,
      });
    }
  const names = [...allNames.values()];
  const texts = [...allNames.keys()];
  // A browser shows links there, which lead to every other file.
  if (texts.some(isFileAddress))
    throw new Error('Addresses with “file:” are closed. Give the path of the file.');
  if (texts.some((text) => isForeignAddress(text, [...call.folders], paths)))
    throw new Error('Other computers are closed.');
  const find = rememberAnswers(findExisting);
  const listFolder = createLister();
  const files = await findMentioned(texts, call, { find, listFolder });
  const newFiles: { file: NamedFile; argument: string }[] = [];
  const found = new Set<string>();

  /** Returns the folder to which a path with this name leads, if there is one. */
  async function addFile(
    { argument, canBeNew, isSearched }: ArgumentName,
    path: string,
    isMaybeNew: boolean,
  ): Promise<string | undefined> {
    // Some programs follow a link before they apply the `..` after it. Several lines are contents, unless
    // their argument names a file.
    const ways = [...new Set([resolve(path), path])].filter(
      (way) => isPath(way) && (canBeNew || !way.includes('\n')),
    );
    const own = await Promise.all(
      ways.map(async (way) => (await find(way)) ?? (isMaybeNew ? findNew(way) : null)),
    );
    const existing = own.filter((file) => file !== null && !file.isNew) as NamedFile[];
    for (const file of own) if (file?.isNew) newFiles.push({ file, argument });
    const others = isSearched ? [] : await findWithEnding(resolve(path), listFolder);
    files.push(...existing, ...others);
    if (canBeNew) files.push(...(await findClosedMatches(resolve(path), listFolder)));
    if (existing.length + others.length > 0) found.add(argument);
    return existing.find(({ isFolder }) => isFolder)?.path;
  }

  // One argument can name a folder, and others a folder in it and a file there.
  const bases = new Set(call.folders);
  let hasFolder = false;
  for (const name of names) {
    const path = toPath(name.text);
    if (!path || !(await addFile(name, resolve(name.text) === path ? name.text : path, true)))
      continue;
    bases.add(path);
    hasFolder = true;
  }
  // With a folder in the call, `.` means that folder, which counts by itself.
  const shortNames = names.filter(({ text }) =>
    toPath(text) ? isFromElsewhere(text) : text !== '.' || !hasFolder,
  );
  // This also goes through the folders that it finds.
  for (const base of bases) {
    if (shortNames.length * bases.size > MAX_PATHS)
      throw new Error('This call names too many files.');
    // A tool that reads can save its result where its program works.
    const canSave = (text: string) =>
      !call.isReading ||
      (call.folders.has(base) && !/^https?:/i.test(text) && fileEnding.test(text));
    const addName = async (name: ArgumentName) => {
      const { text, canBeNew, isSearched } = name;
      const around = call.isReading || isSearched ? null : findFolderOfClosed(text);
      // Code that loads `../components` is looked for by this text, but `../*` can mean files.
      const isInText = call.isReading && isSearched && !/[*?[{]/.test(text);
      const isMaybeNew =
        (isDetour(text) && !isInText) ||
        (canBeNew && canSave(text)) ||
        (around !== null && (await find(base + sep + around))?.isFolder === true);
      const folder = await addFile(name, base + sep + text, isMaybeNew);
      if (folder && (!isDetour(text) || call.folders.has(base))) bases.add(folder);
    };
    await Promise.all(shortNames.map(addName));
  }
  // What a call reads need not exist in each folder in which its program may look for it.
  const missing = newFiles.filter(({ argument }) => !call.isReading || !found.has(argument));
  const all = [...missing.map(({ file }) => file), ...files];
  return [...new Map(all.map((file) => [file.path, file])).values()];
}

/** Where a path begins that leads out of the folder in which a program starts. */
const detour = /(?<![\w.\\/-])\.\.[\\/]/g;

/** Returns the files in longer texts, such as a query with `ATTACH '/home/ann/a.db'`. */
async function findMentioned(
  texts: string[],
  { start, isReading }: Call,
  { find, listFolder }: { find: typeof findExisting; listFolder: ListNames },
): Promise<NamedFile[]> {
  const found = new Map<string, NamedPath['kind']>();
  for (const text of texts)
    for (const { path, kind } of await findPaths(
      text.replace(detour, `${start}${sep}$&`),
      listFolder,
    ))
      found.set(path, kind);
  // Scripts often name files such as `../data/a.csv`, but they run elsewhere.
  const canBeNew = (path: string) =>
    !isReading && (isLoaded(basename(path)) || !isInside(path, dirname(dirname(start))));
  const files: NamedFile[] = [];
  for (const [path, kind] of found) {
    const file = kind ? await find(path) : canBeNew(path) ? await findNew(path) : null;
    if (file) files.push({ ...file, isMentioned: true });
  }
  return files;
}
