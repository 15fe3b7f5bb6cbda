/*
 * Checks on a fake clock that a streamed response is aborted when its server stays silent for too
 * long, and that other responses may take their time. The fake server waits on timers and gives up
 * a wait when the request's signal aborts. `request` sends a body through `withTimeouts`, lets the
 * clock run and reduces the outcome to a number of chunks or an error text.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { withTimeouts } from './responseTimeouts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const body = '{"stream":true}';
const timeouts = { first: 1000, between: 3000 };

/** A server that responds after a delay and then sends a chunk after each pause. */
const createServer = (beginsAfter: number, ...pauses: number[]): typeof fetch =>
  vi.fn(async (_, init) => {
    const wait = (ms: number) =>
      new Promise<void>((resolve, reject) => {
        setTimeout(resolve, ms);
        // The mock has to react to the signal itself, as a real `fetch` does. Otherwise the late
        // response would still arrive and the timeout would go unnoticed.
        init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
      });
    await wait(beginsAfter);
    const words = new ReadableStream({
      async start(controller) {
        for (const pause of pauses) {
          await wait(pause);
          controller.enqueue(new TextEncoder().encode(': still at work\n'));
        }
        controller.close();
      },
    });
    return new Response(words);
  });

const request = async (server: typeof fetch, request = body) => {
  const result = withTimeouts(server, timeouts)('http://maker.example', { body: request })
    .then((answer) => answer.text())
    .then(
      (text) => text.split('\n').length - 1,
      (error) => String(error),
    );
  // The request must be started but not yet awaited here, because its timers fire only while the
  // fake clock runs.
  await vi.runAllTimersAsync();
  return result;
};

test.each([
  ['is read completely, however long it takes', createServer(900, 2900, 2900, 2900), 3],
  [
    'times out before its first chunk',
    createServer(1100),
    expect.stringContaining('not responded'),
  ],
  [
    'times out between two chunks',
    createServer(0, 1, 3100),
    expect.stringContaining('not responded'),
  ],
])('with timeouts for each chunk, a streamed response %s', async (_, server, expected) => {
  expect(await request(server)).toEqual(expected);
});

test('does not time out a response that is not streamed', async () => {
  // The body `{}` does not ask for a stream, so no timer starts, and a wait of 60 seconds passes
  // despite the limit of one second.
  expect(await request(createServer(60_000, 1), '{}')).toBe(1);
});
