import { setTimeout as wait } from 'node:timers/promises';
import type { Locator } from 'playwright-core';

const IS_GONE = 'Nothing was done: the page has drawn this anew. Read it again.';

const INTERVAL_MS = 100;
/** A page may remove an element for a moment while it draws it again. */
const MAX_MISSES = 3;

/**
 * Ends the wait for an element that is gone. Where many have the same name, each has only a reference,
 * and what the page draws in its place gets another one.
 */
export async function whileThere<Result>(target: Locator, work: Promise<Result>): Promise<Result> {
  let isOver = false;
  const watch = async (): Promise<Result> => {
    for (let misses = 0; misses < MAX_MISSES; ) {
      await wait(INTERVAL_MS);
      if (isOver) return work;
      misses = (await target.count().catch(() => 0)) > 0 ? 0 : misses + 1;
    }
    throw new Error(IS_GONE);
  };
  try {
    return await Promise.race([work, watch()]);
  } finally {
    isOver = true;
  }
}

/** A long list that changes every second is often drawn anew while it is read. */
const MAX_READINGS = 8;

/** Finds and reads something again if the page has drawn it anew meanwhile. */
export async function readDrawn<Result>(read: () => Promise<Result>): Promise<Result> {
  for (let readings = 1; ; readings += 1) {
    try {
      return await read();
    } catch (error) {
      if ((error as Error).message !== IS_GONE || readings === MAX_READINGS) throw error;
    }
  }
}
