// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { Message, Thread } from '../../../engine/records/types';
import {
  connectedEngine,
  makeBot,
  makeEngine,
  makeMessage,
  makeThread,
  settle,
} from '../testEngine';
import { secondPaneKey } from './openThreadStorage';

/**
 * Builds a response of `getThread`. There are no earlier messages unless a test asks for them.
 */
const pageOf = (messages: Message[], hasMore = false) => ({
  messages,
  hasMore,
  activeLeafId: null,
});

// Two loads of one thread overlap, and the second one is answered first.
it('applies only the response to the latest load of a thread', async () => {
  const { engine, calls, texts } = await connectedEngine();
  // Collects the resolvers in the order of the calls, so the test decides which request is
  // answered when.
  const answers: ((page: ReturnType<typeof pageOf>) => void)[] = [];
  calls.getThread.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const loads = [engine.loadThread('a', 'a-main'), engine.reloadThreadSeq81('a', 'a-main')];
  answers[1]?.(pageOf([makeMessage('new', 1)]));
  answers[0]?.(pageOf([makeMessage('old', 1)]));
  // The overtaken load also resolves to true: it did not fail, its page was just not used.
  expect(await Promise.all(loads)).toEqual([true, true]);
  expect(texts()).toEqual(['new']);
  // The arguments are the thread, whether its bot is the default one, the message to load before,
  // and whether the load is forced. Only the reload forces it.
  expect(calls.getThread.mock.lastCall).toEqual(['a-main', true, undefined, true]);
});

it('clears the error when a thread loads again', async () => {
  const { engine, calls } = await connectedEngine();
  // Fails a single time, so the second load gets the usual response.
  calls.getThread.mockRejectedValueOnce(new Error('no connection'));
  expect(await engine.loadThread('a', 'a-main')).toBe(false);
  expect(engine.get().coreError).toBeTruthy();
  expect(await engine.loadThread('a', 'a-main')).toBe(true);
  // The error goes away because the same thread that caused it has loaded.
  expect(engine.get().coreError).toBeNull();
});

it('marks a thread as loading until its messages have arrived', async () => {
  const { engine } = await connectedEngine();
  engine.selectThread('a', 'a-2');
  // Read before anything is awaited, while the request is still open.
  expect(engine.get().selectedLoading).toBe(true);
  await settle();
  expect(engine.get().selectedLoading).toBe(false);
});

it('selects the open thread again without reloading it', async () => {
  const { engine, calls } = await connectedEngine();
  engine.selectThread('a', 'a-2');
  await settle();
  const { selection } = engine.get();
  // Counted after the first selection has settled, so that any further read must come from the
  // second one.
  const reads = calls.getThread.mock.calls.length;
  engine.selectThread('a', 'a-2');
  await settle();
  expect(engine.get().selection).toEqual(selection);
  // The content is equal but the object is new. That change is what brings a covered chat back
  // into view.
  expect(engine.get().selection).not.toBe(selection);
  expect(calls.getThread).toHaveBeenCalledTimes(reads);
});

it('after a reload, opens the last thread of the tab if it still exists', async () => {
  const { engine, outside } = await connectedEngine();
  engine.selectThread('b', 'b-2');
  // Starts a second engine on the same storage, as a reloaded tab would. By default it gets the
  // same bots as the first engine.
  const reload = async (bots = engine.get().allBots) => {
    const test = makeEngine(outside);
    test.calls.getBots.mockResolvedValue(bots);
    test.engine.start();
    await settle();
    const { selection } = test.engine.get();
    // A set, because the number of reads doesn't matter here, only that no thread other than the
    // open one was loaded.
    const loaded = new Set(test.calls.getThread.mock.calls.map(([id]) => id));
    expect([...loaded]).toEqual([selection?.threadId]);
    return selection;
  };
  expect(await reload()).toEqual({ botId: 'b', threadId: 'b-2' });
  // Bot `b` is gone now, so the stored selection leads nowhere and the default bot opens instead.
  expect(await reload([makeBot('a', { isDefault: true })])).toMatchObject({ botId: 'a' });
});

