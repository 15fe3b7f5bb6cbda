import { readdir } from 'node:fs/promises';
import { basename, delimiter, dirname, extname, join, parse } from 'node:path';
import { manifest, programFile } from '../integrations/connectors/programFolder';
import { findPaths, type NamedPath, toPath, valueName } from './findPaths';

// Finds what a program runs and on what it works, by its command line and its variables.

/** Variables with folders from which programs load. With the folders in all others, they work. */
const loadingVariable =
  /^((python|node|perl|ruby|ld|dyld|uv|tolva_client).*|classpath|.*_(options|opts))$/i;
/** Variables with folders of commands. The projects around these can be anything. */
const searchedVariable = /^(path|virtual_env|conda_prefix)$/i;

/** These start, or load, what the next plain word names. What follows it is for that program. */
const starter = /^(npx|bunx|dlx|uvx?|pipx|node|tsx|python[\d.]*|py|cd)(\.\w+)?$/i;
const starterCommand = /^(run|tool)$/;
/** Options without a value. After any other one, the next word is its value. */
const flag = /^(-[yq]|--(yes|quiet|isolated|offline|bun|no-[\w-]+)?|.*=.*)$/s;

/** `node x/server` starts `x/server.js`. */
async function findProgram(one: NamedPath): Promise<NamedPath> {
  if (one.kind) return one;
  const folder = dirname(one.path);
  const names = await readdir(folder).catch((): string[] => []);
  const isMeant = (name: string) =>
    programFile.test(name) && parse(name).name === basename(one.path);
  const name = names.find(isMeant);
  return name ? { path: join(folder, name), kind: 'file' } : one;
}

export interface FoundPaths {
  /** Files and folders that are run. */
  run: string[];
  /** Files that a program works with. */
  used: string[];
  /** Folders that can be either. */
  doubtful: string[];
  /** The folders of `PATH`. */
  searched: string[];
  /** Words that can name a file there. */
  commands: Set<string>;
}

const isProgram = ({ path, kind }: NamedPath): boolean =>
  kind !== 'folder' && (programFile.test(path) || manifest.test(basename(path)));

async function readVariable(name: string, value: string, found: FoundPaths): Promise<void> {
  if (searchedVariable.test(name))
    found.searched.push(...value.split(delimiter).map((folder) => toPath(folder) ?? folder));
  else
    for (const one of await findPaths(value)) {
      const isFolder = one.kind === 'folder';
      if (isProgram(one) || (isFolder && loadingVariable.test(name))) found.run.push(one.path);
      else if (!isFolder) found.used.push(one.path);
    }
}

/** As in `python -c "sys.path.insert(0, '/home/ann/notes'); import server"`. */
const functionCall = /\w\(/;

/** What code does with a folder is not certain. */
function readCode(paths: NamedPath[], found: FoundPaths): void {
  for (const one of paths)
    (isProgram(one) ? found.run : one.kind === 'folder' ? found.doubtful : found.used).push(
      one.path,
    );
}

/** Returns whether a container gets this folder, as in `-v X:/notes` and `--mount src=X,dst=/notes`. */
const isMounted = (word: string, folder: string): boolean =>
  word.includes(`${folder}:/`) || word.includes(`=${folder},`);

/**
 * Reads a command line. Folders before the program are where it is started, as in
 * `uv --directory X run notes`, and those after it are what it works on. They are doubtful if it is
 * not certain which word is the program.
 */
async function readCommand([command = '', ...args]: string[], found: FoundPaths): Promise<void> {
  found.commands.add(command);
  found.run.push(...(await findPaths(command)).map(({ path }) => path));
  let isProgramNext = starter.test(basename(command));
  let isProgramNamed = false;
  let waiting: { path: string; isMounted: boolean }[] = [];
  let previous = '';
  for (const word of args) {
    const isValue = previous.startsWith('-') && !flag.test(previous);
    const isPlain = !isValue && !word.startsWith('-');
    const isFirst = previous === '';
    const isModule = previous === '-m' && /^[a-z_][\w.]*$/i.test(word);
    previous = word;
    const variable = isPlain && /^(\w+)=(.*)$/s.exec(word);
    if (variable) {
      await readVariable(variable[1] ?? '', variable[2] ?? '', found);
      continue;
    }
    const paths = await Promise.all((await findPaths(word)).map(findProgram));
    if (/\s/.test(word) && paths[0]?.path !== toPath(word.replace(valueName, ''))) {
      if (functionCall.test(word)) readCode(paths, found);
      else await readText(word, found);
      continue;
    }
    found.commands.add(word);
    const isStarted = isProgramNext && isPlain && !starterCommand.test(word);
    const isScript = ({ path, kind }: NamedPath) => isPlain && kind === 'file' && !extname(path);
    const programs = paths.filter((one) => isStarted || isProgram(one) || isScript(one));
    found.run.push(...programs.map(({ path }) => path));
    for (const one of paths) {
      if (programs.includes(one)) continue;
      if (one.kind !== 'folder') found.used.push(one.path);
      // `notes ~/Documents` works on this folder.
      else if (isFirst && isPlain) isProgramNamed = true;
      else if (!isProgramNamed)
        waiting.push({ path: one.path, isMounted: isMounted(word, one.path) });
    }
    if (starter.test(basename(word))) {
      isProgramNext = true;
      isProgramNamed = false;
    } else if (isStarted || isModule || programs.length > 0) {
      found.run.push(...waiting.map(({ path }) => path));
      waiting = [];
      isProgramNext = false;
      isProgramNamed = true;
    }
  }
  found.doubtful.push(...waiting.flatMap(({ path, isMounted }) => (isMounted ? [] : path)));
}

const ownFolder =
  /\$\(dirname (-- )?"?\$(0|\{?BASH_SOURCE(\[0\]\})?)"?\)|\$\{0%\/\*\}|\$PSScriptRoot|%~dp0/gi;
const assignment = /^\s*(?:export |set "?|\$)?(\w+) ?= ?["']?([^"';]{1,1000})/;

/** Inserts the folder of a script and its variables, as in `ROOT="$HOME/git"` and `node "$ROOT/a.js"`. */
export function insertVariables(script: string, path: string): string {
  const values = new Map<string, string>();
  const lines = script
    .replace(ownFolder, `${dirname(path)}/`)
    .replace(/\$\(cd "?([^"$()&]+)"? && pwd( -P)?\)/g, '$1')
    .split('\n')
    .map((line) => {
      const text = line.replace(
        /\$(?:(\w+)|\{(\w+)\})|%(\w+)%/g,
        (variable, ...[one, other, third]) => values.get(one ?? other ?? third) ?? variable,
      );
      const [, name, value] = assignment.exec(text) ?? [];
      if (name && value) values.set(name, value);
      return text;
    });
  return lines.join('\n');
}

/** Reads a text with commands, such as that of `sh -c`. */
export async function readText(text: string, found: FoundPaths): Promise<void> {
  for (const line of text.split(/[\n;&|]+/)) {
    const words = line.match(/"[^"]*"|'[^']*'|(\\ |\S)+/g) ?? [];
    const command = words.map((word) =>
      word.replace(/^(["'])(.*)\1$/, '$2').replaceAll('\\ ', ' '),
    );
    await readCommand(command, found);
  }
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
  await readCommand([command, ...args], found);
  for (const [name, value = ''] of Object.entries(env)) await readVariable(name, value, found);
}
