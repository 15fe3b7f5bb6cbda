import { homedir, tmpdir } from 'node:os';
import { basename, dirname } from 'node:path';
import { FairQueue } from '../base/fairQueue';
import { isInside } from '../base/isInside';
import { findServer } from '../integrations/connectors/mcpServers';
import { isMintRunner } from '../integrations/mint/writeManifest';
import { disk, findFolders, findReal, isPattern, type NamedFile } from './findFiles';
import { requireGrant } from './grants';
import {
  type ChangeQuestion,
  findPlace,
  findTolva,
  isAroundClosed,
  OF_PROGRAMS,
  PRIVATE,
  requireOpen,
  requireWritable,
} from './guestFileRules';
import { listWritableFolders } from './lentFolders';
import type { Loan } from './loan';
import { findClosedWord, findNamedFiles, isFullPath } from './namedFiles';
import { findProgramPlaces, type ProgramPlaces } from './programPlaces';
import { listNames } from './readArguments';
import { holdsSecrets } from './searchFile';

/** The number of files whose places are checked at the same time. */
const MAX_PARALLEL = 50;
/** Workbooks are read whole, so only a few contents are searched at the same time. */
const searches = new FairQueue();

interface LentCall {
  /** The name of the connected program. */
  server: string;
  input: Record<string, unknown>;
  isReading: boolean;
  /** Whether it can open files that the arguments do not name. */
  opensOthers?: boolean;
  /** Whether the program surely does not go on working in a folder that the call names. */
  staysInPlace?: boolean;
  /** Whether it only tells what lies in a folder. */
  listsNames?: boolean;
  /** Whether it gets one file or the names in one folder, and searches nothing. */
  getsOne?: boolean;
}

/**
 * Throws if a call names something closed on this computer. Returns whether the owner is asked about each
 * call of this kind.
 */
async function checkFiles(
  loan: Loan,
  { input, isReading, opensOthers = false, staysInPlace, listsNames, getsOne }: LentCall,
  program: ProgramPlaces,
): Promise<boolean> {
  const { owner, grant } = loan;
  const { start, named, workFolders } = program;
  const reason =
    (isReading || program.isUnknown) &&
    findClosedWord({ input, isReading, isUnknown: program.isUnknown });
  if (reason) throw new Error(reason);
  const place = await findPlace(disk, homedir());
  const dataFolder = (await findReal(owner.settings.dataFolder)) ?? '';
  const tolva = await findTolva(owner);
  const folders = [...workFolders, ...(await findFolders(listWritableFolders(loan))).values()];
  // For a program without folders of its own, "/" can be the top of a repository on GitHub.
  const canNameTop = getsOne && workFolders.length === 0;

  const temporaryFolders = [...(await findFolders([tmpdir(), '/tmp', '/var/tmp'])).values()];
  const missing = new Set<string>();
  async function requireFile(file: NamedFile): Promise<void> {
    if (await searches.run(grant.guestId, () => holdsSecrets(file))) throw new Error(PRIVATE);
    // Nothing is loaded from there, and the name can also mean a file elsewhere, as on GitHub.
    if (isInside(file.path, start)) return;
    await requireOpen(place, file);
    // What a program has fetched for a guest lies there, and the next call could load it as a project.
    const isTemporary = temporaryFolders.some((folder) => isInside(file.path, folder));
    if (isTemporary && ![place.home, ...folders].some((folder) => isInside(file.path, folder)))
      throw new Error(OF_PROGRAMS);
    if (file.isMentioned && file.isFolder) return;
    const isTop = dirname(file.path) === file.path;
    if (isInside(dataFolder, file.path) && !listsNames && !(isTop && canNameTop))
      throw new Error(
        'This folder holds the data of Tolva. Name a folder in it, or “.” for the top of a repository.',
      );
    if (file.isNew && !isPattern(file.path)) missing.add(basename(file.path));
    const lent = folders.filter((folder) => isInside(file.path, folder));
    if (!isReading) await requireWritable(place, file, { tolva, lent });
  }

  /** A short name can mean a file in each folder that was named before. */
  function adviseFullPath({ message }: Error, { path }: NamedFile): never {
    const isFull = listNames(input, isReading).some(({ text }) => text === path);
    throw new Error(isFull ? message : `${message} If you mean another file, give its full path.`);
  }

  const files = await findNamedFiles({ input, isReading, ...program });
  for (let done = 0; done < files.length; done += MAX_PARALLEL)
    await Promise.all(
      files
        .slice(done, done + MAX_PARALLEL)
        .map((file) => requireFile(file).catch((error) => adviseFullPath(error, file))),
    );
  if (!staysInPlace)
    for (const { path } of files.filter(({ isFolder, isNew }) => isFolder || isNew)) {
      // The last one stands at the end.
      named.delete(path);
      named.add(path);
    }
  // Tools that read can also save what they have read, under a new name.
  if (isReading && missing.size > 0 && !program.isUnknown)
    throw new Error(`There is no such file: ${[...missing].join(', ')}`);
  return opensOthers || (!isReading && files.some((file) => isAroundClosed(place, file, tolva)));
}

/**
 * Throws if a guest asks a lent program for something closed. Returns what the owner is asked, also about a
 * guest whom they trust, or null. Wherever a program works, it can do there all that its owner can, so they
 * say once whether this guest may change things with it.
 */
export async function findCallQuestion(loan: Loan, call: LentCall): Promise<ChangeQuestion | null> {
  const { owner, grant } = loan;
  const { server, isReading } = call;
  if (isMintRunner(owner, findServer(owner, server).setup)) return null;
  const program = await findProgramPlaces(owner, { name: server, grantId: grant.id });
  if (program && (await checkFiles(loan, call, program))) return {};
  if (isReading) return null;
  const { programs = [] } = requireGrant(owner, grant.id);
  return programs.includes(server) ? null : { program: server };
}

/**
 * Returns the folder that a guest has named last to a program, in which it may go on working, or null if a
 * call says itself where its files are.
 */
export async function findOpenFolder(
  { owner, grant }: Loan,
  { server, input }: Pick<LentCall, 'server' | 'input'>,
): Promise<string | null> {
  const program = await findProgramPlaces(owner, { name: server, grantId: grant.id });
  if (!program || listNames(input, false).some(({ text }) => isFullPath(text))) return null;
  return [...(await findFolders([...program.named])).values()].at(-1) ?? null;
}
