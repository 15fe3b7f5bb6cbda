// Runs in a thread of its own, so that building and sending large inputs does not disturb it.
// Sends small requests one after another. When it is asked, it reports the longest wait since the
// last report.
import { setTimeout as wait } from 'node:timers/promises';
import { parentPort, workerData } from 'node:worker_threads';

const { url, headers } = workerData;
const MAX_WAIT_MS = 10 * 60_000;
let isAsked = false;
let longest = 0;
parentPort.on('message', () => {
  isAsked = true;
});

/** Repeats the request if its connection breaks, as it does when the engine is busy for a minute. */
async function waitForAnswer() {
  const start = performance.now();
  while (true) {
    try {
      const response = await fetch(url, { headers });
      await response.text();
      if (response.ok) return performance.now() - start;
      throw new Error(`${url}: ${response.status}`);
    } catch (error) {
      if (performance.now() - start > MAX_WAIT_MS) throw error;
    }
    await wait(100);
  }
}

while (true) {
  longest = Math.max(longest, await waitForAnswer());
  if (isAsked) {
    parentPort.postMessage(longest);
    [isAsked, longest] = [false, 0];
  }
  await wait(5);
}
