import { ApiError } from '../../base/http/apiError';
import { scaleTimeout } from '../../base/scaleTimeout';
import { startGuardedProgram } from '../connectors/guardedProgram';

export interface BackgroundProgram {
  isRunning(): boolean;
  /** Resolves when the program has ended and has released what it used, such as a port. */
  stop(): Promise<void>;
}

const START_TIMEOUT_MS = scaleTimeout(10_000);

/**
 * Starts a program that ends together with the engine, even if the engine crashes. Resolves when
 * the output matches `readyPattern`. Otherwise it rejects with that output.
 */
export function startBackgroundProgram(
  command: string,
  args: string[],
  readyPattern: RegExp,
): Promise<BackgroundProgram> {
  const child = startGuardedProgram([command, ...args]);
  child.stdin.on('error', () => {});
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  const program = {
    isRunning: () => child.exitCode === null && child.signalCode === null,
    stop: () => {
      child.stdin.end();
      return ended;
    },
  };
  return new Promise((resolve, reject) => {
    let output = '';
    const fail = () => {
      clearTimeout(timer);
      void program.stop();
      const reason = output.replace(/\s+/g, ' ').trim().slice(-400);
      reject(new ApiError(409, 'helper_failed', reason || `${command} does not answer.`));
    };
    const timer = setTimeout(fail, START_TIMEOUT_MS);
    const readOutput = (piece: Buffer) => {
      output = `${output}${piece}`.slice(-4000);
      if (!readyPattern.test(output)) return;
      clearTimeout(timer);
      resolve(program);
    };
    child.stdout.on('data', readOutput);
    child.stderr.on('data', readOutput);
    child.once('error', fail);
    child.once('close', fail);
  });
}