it('restores open threads that are missing in the bot list, unless they are archived', async () => {
  const { engine, outside } = await connectedEngine();
  engine.selectThread('b', 'b-2');
  // The tab has stored `b-2` through the selection. The thread of the second pane is written by
  // hand, under the key that is read at the start.
  outside.device.write(secondPaneKey, JSON.stringify({ botId: 'a', threadId: 'a-2' }));
  const reload = async (values: Partial<Thread>) => {
    const test = makeEngine(outside);
    // Neither bot lists the stored threads, so their data has to come from `getThreadMetadata`.
    test.calls.getBots.mockResolvedValue([makeBot('a', { isDefault: true }), makeBot('b')]);
    test.calls.getThreadMetadata.mockImplementation(async (_botId, id) => makeThread(id, values));
    test.engine.start();
    await settle();
    return test;
  };
  const { engine: next, calls } = await reload({ title: 'Letters' });
  // The tab's thread `b-2` is selected, and `a-2` from the second pane is added to its own bot.
  expect(next.get().selectedTask?.title).toBe('Letters');
  expect(next.get().bots[0]?.tasks).toMatchObject([{ threadId: 'a-2' }]);

  // The same tab opens its last thread again, unless the thread was archived meanwhile.
  next.selectThread('a', 'a-main');
  await next.refreshBots();
  expect(next.get().bots[1]?.tasks).toMatchObject([{ threadId: 'b-2', title: 'Letters' }]);
  // From here on the engine reports the thread as archived. The next refresh must take that over
  // instead of keeping the earlier metadata.
  calls.getThreadMetadata.mockImplementation(async (_, id) => makeThread(id, { archivedAt: 5 }));
  await next.refreshBots();
  expect(next.get().bots[1]?.tasks).toMatchObject([{ threadId: 'b-2', archivedAt: 5 }]);

  // Stores `b-2` as the thread of the tab once more. Otherwise the next start would open `a-main`
  // anyway and prove nothing.
  next.selectThread('b', 'b-2');
  const { engine: last } = await reload({ archivedAt: 5 });
  expect(last.get().selection?.threadId).toBe('a-main');
});

it('loads the title of an opened thread that is not listed', async () => {
  const { engine, calls } = await connectedEngine();
  // `b-9` is in no bot's thread list, so the title can only come from this response.
  calls.getThreadMetadata.mockResolvedValue(makeThread('b-9', { title: 'Letters' }));
  engine.selectThread('b', 'b-9');
  await settle();
  expect(engine.get().selectedTask?.title).toBe('Letters');
});

it('loads earlier messages page by page up to the first one', async () => {
  const { engine, calls, texts } = await connectedEngine();
  // The cache starts with `m5` alone and the hint that there is more before it.
  calls.getThread.mockResolvedValueOnce(pageOf([makeMessage('m5', 5)], true));
  await engine.loadThread('a', 'a-main');
  expect(engine.get().selectedHasEarlier).toBe(true);
  calls.getThread.mockResolvedValueOnce(pageOf([makeMessage('m3', 3), makeMessage('m4', 4)], true));
  // Both calls come before the first response. The second one gets the promise of the first, so
  // the single prepared page serves both.
  const both = [engine.loadEarlier('a', 'a-main'), engine.loadEarlier('a', 'a-main')];
  expect(await Promise.all(both)).toEqual([true, true]);
  calls.getThread.mockResolvedValueOnce(pageOf([makeMessage('m1', 1)]));
  // The last page reports that nothing precedes it, which makes the result false.
  expect(await engine.loadEarlier('a', 'a-main')).toBe(false);
  // The third argument is the oldest message known at the time: `m5` at first, then `m3`, once
  // `m3` and `m4` stand before it.
  expect(calls.getThread.mock.calls.slice(-2).map((call) => call[2])).toEqual(['m5', 'm3']);
  expect(texts()).toEqual(['m1', 'm3', 'm4', 'm5']);
  expect(engine.get().selectedHasEarlier).toBe(false);
});

