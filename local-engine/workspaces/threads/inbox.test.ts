/*
 * Drives an engine through its HTTP API and checks which inbox rows a person sees, in which tab,
 * and when they count as unread. Each test asks a bot or posts a message, moves the engine's clock
 * past the time in which an answer stays hidden, and compares the list with the count. The tests
 * share an engine and the thread of its main bot, both renewed before each test. The last test
 * writes rows straight into the database and times the count without HTTP.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import type { Run } from '../routines/routines';
import { countUnread } from './inbox';
import { SEEN_TIMEOUT } from './inboxRows';

interface Row {
  id: string;
  title: string;
  text: string;
  unread: boolean;
  tab: string;
  origin: { threadId: string };
}

let tolva: TestEngine;
let threadId: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  threadId = (await tolva.mainBot()).threadId;
});
afterEach(() => tolva.remove());

const list = async () => (await tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body.rows;
const count = async () => (await tolva.call('GET', '/api/inbox/count')).body.count;
/**
 * An answer is listed once `at <= now - SEEN_TIMEOUT`, so moving the clock by exactly that time is
 * enough.
 */
const wait = () => tolva.engine.clock.advance(SEEN_TIMEOUT);
const markThreadSeen = (id = threadId) => tolva.call('POST', `/api/threads/${id}/seen`, {});
const mark = (row: Row | undefined, as: string) =>
  tolva.call('POST', `/api/inbox/${row?.id}/${as}`, {});

test('an unseen answer stays in the inbox until its thread is opened', async () => {
  await tolva.ask('hello');
  expect(await count()).toBe(0);
  wait();
  // The second answer takes the place of the first one in the same thread, so the count below is 1
  // and not 2.
  const { text } = await tolva.ask('thanks');
  wait();
  expect(await count()).toBe(1);
  const [row, ...others] = await list();
  expect(row).toMatchObject({ text, title: 'Tolva', unread: true, tab: 'inbox' });
  expect([row?.origin.threadId, others]).toEqual([threadId, []]);

  // The stream is opened before the thread is marked, so that it is listening when the event is
  // published. The answer is older than `SEEN_TIMEOUT` by now, so its row is kept as done and the
  // pages are notified.
  const otherDevice = await tolva.stream();
  await markThreadSeen();
  await otherDevice.next(({ kind }) => kind === 'inbox');
  expect([await count(), await list()]).toMatchObject([0, [{ unread: false, tab: 'done' }]]);
  otherDevice.close();
});

test('an answer seen on arrival or requested by another bot adds no inbox row', async () => {
  await tolva.ask('hello');
  // Without a `wait()` before it, this falls within `SEEN_TIMEOUT` of the answer, so the row
  // itself is deleted instead of moving to the done tab.
  await markThreadSeen();
  wait();
  expect(await list()).toEqual([]);

  await tolva.ask('team');
  wait();
  expect((await list()).map((row) => row.origin.threadId)).toEqual([threadId]);
});

test('an answer of a routine is listed by the routine’s name until its thread is archived', async () => {
  const body = { name: 'Morning', prompt: 'table', schedule: { type: 'daily', time: '08:00' } };
  const { id: botId } = await tolva.mainBot();
  const { routine } = (await tolva.call('POST', '/api/routines', { ...body, botId })).body;
  const path = `/api/routines/${(routine as Row).id}/run`;
  const { run: started } = (await tolva.call<{ run: Run }>('POST', path, {})).body;
  const run = started.threadId ?? '';
  await tolva.waitUntilIdle(run);
  // No `wait()` is needed, because answers in a routine's thread skip the delay. The title is that
  // of the thread, as the run does not take place in the bot's main thread.
  expect(await list()).toMatchObject([{ title: 'Morning', origin: { threadId: run } }]);
  expect(await count()).toBe(1);
  tolva.engine.db.run('UPDATE threads SET archivedAt = 1 WHERE id = ?', run);
  expect([await count(), await list()]).toEqual([0, []]);
});

test('a change that a bot made on its own is listed until its thread is opened', async () => {
  await tolva.ask('undo');
  wait();
  // A request whose card was applied automatically counts as an answer, which is why opening the
  // thread is enough to settle it.
  expect(await list()).toMatchObject([{ kind: 'answer', unread: true, tab: 'inbox' }]);
  await markThreadSeen();
  expect(await list()).toMatchObject([{ unread: false, tab: 'done' }]);
});

