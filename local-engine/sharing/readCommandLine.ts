import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, delimiter, dirname, join, parse } from 'node:path';
import { manifest, programFile } from '../integrations/connectors/programFolder';
import { isContainerCommand, toOuterArgs } from './containerFolders';
import {
  expandVariables,
  findKind,
  findPaths,
  type NamedPath,
  toPath,
  valueName,
} from './findPaths';

// Finds what a program runs and on what it works, by its command line and its variables.

/** Variables with folders from which programs load. With the folders in all others, they work. */
const loadingVariable =
  /^((python|node|perl|ruby|ld|dyld|uv|tolva_client).*|classpath|.*_(options|opts))$/i;
/** Variables with folders of commands. The projects around these can be anything. */
const searchedVariable = /^(path|virtual_env|conda_prefix)$/i;

/** These run the program that the next plain word names. What follows it is for that program. */
const starter = new RegExp(
  `^(${[
    'npx|bunx?|dlx|uvx?|pipx|node|deno|tsx|python[\\d.]*|py|php|ruby|perl|lua|java|julia|rscript|dart',
    'cd|env|[a-z]*sh|cmd|powershell|docker|podman|poetry|conda|go|nix',
  ].join('|')})(\\.\\w+)?$`,
  'i',
);
/**
 * These run a project, and their plain words name only what it is to do. So may any other command with a
 * word such as "run".
 */
const projectRunner =
  /^(npm|pnpm|yarn|composer|dotnet|wp|g?make|just|rake|mvnw?|gradlew?)(\.\w+)?$/i;
const isStarterCommand = (word: string): boolean => /^(run|task|tool|exec|\/c)$/.test(word);
/** Options without a value. After any other one, the next word is its value. */
const flag = /^(-[yqmit]+|--(yes|quiet|isolated|offline|bun|rm|init|no-[\w-]+)?|.*=.*)$/s;

const listNames = (folder: string): Promise<string[]> => readdir(folder).catch((): string[] => []);

/** `node x/server` starts `x/server.js`. */
async function findProgram(one: NamedPath): Promise<NamedPath> {
  if (one.kind) return one;
  const folder = dirname(one.path);
  const isMeant = (name: string) =>
    programFile.test(name) && parse(name).name === basename(one.path);
  const name = (await listNames(folder)).find(isMeant);
  return name ? { path: join(folder, name), kind: 'file' } : one;
}

export class FoundPaths {
  /** Files and folders that are run. */
  run = new Set<string>();
  /** Files that a program works with. */
  used = new Set<string>();
  /** Folders that can be either. */
  doubtful = new Set<string>();
  /** The folders of `PATH`. */
  searched = new Set<string>();
  /** Words that can name a file there. */
  commands = new Set<string>();
}

const isProgram = (name: string): boolean => programFile.test(name) || manifest.test(name);

async function readVariable(name: string, value: string, found: FoundPaths): Promise<void> {
  if (searchedVariable.test(name))
    for (const folder of value.split(delimiter)) found.searched.add(toPath(folder) ?? folder);
  else
    for (const { path, kind } of await findPaths(value)) {
      const isRun = kind === 'folder' ? loadingVariable.test(name) : isProgram(basename(path));
      if (isRun) found.run.add(path);
      else if (kind !== 'folder') found.used.add(path);
    }
}

/**
 * Reads a script, or a text such as that of `sh -c`. Programs that it names are run, also those in a folder
 * that it names, as in `cd ~/notes && ./start.sh`. What else it does with a folder of programs is not certain.
 */
export async function readText(text: string, found: FoundPaths): Promise<void> {
  for (const one of await findPaths(text.replaceAll('\\ ', ' '))) {
    const { path, kind } = await findProgram(one);
    if (kind === 'file') (isProgram(basename(path)) ? found.run : found.used).add(path);
    if (kind !== 'folder') continue;
    const names = await listNames(path);
    const isPackage = (name: string) => existsSync(join(path, name, '__init__.py'));
    // Such as "src/server.py"
    const words = new Set(text.match(/(?<![\w.~\\/-])[\w.][\w.-]*[\\/][\w.\\/-]+/g));
    const started: string[] = [];
    for (const word of words)
      if ((await findKind(join(path, word))) === 'file') started.push(join(path, word));
    for (const one of started) found.run.add(one);
    const startsUnknown = started.length === 0 && /\bcd\b/.test(text);
    if (startsUnknown || names.some((name) => isProgram(name) || isPackage(name)))
      found.doubtful.add(path);
    for (const name of names)
      if (programFile.test(name) && text.includes(name)) found.run.add(join(path, name));
  }
}

/**
 * Reads a command line. Folders before the program are where it is started, as in
 * `uv --directory X run notes`, and those after it are what it works on. They are doubtful if no word
 * names the program.
 */
async function readCommand(command: string, args: string[], found: FoundPaths): Promise<void> {
  for (const { path } of await findPaths(command)) found.run.add(path);
  const isRunner = (word: string) =>
    projectRunner.test(word) || (word === basename(command) && args.some(isStarterCommand));
  let isProgramNext = false;
  let isProgramNamed = true;
  let folders: string[] = [];
  let previous = '';
  for (const word of [basename(command), ...args]) {
    const isPlain = !word.startsWith('-') && (!previous.startsWith('-') || flag.test(previous));
    previous = word;
    const [, name, value = ''] = (isPlain && /^(\w+)=(.*)$/s.exec(word)) || [];
    if (name) {
      await readVariable(name, value, found);
      continue;
    }
    for (const part of word.split(/\s+/)) found.commands.add(part);
    const paths = await Promise.all((await findPaths(word)).map(findProgram));
    const [first = ''] = word.replace(valueName, '').split(delimiter);
    if (/\s/.test(word) && paths[0]?.path !== toPath(first)) {
      await readText(word, found);
      continue;
    }
    const isStarter =
      isPlain &&
      paths[0]?.kind !== 'folder' &&
      (starter.test(basename(word)) || isRunner(basename(word)));
    const isStarted = isProgramNext && isPlain && !isStarterCommand(word);
    const isRun = ({ path, kind }: NamedPath) =>
      isStarted || (kind !== 'folder' && (isStarter || isProgram(basename(path))));
    for (const one of paths) {
      if (isRun(one)) found.run.add(one.path);
      else if (one.kind !== 'folder') found.used.add(one.path);
      else if (!isProgramNamed) folders.push(one.path);
    }
    if (isStarter) {
      isProgramNext = starter.test(basename(word));
      isProgramNamed = false;
    } else if (isStarted || paths.some(isRun)) {
      for (const folder of folders) found.run.add(folder);
      folders = [];
      isProgramNext = false;
      isProgramNamed = true;
    }
  }
  for (const folder of folders) found.doubtful.add(folder);
}

interface Program {
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

export async function readProgram(
  { command, args, env }: Program,
  found: FoundPaths,
): Promise<void> {
  const words = args.map((arg) => expandVariables(arg, env));
  const isContainer = [command, ...words].some(isContainerCommand);
  await readCommand(command, isContainer ? toOuterArgs(words) : words, found);
  for (const [name, value = ''] of Object.entries(env)) await readVariable(name, value, found);
}
