import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, extname, isAbsolute, join, parse, resolve } from 'node:path';
import { isInside, toUniformPath } from '../base/isInside';
import type { Workspace } from '../context';
import { findChromium } from '../integrations/browser/findChromium.mjs';
import { listServersInSteps, type ProgramSetup } from '../integrations/connectors/mcpServers';
import { manifest, resolvePaths } from '../integrations/connectors/programFolder';
import { findKind, findPaths } from './findPaths';
import { type FoundPaths, insertVariables, readProgram, readText } from './readCommandLine';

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

const toRealPath = (path: string): Promise<string> => realpath(path).catch(() => path);

/** Returns the files in `PATH` that are started. Windows runs `npx.cmd` for `npx`. */
async function findCommands({ commands, searched }: FoundPaths): Promise<string[]> {
  const list = async (folder: string) => {
    const names = await readdir(folder).catch((): string[] => []);
    const started = names.filter((name) => commands.has(name) || commands.has(parse(name).name));
    return started.map((name) => join(folder, name));
  };
  return (await Promise.all([...new Set(searched)].map(list))).flat();
}

export const MAX_SCRIPT_BYTES = 10_000;
/** What belongs to the system starts nothing of the user. */
const systemCommand = /^(\/usr)?\/s?bin\//;

async function readScript(path: string, found: FoundPaths): Promise<void> {
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile() || stats.size > MAX_SCRIPT_BYTES) return;
  const text = await readFile(path, 'utf8').catch(() => '');
  const [, interpreter] = /^#!(.*)/.exec(text) ?? [];
  const isShell = interpreter
    ? /sh\b/.test(interpreter)
    : /^(\.(sh|bat|cmd|ps1))?$/i.test(extname(path));
  if (text.includes('\0') || !(interpreter || isShell)) return;
  // The words of other languages are no commands.
  const commands = isShell ? found.commands : new Set<string>();
  const run: string[] = [];
  await readText(insertVariables(text, path), { ...found, run, commands });
  // Much that looks like a path in a script is none.
  for (const one of run) if (await findKind(one)) found.run.push(one);
}

/** Reads the scripts that are run, because they start others: `exec node ~/a/b.js`. */
async function readScripts(found: FoundPaths): Promise<void> {
  const known = new Set<string>();
  for (let isNew = true; isNew; ) {
    isNew = false;
    for (const path of [...found.run, ...(await findCommands(found))]) {
      if (known.has(path)) continue;
      isNew = true;
      known.add(path);
      found.run.push(path);
      if (!systemCommand.test(path)) await readScript(path, found);
    }
  }
}

/** Returns the projects that a Python loads because they were installed with `pip install -e`. */
async function findPythonLinks(place: string): Promise<string[]> {
  const list = async (folder: string) =>
    (await readdir(folder).catch((): string[] => [])).map((name) => join(folder, name));
  // Pyenv and Conda keep several in their folder.
  const pythons = [
    place,
    ...(await list(join(place, 'versions'))),
    ...(await list(join(place, 'envs'))),
  ];
  const found: string[] = [];
  for (const python of pythons) {
    const libraries = (await list(join(python, 'lib'))).filter((path) =>
      /python[\d.]*$/.test(path),
    );
    for (const library of [join(python, 'Lib'), ...libraries]) {
      const files = [
        ...(await list(join(library, 'site-packages'))),
        ...(await list(join(library, 'dist-packages'))),
      ];
      for (const file of files.filter((one) =>
        /\.(pth|egg-link)$|__editable__[^/\\]*\.py$/.test(one),
      ))
        found.push(
          ...(await findPaths(await readFile(file, 'utf8').catch(() => ''))).map(
            ({ path }) => path,
          ),
        );
    }
  }
  return found;
}

