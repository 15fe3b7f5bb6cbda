// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Message, Routine, RoutineRun } from '../../engine/records/types';
import type { Device } from '../../engine/records/workspaceTypes';
import {
  connectedEngine,
  makeBot,
  makeEngine,
  makeMessage,
  makeThread,
  runtime,
  settle,
  textDelta,
} from './testEngine';

// Replaces just the two timeout functions. Timers wait for the test, while promises still resolve
// normally and can be awaited.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * With patch false the event brings a new message. Tests that change an existing one spread this
 * object and set patch to true.
 */
const createMessageEvent = (message: Message, threadId = 'a-main') =>
  ({ type: 'message', threadId, message, patch: false }) as const;
/**
 * The stored form of the streamed answer. A draft with the same itemId leaves selectedStream as
 * soon as this message is among the visible ones.
 */
const finished = makeMessage('m2', 2, { text: 'Hello there', itemId: 'i1', turnId: 't1' });

it('shows a streamed answer without gaps until the message is stored', async () => {
  const { engine, page, texts } = await connectedEngine();
  const shown: string[] = [];
  engine.subscribe(() => {
    const { selectedStream, selectedMessages } = engine.get();
    shown.push([...selectedMessages, ...selectedStream].map((part) => part.text).join('|'));
  });
  page.emit(runtime('turn.started'), textDelta('Hel'));
  expect(engine.get()).toMatchObject({ busy: true, liveActivity: 'Tolva is responding' });
  // Drops the states recorded while the turn began, so that the expectations below cover only the
  // text updates.
  shown.length = 0;
  for (const letter of 'lo there') page.emit(textDelta(letter));
  // Deltas wait in a buffer until the next frame, so these eight letters cause no notification at
  // all.
  expect(shown).toEqual([]);
  page.drawFrame();
  // No frame is drawn after the '!', so the events behind it must bring out the buffered text
  // first. The four expected states are the drawn frame, the flushed '!', the stored message in
  // place of the draft, and the end of the turn. In none of them is the answer missing or doubled.
  page.emit(textDelta('!'), createMessageEvent(finished), runtime('turn.completed'));
  expect(shown).toEqual(['Hello there', 'Hello there!', 'Hello there', 'Hello there']);
  expect(texts()).toEqual(['Hello there']);
  expect(engine.get()).toMatchObject({ busy: false, selectedStream: [], liveActivity: undefined });
});

it('applies a repeated event once', async () => {
  const { engine, page } = await connectedEngine();
  const first = textDelta('once');
  // The same event object arrives twice. Appending both would give 'onceonce'.
  page.emit(first, first);
  page.drawFrame();
  expect(engine.get().selectedStream[0]?.text).toBe('once');
});

it('replaces an attachment tag that is split between two text deltas', async () => {
  const { engine, page } = await connectedEngine();
  // Neither delta contains a complete tag, so the replacement has to work on the joined text and
  // not on single deltas.
  page.emit(
    textDelta('See <attached-fi'),
    textDelta('le path="/x/plan.pdf" name="plan.pdf" /> now'),
  );
  page.drawFrame();
  expect(engine.get().selectedStream[0]?.text).toBe('See ⟦📎 plan.pdf⟧ now');
  // The store keeps the raw text, because later deltas are appended to it. Only the derived
  // selectedStream contains the readable form.
  expect(engine.get().streamsSeq70['a-main']?.[0]?.text).toContain('<attached-file');
});

it('continues a running answer after a reload', async () => {
  const first = await connectedEngine();
  const thought = { streamKind: 'reasoning_text', turnId: 't1', delta: 'Let me think' };
  first.page.emit(runtime('turn.started'), runtime('content.delta', thought));
  // Announces the reload to the page. The second engine receives no reasoning delta, so the
  // thought it shows must have been kept from the first one.
  window.dispatchEvent(new Event('pagehide'));
  first.engine.stop();

  const { engine, calls, page, texts } = makeEngine(first);
  // Reasoning is derived only for a busy thread. The list must therefore report the running turn
  // before the restored thought can show, ahead of any stream event.
  calls.getBots.mockResolvedValue([makeBot('a', { isDefault: true, busy: true })]);
  engine.start();
  await settle();
  expect(engine.get().busy).toBe(true);
  expect(engine.get().liveReasoningSeq65?.text).toBe('Let me think');
  // Simulates an engine that repeats the running turn. The first delta contains the whole text so
  // far.
  page.emit(runtime('turn.started'), textDelta('Hello '));
  page.emit(
    textDelta('there'),
    createMessageEvent(finished),
    runtime('turn.completed', { turnId: 't1' }),
  );
  expect(texts()).toEqual(['Hello there']);
  expect(engine.get().selectedStream).toEqual([]);
  expect(engine.reasoningForSeq65('a-main', 't1')?.endedAt).toBeDefined();
});

