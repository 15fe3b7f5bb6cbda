import { execFileSync } from 'node:child_process';
import { join } from 'node:path';

/** Like root elsewhere, both keep their access: backups and virus scanners need it. */
const [SYSTEM, ADMINISTRATORS] = ['S-1-5-18', 'S-1-5-32-544'];

/** Runs a program of Windows itself in the folder. Other programs in `PATH` may have its name. */
const runIn = (folder: string) => (program: string, args: string[]) =>
  execFileSync(join(process.env.SystemRoot ?? '', 'System32', `${program}.exe`), args, {
    cwd: folder,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  });

/**
 * Keeps other users out of a folder on Windows, where file modes have no effect. If that fails,
 * it only prints a warning.
 */
export function restrictToUser(folder: string, run = runIn(folder)): void {
  try {
    // Only inherited rights have this mark. Without them, the folder is restricted already, or its
    // owner has chosen who may open it.
    if (!run('icacls', ['.']).includes('(I)')) return;
    const [user] = /S-1-[\d-]+/.exec(run('whoami', ['/user', '/fo', 'csv', '/nh'])) ?? [];
    if (!user) throw new Error('The id of the user is unknown.');
    const rights = [user, SYSTEM, ADMINISTRATORS].map((id) => `*${id}:(OI)(CI)F`);
    run('icacls', ['.', '/inheritance:r', '/grant:r', ...rights]);
  } catch (error) {
    console.warn(
      `Other users of this computer may be able to read Tolva's data in ${folder}: ${(error as Error).message.trim()}`,
    );
  }
}
