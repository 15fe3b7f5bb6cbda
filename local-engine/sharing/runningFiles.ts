import { readdir, readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join, parse, resolve } from 'node:path';
import { toUniformPath } from '../base/isInside';
import type { Workspace } from '../context';
import { findChromium } from '../integrations/browser/findChromium.mjs';
import { listServersInSteps, type ProgramSetup } from '../integrations/connectors/mcpServers';
import { resolvePaths } from '../integrations/connectors/programFolder';
import { findProjects, toRealPath } from './findProjects';
import { findLinkedPackages } from './linkedPackages';
import { FoundPaths, readProgram, readText } from './readCommandLine';

/** From what this Tolva and its connected programs run, as uniform paths. */
export interface RunningFiles {
  /** Each belongs to the programs as a whole. */
  projects: string[];
  /** Single files that are run, and the folders of `PATH`. */
  others: string[];
  /** Files that programs work with, such as settings. */
  used: string[];
  /** Folders around single scripts, and those that a program either runs or works on. */
  doubtful: string[];
}

/** Returns the files in `PATH` that are started. Windows runs `npx.cmd` for `npx`. */
async function findCommands({ commands, searched }: FoundPaths): Promise<string[]> {
  const list = async (folder: string) => {
    const names = await readdir(folder).catch((): string[] => []);
    const started = names.filter((name) => commands.has(name) || commands.has(parse(name).name));
    return started.map((name) => join(folder, name));
  };
  return (await Promise.all([...searched].map(list))).flat();
}

const MAX_SCRIPT_BYTES = 50_000;
/** What belongs to the system starts nothing of the user. */
const systemCommand = /^(\/usr)?\/s?bin\//;

/** Returns the text of a script, with full paths for those that lead out of its folder, or an empty one. */
export async function readScript(path: string): Promise<string> {
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile() || stats.size > MAX_SCRIPT_BYTES) return '';
  const text = await readFile(path, 'utf8').catch(() => '');
  const isProgramCode = text.includes('\0');
  return isProgramCode
    ? ''
    : text.replace(/(?<![\w.~\\/-])\.\.?[\\/]/g, (way) => `${resolve(dirname(path), way)}/`);
}

const MEMORY_MS = 10_000;
let latest: { key: string; until: number; files: Promise<RunningFiles> } | undefined;

/** A call asks twice or more, so the answer is kept for a moment while no setup changes. */
export async function findRunningFiles(owner: Workspace): Promise<RunningFiles> {
  const setups: ProgramSetup[] = [];
  for (const { setup } of await listServersInSteps(owner))
    if (setup?.type === 'stdio') setups.push(setup);
  const key = JSON.stringify([owner.settings.dataFolder, homedir(), process.env.PATH, setups]);
  if (latest?.key !== key || latest.until < performance.now())
    latest = { key, until: performance.now() + MEMORY_MS, files: readRunningFiles(owner, setups) };
  return latest.files;
}

async function readRunningFiles(owner: Workspace, setups: ProgramSetup[]): Promise<RunningFiles> {
  const { readerPath, runnerPath, clientFolder, dataFolder } = owner.settings;
  const found = new FoundPaths();
  for (const path of [readerPath, runnerPath, clientFolder, findChromium() ?? readerPath])
    found.run.add(resolve(path));
  await readProgram({ command: process.execPath, args: [], env: process.env }, found);
  for (const setup of setups) await readProgram(resolvePaths(setup), found);
  for (const path of await findCommands(found)) found.run.add(path);
  // This also goes through the scripts that it finds.
  for (const path of found.run)
    if (!systemCommand.test(path)) await readText(await readScript(path), found);
  const home = await toRealPath(homedir());
  for (const path of await findLinkedPackages([...found.run, ...found.used], home))
    found.run.add(path);

  const projects = await findProjects(found.run, home);
  const doubtful = [
    ...projects.filter(({ isWhole }) => !isWhole),
    ...(await findProjects(found.doubtful, home)),
  ];
  const whole = projects.filter(({ isWhole }) => isWhole);
  const toUniform = async (paths: string[]) =>
    [...new Set(await Promise.all(paths.filter(isAbsolute).map(toRealPath)))].map(toUniformPath);
  return {
    projects: await toUniform([resolve(dataFolder), ...whole.map(({ folder }) => folder)]),
    others: await toUniform([...found.searched, ...found.run]),
    used: await toUniform([...found.used]),
    doubtful: await toUniform(doubtful.map(({ folder }) => folder)),
  };
}