test('the count equals the unread rows, and opening a thread keeps its question unread', async () => {
  const { id: botId } = await tolva.mainBot();
  const card = { title: 'Tea?', options: ['Yes'], requestId: 'tea', requestType: 'question' };
  const question = { text: 'Would you like tea?', card };
  await tolva.call('POST', '/__control', { do: 'say', botId, threadId, message: question });
  const { body } = await tolva.call<{ threadId: string }>('POST', '/__control', {
    do: 'fill',
    botId,
    count: 1,
  });
  await tolva.send('hello', { threadId: body.threadId });
  await tolva.waitUntilIdle(body.threadId);
  wait();
  const unread = async () => {
    const rows = await list();
    const waiting = rows.filter((row) => row.unread && row.tab === 'inbox');
    expect(await count()).toBe(waiting.length);
    return waiting.length;
  };
  expect(await unread()).toBe(2);
  // This leaves 2 unread rows: the question in this thread is a request, which only marking it can
  // settle, and the answer belongs to the other thread.
  await markThreadSeen();
  expect(await unread()).toBe(2);
  // The newest row comes first, so the answer precedes the question.
  const [answer, asked] = await list();
  for (const row of [answer, asked]) {
    await mark(row, 'done');
    expect((await list()).find(({ id }) => id === row?.id)).toMatchObject({ tab: 'done' });
  }
  expect(await unread()).toBe(0);
  // For the question this also resets `isDone` to 0. The answer never had it set, since reading
  // alone moves an answer to the done tab.
  for (const row of [answer, asked]) await mark(row, 'unread');
  expect(await unread()).toBe(2);
});

test('an open approval stays in the inbox until it is answered', async () => {
  const { id: botId } = await tolva.mainBot();
  const card = { title: 'Send it?', options: [], requestId: 'mail', requestType: 'permission' };
  const message = { text: '', card };
  await tolva.call('POST', '/__control', { do: 'say', botId, threadId, message });
  const [row] = await list();
  // The call succeeds, but an open approval is only marked as read, so the row stays in the inbox
  // tab.
  expect((await mark(row, 'done')).status).toBe(200);
  expect(await list()).toMatchObject([{ tab: 'inbox', unread: false, waitsFor: 'approval' }]);
  const answer = { requestId: 'mail', behavior: 'deny' };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, answer);
  expect(await list()).toMatchObject([{ tab: 'done' }]);
});

test('counting unread rows takes no longer when there are thousands of them', async () => {
  await tolva.ask('hello');
  wait();
  const { db } = tolva.engine;
  // Copies the one answered thread with its message, inbox row and unread mark, once for each
  // number from `from` to `to` inclusive. Every statement selects by the original thread's id, so
  // a second call does not multiply earlier copies, but its range must not overlap theirs, or ids
  // would repeat.
  const addRows = (from: number, to: number) => {
    const copies = `WITH RECURSIVE copies (n) AS
      (SELECT ${from} UNION ALL SELECT n + 1 FROM copies WHERE n < ${to})`;
    db.run(`${copies} INSERT INTO threads (id, accountId, botId, title, createdAt, updatedAt, record)
      SELECT 'thread' || n, accountId, botId, title, createdAt, updatedAt, record
        FROM threads, copies WHERE id = '${threadId}'`);
    db.run(`${copies} INSERT INTO messages (id, accountId, threadId, at, record)
      SELECT 'message' || n, messages.accountId, 'thread' || n, at, record
        FROM inbox JOIN messages ON messages.id = messageId, copies
        WHERE inbox.threadId = '${threadId}'`);
    db.run(`${copies} INSERT INTO inbox (id, accountId, botId, threadId, messageId, isDone)
      SELECT 'row' || n, accountId, botId, 'thread' || n, 'message' || n, 0
        FROM inbox, copies WHERE threadId = '${threadId}'`);
    db.run(`${copies} INSERT INTO unread (inboxId, accountId)
      SELECT 'row' || n, accountId FROM inbox, copies WHERE threadId = '${threadId}'`);
  };
  const w = workspaceOf(tolva.engine, 'local');
  const measure = () => {
    const times = Array.from({ length: 10 }, () => {
      const start = performance.now();
      // The count stops at the limit of 300 rows, though 1001 are unread at the first measurement.
      expect(countUnread(w)).toBe(300);
      return performance.now() - start;
    });
    // The fastest of ten runs is the one least disturbed by other work on the machine.
    return Math.min(...times);
  };
  addRows(1, 1000);
  const few = measure();
  addRows(1001, 30_000);
  // There are now about 30 times as many rows, 30,001 instead of 1001, so a count that read them
  // all would exceed the factor of 10.
  expect(measure()).toBeLessThan(10 * few);
});