it('loads the missed messages after the stream was interrupted', async () => {
  const { engine, calls, page, texts } = await connectedEngine();
  // The draft 'half' belongs to a turn whose end the stream never reports here. Only the reloaded
  // data can clear it.
  page.emit(createMessageEvent(makeMessage('m1', 1)), runtime('turn.started'), textDelta('half'));
  const messages = [makeMessage('m1', 1), makeMessage('m2', 2), makeMessage('m3', 3)];
  calls.getThread.mockResolvedValue({ messages, hasMore: false, activeLeafId: null });
  // The promise resolves to true once the missed data is in the store. The message m1 was there
  // already and must not appear twice.
  expect(await page.stream?.onSnapshotRequired()).toBe(true);
  expect(texts()).toEqual(['m1', 'm2', 'm3']);
  expect(engine.get()).toMatchObject({ busy: false, selectedStream: [] });

  // One failing request for the bot list is enough to make the result false, and the error becomes
  // visible in coreError.
  calls.getBots.mockRejectedValueOnce(new Error('gone again'));
  expect(await page.stream?.onSnapshotRequired()).toBe(false);
  expect(engine.get().coreError).toBeTruthy();
});

it('keeps a turn running that began while the bot list was loading', async () => {
  const { engine, calls, page, bots } = await connectedEngine();
  // Will hold the resolver of the pending request, so that the test decides when the list arrives.
  let answer = (_bots: typeof bots) => {};
  calls.getBots.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const refresh = engine.refreshBots();
  // The turn starts after the request went out, so the list that answers it knows nothing of this
  // turn and must not end it.
  page.emit(runtime('turn.started'), textDelta('word'));
  answer(bots);
  await refresh;
  expect(engine.get().busy).toBe(true);
  expect(engine.get().selectedStream[0]?.text).toBe('word');
});

it('keeps a turn ended that ended while the bot list was loading', async () => {
  const { engine, calls, page } = await connectedEngine();
  // Sets the flag on the bot and on its thread, because the derived busy value also reads the flag
  // of the selected thread.
  const makeOwnBot = (busy: boolean) =>
    makeBot('a', { isDefault: true, busy, tasks: [makeThread('a-main', { busy })] });
  let answer = (_bots: ReturnType<typeof makeBot>[]) => {};
  calls.getBots.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  page.emit(runtime('turn.started'));
  const refresh = engine.refreshBots();
  page.emit(runtime('turn.completed'), {
    type: 'bot',
    bot: makeOwnBot(false),
    tasksPartial: false,
  });
  // This list still describes the running turn, so the end that the stream has reported meanwhile
  // must win over it.
  answer([makeOwnBot(true)]);
  await refresh;
  expect(engine.get().busy).toBe(false);
});

it('keeps what has changed while the bot list was loading', async () => {
  const question = makeMessage('m1', 1, { text: 'May I?' });
  const listed = [makeBot('a', { isDefault: true, messages: [question] })];
  const { engine, calls, page, texts } = await connectedEngine(({ calls }) =>
    calls.getBots.mockResolvedValue(listed),
  );
  const queues = { 'a-main': [{ queueId: 'q', text: 'And then?' }] };
  let answer = (_bots: typeof listed) => {};
  calls.getBots.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const refresh = engine.refreshBots();
  // A bot with these flags must not end up in allBots, although its event arrives during the load
  // just like that of the new bot.
  const deleted = makeBot('deleted', { hidden: true, movedAway: true });
  page.emit(
    { ...createMessageEvent({ ...question, text: 'Allowed' }), patch: true },
    { type: 'queued', queues },
    { type: 'bot', bot: makeBot('new'), tasksPartial: false },
    { type: 'bot', bot: deleted, tasksPartial: false },
  );
  // The answer has the old question text, no queue and no new bot. Storing it without the changes
  // collected meanwhile would undo all of them.
  answer(listed);
  await refresh;
  expect(texts()).toEqual(['Allowed']);
  expect(engine.get().selectedQueued579).toMatchObject([{ text: 'And then?' }]);
  expect(engine.get().allBots.map(({ id }) => id)).toEqual(['a', 'new']);
});

