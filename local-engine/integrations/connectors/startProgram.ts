import { basename, delimiter, dirname } from 'node:path';
import { createMask } from '../../base/createMask';
import type { Workspace } from '../../context';
import { requireComputerOwner } from '../../people/access';
import type { ServerUser } from './connectionPool';
import type { ProgramSetup } from './mcpServers';
import { openProgramFolder, resolvePaths } from './programFolder';
import { responseTooLarge, ServerFailure } from './serverFailure';
import type { ServerTransport } from './serverTransport';
import { findSecretParts, findSecretValues, resolveValues } from './vaultValues';

/** Several times as long as a secret can be, so that the end of the output holds it whole. */
const MAX_ERROR_OUTPUT = 100_000;
const MAX_REASON_LENGTH = 4000;

/** Does what `-m` does. */
const runModule =
  "import sys; sys.path[:] = filter(None, sys.path); import runpy; sys.argv.pop(0); runpy.run_module(sys.argv[0], run_name='__main__', alter_sys=True)";

/**
 * With `-m`, Python loads modules from the folder in which it starts. There the program may store what
 * others have written, so that folder is left out.
 */
function getCommand({ command, args }: ProgramSetup): string[] {
  const isPython = /^py(thon[\d.]*)?(\.exe)?$/i.test(basename(command));
  const isOption = (word: string, index: number) =>
    word !== '-m' && (word.startsWith('-') || /^-[WX]$/.test(args[index - 1] ?? ''));
  const index = args.findIndex((word, at) => !isOption(word, at));
  return isPython && args[index] === '-m'
    ? [command, ...args.slice(0, index), '-c', runModule, ...args.slice(index + 1)]
    : [command, ...args];
}

/** In other commands, such as `sh -c "python -m notes"`, only newer Pythons can be told to do so. */
const startsModule = (command: string): boolean => /\bpython/.test(command) && / -m /.test(command);

/**
 * Starts an MCP server as a program on this computer. It only gets the usual environment
 * variables of the engine, such as PATH and HOME.
 */
export async function startProgram(
  w: Workspace,
  user: ServerUser,
  stored: ProgramSetup,
): Promise<ServerTransport> {
  requireComputerOwner(w);
  const setup = resolvePaths(stored);
  const { ProgramTransport } = await import('./programTransport');
  const env = resolveValues(w, setup.env);
  const transport = new ProgramTransport({
    command: getCommand(setup),
    // The folder of the engine's own Node.js may not be in PATH.
    env: {
      PATH: [process.env.PATH, dirname(process.execPath)].join(delimiter),
      ...(startsModule(setup.args.join(' ')) && { PYTHONSAFEPATH: '1' }),
      // Windows would start what lies there instead of its own commands.
      NoDefaultCurrentDirectoryInExePath: '1',
      ...env,
    },
    cwd: await openProgramFolder(w, user),
  });
  let errorOutput = '';
  transport.stderr.on('data', (chunk) => {
    errorOutput = `${errorOutput}${chunk}`.slice(-MAX_ERROR_OUTPUT);
  });
  const getSecrets = () => [
    ...findSecretValues(setup.env, env),
    ...findSecretParts(setup.args, env),
  ];
  return {
    transport,
    getSecrets,
    hasKey: true,
    getCloseReason() {
      if (transport.isTooLarge) return responseTooLarge();
      if (/^spawn .* ENOENT$/m.test(errorOutput)) {
        const { command } = setup;
        const text = 'There is no program “{command}” on this computer.';
        return new ServerFailure(text, 'refused', { command });
      }
      const lines = createMask(getSecrets())(errorOutput).trim().split('\n');
      const reason = lines.at(-1)?.trim().slice(0, MAX_REASON_LENGTH);
      return reason
        ? new ServerFailure('The program ended: {reason}', 'outage', { reason })
        : new ServerFailure('The program ended before it answered.');
    },
  };
}
