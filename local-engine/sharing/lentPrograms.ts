import { homedir } from 'node:os';
import { basename, delimiter } from 'node:path';
import { isLocalOrPrivateHost } from '../../src/engine/connectors/localHosts';
import { isInside } from '../base/isInside';
import { readSmallFile } from '../integrations/computers/sharedFolder';
import { findServer, type Setup } from '../integrations/connectors/mcpServers';
import { getProgramFolder, resolvePaths } from '../integrations/connectors/programFolder';
import type { ToolResult } from '../integrations/connectors/toolResult';
import { isMintRunner } from '../integrations/mint/writeManifest';
import { findPaths, toPath, valueName } from './findPaths';
import {
  findPlace,
  type GuestFile,
  hasPrivateKey,
  isOwnerAskedToWrite,
  requireOpen,
} from './guestFileRules';
import type { Loan } from './loan';
import { disk, findFolders, findNamedFiles, findReal, type NamedFile } from './namedFiles';
import { findRunningFiles, type RunningFiles } from './runningFiles';

/** No private key is longer. */
const MAX_KEY_BYTES = 100_000;
const PRIVATE_KEY = 'Private keys are closed.';

interface LentCall {
  /** The name of the connected program. */
  server: string;
  input: Record<string, unknown>;
  isReading: boolean;
}

/** Returns whether a program can reach files here. A container only has the folders that it gets. */
async function hasFilesHere(setup: Setup): Promise<boolean> {
  if (setup.type !== 'stdio') return isLocalOrPrivateHost(new URL(setup.url).hostname);
  const isContainer = /^(docker|podman)(\.exe)?$/i.test(basename(setup.command));
  return !isContainer || (await findPaths(setup.args.join(' '))).length > 0;
}

/** Returns the paths in a program's setup, which can be folders on which it works. */
function listPaths(setup: Setup): string[] {
  if (setup.type !== 'stdio') return [];
  const { args, env } = resolvePaths(setup);
  const words = [...args, ...Object.values(env).flatMap((value) => value.split(delimiter))];
  return words.flatMap((word) => toPath(word.replace(valueName, '')) ?? []);
}

/** Reads the file itself, because a program can return only a part of it. */
async function isPrivateKey({ path, isFolder, isNew }: GuestFile): Promise<boolean> {
  const stats = isFolder || isNew ? null : await disk.stat(path).catch(() => null);
  if (stats?.kind !== 'file' || stats.size > MAX_KEY_BYTES) return false;
  return hasPrivateKey((await readSmallFile(disk.read(path), MAX_KEY_BYTES)).toString('latin1'));
}

/**
 * Applies the rules for files to what a guest asks a lent program for. Throws if the call names
 * something closed. Returns whether the owner must be asked, also about a guest whom they trust.
 */
export async function isOwnerAskedToCall(
  { owner }: Loan,
  { server, input, isReading }: LentCall,
): Promise<boolean> {
  const { setup } = findServer(owner, server);
  if (!setup || isMintRunner(owner, setup) || !(await hasFilesHere(setup))) return false;
  const place = await findPlace(disk, homedir());
  const dataFolder = (await findReal(owner.settings.dataFolder)) ?? '';
  let running: Promise<RunningFiles> | undefined;
  const lentFolders = await findFolders(listPaths(setup));
  const programFolder = getProgramFolder(owner, server);
  const start = (await findReal(programFolder)) ?? programFolder;

  async function isOwnerAskedAbout(file: NamedFile): Promise<boolean> {
    if (await isPrivateKey(file)) throw new Error(PRIVATE_KEY);
    // Nothing is loaded from there, and the name can also mean a file elsewhere, as on GitHub.
    if (isInside(file.path, start)) return false;
    await requireOpen(place, file);
    if (file.isMentioned && file.isFolder) return false;
    if (isInside(dataFolder, file.path))
      throw new Error(
        'This folder holds the data of Tolva. Name a folder in it, or “.” for the top of a repository.',
      );
    const lent = [...lentFolders.values()].filter((folder) => isInside(file.path, folder));
    // Tools that read can also save what they have read, under a new name.
    if (isReading && !file.isNew) return false;
    running ??= findRunningFiles(owner);
    return isOwnerAskedToWrite(await running, place, file, lent);
  }

  const isOpen = (path: string) =>
    isOwnerAskedAbout({ path, isFolder: true }).then(
      () => true,
      () => false,
    );
  const folders = new Map<string, boolean>();
  for (const [folder, path] of lentFolders) folders.set(folder, await isOpen(path));
  let isAsked = false;
  for (const file of await findNamedFiles({ input, isReading, folders, start }))
    if (await isOwnerAskedAbout(file)) isAsked = true;
  return isAsked;
}

/** Throws if a lent program has returned a private key. */
export function requireNoPrivateKey({ text, files }: ToolResult): void {
  const contents = files.map(({ content }) =>
    Buffer.from(content.slice(0, MAX_KEY_BYTES)).toString('latin1'),
  );
  if ([text, ...contents].some(hasPrivateKey)) throw new Error(PRIVATE_KEY);
}
