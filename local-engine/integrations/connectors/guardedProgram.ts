import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import guard from './processGuard.js?raw';
import { toWindowsCommand } from './windowsCommand';

interface GuardedOptions {
  env?: NodeJS.ProcessEnv;
  cwd?: string;
}

/**
 * Starts a program that ends with all of its child processes as soon as its input is closed, also
 * by a crash of the engine.
 */
export function startGuardedProgram(
  command: string[],
  { env = process.env, cwd }: GuardedOptions = {},
): ChildProcessWithoutNullStreams {
  const isWindows = process.platform === 'win32';
  const program = isWindows ? toWindowsCommand(command, env.PATH ?? '') : command;
  return spawn(process.execPath, ['--input-type=module', '-e', guard, '--', ...program], {
    env,
    cwd,
    stdio: 'pipe',
    // Windows would end the guard together with a crashed engine, before it can end the program.
    detached: isWindows,
    windowsHide: true,
  });
}