it('removes threads from memory that were opened long ago', async () => {
  const { engine } = await connectedEngine();
  for (let number = 0; number < 30; number += 1) {
    engine.selectThread('b', `t${number}`);
    // Puts a message into each thread at once, so that all of them take up memory before the loads
    // finish.
    engine.mergeThreadSeq70(`t${number}`, [makeMessage('m', 1)]);
  }
  await settle();
  const kept = Object.keys(engine.get().threadsSeq70);
  // The newest threads stay and the early ones go. `t9` is left out of the checks, as are the
  // other threads between those named.
  expect(kept).toContain('t29');
  expect(kept).toContain('t10');
  expect(kept).not.toContain('t8');
  // `a-main` stays although 30 other threads were opened after it.
  expect(kept).toContain('a-main');
});

it('opens another bot when the open bot is archived', async () => {
  const { engine, calls, page } = await connectedEngine();
  // `hidden` is what marks a bot as archived.
  const archived = makeBot('a', { isDefault: true, hidden: true });
  page.emit({ type: 'bot', bot: archived, tasksPartial: false });
  expect(engine.get().selection).toEqual({ botId: 'b', threadId: 'b-main' });
  // `b` is not the default bot, and opening its thread is an ordinary load, so both flags are
  // false.
  expect(calls.getThread).toHaveBeenLastCalledWith('b-main', false, undefined, false);
});

it('does not open search results of an archived bot', async () => {
  const { engine, page } = await connectedEngine();
  page.emit({ type: 'bot', bot: makeBot('b', { hidden: true }), tasksPartial: false });
  const hit = { botId: 'b', threadId: 'b-main', type: 'message' } as const;
  // The refusal shows in the result, and the selection stays where it was.
  expect(await engine.openSearchResult(hit)).toBe(false);
  expect(engine.get().selection?.threadId).toBe('a-main');
});

// Each row holds the search result, the metadata that the engine returns for it, whether it opens,
// and the thread that is open afterwards. A result of type `bot` leads to the main thread,
// whatever thread it names. An archived thread is refused, but an archived run of a routine is
// not.
it.each([
  ['a listed thread', { botId: 'b', threadId: 'b-2', type: 'message' }, null, true, 'b-2'],
  ['the main thread of a bot', { botId: 'b', threadId: 'b-2', type: 'bot' }, null, true, 'b-main'],
  [
    'a thread that is not in the list',
    { botId: 'b', threadId: 'b-9', type: 'thread' },
    {},
    true,
    'b-9',
  ],
  [
    'not an archived thread',
    { botId: 'b', threadId: 'b-9', type: 'thread' },
    { archivedAt: 5 },
    false,
    'a-main',
  ],
  [
    'an archived run of a routine',
    { botId: 'b', threadId: 'b-9', type: 'message' },
    { archivedAt: 5, automation: true },
    true,
    'b-9',
  ],
  [
    'not a thread of an unknown bot',
    { botId: 'x', threadId: 'x', type: 'thread' },
    null,
    false,
    'a-main',
  ],
] as const)('opens a search result: %s', async (_, hit, metadata, result, threadId) => {
  const { engine, calls } = await connectedEngine();
  calls.getThreadMetadata.mockResolvedValue(metadata);
  expect(await engine.openSearchResult(hit)).toBe(result);
  expect(engine.get().selection?.threadId).toBe(threadId);
  // Of these rows, only the unlisted thread `b-9` needs activation, and only if it really opens.
  // Listed threads open without it.
  expect(calls.activateThread).toHaveBeenCalledTimes(hit.threadId === 'b-9' && result ? 1 : 0);
});

