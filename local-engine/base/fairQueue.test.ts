/*
 * Checks in which order FairQueue begins the jobs of competing accounts. The helper hands over all
 * jobs at once, and ending one by its name returns the names that began since the last look.
 */
import { setImmediate as settle } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { FairQueue } from './fairQueue';

/** Queues jobs that run until the test ends them. Each is named after its account. */
function queueJobs(names: string[]) {
  const queue = new FairQueue();
  const begun: string[] = [];
  const ends = new Map<string, () => void>();
  for (const name of names) {
    const work = () => {
      begun.push(name);
      return new Promise<void>((end) => ends.set(name, end));
    };
    void queue.run(name.slice(0, 3), work);
  }
  const end = async (name: string) => {
    ends.get(name)?.();
    // The queue frees the place and begins the next job in promise callbacks, which run before
    // this resolves.
    await settle();
    return begun.splice(0);
  };
  return { end, begun: () => end('') };
}

test('one account uses at most two places, so that other accounts need not wait', async () => {
  const { begun, end } = queueJobs(['eve1', 'eve2', 'eve3', 'eve4', 'ada1', 'ada2']);
  expect(await begun()).toEqual(['eve1', 'eve2', 'ada1']);
  expect(await end('ada1')).toEqual(['ada2']);
  // eve2 and ada2 still fill both places.
  expect(await end('eve1')).toEqual([]);
  expect(await end('ada2')).toEqual(['eve3']);
  expect(await end('eve2')).toEqual(['eve4']);
});

test('several accounts take turns', async () => {
  const { begun, end } = queueJobs(['eve1', 'bob1', 'eve2', 'eve3', 'bob2', 'ada1']);
  expect(await begun()).toEqual(['eve1', 'bob1']);
  expect(await end('bob1')).toEqual(['ada1']);
  // Neither eve nor bob has a running job now. Eve had turn 1 and bob turn 2, so eve goes first.
  expect(await end('eve1')).toEqual(['eve2']);
  expect(await end('ada1')).toEqual(['bob2']);
  expect(await end('bob2')).toEqual(['eve3']);
});
