import { setTimeout as wait } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

/** Lets Node forget now what nobody holds any more. By itself it does so at any time. */
export async function cleanUpMemory(): Promise<void> {
  setFlagsFromString('--expose_gc');
  const cleanUp = runInNewContext('gc');
  for (let round = 0; round < 5; round += 1) {
    await wait(10);
    cleanUp();
  }
}
