import { statSync } from 'node:fs';
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import platformPaths, { basename, join, type PlatformPath } from 'node:path';
import { hashOf, newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { ServerUser } from './connectionPool';
import type { ProgramSetup } from './mcpServers';

/**
 * Returns the folder in which a connected program starts. Each guest has another one: what they save while
 * their program runs could be loaded by that of somebody else, which starts there.
 */
export const getProgramFolder = (
  { settings, accountId }: Workspace,
  { name, grantId }: ServerUser,
): string => {
  const id = [accountId, name, grantId].filter((part) => part !== undefined).join('/');
  return join(settings.dataFolder, 'programs', hashOf(id));
};

/** Each of these marks the folder of a project, or of a Python that was set up for one. */
export const manifest = new RegExp(
  `^(${[
    '(package|composer|fastmcp)\\.json|deno\\.jsonc?|(pyproject|Cargo|Project|pixi)\\.toml|setup\\.py',
    'requirements\\.txt|go\\.mod|pom\\.xml|Package\\.swift|pubspec\\.yaml',
    '.+\\.(gradle(\\.kts)?|sbt|sln|\\w*proj)|(docker-)?compose\\.ya?ml|CMakeLists\\.txt|Makefile|justfile|Gemfile|Pipfile|pyvenv\\.cfg',
    'conda-meta',
  ].join('|')})$`,
  'i',
);

const programFile =
  /\.([cm]?[jt]sx?|py[cwz]?|rb|pl|php|lua|r|jl|dart|java|jar|sh|ps1|bat|cmd|com|exe)$/i;

/** Other settings and libraries that programs load from the folder in which they start. */
const loadedFile =
  /^(node_modules|[jt]sconfig\.json|pnpm-workspace\.yaml|nuget\.config)$|\.(toml|pyd|so|dll)$/i;
const dataFile = /\.(db|sqlite\d?|jsonl|log|md|txt|csv|pdf|png|jpe?g)(-(wal|shm|journal))?$/i;

/**
 * Returns whether a program could load a file or folder from where it starts. Data stays, also in
 * folders such as `.notes` and `.playwright-mcp`.
 */
async function isLoaded(path: string): Promise<boolean> {
  const name = basename(path);
  if (dataFile.test(name)) return false;
  if ([manifest, programFile, loadedFile].some((names) => names.test(name))) return true;
  const inside = await readdir(path, { withFileTypes: true }).catch(() => null);
  if (!name.startsWith('.')) return inside?.some((one) => /^__init__\./.test(one.name)) ?? false;
  const isData = (one: string) => dataFile.test(one) || /\.ya?ml$/i.test(one);
  return inside?.some((one) => !one.isFile() || !isData(one.name)) ?? true;
}

/**
 * Prepares the folder for a start. What a program has stored there stays for it, but may be the text of
 * somebody else: a guest can save a page as `.npmrc`. So whatever would be loaded is moved to a folder
 * below. Without a `package.json`, `npx` would look for one in the folders above.
 */
export async function openProgramFolder(w: Workspace, user: ServerUser): Promise<string> {
  const folder = getProgramFolder(w, user);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await rm(join(folder, 'package.json'), { recursive: true, force: true });
  const names: string[] = [];
  for (const name of await readdir(folder))
    if (await isLoaded(join(folder, name))) names.push(name);
  const earlier = join(folder, `earlier-${newId()}`);
  if (names.length > 0) await mkdir(earlier);
  for (const name of names) await rename(join(folder, name), join(earlier, name));
  await writeFile(join(folder, 'package.json'), '{}');
  return folder;
}

function findKind(path: string): 'file' | 'other' | null {
  try {
    return statSync(path).isFile() ? 'file' : 'other';
  } catch {
    // A long text is no valid path.
    return null;
  }
}

interface Home {
  home: string;
  paths: PlatformPath;
  kindOf: typeof findKind;
}

const getHome = (): Home => ({ home: homedir(), paths: platformPaths, kindOf: findKind });

/**
 * Returns the full path of a relative one. `.`, `./x` and files that exist in the home folder are
 * paths; other words stay as they are.
 */
function fromHome(word: string, { home, paths, kindOf }: Home): string {
  const [option = ''] = /^--?[\w-]+=/.exec(word) ?? [];
  const path = word.slice(option.length);
  if (!path || path.startsWith('-') || paths.isAbsolute(path)) return word;
  const names = path.split(paths.sep === '/' ? '/' : /[\\/]/);
  const fullPath = paths.join(home, path);
  const isPath =
    /^\.\.?$/.test(names[0] ?? '') ||
    kindOf(fullPath) === 'file' ||
    (names.length > 1 && kindOf(fullPath) !== null);
  return isPath ? option + fullPath : word;
}

/** These take a plain word, and `@playwright/mcp@latest`, as the name of a package, also if there is such a file. */
const packageRunner = /^(npx|bunx|uvx|pipx)(\.\w+)?$/i;

/** Users mean relative paths in the setup of a program from their home folder. */
export function resolvePaths(
  { command, args, env, ...setup }: ProgramSetup,
  at = getHome(),
): ProgramSetup {
  const { basename, delimiter } = at.paths;
  const isPackage = (word: string) =>
    packageRunner.test(basename(command)) && /^(?:@.*|[\w-]+)$/.test(word);
  const resolveList = (value: string) =>
    value
      .split(delimiter)
      .map((part) => fromHome(part, at))
      .join(delimiter);
  return {
    ...setup,
    command: /[\\/]/.test(command) ? fromHome(command, at) : command,
    args: args.map((arg) => (isPackage(arg) ? arg : fromHome(arg, at))),
    env: Object.fromEntries(Object.entries(env).map(([name, value]) => [name, resolveList(value)])),
  };
}