// The list gives the order in which the activations are answered, not the order of opening,
// followed by a thread that is selected in between, if any.
it.each([
  ['another thread is opened meanwhile', ['b-8'], 'b-2', 'b-2'],
  ['two are opened', ['b-8', 'b-9'], null, 'b-9'],
  ['two are opened and load in reverse order', ['b-9', 'b-8'], null, 'b-9'],
])(
  'keeps the last opened thread if unlisted threads load slowly: %s',
  async (_, ids, other, openId) => {
    const { engine, calls } = await connectedEngine();
    const answers = new Map<string, () => void>();
    calls.getThreadMetadata.mockImplementation(async (_botId, threadId) => makeThread(threadId));
    // Keeps each activation pending until the test resolves it by its thread id.
    calls.activateThread.mockImplementation(
      (_botId, threadId) => new Promise<void>((resolve) => answers.set(threadId, resolve)),
    );
    // Sorting makes `b-8` open first and `b-9` last in each row. In the third row `b-9` is
    // answered first, and the late answer for `b-8` must not take its place.
    const opened = ids
      .toSorted()
      .map((threadId) => engine.openSearchResult({ botId: 'b', threadId, type: 'thread' }));
    // Lets the calls get as far as the activation. Before that, `answers` has no resolvers to
    // call.
    await settle();
    if (other) engine.selectThread('b', other);
    for (const id of ids) {
      answers.get(id)?.();
      await settle();
    }
    // An opening that was overtaken still counts as successful.
    expect(await Promise.all(opened)).toEqual(ids.map(() => true));
    expect(engine.get().selection?.threadId).toBe(openId);
  },
);

it('keeps an unlisted thread open when the bots are refreshed, until it is archived', async () => {
  const { engine, calls, page } = await connectedEngine();
  calls.getThreadMetadata.mockResolvedValue(makeThread('b-9', { importedFrom: 'Claude' }));
  await engine.openSearchResult({ botId: 'b', threadId: 'b-9', type: 'thread' });
  await engine.refreshBots();
  // Neither the refreshed list nor this full update contains `b-9`. The open thread must survive
  // both with its metadata.
  page.emit({ type: 'bot', bot: makeBot('b'), tasksPartial: false });
  expect(engine.get().selectedTask?.importedFrom).toBe('Claude');

  // Now an update does name the thread, as archived, and the selection falls back to `a-main`.
  const tasks = [makeThread('b-9', { archivedAt: 5 })];
  page.emit({ type: 'bot', bot: makeBot('b', { tasks }), tasksPartial: true });
  await engine.refreshBots();
  expect(engine.get().selection?.threadId).toBe('a-main');
});

it('restores an archived thread that is opened from the search', async () => {
  const { engine, calls, page } = await connectedEngine();
  // `b-2` is known to its bot but archived, so unlike an active listed thread it has to be
  // activated when it opens.
  const tasks = [makeThread('b-2', { archivedAt: 5 })];
  page.emit({ type: 'bot', bot: makeBot('b', { tasks }), tasksPartial: true });
  calls.getThreadMetadata.mockResolvedValue({ archivedAt: 5, importedFrom: 'Claude' });
  await engine.openSearchResult({ botId: 'b', threadId: 'b-2', type: 'thread' });
  expect(calls.activateThread).toHaveBeenCalledOnce();
});

it('keeps the newest status of the computers when an older response arrives later', async () => {
  const { engine, calls } = await connectedEngine();
  // Holds one resolver per request, so that the second request can be answered before the first.
  const answers: ((name: string) => void)[] = [];
  calls.getComputerRows.mockImplementation(
    () =>
      new Promise((resolve) =>
        answers.push((name) => resolve({ now: null, rows: [{ botId: 'a', name }] } as never)),
      ),
  );
  const refreshes = [engine.refreshSurfaceStatus(), engine.refreshSurfaceStatus()];
  answers[1]?.('new');
  // Waits until the newer status is stored. Only then does the older response arrive, and it must
  // be dropped.
  await refreshes[1];
  answers[0]?.('old');
  await refreshes[0];
  expect(engine.get().surfaceStatus?.computers).toMatchObject([{ name: 'new' }]);
});

it('records the error of a section that fails to load, and clears it after a reload', async () => {
  const { engine, calls } = await connectedEngine();
  // Only the first request fails; the second one succeeds and removes the entry.
  calls.getDevices.mockRejectedValueOnce(new Error('no'));
  await engine.loadSection('devices');
  expect(engine.get().sectionErrors).toHaveProperty('devices');
  await engine.loadSection('devices');
  expect(engine.get().sectionErrors).toEqual({});
  // A refresh that fails in part still stores a status: the configuration stays null with an error
  // text beside it.
  expect(await engine.refreshSurfaceStatus()).toBe(false);
  expect(engine.get().surfaceStatus).toMatchObject({ config: null, browserReady: false });
  expect(engine.get().surfaceStatus?.configError).toBeTruthy();
});
