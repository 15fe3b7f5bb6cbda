import { existsSync } from 'node:fs';
import { win32 } from 'node:path';

const isProgram = (name: string): boolean => /\.(com|exe|bat|cmd)$/i.test(name);
const isBatchFile = (name: string): boolean => /\.(bat|cmd)$/i.test(name);

/** Returns the file that Windows runs for a command, or undefined if there is none. */
function findProgram(
  command: string,
  searchPath: string,
  exists: (path: string) => boolean,
): string | undefined {
  const names = isProgram(command)
    ? [command]
    : ['.com', '.exe', '.bat', '.cmd'].map((ending) => command + ending);
  const folders = /[\\/]/.test(command) ? [''] : searchPath.split(';').filter(Boolean);
  return folders.flatMap((folder) => names.map((name) => win32.join(folder, name))).find(exists);
}

/** Quotes an argument so that programs on Windows read it as one. */
function quote(arg: string): string {
  if (/^[\w./:\\@=+-]+$/.test(arg)) return arg;
  // Programs read backslashes as escapes only before a quote, also before the closing one.
  const doubled = `${arg}"`.replace(/\\+"?/g, (run) =>
    run.endsWith('"') ? `${run.slice(0, -1).repeat(2)}"` : run,
  );
  return `"${doubled.slice(0, -1).replaceAll('"', '\\"')}"`;
}

const escapeForShell = (text: string): string => text.replace(/[()\][%!^"`<>&|;, *?]/g, '^$&');

/**
 * Prepares a command and its arguments for `processGuard.js` on Windows. Only the shell can start
 * batch files, such as `npx.cmd`: their path is then quoted, and their arguments are escaped so
 * that they arrive unchanged.
 */
export function toWindowsCommand(
  [typed = '', ...args]: string[],
  searchPath: string,
  exists = existsSync as (path: string) => boolean,
): string[] {
  const command = typed.replace(/^"(.*)"$/, '$1');
  const program = findProgram(command, searchPath, exists);
  if (!program || !isBatchFile(program)) return [command, ...args];
  // The shell reads the arguments twice: in its own command line, and where the batch file passes
  // them on.
  return [`"${program}"`, ...args.map((arg) => escapeForShell(escapeForShell(quote(arg))))];
}
