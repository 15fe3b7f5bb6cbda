import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, dirname, extname, join, resolve } from 'node:path';
import { isInside } from '../base/isInside';
import { localDisk } from '../integrations/computers/localDisk';
import { findServer, type ProgramSetup } from '../integrations/connectors/mcpServers';
import { getProgramFolder, resolvePaths } from '../integrations/connectors/programFolder';
import type { ToolResult } from '../integrations/connectors/toolResult';
import { isMintRunner } from '../integrations/mint/writeManifest';
import { type GuestFile, hasPrivateKey, isOwnerAskedToWrite, requireOpen } from './guestFileRules';
import type { Loan } from './loan';
import { toPath, valueName } from './runningFiles';

/** Longer texts and those with several lines are contents, not names. */
const MAX_PATH_LENGTH = 4000;

interface LentCall {
  /** The name of the connected program. */
  server: string;
  /** All texts in the arguments of the call. */
  texts: string[];
  isReading: boolean;
}

/** Returns the folders from which a program can understand relative paths. */
function listBases(setup: ProgramSetup): string[] {
  const { args, env } = resolvePaths(setup);
  const words = [...args, ...Object.values(env).flatMap((value) => value.split(delimiter))];
  return words.flatMap((word) => toPath(word.replace(valueName, '')) ?? []);
}

/**
 * Applies the rules for files to what a guest asks a lent program for. Throws if the call names
 * something closed. Returns whether the owner must be asked, also about a guest whom they trust.
 */
export async function isOwnerAskedToCall(
  { owner }: Loan,
  { server, texts, isReading }: LentCall,
): Promise<boolean> {
  const { setup } = findServer(owner, server);
  if (setup?.type !== 'stdio' || isMintRunner(owner, setup)) return false;
  const disk = localDisk(homedir());
  const place = { disk, home: (await disk.resolve(homedir())) ?? homedir() };
  const dataFolder = (await disk.resolve(owner.settings.dataFolder)) ?? '';
  const bases = listBases(setup);

  /** Returns null if the path leads nowhere, also not to a new file in an existing folder. */
  async function findFile(path: string): Promise<GuestFile | null> {
    const real = await disk.resolve(path);
    if (real) return { path: real, isFolder: (await disk.stat(real)).kind === 'dir' };
    const folder = await disk.resolve(dirname(path));
    const isFolder = folder && (await disk.stat(folder)).kind === 'dir';
    return isFolder ? { path: join(folder, basename(path)), isFolder: false } : null;
  }

  async function findNamed(text: string): Promise<GuestFile[]> {
    const path = toPath(text);
    if (path) return [(await findFile(path)) ?? { path, isFolder: false }];
    const start = /(^|[\\/])\.\.([\\/]|$)/.test(text) ? [getProgramFolder(owner, server)] : [];
    const paths = [...bases, ...start].map((base) => resolve(base, text));
    // Any text could be the name of a new file, so it must look like one.
    const isFileName = !/\s/.test(text) && (extname(text).length > 1 || basename(text) !== text);
    const canBeNew = !isReading && isFileName;
    const named = paths.filter((one) => canBeNew || existsSync(one));
    return (await Promise.all(named.map(findFile))).filter((file) => file !== null);
  }

  let isAsked = false;
  // Programs themselves remove blanks and quotation marks around a path.
  for (const text of new Set(texts.map((one) => one.trim().replace(/^["']|["']$/g, '')))) {
    if (!text || text.length > MAX_PATH_LENGTH || /[\n\0]/.test(text)) continue;
    for (const file of await findNamed(text)) {
      await requireOpen(place, file);
      if (isInside(dataFolder, file.path))
        throw new Error('This folder holds the data of Tolva. Name a folder in it.');
      if (!isReading && (await isOwnerAskedToWrite(owner, place, file, []))) isAsked = true;
    }
  }
  return isAsked;
}

/** Throws if a lent program has returned a private key. */
export function requireNoPrivateKey({ text, files }: ToolResult): void {
  const contents = files.map(({ content }) =>
    Buffer.from(content.slice(0, 100_000)).toString('latin1'),
  );
  if ([text, ...contents].some(hasPrivateKey)) throw new Error('Private keys are closed.');
}
