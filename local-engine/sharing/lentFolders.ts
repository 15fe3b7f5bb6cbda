import { isUtf8 } from 'node:buffer';
import { homedir } from 'node:os';
import platformPaths, { type PlatformPath } from 'node:path';
import { hashOf } from '../base/ids';
import { isInside } from '../base/isInside';
import { localDisk } from '../integrations/computers/localDisk';
import { serverDisk } from '../integrations/computers/serverDisk';
import { withSftp } from '../integrations/computers/serverFiles';
import {
  type Disk,
  type DiskEntry,
  readSmallFile,
  saveAtomically,
} from '../integrations/computers/sharedFolder';
import { findThreadServer } from '../integrations/computers/workPlace';
import { isComputerOwner } from '../people/access';
import { findBot } from '../workspaces/bots/bots';
import { changeInvite, requireInvite } from './botInvites';
import { getServerId } from './computerTerms';
import { type OwnerPath, requireGrant } from './grants';
import {
  type ChangeQuestion,
  findChangeQuestion,
  findClosedName,
  findPlace,
  findTolva,
  type GuestPlace,
  requireOpen,
} from './guestFileRules';
import { createLentMask } from './lentTexts';
import type { Loan } from './loan';

const KB = 1024;
const MAX_READ_BYTES = 256 * KB;
const IS_FOLDER = 'Something that is not a file has this name.';
const CHANGED = 'Somebody has changed this file in the meantime. Read it again first.';
const NO_FILE = 'There is no such file.';
const CLOSED_TEXT = 'The owner of the computer has not opened this folder.';
const ELSEWHERE =
  'What the owner has opened is on another computer than the one on which their bot works now.';

/** Paths may begin in the home folder, with or without `~`. */
export const toFullPath = (path: string, homeFolder: string, paths: PlatformPath): string =>
  paths.isAbsolute(path)
    ? path
    : paths.join(homeFolder, path.replace(paths.sep === '/' ? /^~(\/|$)/ : /^~([\\/]|$)/, ''));

/**
 * Returns whether a path names another computer whose folders are not shared. Windows sends the
 * owner's sign-in to every computer in a path such as `\\name\folder`, so it must not be opened. A text
 * such as `// Colors` names none.
 */
export const isForeignAddress = (
  path: string,
  sharedFolders: string[],
  paths: PlatformPath,
): boolean =>
  paths.sep === '\\' &&
  /^[\\/]{2}(?!\s)/.test(path) &&
  !sharedFolders.some((folder) => isInside(path, folder, paths));

const findOwnerServer = ({ owner, invite }: Loan) => {
  const bot = findBot(owner, invite.botId);
  return bot && findThreadServer(owner, bot.threadId);
};

/**
 * Returns whether the owner has a computer whose folders can be shared: the bot's server, or else
 * this computer if it belongs to the owner.
 */
export const hasComputer = (loan: Loan): boolean =>
  findOwnerServer(loan) !== undefined || isComputerOwner(loan.owner);

/** Returns the server on which the owner's bot works, or null if it is on this computer. */
export const findServerId = (loan: Loan): string | null => getServerId(findOwnerServer(loan));

/** Returns the server with the lent folders, or null if they are on this computer. */
function findLentServerId(loan: Loan): string | null {
  const { owner, invite } = loan;
  // A turn keeps its loan, and the id may have been saved since.
  const { terms } = requireInvite(owner, invite.id);
  const { computer } = terms;
  if (computer?.serverId !== undefined) return computer.serverId;
  const serverId = findServerId(loan);
  if (computer)
    changeInvite(owner, invite, { terms: { ...terms, computer: { ...computer, serverId } } });
  return serverId;
}

/** Throws if the owner's bot works on another computer now. The same paths lead to other files there. */
export function requireServer(loan: Loan, serverId: string | null): void {
  if (serverId !== findServerId(loan)) throw new Error(ELSEWHERE);
}

interface RequestedPath {
  path: string;
  isWriting?: boolean;
}

interface ResolvedPath extends GuestPlace {
  /** The real path, with all symbolic links resolved. */
  path: string;
  kind: DiskEntry['kind'] | null;
  isOpen: boolean;
  /** What the owner is asked about a change, also if they trust the guest. */
  question: ChangeQuestion | null;
}

