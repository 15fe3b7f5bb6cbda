import { setTimeout as wait } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

/** Runs the garbage collection now. Otherwise Node decides when it runs. */
export async function collectGarbage(): Promise<void> {
  setFlagsFromString('--expose_gc');
  const collect = runInNewContext('gc');
  for (let round = 0; round < 5; round += 1) {
    await wait(10);
    collect();
  }
}
