import { lookup } from 'node:dns/promises';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, resolve } from 'node:path';
import type { Workspace } from '../context';
import { getHost } from '../integrations/browser/site';
import type { ServerUser } from '../integrations/connectors/connectionPool';
import { isLocalAddress } from '../integrations/connectors/localAddresses';
import { findServer, type ProgramSetup, type Setup } from '../integrations/connectors/mcpServers';
import { getProgramFolder, resolvePaths } from '../integrations/connectors/programFolder';
import { isContainerCommand, listContainerFolders, toOuterNames } from './containerFolders';
import { findFolders, findReal } from './findFiles';
import { expandVariables, findPaths } from './findPaths';

/** What cannot be looked up at the moment may be in the owner's network. */
async function isOnInternet(address: string): Promise<boolean> {
  const found = await lookup(getHost(address), { all: true }).catch(() => []);
  return found.length > 0 && !found.some((one) => isLocalAddress(one.address));
}

/** Returns whether a program can reach files here. A new container only has the folders that it gets. */
export async function hasFilesHere(setup: Setup): Promise<boolean> {
  if (setup.type !== 'stdio') return !(await isOnInternet(setup.url));
  const isNewContainer = isContainerCommand(setup.command) && setup.args[0] === 'run';
  return !isNewContainer || (await findPaths(setup.args.join(' '))).length > 0;
}

/** Such as `ssh`, `/usr/bin/ssh` and `ssh.exe`, but not the folder `/home/ann/ssh` */
const commandName = /^[^\\/]+$|bin[\\/][^\\/]+$|\.exe$/i;

/**
 * Returns whether a program only leads to another one, in a running container or on another computer. Another
 * command can stand before it, as in `bash -lc "ssh nas files"`.
 */
function leadsElsewhere({ command, args }: ProgramSetup): boolean {
  const others = args.flatMap((arg) => arg.split(/\s+/)).filter((word) => commandName.test(word));
  const words = [command, ...others].map((word) => basename(word));
  const hasWord = (pattern: RegExp) => words.some((word) => pattern.test(word));
  return (
    hasWord(/^(ssh|plink|wsl|kubectl|mcp-(remote|proxy))(\.exe|@.*)?$/i) ||
    (words.includes('exec') && hasWord(/^(docker|podman|lxc)(-compose)?(\.exe)?$/i))
  );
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

/** Variables with the folders of installed programs or of the user, and their values. */
const installFolders =
  /(?<![\w-])(PATH|Path|HOME|USERPROFILE|(PYTHON|CLASS|NODE_|(DY)?LD_LIBRARY_)PATH|(LOCAL)?APPDATA|SystemRoot|JAVA_HOME|VIRTUAL_ENV)=("[^"]*"|\S*)/g;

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
 * The folders that each guest has named to a program, also those that it was to create. Some programs go
 * on working in one of them.
 */
const namedFolders = new Map<string, Set<string>>();

/** Where a program may look for files. */
export interface ProgramPlaces {
  /** The folder in which it starts. */
  start: string;
  /** The folders of its command line. */
  workFolders: string[];
  /** What `namedFolders` has for it. */
  named: Set<string>;
  /** All of these. */
  folders: Set<string>;
  /** Whether it can look elsewhere too, because another program has started it. */
  isUnknown: boolean;
  /** Returns what else a text can mean for it. */
  translate: (text: string) => string[];
}

/** Returns null for a program that reaches no files on this computer. */
export async function findProgramPlaces(
  owner: Workspace,
  guest: ServerUser,
): Promise<ProgramPlaces | null> {
  const { setup } = findServer(owner, guest.name);
  if (!setup || !(await hasFilesHere(setup))) return null;
  const isUnknown = setup.type !== 'stdio' || leadsElsewhere(setup);
  const programFolder = getProgramFolder(owner, guest);
  // Before its first start, new names would seem to lie among Tolva's data.
  if (!isUnknown) await mkdir(programFolder, { recursive: true, mode: 0o700 });
  const start = (await findReal(programFolder)) ?? programFolder;
  const containerFolders = isUnknown ? [] : listContainerFolders(setup, start);
  const paths = [...(await listPaths(setup)), ...containerFolders.map(({ path }) => path)];
  const workFolders = await findFolders(paths);
  const named = namedFolders.get(start) ?? new Set();
  namedFolders.set(start, named);
  const folders = new Set([...(await findFolders([...named])).values(), ...workFolders.keys()]);
  if (!isUnknown) folders.add(start);
  const env = { ...process.env, ...(!isUnknown && setup.env) };
  const translate = (text: string) => [
    expandVariables(text, env),
    ...toOuterNames(text, containerFolders),
  ];
  return {
    start,
    workFolders: [...new Set(workFolders.values())],
    named,
    folders,
    isUnknown,
    translate,
  };
}
