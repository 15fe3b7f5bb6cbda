import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { Refusal } from '../../base/http/refusal';

function readCommand(pid: string): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return execFileSync('ps', ['-o', 'args=', '-p', pid], { encoding: 'utf8' });
  }
}

/** Whether a process has this profile open. A number may long belong to another program. */
function isOpenIn(pid: string, folder: string): boolean {
  try {
    process.kill(Number(pid), 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH';
  }
  try {
    return readCommand(pid).includes(folder);
  } catch {
    return true;
  }
}

/** Gives a browser a profile of its own. One that crashed leaves its lock behind, which goes only
 * when its owner is surely gone: two browsers in one profile ruin it. */
export function prepareProfile(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  let owner: string;
  try {
    owner = readlinkSync(join(folder, 'SingletonLock'));
  } catch {
    // Nobody has it open. On Windows the system itself lets go of it.
    return;
  }
  const [, host = '', pid = ''] = /^(.*)-(\d+)$/.exec(owner) ?? [];
  if (host !== hostname() || isOpenIn(pid, folder)) {
    const text = `The profile of this bot's browser is open elsewhere (${owner}). End that browser first. If there is none, delete ${join(folder, 'SingletonLock')}.`;
    throw new Refusal(409, 'browser_profile_open', text);
  }
  for (const name of ['Lock', 'Socket', 'Cookie']) {
    rmSync(join(folder, `Singleton${name}`), { force: true });
  }
}
