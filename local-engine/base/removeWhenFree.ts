import { rm } from 'node:fs/promises';
import { setTimeout as wait, setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

const MAX_RETRY_MS = 60_000;
/** After almost two minutes, the owner should know that a file remains. */
const REPORTED_ATTEMPT = 10;

/**
 * The database driver keeps the file of a closed database open until its statements are
 * garbage-collected, and has no function that releases it.
 */
async function releaseClosedDatabases(): Promise<void> {
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
  await yieldToEventLoop();
}

async function retry(remove: () => Promise<void>): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    await releaseClosedDatabases();
    try {
      return await remove();
    } catch (error) {
      if (attempt === REPORTED_ATTEMPT) console.error(error);
    }
    await wait(Math.min(100 * 2 ** attempt, MAX_RETRY_MS), undefined, { ref: false });
  }
}

/**
 * Deletes a file or folder whose name will never be used again. Windows deletes no open files:
 * what is still open is deleted in the background, as soon as it is free. Never fails.
 */
export async function removeWhenFree(path: string): Promise<void> {
  const remove = () => rm(path, { recursive: true, force: true });
  await remove().catch(() => void retry(remove));
}
