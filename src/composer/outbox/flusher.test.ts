/*
 * Runs the flusher against a message store held in a Map, with mocked upload and send functions.
 * Tests change the clock, the online flag or the mocks, await `flush`, and then check its report,
 * the calls of `send` or what remains in the Map. No timer runs here, so a planned retry happens
 * only when a test flushes again.
 */
import { expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import type { Attachment } from '../../engine/records/types';
import { createOutboxFlusher } from './flusher';
import type { OutboxItem } from './types';

const file: Attachment = { kind: 'file', name: 'a.txt', path: 'files/a.txt' };
const chosen = (uploadId: string) => ({
  uploadId,
  name: 'a.txt',
  type: 'text/plain',
  size: 1,
  lastModified: 0,
  blob: new Blob(['a']),
});

/**
 * The default `nextAttemptAt` of 0 lies before the test clock's start at 1000, so a new item is
 * due at once.
 */
const makeItem = (id: number, values: Partial<OutboxItem> = {}): OutboxItem => ({
  id,
  sendId: `s${id}`,
  botId: 'a',
  threadId: 'a-main',
  text: `message ${id}`,
  createdAt: 0,
  status: 'queued',
  attempts: 0,
  nextAttemptAt: 0,
  lastError: null,
  attachments: [],
  ...values,
});

function makeFlusher(...first: OutboxItem[]) {
  const items = new Map(first.map((item) => [item.id, item]));
  const test = {
    items,
    now: 1000,
    isOnline: true,
    send: vi.fn(async (_item: OutboxItem, _files: Attachment[]): Promise<unknown> => null),
    upload: vi.fn(async () => file),
    // Lists attempts, including those that failed, whereas `sent` in a report holds only the
    // delivered messages.
    sent: () => test.send.mock.calls.map(([item]) => item.id),
  };
  const flusher = createOutboxFlusher({
    store: {
      list: async () => [...items.values()],
      get: async (id) => items.get(id) ?? null,
      // Setting an existing key keeps its place in the Map, so patched messages stay in order.
      // Null for a deleted message makes the flusher skip it.
      async patch(id, changes) {
        const item = items.get(id);
        if (!item) return null;
        items.set(id, { ...item, ...changes });
        return items.get(id) ?? null;
      },
      remove: async (id) => void items.delete(id),
    },
    upload: test.upload,
    send: test.send,
    isOnline: () => test.isOnline,
    now: () => test.now,
    describeError: (error) => (error as Error).message,
    onChange: () => {},
    lock: (work) => work(),
  });
  // Extends `test` itself. The closures above read `test.now` and `test.isOnline`, so with a copy,
  // values assigned by a test would not reach them.
  return Object.assign(test, flusher);
}

const failure = (status: number, code?: string) => new EngineError(`HTTP ${status}`, status, code);

it('stops at the first message that fails temporarily, and keeps the order', async () => {
  const test = makeFlusher(makeItem(1), makeItem(2), makeItem(3, { status: 'failed' }));
  test.send.mockRejectedValueOnce(failure(503));
  // The first retry delay is 1000, so the next attempt is at 1000 + 1000 = 2000. `failed` is 0
  // because the pass ends before it reaches message 3.
  expect(await test.flush()).toEqual({
    sent: [],
    deferred: 2,
    failed: 0,
    nextAttemptAt: 2000,
    temporaryFailure: true,
  });
  expect(test.items.get(1)).toMatchObject({ status: 'queued', attempts: 1, lastError: 'HTTP 503' });

  expect(await test.flush()).toMatchObject({ sent: [], deferred: 2, nextAttemptAt: 2000 });
  expect(test.sent()).toEqual([1]);
  test.now = 2000;
  expect(await test.flush()).toMatchObject({ sent: ['s1', 's2'], failed: 1, nextAttemptAt: null });
  expect([...test.items.keys()]).toEqual([3]);
});

it.each([
  [
    'a repeated send of an accepted message',
    failure(409, 'sendId already belongs to another message'),
    'sent',
  ],
  ['a conflict with a waiting card', failure(409, 'card_waiting'), 'failed'],
  ['a server error', failure(500), 'failed'],
  ['an ended session', failure(401), 'queued'],
  ['a timeout', new DOMException('late', 'AbortError'), 'queued'],
])('updates the status of the message after %s', async (_name, error, outcome) => {
  const test = makeFlusher(makeItem(1), makeItem(2));
  test.send.mockRejectedValueOnce(error);
  const { sent } = await test.flush();
  // A delivered message is removed from the store, so a missing item counts as sent.
  expect(test.items.get(1)?.status ?? 'sent').toBe(outcome);
  // Only a temporary failure ends the pass. After a final one, message 2 is still sent.
  expect(sent.includes('s2')).toBe(outcome !== 'queued');
});

it('waits longer after each failure, at most half a minute', async () => {
  const test = makeFlusher(makeItem(1));
  test.send.mockRejectedValue(failure(0));
  const pauses: number[] = [];
  for (let attempt = 0; attempt < 7; attempt += 1) {
    const { nextAttemptAt } = await test.flush();
    pauses.push((nextAttemptAt ?? 0) - test.now);
    test.now = nextAttemptAt ?? 0;
  }
  // The delay doubles from 1000. The sixth would be 32,000 and is capped at 30,000.
  expect(pauses).toEqual([1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]);
});

it('uploads each file only once, also when sending the message fails', async () => {
  const attachments = [chosen('u1'), chosen('u2')];
  const test = makeFlusher(makeItem(1, { attachments }));
  // The flushes upload u1 and fail at u2, then upload only u2, then upload nothing: 2 + 1 + 0 = 3
  // calls. The later ones are forced because the clock stands still before the planned attempt.
  test.upload.mockResolvedValueOnce(file).mockRejectedValueOnce(failure(0));
  await test.flush();
  test.send.mockRejectedValueOnce(failure(0));
  await test.flush(true);
  await test.flush(true);
  expect(test.upload).toHaveBeenCalledTimes(3);
  expect(test.send.mock.calls.at(-1)?.[1]).toEqual([file, file]);
});

it('does not send a message that was deleted during its upload', async () => {
  const test = makeFlusher(makeItem(1, { attachments: [chosen('u1')] }), makeItem(2));
  test.upload.mockImplementationOnce(async () => {
    test.items.delete(1);
    return file;
  });
  // The deleted message counts neither as sent nor as failed, and the pass goes on to message 2.
  expect(await test.flush()).toMatchObject({ sent: ['s2'], failed: 0 });
  expect(test.sent()).toEqual([2]);
});

it('also sends messages that were added while it was running', async () => {
  const test = makeFlusher(makeItem(1));
  test.send.mockImplementationOnce(async () => {
    test.items.set(2, makeItem(2));
    // These calls join the running flush and together request one more pass. Awaiting them here
    // would deadlock, since that flush waits for this send.
    for (let call = 0; call < 3; call += 1) void test.flush();
  });
  expect((await test.flush()).sent).toEqual(['s1', 's2']);
});

it('changes no message while offline', async () => {
  const test = makeFlusher(makeItem(1), makeItem(2, { status: 'failed' }));
  test.isOnline = false;
  // Forcing a flush skips the retry delay but not the online check.
  expect(await test.flush(true)).toMatchObject({ deferred: 1, failed: 1, sent: [] });
  expect(test.items.get(1)).toEqual(makeItem(1));
});
