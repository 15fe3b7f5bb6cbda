import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { ApiError } from '../../base/http/apiError';

function readProcessCommand(pid: string): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return execFileSync('ps', ['-o', 'args=', '-p', pid], { encoding: 'utf8' });
  }
}

/** Checks the command too, because the process id may have been reused by another program. */
function isUsedByProcess(pid: string, folder: string): boolean {
  try {
    process.kill(Number(pid), 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH';
  }
  try {
    return readProcessCommand(pid).includes(folder);
  } catch {
    return true;
  }
}

/** A frame in a page of another site must not know who the user is. */
function blockForeignCookies(folder: string): void {
  const file = join(folder, 'Default', 'Preferences');
  let preferences: { profile?: object } = {};
  try {
    preferences = JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    // The profile is new, or Chrome replaces the damaged file.
  }
  const profile = {
    ...preferences.profile,
    cookie_controls_mode: 1,
    block_third_party_cookies: true,
  };
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify({ ...preferences, profile }), { mode: 0o600 });
}

/**
 * Chrome keeps the cookies of a session, such as those of a basket, only if it also opens the last
 * tabs again. Without this list there are none.
 */
function forgetTabs(folder: string): void {
  for (const name of ['Sessions', 'Sessions_Encrypted'])
    rmSync(join(folder, 'Default', name), { recursive: true, force: true, maxRetries: 3 });
}

/** Creates the profile folder of a browser. */
export function prepareProfile(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  removeOldLock(folder);
  blockForeignCookies(folder);
  forgetTabs(folder);
}

/**
 * Removes the lock of a crashed browser only if its process is gone, because two browsers in one
 * profile damage it.
 */
function removeOldLock(folder: string): void {
  let owner: string;
  try {
    owner = readlinkSync(join(folder, 'SingletonLock'));
  } catch {
    // There is no lock to check. On Windows the system releases it by itself.
    return;
  }
  const [, host = '', pid = ''] = /^(.*)-(\d+)$/.exec(owner) ?? [];
  if (host !== hostname() || isUsedByProcess(pid, folder)) {
    const text = `The profile of this bot's browser is open elsewhere (${owner}). End that browser first. If there is none, delete ${join(folder, 'SingletonLock')}.`;
    throw new ApiError(409, 'browser_profile_open', text);
  }
  for (const name of ['Lock', 'Socket', 'Cookie']) {
    rmSync(join(folder, `Singleton${name}`), { force: true });
  }
}
