/*
 * Checks that shareThread lets callers that start together through one at a time, with a turn of
 * the event loop between them.
 */
import { setImmediate as nextIteration } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { shareThread } from './shareThread';

test('other work runs between the callers that start at the same time', async () => {
  const order: string[] = [];
  const start = async (name: string) => {
    await shareThread();
    order.push(name);
  };
  // Ends once all three names are in `order`; the push comes before the pause, so each turn leaves
  // a trace.
  const serveRequests = async () => {
    while (order.filter((name) => name !== 'request').length < 3) {
      order.push('request');
      await nextIteration();
    }
  };
  await Promise.all([start('ada'), start('bob'), start('eve'), serveRequests()]);
  const between = order.slice(order.indexOf('ada'), order.indexOf('eve'));
  expect(between).toEqual(['ada', 'request', 'bob', 'request']);
});