it('keeps the changes of routines that arrive while their list is loading', async () => {
  const { engine, calls, page } = await connectedEngine();
  const makeRoutine = (id: string, enabled = true) => ({ id, enabled }) as Routine;
  const makeRun = (status: string) => ({ id: 'run', status }) as RoutineRun;
  let answer = (_list: object) => {};
  calls.getRoutines.mockReturnValue(new Promise((resolve) => (answer = resolve as never)));
  const load = engine.loadSection('routines');
  // Each event contradicts the answer below, which still lists the paused routine as enabled,
  // contains the deleted one and shows the run as running.
  page.emit(
    { type: 'routine', routine: makeRoutine('paused', false) },
    { type: 'routine.deleted', routineId: 'deleted' },
    { type: 'routine.run', run: makeRun('done') },
  );
  answer({
    routines: ['paused', 'deleted'].map((id) => makeRoutine(id)),
    runs: [makeRun('running')],
  });
  await load;
  const { routines, runs } = engine.get();
  expect({ routines, runs }).toEqual({
    routines: [makeRoutine('paused', false)],
    runs: [makeRun('done')],
  });
});

it('ignores a bot list that is older than the current one', async () => {
  const { engine, calls, bots } = await connectedEngine();
  const answers: ((list: typeof bots) => void)[] = [];
  calls.getBots.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  // Three requests overlap and are answered in the order first, third, second. The first may be
  // applied while newer ones are pending, but the second comes after the third and must be
  // dropped.
  const refreshes = [engine.refreshBots(), engine.refreshBots(), engine.refreshBots()];
  const busy = [makeBot('a', { isDefault: true, busy: true })];
  answers[0]?.(busy);
  await settle();
  expect(engine.get().busy).toBe(true);
  answers[2]?.(bots);
  await settle();
  answers[1]?.(busy);
  await Promise.all(refreshes);
  // The late second list says busy, so a true value here would mean that it had replaced the third
  // one.
  expect(engine.get().busy).toBe(false);
  expect(engine.get().bots).toHaveLength(2);
});

it('applies a changed message from its event, even over a page loaded earlier', async () => {
  const { engine, calls, page, texts } = await connectedEngine();
  page.emit(createMessageEvent(makeMessage('m2', 2, { text: 'old' })));
  const patch = (id: string) => ({
    ...createMessageEvent(makeMessage(id, 2, { text: 'new' })),
    patch: true,
  });
  // Forgets the loads made while connecting, so that the check below counts only those caused by
  // the patches.
  calls.getThread.mockClear();
  // The second patch names a message that is not loaded. It must neither be added to the page nor
  // cause the thread to load again.
  page.emit(patch('m2'), patch('not-on-this-page'));
  expect(texts()).toEqual(['new']);
  expect(calls.getThread).not.toHaveBeenCalled();

  // Stands for a page that was read before the change. The patch arrives between request and
  // answer, so it is newer than the page and has to survive it.
  const read = { messages: [makeMessage('m2', 2, { text: 'old' })], hasMore: false };
  let answer = (_page: typeof read & { activeLeafId: null }) => {};
  calls.getThread.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const load = engine.loadThread('a', 'a-main');
  page.emit(patch('m2'));
  answer({ ...read, activeLeafId: null });
  await load;
  expect(texts()).toEqual(['new']);
});

