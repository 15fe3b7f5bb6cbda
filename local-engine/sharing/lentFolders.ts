import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path/posix';
import { lookUpBot } from '../homes/bots/bots';
import { ownsComputer } from '../people/access';
import { localDisk } from '../reach/computers/playedDisk';
import { serverDisk } from '../reach/computers/serverDisk';
import { withFiles } from '../reach/computers/serverFiles';
import { addWhole, type Disk } from '../reach/computers/sharedFolder';
import { findServerOf } from '../reach/computers/workPlace';
import { holdsKey, isClosed } from './closedFiles';
import { changeGrant, readGrantOf } from './grants';
import type { Loan } from './loan';

const KB = 1024;
const MOST_READ = 256 * KB;
const CLOSED = 'Passwords and keys are closed.';

const isInside = (place: string, folder: string): boolean =>
  `${place}/`.startsWith(folder === '/' ? folder : `${folder}/`);

/** The server on which the bot works at its owner's, if it has one there. */
const serverOf = ({ owner, invite }: Loan) => {
  const bot = lookUpBot(owner, invite.botId);
  return bot && findServerOf(owner, bot.threadId);
};

/** Whether there is a computer of the owner's whose folders can be opened: that server, else this
 * computer, if it is theirs. */
export const hasComputer = (loan: Loan): boolean =>
  serverOf(loan) !== undefined || ownsComputer(loan.owner);

interface Place {
  disk: Disk;
  /** Where a path really leads, with every link followed. */
  path: string;
  isThere: boolean;
  /** The owner has opened it, or a folder above it. */
  isOpen: boolean;
}

/** Looks up a path on the computer of the owner, and works with it while the computer is connected. */
function at<Result>(
  loan: Loan,
  wanted: string,
  signal: AbortSignal,
  work: (place: Place) => Promise<Result>,
): Promise<Result> {
  const { owner, invite, grant } = loan;
  const server = serverOf(loan);
  const home = server ? '.' : homedir();
  const fromHome = (path: string) =>
    path.startsWith('/') ? path : join(home, path.replace(/^~(\/|$)/, ''));
  const lookUp = async (disk: Disk) => {
    const known = await disk.locate(fromHome(wanted));
    const above = known ?? (await disk.locate(dirname(fromHome(wanted))));
    if (above === null) throw new Error('There is no such folder.');
    const path = known ?? join(above, basename(wanted));
    const own = server ? null : await disk.locate(owner.settings.dataFolder);
    if (isClosed(path) || (own && isInside(path, own))) {
      throw new Error(CLOSED);
    }
    const { folders: opened = [] } = readGrantOf(owner, grant.id);
    const named = [...(invite.terms.computer?.files?.folders ?? []), ...opened];
    const folders = await Promise.all(named.map((folder) => disk.locate(fromHome(folder))));
    const isOpen = folders.some((folder) => folder !== null && isInside(path, folder));
    return work({ disk, path, isThere: known !== null, isOpen });
  };
  if (server) return withFiles(server, signal, (files) => lookUp(serverDisk(files)));
  return lookUp(localDisk(home));
}

function needOpen({ isOpen }: Place): void {
  if (!isOpen) throw new Error('The owner of the computer has not opened this folder.');
}

/** The folder that the owner has to open first; null where the question is settled already. */
export const findClosedFolder = (loan: Loan, path: string, signal: AbortSignal) =>
  at(loan, path, signal, async ({ disk, path: place, isThere, isOpen }) => {
    const isListed = loan.invite.terms.computer?.files?.folders.length !== 0;
    if (isOpen || isListed) return null;
    const isFolder = isThere && (await disk.look(place)).kind === 'dir';
    return isFolder ? place : dirname(place);
  });

export function openFolder({ owner, grant }: Loan, folder: string): void {
  const { folders = [] } = readGrantOf(owner, grant.id);
  changeGrant(owner, grant.id, { folders: [...folders, folder] });
}

/** The text of a file, or what lies in a folder. */
export const readLent = (loan: Loan, path: string, signal: AbortSignal) =>
  at(loan, path, signal, async (place) => {
    needOpen(place);
    if (!place.isThere) throw new Error('There is no such file.');
    const { kind, size } = await place.disk.look(place.path);
    if (kind === 'dir') {
      const entries = await place.disk.list(place.path);
      const shown = entries.filter(({ name }) => !isClosed(join(place.path, name)));
      const lines = shown.map((one) => (one.kind === 'dir' ? `${one.name}/` : one.name));
      return lines.sort().join('\n') || 'The folder is empty.';
    }
    if (kind !== 'file') throw new Error('This is no file.');
    if (size > MOST_READ) throw new Error(`The file has ${Math.round(size / KB)} KB: too many.`);
    const pieces: Buffer[] = [];
    for await (const piece of place.disk.read(place.path)) pieces.push(Buffer.from(piece));
    const content = Buffer.concat(pieces);
    if (content.includes(0)) throw new Error('This is no text file.');
    const text = content.toString('utf8');
    if (holdsKey(text)) throw new Error(CLOSED);
    return text;
  });

/** Writes a text file; one that exists is replaced whole, once the new one is complete. */
export const writeLent = (
  loan: Loan,
  { path, content, isAgreed }: { path: string; content: string; isAgreed: boolean },
  signal: AbortSignal,
) =>
  at(loan, path, signal, async (place) => {
    // The owner has said yes to this very file.
    if (!isAgreed) needOpen(place);
    const { disk } = place;
    const text = Buffer.from(content);
    if (!place.isThere) {
      await addWhole(disk, dirname(place.path), text, async () => basename(place.path));
    } else if ((await disk.look(place.path)).kind === 'file') await disk.replace(place.path, text);
    else throw new Error('Something that is no file has this name.');
    return `${path} is written.`;
  });