/** Returns the packages that `npm link` and `npm install ../a` have linked into a project. */
async function findNodeLinks(project: string): Promise<string[]> {
  const list = async (folder: string): Promise<string[]> => {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const paths = entries.map(async (entry) => {
      const path = join(folder, entry.name);
      return entry.isSymbolicLink() ? [path] : entry.name.startsWith('@') ? list(path) : [];
    });
    return (await Promise.all(paths)).flat();
  };
  return list(join(project, 'node_modules'));
}

/** Finds the projects that programs load from elsewhere. */
async function readLinks(found: FoundPaths, home: string): Promise<void> {
  const places = new Set([join(home, '.local'), '/usr/local']);
  for (const path of await Promise.all([...new Set(found.run)].map(toRealPath))) {
    const project = await findProject(path, home);
    for (const place of [dirname(dirname(path)), project, project && join(project, '.venv')])
      if (place) places.add(place);
  }
  for (const place of places)
    found.run.push(...(await findPythonLinks(place)), ...(await findNodeLinks(place)));
}

/**
 * Returns the project to which a folder belongs, or null: its Git repository, or the outermost folder
 * with a manifest. The home folder is never a project, even if somebody has installed a package there.
 */
async function findProject(folder: string, home: string): Promise<string | null> {
  let project: string | null = null;
  for (
    let place = folder;
    !isInside(home, place) && dirname(place) !== place;
    place = dirname(place)
  ) {
    const names = await readdir(place).catch((): string[] => []);
    if (names.includes('.git')) return place;
    if (names.some((name) => manifest.test(name))) project = place;
  }
  return project;
}

interface Project {
  folder: string;
  /** Whether everything in it belongs to the program. Beside a single script, letters can lie. */
  isWhole: boolean;
}

/** Returns the projects to which a file or folder belongs, also where a link leads to it. */
async function findProjects(path: string, home: string): Promise<Project[]> {
  const real = await toRealPath(path);
  const isFolder = (await findKind(real)) === 'folder';
  const folders = isFolder ? [real] : [dirname(real), await toRealPath(dirname(path))];
  const projects = await Promise.all(folders.map((folder) => findProject(folder, home)));
  return folders.map((folder, index) => ({
    folder: projects[index] ?? folder,
    isWhole: isFolder || projects[index] !== null || isInside(home, folder),
  }));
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
  const own = [readerPath, runnerPath, clientFolder, findChromium() ?? readerPath];
  const found: FoundPaths = {
    run: own.map((path) => resolve(path)),
    used: [],
    doubtful: [],
    searched: [],
    commands: new Set(),
  };
  await readProgram({ command: process.execPath, args: [], env: process.env }, found);
  for (const setup of setups) await readProgram(resolvePaths(setup), found);
  await readScripts(found);
  const home = await toRealPath(homedir());
  await readLinks(found, home);

  // What lies in `~/.npm` and the like is closed anyway, and belongs to no project.
  const isInProject = (path: string) =>
    [home, homedir()].every(
      (folder) => !isInside(path, folder) || !/^\.(?!\.)/.test(path.slice(folder.length + 1)),
    );
  const listProjects = async (paths: string[]) => {
    const known = [...new Set(paths)].filter(isInProject);
    const projects = await Promise.all(known.map((path) => findProjects(path, home)));
    return projects.flat().filter(({ folder }) => folder === home || !isInside(home, folder));
  };
  const toUniform = async (paths: string[]) =>
    [...new Set(await Promise.all(paths.filter(isAbsolute).map(toRealPath)))].map(toUniformPath);
  const projects = await listProjects(found.run);
  const doubtful = [
    ...projects.filter(({ isWhole }) => !isWhole),
    ...(await listProjects(found.doubtful)),
  ];
  const whole = projects.filter(({ isWhole }) => isWhole);
  return {
    projects: await toUniform([resolve(dataFolder), ...whole.map(({ folder }) => folder)]),
    others: await toUniform([...found.searched, ...found.run]),
    used: await toUniform(found.used),
    doubtful: await toUniform(doubtful.map(({ folder }) => folder)),
  };
}