it('updates the inbox for a request and its answer, but not for a new answer text', async () => {
  const { engine, page } = await connectedEngine();
  const card = { title: 'May I?', requestId: 'r' } as Message['card'] & object;
  const updateCard = (change: object, patch = true) =>
    page.emit({
      ...createMessageEvent(makeMessage('m2', 2, { card: { ...card, ...change } })),
      patch,
    });
  // Takes the count as it is now, because connecting may have raised it already.
  const { inboxChanges } = engine.get();
  updateCard({}, false);
  updateCard({ answered: 'Allow' });
  updateCard({ answered: 'Allow', answeredText: 'Allow always' });
  // The new request counts once and its answer once. The third event changes only answeredText on
  // a card that is already answered, so the total is 2 and not 3.
  expect(engine.get().inboxChanges).toBe(inboxChanges + 2);
});

it('combines changes that arrive while a thread reloads into one more reload', async () => {
  const { calls, page } = await connectedEngine();
  calls.getThread.mockClear();
  // The reread flag makes the thread load again instead of only applying the message from the
  // event.
  const patch = { ...createMessageEvent(makeMessage('m1', 1)), patch: true, reread: true };
  page.emit(patch, patch, patch, { ...patch, threadId: 'nobody-opened-it' });
  await settle();
  // The first patch starts a load, and the two that arrive during it share one more, which gives 2
  // calls. The thread that was never opened adds none.
  expect(calls.getThread).toHaveBeenCalledTimes(2);
});

it('does not update the messages of a long thread while an answer streams', async () => {
  const { engine, calls, page } = await connectedEngine();
  const messages = Array.from({ length: 3000 }, (_, at) => makeMessage(`m${at}`, at));
  // Puts 3000 messages into the store directly, so that needless work on each frame would affect a
  // long list.
  engine.mergeThreadSeq70('a-main', messages);
  const before = engine.get();
  page.emit(runtime('turn.started'), textDelta('word'));
  for (let frame = 0; frame < 100; frame += 1) {
    page.emit(textDelta(' word'));
    page.drawFrame();
  }
  const after = engine.get();
  // The check with toBe compares identity. A new array with equal contents would fail, and it
  // would also make every reader that compares by identity update again.
  for (const part of ['selectedMessages', 'bots', 'selectedBot', 'selectedToolSteps'] as const) {
    expect(after[part]).toBe(before[part]);
  }
  // The first delta has 4 characters and each of the 100 frames adds 5, so the text has 4 + 500 =
  // 504.
  expect(after.selectedStream[0]?.text).toHaveLength(504);

  // The page repeats the last 100 messages that the store already has. Merging it must return the
  // existing list, not an equal copy.
  calls.getThread.mockResolvedValue({
    messages: messages.slice(-100),
    hasMore: true,
    activeLeafId: null,
  });
  await engine.loadThread('a', 'a-main');
  expect(engine.get().selectedMessages).toBe(before.selectedMessages);
});

const instances = [{ instanceId: 'new' }] as ProviderInstance[];
const devices = [{ id: 'new' }] as Device[];

it('loads all lists again when events were missed', async () => {
  const { engine, calls, page } = await connectedEngine();
  // The count must rise by exactly one, which tells readers of the inbox to load it again.
  const { inboxChanges } = engine.get();
  calls.getInstances.mockResolvedValue(instances as never);
  calls.getDevices.mockResolvedValue(devices as never);
  await page.stream?.onSnapshotRequired();
  await settle();
  expect(engine.get()).toMatchObject({ instances, devices, inboxChanges: inboxChanges + 1 });
});

it('keeps the newest list when an older response arrives later', async () => {
  const { engine, calls, page } = await connectedEngine();
  let answerLate = (_instances: ProviderInstance[]) => {};
  // Only the first request gets the promise that stays open. Later ones use the resolved value set
  // below.
  calls.getInstances.mockReturnValueOnce(
    new Promise((resolve) => (answerLate = resolve as never)) as never,
  );
  calls.getInstances.mockResolvedValue(instances as never);
  // Two events start two loads. The second finishes during settle, while the first still waits.
  page.emit({ type: 'other', kind: 'instances' }, { type: 'other', kind: 'instances' });
  await settle();
  // The older request now answers with an empty list, which would erase the newer one if the order
  // of requests were not respected.
  answerLate([]);
  await settle();
  expect(engine.get().instances).toEqual(instances);
});
