// @vitest-environment jsdom
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { hashPersonLabel } from '../../shell/engineState/session/personalStorage';
import { makeBot, memoryStorage } from '../../shell/engineState/testEngine';
import type { EngineState, EngineValues } from '../../shell/engineState/types';
import { createOutbox, type OutboxController } from './createOutbox';
import { openOutboxDatabase } from './database';
import { OutboxStore } from './OutboxStore';

/**
 * Gives each test its own database name, so messages left by one test do not show up in the next.
 */
let number = 0;
/**
 * Pages opened within one test share this database name and storage, which makes them tabs of the
 * same device.
 */
let device: { name: string; storage: ReturnType<typeof memoryStorage> };
let ends: (() => void)[];

beforeEach(() => {
  number += 1;
  device = { name: `outbox ${number}`, storage: memoryStorage() };
  ends = [];
});
afterEach(() => {
  // Also stops pages that a test has already closed, so stopping an outbox twice must do no harm.
  for (const end of ends) end();
});

const person = (id: string, label: string) => ({
  kind: 'session' as const,
  id,
  label,
  scopes: [],
  expiresAt: 0,
});

/**
 * Later sessions of the same person use other ids, such as 's3', with the same label. Messages
 * have to come back to her across sessions.
 */
const anna = person('s1', 'anna');

/** Opens a page of the same device, with a simulated engine. */
function openPage(values: Partial<EngineValues> = {}) {
  const listeners = new Set<() => void>();
  // Filled only by a send that succeeds. A mocked rejection replaces the function body, so its
  // text does not appear here.
  const arrived: string[] = [];
  const sendFollowUp579 = vi.fn(async (_bot: string, threadId: string, text: string) => {
    arrived.push(text);
    return { ok: true, threadId };
  });
  let state = {
    authPhase: 'connected',
    livePhase: 'open',
    liveRetry: 0,
    session: anna,
    allBots: [],
    threadsSeq70: {},
    ...values,
  } as EngineValues;
  const engine = {
    get: () => state,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    api: mockEngineCalls(new EngineClient(), { sendFollowUp579 }),
    loadThread: async () => true,
    mergeThreadSeq70: () => {},
  } as unknown as EngineState;
  const outbox = createOutbox({
    engine,
    openStore: () => OutboxStore.open(device.name),
    storage: device.storage,
    isLoopback: true,
    isBrowserOnline: () => false,
    now: Date.now,
    // Runs the work at once, so the pages of a test do not lock each other out.
    lock: (work) => work(),
  });
  const end = outbox.start();
  ends.push(end);
  // Replaces the state before it calls the listeners, so they read the new values. The set is
  // copied first because a listener may unsubscribe while it runs.
  const updateEngine = (change: Partial<EngineValues>) => {
    state = { ...state, ...change };
    for (const listener of [...listeners]) listener();
  };
  return { outbox, arrived, sendFollowUp579, updateEngine, close: end };
}

const away = { authPhase: 'offline', livePhase: 'offline' } as const;
/**
 * The text doubles as the send id, so two calls with the same text describe the same message.
 */
const message = (text: string) => ({ sendId: text, botId: 'a', threadId: 'a-main', text });
const texts = (outbox: OutboxController) => outbox.get().items.map(({ text }) => text);
const waitUntilReady = ({ outbox }: { outbox: OutboxController }) =>
  vi.waitFor(() => expect(outbox.get().ready).toBe(true));

it('sends messages written offline after the next start, in order and only once', async () => {
  const first = openPage(away);
  await first.outbox.enqueue(message('one'));
  await first.outbox.enqueue(message('two'));
  // Repeats the send id 'two'. The store returns the message that it already has, so the count
  // below is 2 and not 3.
  await first.outbox.enqueue(message('two'));
  expect(first.outbox.get()).toMatchObject({ offline: true, queuedCount: 2 });
  first.close();

  const next = openPage(away);
  await waitUntilReady(next);
  expect(texts(next.outbox)).toEqual(['one', 'two']);
  // The live connection is still opening here. Being signed in to the engine has to be enough for
  // sending to start.
  next.updateEngine({ authPhase: 'connected', livePhase: 'opening' });
  await vi.waitFor(() => expect(next.arrived).toEqual(['one', 'two']));
  await vi.waitFor(() => expect(next.outbox.get()).toMatchObject({ offline: false, items: [] }));
});

it('takes over messages that a closed page was still sending, ahead of newer ones', async () => {
  const first = openPage();
  await waitUntilReady(first);
  expect(first.outbox.saveInFlight(message('under way'))).toBe(true);
  first.outbox.saveInFlight(message('arrived'));
  // An acknowledged message is no longer in flight, so the next page must not take it over and
  // send it again.
  await first.outbox.acknowledge(['arrived']);
  first.close();

  const next = openPage(away);
  // Enqueued without waiting for the page to be ready, so it competes with the takeover. The older
  // message must still come first.
  await next.outbox.enqueue(message('newer'));
  expect(texts(next.outbox)).toEqual(['under way', 'newer']);
});

