import { readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { isInside } from '../base/isInside';
import { isLocalSite } from '../integrations/browser/site';
import { findServer, getSetupTarget, type Setup } from '../integrations/connectors/mcpServers';
import { getProgramFolder, resolvePaths } from '../integrations/connectors/programFolder';
import { isMintRunner } from '../integrations/mint/writeManifest';
import { isContainerCommand, listContainerFolders, toOuterNames } from './containerFolders';
import { expandVariables, findPaths } from './findPaths';
import { requireGrant } from './grants';
import {
  type ChangeQuestion,
  findPlace,
  findTolva,
  isAroundClosed,
  PRIVATE,
  requireOpen,
  requireWritable,
} from './guestFileRules';
import { listWritableFolders } from './lentFolders';
import type { Loan } from './loan';
import {
  disk,
  findFolders,
  findNamedFiles,
  findReal,
  type NamedFile,
  requireOpenNames,
} from './namedFiles';
import { holdsSecrets } from './searchFile';

/** The number of files that are read at the same time. */
const MAX_PARALLEL = 50;

interface LentCall {
  /** The name of the connected program. */
  server: string;
  input: Record<string, unknown>;
  isReading: boolean;
  /** Whether it can open files that the arguments do not name. */
  opensOthers?: boolean;
  /** Whether the program surely does not go on working in a folder that the call names. */
  staysInPlace?: boolean;
}

/** Returns whether a program can reach files here. A new container only has the folders that it gets. */
async function hasFilesHere(setup: Setup): Promise<boolean> {
  if (setup.type !== 'stdio') return isLocalSite(setup.url);
  const isNewContainer = isContainerCommand(setup.command) && setup.args[0] === 'run';
  return !isNewContainer || (await findPaths(setup.args.join(' '))).length > 0;
}

const MAX_SCRIPT_BYTES = 50_000;

/** Returns the text of a script, with full paths for those that lead out of its folder, or an empty one. */
async function readScript(path: string): Promise<string> {
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile() || stats.size > MAX_SCRIPT_BYTES) return '';
  const text = await readFile(path, 'utf8').catch(() => '');
  const isProgramCode = text.includes('\0');
  return isProgramCode
    ? ''
    : text.replace(/(?<![\w.~\\/-])\.\.?[\\/]/g, (way) => `${resolve(dirname(path), way)}/`);
}

/** Variables with the folders of installed programs, and their values. */
const installFolders =
  /(?<![\w-])(PATH|Path|(PYTHON|CLASS|NODE_|(DY)?LD_LIBRARY_)PATH|(LOCAL)?APPDATA|SystemRoot|JAVA_HOME|VIRTUAL_ENV)=("[^"]*"|\S*)/g;

/** Returns the paths in a program's setup, or in its own script, which can be folders on which it works. */
async function listPaths(setup: Setup): Promise<string[]> {
  if (setup.type !== 'stdio') return [];
  const { command, args, env } = resolvePaths(setup);
  const script = isAbsolute(command) ? await readScript(command) : '';
  const variables = Object.entries(env).map(([name, value]) => `${name}="${value}"`);
  const texts = [script, ...args, ...variables];
  const found = await Promise.all(texts.map((text) => findPaths(text.replace(installFolders, ''))));
  return found.flat().map(({ path }) => path);
}

/**
 * The folders that guests have named to each program, also those that it was to create. Some programs go
 * on working in one of them.
 */
const namedFolders = new Map<string, Set<string>>();

/** A short name can mean a file in each folder that was named before. */
function adviseFullPath(error: Error): never {
  throw new Error(`${error.message} If you mean another file, give its full path.`);
}

/**
 * Throws if a guest asks a lent program for something closed. Returns what the owner is asked, also about a
 * guest whom they trust, or null. A program that works here can reach everything that they can, so the owner
 * says once whether this guest may change things with it.
 */
export async function findCallQuestion(
  loan: Loan,
  { server, input, isReading, opensOthers = false, staysInPlace = false }: LentCall,
): Promise<ChangeQuestion | null> {
  const { owner, grant } = loan;
  const { setup } = findServer(owner, server);
  if (!setup || isMintRunner(owner, setup) || !(await hasFilesHere(setup))) return null;
  if (setup.type !== 'stdio') requireOpenNames({ input, isReading });
  const place = await findPlace(disk, homedir());
  const dataFolder = (await findReal(owner.settings.dataFolder)) ?? '';
  const tolva = await findTolva(owner);
  const containerFolders = setup.type === 'stdio' ? listContainerFolders(setup) : [];
  const workFolders = await findFolders(await listPaths(setup));
  const lentFolders = await findFolders(listWritableFolders(loan));
  const env = { ...process.env, ...(setup.type === 'stdio' && setup.env) };
  const translate = (text: string) => [
    expandVariables(text, env),
    ...toOuterNames(text, containerFolders),
  ];
  const programFolder = getProgramFolder(owner, server);
  const start = (await findReal(programFolder)) ?? programFolder;

  let isMissing = false;
  async function requireFile(file: NamedFile): Promise<void> {
    if (await holdsSecrets(file)) throw new Error(PRIVATE);
    // Nothing is loaded from there, and the name can also mean a file elsewhere, as on GitHub.
    if (isInside(file.path, start)) return;
    await requireOpen(place, file);
    if (file.isMentioned && file.isFolder) return;
    if (isInside(dataFolder, file.path))
      throw new Error(
        'This folder holds the data of Tolva. Name a folder in it, or “.” for the top of a repository.',
      );
    isMissing ||= file.isNew === true;
    const folders = [...workFolders.values(), ...lentFolders.values()];
    const lent = folders.filter((folder) => isInside(file.path, folder));
    if (!isReading) await requireWritable(place, file, { tolva, lent });
  }

  const named = namedFolders.get(start) ?? new Set();
  namedFolders.set(start, named);
  const places = new Set([...(await findFolders([...named])).values(), ...workFolders.keys()]);
  if (setup.type === 'stdio') places.add(start);
  const files = await findNamedFiles({ input, translate, isReading, folders: places, start });
  for (let done = 0; done < files.length; done += MAX_PARALLEL)
    await Promise.all(files.slice(done, done + MAX_PARALLEL).map(requireFile)).catch(
      adviseFullPath,
    );
  if (!staysInPlace)
    for (const { path, isFolder, isNew } of files) if (isFolder || isNew) named.add(path);
  // Tools that read can also save what they have read, under a new name.
  if (isReading && isMissing) throw new Error('There is no such file.');
  if (opensOthers) return {};
  if (isReading) return null;
  if (files.some((file) => isAroundClosed(place, file, tolva))) return {};
  const program = { name: server, place: getSetupTarget(setup) };
  const { programs = [] } = requireGrant(owner, grant.id);
  const isAllowed = programs.some((one) => isDeepStrictEqual(one, program));
  return isAllowed ? null : { program };
}