/**
 * Resolves a path on the owner's computer and calls `work` with it. A remote computer stays
 * connected until `work` is done.
 */
async function withPath<Result>(
  loan: Loan,
  { path: requestedPath, isWriting = false }: RequestedPath,
  signal: AbortSignal,
  work: (target: ResolvedPath) => Promise<Result>,
): Promise<Result> {
  const { owner, invite, grant } = loan;
  const lentServerId = findLentServerId(loan);
  if (hasNamedFolders(loan)) requireServer(loan, lentServerId);
  const server = findOwnerServer(loan);
  const serverId = getServerId(server);
  const homeFolder = server ? '.' : homedir();
  const resolve = async (disk: Disk) => {
    const { paths } = disk;
    const listHere = (all: (string | OwnerPath)[] = []): string[] =>
      all
        .map((one) => (typeof one === 'string' ? { path: one, serverId: lentServerId } : one))
        .filter((one) => one.serverId === serverId)
        .map((one) => one.path);
    const allowed = requireGrant(owner, grant.id);
    // What the owner has opened at the guest's request was to be read.
    const sharedFolders = [
      ...(invite.terms.computer?.files?.folders ?? []),
      ...(isWriting ? [] : listHere(allowed.folders)),
    ].map((folder) => toFullPath(folder, homeFolder, paths));
    const fullPath = toFullPath(requestedPath, homeFolder, paths);
    if (isForeignAddress(fullPath, sharedFolders, paths)) throw new Error(CLOSED_TEXT);
    const findFile = async () => {
      const existing = await disk.resolve(fullPath);
      if (existing !== null) return { path: existing, kind: (await disk.stat(existing)).kind };
      const parent = await disk.resolve(paths.dirname(fullPath));
      if (parent !== null)
        return { path: paths.join(parent, paths.basename(fullPath)), kind: null };
      throw new Error(
        'There is no such folder. Give the full path of one that exists; guests create no folders.',
      );
    };
    // A distant server needs long for each answer, so all questions go out together.
    const [{ path, kind }, place, ...folders] = await Promise.all([
      findFile(),
      findPlace(disk, homeFolder, server !== undefined),
      ...sharedFolders.map((folder) => disk.resolve(folder)),
    ]);
    const file = { path, isFolder: kind === 'dir' };
    await requireOpen(place, file);
    const lent = folders.flatMap((folder) =>
      folder !== null && isInside(path, folder, paths) ? [folder] : [],
    );
    // A server may be the computer on which this Tolva runs, so its folders count there too.
    const codeFolders = listHere(allowed.codeFolders);
    const scope = { tolva: await findTolva(owner), lent, serverId, codeFolders };
    const question = isWriting ? await findChangeQuestion(place, file, scope) : null;
    return work({ ...place, path, kind, isOpen: lent.length > 0, question });
  };
  if (server) return withSftp(server, signal, (files) => resolve(serverDisk(files)));
  return resolve(localDisk(homeFolder));
}

function requireOpenFolder({ isOpen }: ResolvedPath): void {
  if (!isOpen) throw new Error(CLOSED_TEXT);
}

/** If the loan names no folders, the owner is asked about everything that the guest needs. */
const hasNamedFolders = ({ invite }: Loan): boolean =>
  invite.terms.computer?.files?.folders.length !== 0;

/**
 * Returns the file or folder that the owner must first open to the guest. Returns null if it can be
 * read without asking the owner.
 */
export const findClosedPath = async (loan: Loan, path: string, signal: AbortSignal) =>
  hasNamedFolders(loan)
    ? null
    : withPath(loan, { path }, signal, async ({ path: realPath, kind, isOpen }) => {
        if (isOpen) return null;
        // Something else could get this name later.
        if (kind === null) throw new Error(NO_FILE);
        return { path: realPath, isFolder: kind === 'dir' };
      });

/** Returns the folders on this computer in which the guest may write. */
export function listWritableFolders(loan: Loan): string[] {
  const files = loan.invite.terms.computer?.files;
  if (files?.mode !== 'read_write' || (findLentServerId(loan) ?? findServerId(loan)) !== null)
    return [];
  return files.folders.map((folder) => toFullPath(folder, homedir(), platformPaths));
}

/**
 * Returns what the owner is asked before a guest whom they trust writes a file, or null, and the answer of
 * `findReplaced()`. Throws if guests can never write it.
 */