it('sends what a closed tab has left, in order, if another tab stays open', async () => {
  const open = openPage(away);
  await waitUntilReady(open);
  const closed = openPage(away);
  await waitUntilReady(closed);
  await closed.outbox.enqueue(message('one'));
  await closed.outbox.enqueue(message('two'));
  // The open tab has to notice messages that another tab stored, without a restart.
  await vi.waitFor(() => expect(texts(open.outbox)).toEqual(['one', 'two']));
  closed.outbox.saveInFlight(message('under way'));
  // Both pages live in the same jsdom window, so the open one receives this event too.
  window.dispatchEvent(new Event('pagehide'));
  closed.close();
  await vi.waitFor(() => expect(texts(open.outbox)).toEqual(['one', 'two', 'under way']));
  open.updateEngine({ authPhase: 'connected', livePhase: 'open' });
  await vi.waitFor(() => expect(open.arrived).toEqual(['one', 'two', 'under way']));
  // Shows that the open tab did the sending and that the closed one did not send in parallel.
  expect(closed.arrived).toEqual([]);
});

it('does not queue messages that the page itself is still sending', async () => {
  const page = openPage();
  // Saved before the page is ready, so the takeover at the start already finds it. It must not
  // treat the page's own message as left over.
  page.outbox.saveInFlight(message('just written'));
  await waitUntilReady(page);
  expect(texts(page.outbox)).toEqual([]);
});

it('finishes storing a message when the page stops the outbox meanwhile', async () => {
  const first = openPage(away);
  await waitUntilReady(first);
  first.outbox.saveInFlight(message('one'));
  // Not awaited on purpose: the page closes while the write is still under way.
  const stored = first.outbox.enqueue(message('one'));
  first.close();
  await expect(stored).resolves.toMatchObject({ text: 'one' });
  // Storing must work even after the outbox has been stopped, or a message written at that moment
  // would be lost.
  await first.outbox.enqueue(message('two'));

  const next = openPage(away);
  await waitUntilReady(next);
  expect(texts(next.outbox)).toEqual(['one', 'two']);
});

it('becomes ready only after taking over unfinished messages of the previous page', async () => {
  const first = openPage(away);
  first.outbox.saveInFlight(message('under way'));
  first.close();
  const next = openPage({ ...away, session: person('s1', 'anna') });
  const seen: string[][] = [];
  // Records the list at each notification that arrives while the outbox is ready. An empty first
  // entry would mean that it became ready before the takeover was done.
  next.outbox.subscribe(() => next.outbox.get().ready && seen.push(texts(next.outbox)));
  await waitUntilReady(next);
  expect(seen[0]).toEqual(['under way']);
});

it('retries immediately when the engine is reachable again', async () => {
  const page = openPage();
  await waitUntilReady(page);
  // Only the next send fails. Later ones use the normal function again and reach `arrived`.
  page.sendFollowUp579.mockRejectedValueOnce(new EngineError('gone', 0));
  await page.outbox.enqueue(message('one'));
  await vi.waitFor(() => expect(page.outbox.get().offline).toBe(true));
  // The phase has to leave 'open' and return, because the retry is triggered by the change.
  page.updateEngine({ livePhase: 'retrying' });
  page.updateEngine({ livePhase: 'open' });
  expect(page.outbox.get().offline).toBe(false);
  // Waits at most 500 ms, so a retry that sat out a longer delay would fail the test.
  await vi.waitFor(() => expect(page.arrived).toEqual(['one']), 500);
});

it('neither shows nor sends the messages of another account', async () => {
  const first = openPage(away);
  await first.outbox.enqueue(message('from anna'));
  first.close();

  const other = openPage({ session: person('s2', 'boris') });
  await waitUntilReady(other);
  expect(texts(other.outbox)).toEqual([]);
  // Even a forced flush must leave the other account's message alone.
  await other.outbox.flush(true);
  expect(other.arrived).toEqual([]);
  other.close();

  const back = openPage({ session: person('s3', 'anna') });
  await vi.waitFor(() => expect(back.arrived).toEqual(['from anna']));
});

it('keeps the messages of a signed-out user and hides them from other accounts', async () => {
  const page = openPage();
  await waitUntilReady(page);
  // Goes offline first, so the message stays in the queue instead of being sent at once.
  page.updateEngine(away);
  await page.outbox.enqueue(message('private'));
  page.outbox.saveInFlight(message('under way'));
  page.updateEngine({ session: null });
  await page.outbox.hideAfterSignOut();
  expect(texts(page.outbox)).toEqual([]);
  page.close();

  // Signs in another person on the same device, where the stored messages still exist but must
  // stay hidden.
  const other = openPage({ ...away, session: person('s2', 'boris') });
  await waitUntilReady(other);
  expect(texts(other.outbox)).toEqual([]);
  other.close();
  const back = openPage({ session: person('s3', 'anna') });
  await vi.waitFor(() => expect(back.arrived).toEqual(['private', 'under way']));
});

