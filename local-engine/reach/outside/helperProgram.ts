import { spawn } from 'node:child_process';
import { Refusal } from '../../base/http/refusal';
import { patient } from '../../base/patience';
import guard from '../connectors/guard.js?raw';

export interface HelperProgram {
  isRunning(): boolean;
  /** Resolves once it has ended, and what it held is free again. */
  stop(): Promise<void>;
}

const LONGEST_START = patient(10_000);

/**
 * Starts a program of this computer that works as long as the engine wants it, and ends with the
 * engine, however that ends. Resolves once the program has said that it is ready; fails with what it
 * said instead.
 */
export function startHelper(
  command: string,
  args: string[],
  ready: RegExp,
): Promise<HelperProgram> {
  const child = spawn(
    process.execPath,
    ['--input-type=module', '-e', guard, '--', command, ...args],
    { stdio: 'pipe' },
  );
  child.stdin.on('error', () => {});
  const ended = new Promise<void>((resolve) => child.once('close', () => resolve()));
  const helper = {
    isRunning: () => child.exitCode === null && child.signalCode === null,
    stop: () => {
      child.stdin.end();
      return ended;
    },
  };
  return new Promise((resolve, reject) => {
    let said = '';
    const fail = () => {
      clearTimeout(timer);
      void helper.stop();
      const reason = said.replace(/\s+/g, ' ').trim().slice(-400);
      reject(new Refusal(409, 'helper_failed', reason || `${command} does not answer.`));
    };
    const timer = setTimeout(fail, LONGEST_START);
    const listen = (piece: Buffer) => {
      said = `${said}${piece}`.slice(-4000);
      if (!ready.test(said)) return;
      clearTimeout(timer);
      resolve(helper);
    };
    child.stdout.on('data', listen);
    child.stderr.on('data', listen);
    child.once('error', fail);
    child.once('close', fail);
  });
}