export const findWriteQuestion = (loan: Loan, path: string, signal: AbortSignal) =>
  withPath(loan, { path, isWriting: true }, signal, async (target) => {
    if (hasNamedFolders(loan)) requireOpenFolder(target);
    // What can be refused is refused before the owner is asked.
    const replaced = await findReplaced(loan, target);
    return { question: hasNamedFolders(loan) ? target.question : {}, replaced };
  });

/**
 * Returns the text of a small file, and what a guest sees of it. A text in another encoding would be damaged
 * by writing it back.
 */
async function readText({ owner }: Loan, { disk, path }: ResolvedPath) {
  const { size } = await disk.stat(path);
  if (size > MAX_READ_BYTES) throw new Error(`The file is ${Math.round(size / KB)} KB: too large.`);
  const content = await readSmallFile(disk.read(path), MAX_READ_BYTES);
  if (content.includes(0) || !isUtf8(content)) throw new Error('This is not a text file in UTF-8.');
  const text = content.toString('utf8');
  return { text, shown: createLentMask(owner, 'computer')(text) };
}

/** The text of each file as a guest last saw it, so that they do not undo what its owner writes. */
const seenTexts = new Map<string, string>();
const getSeenKey = ({ grant }: Loan, { path }: ResolvedPath): string => `${grant.id}/${path}`;

/**
 * Returns the hash of the text that a guest replaces, or null if there is none. Throws if they cannot read it
 * whole, or if it is not `expected`: what the owner has agreed to replace, or else what the guest last saw.
 */
async function findReplaced(
  loan: Loan,
  target: ResolvedPath,
  expected?: string | null,
): Promise<string | null> {
  if (target.kind === null) {
    if (expected) throw new Error(CHANGED);
    return null;
  }
  if (target.kind !== 'file') throw new Error(IS_FOLDER);
  const { text, shown } = await readText(loan, target);
  if (shown !== text)
    throw new Error(
      'This file contains a password or key that is hidden from you, so only read it.',
    );
  const hash = hashOf(text);
  const known = expected === undefined ? seenTexts.get(getSeenKey(loan, target)) : expected;
  if (known !== undefined && known !== hash) throw new Error(CHANGED);
  return hash;
}

/** Returns the text of a file or the names in a folder. */
export const readLentPath = (loan: Loan, path: string, signal: AbortSignal) =>
  withPath(loan, { path }, signal, async (target) => {
    requireOpenFolder(target);
    const { disk, path: realPath, kind } = target;
    if (kind === null) throw new Error(NO_FILE);
    if (kind === 'dir') {
      const entries = await disk.list(realPath);
      const shown = entries.filter((one) => {
        const file = { path: disk.paths.join(realPath, one.name), isFolder: one.kind === 'dir' };
        return findClosedName(target, file) === null;
      });
      const lines = shown.map((one) => (one.kind === 'dir' ? `${one.name}/` : one.name));
      return lines.sort().join('\n') || 'The folder is empty.';
    }
    if (kind !== 'file') throw new Error('This is not a file.');
    const { text, shown } = await readText(loan, target);
    seenTexts.set(getSeenKey(loan, target), hashOf(text));
    return shown;
  });

interface WrittenFile {
  path: string;
  content: string;
  isAgreed: boolean;
  /** What `findWriteQuestion()` returned when the owner was asked. */
  replaced?: string | null | undefined;
}

/**
 * Writes a text file. An existing one is replaced only if the guest could read it and nobody else has
 * changed it since, and once the new one is complete.
 */
export const writeLentFile = (
  loan: Loan,
  { path, content, isAgreed, replaced }: WrittenFile,
  signal: AbortSignal,
) =>
  withPath(loan, { path, isWriting: true }, signal, async (target) => {
    // If the owner has approved exactly this file, its folder need not be open to the guest.
    if (!isAgreed) requireOpenFolder(target);
    if (!isAgreed && target.question) throw new Error('The owner has not agreed to this.');
    const { disk } = target;
    const text = Buffer.from(content);
    if ((await findReplaced(loan, target, replaced)) === null) {
      const { dir, base } = disk.paths.parse(target.path);
      await saveAtomically(disk, dir, text, async () => base);
    } else await disk.replace(target.path, text);
    seenTexts.set(getSeenKey(loan, target), hashOf(content));
    return `${path} is written.`;
  });