it.each([
  ['the author is signed out', null],
  ['another user is signed in', person('s2', 'boris')],
])('keeps a failed message for its author when %s', async (_, session) => {
  const page = openPage();
  await waitUntilReady(page);
  page.outbox.saveInFlight(message('private'));
  await page.outbox.hideAfterSignOut();
  page.updateEngine({ ...away, session });
  // The message was saved in flight under anna but is queued only after the session has changed.
  // It must still belong to her and not to whoever is signed in now.
  await page.outbox.enqueue(message('private'));
  page.updateEngine({ session: person('s3', 'boris') });
  await page.outbox.flush();
  expect(texts(page.outbox)).toEqual([]);

  page.updateEngine({ session: person('s4', 'anna') });
  await vi.waitFor(() => expect(texts(page.outbox)).toEqual(['private']));
});

// The last row uses a label that several people on one browser can share, so it does not prove who
// wrote the message. Such a message must not be sent without a decision by the user.
it.each([
  ['the account ID', 'anna', true],
  ['the hash of the account ID', hashPersonLabel('anna'), true],
  ['the shared label of the browser', hashPersonLabel('Tolva · Chrome · Linux'), false],
])(
  'finds the stored messages of an account that are saved under %s',
  async (_, accountId, isSent) => {
    const store = await OutboxStore.open(device.name);
    // Writes to the store directly, to control which account id is saved with the message.
    await store.enqueue({ ...message('from anna'), accountId });
    store.close();
    const other = openPage({ session: person('s2', 'boris'), allBots: [makeBot('b')] });
    await waitUntilReady(other);
    expect(texts(other.outbox)).toEqual([]);
    other.close();

    // This session has a `person` value besides the label, yet messages saved under the label or
    // its hash must still be found.
    const back = openPage({ session: { ...anna, person: 'id of anna' }, allBots: [makeBot('a')] });
    if (!isSent) {
      await vi.waitFor(() => expect(back.outbox.get().items[0]?.status).toBe('failed'));
      // A forced flush does not pick up the failed message. Only an explicit retry() of that item
      // sends it.
      await back.outbox.flush(true);
      expect(back.arrived).toEqual([]);
      await back.outbox.retry(back.outbox.get().items[0]?.id ?? 0);
    }
    await vi.waitFor(() => expect(back.arrived).toEqual(['from anna']));
  },
);

// Both refusals leave the message failed with nothing pending. The code alone decides whether it
// still counts as queued.
it.each([
  ['ERR_LEASE_EXPIRED_READONLY', 0],
  ['ERR_GRANT_PAUSED', 1],
])('counts a message that was refused with %s as waiting: %i', async (code, count) => {
  const page = openPage();
  await waitUntilReady(page);
  // Rejects each send, so the flush below cannot succeed by trying again.
  page.sendFollowUp579.mockRejectedValue(new EngineError('', 409, code));
  await page.outbox.enqueue(message('one'));
  await page.outbox.flush();
  expect(page.outbox.get()).toMatchObject({
    items: [{ text: 'one', status: 'failed' }],
    queuedCount: count,
    pendingCount: 0,
  });
});

it('cancels a failed message, but not one that is being sent', async () => {
  const page = openPage(away);
  const { id } = await page.outbox.enqueue(message('one'));
  // A second connection to the same database changes the item without going through the outbox.
  const store = await OutboxStore.open(device.name);
  // The store ignores the `sendId` and `id` given here, so the item can still be found as 'one'
  // below.
  await store.patch(id, { status: 'sending', sendId: 'other', id: 7 });
  await page.outbox.cancel(id);
  expect(await store.getBySendId('one')).toMatchObject({ id, status: 'sending' });
  await store.patch(id, { status: 'failed' });
  await page.outbox.cancel(id);
  expect(await store.list()).toEqual([]);
  store.close();
});

it('reports an error when the device cannot store anything', async () => {
  // Has to happen before the page opens, because the outbox opens its database from there.
  vi.stubGlobal('indexedDB', undefined);
  const page = openPage(away);
  // The outbox becomes ready despite the error, so code that waits for it does not hang.
  await vi.waitFor(() =>
    expect(page.outbox.get()).toMatchObject({ storeError: true, ready: true }),
  );
  // Rejecting tells the caller that the message was not stored, so its text is not lost silently.
  await expect(page.outbox.enqueue(message('one'))).rejects.toThrow('IndexedDB is not available');
});

it('creates all database stores that the phone app needs', async () => {
  const database = await openOutboxDatabase(device.name);
  // IndexedDB lists store names in sorted order, so this does not depend on the order in which
  // they were created.
  expect([...database.objectStoreNames]).toEqual(['drafts', 'outbox', 'queue']);
  database.close();
});
