/*
 * Builds a real engine state inside surroundings that the test controls, along with factories for
 * the records it handles. `makeEngine` passes mocked requests, memory storage and a hand-driven
 * event stream to `createEngineState`, and `connectedEngine` also starts it and waits for the
 * first data. Importing the module waits until the deferred code is loaded, so tests meet no delay
 * from it later.
 */
import { vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { describeError } from '../../engine/describeError';
import type { DeviceStorage } from '../../engine/deviceStorage';
import type {
  Bot,
  Message,
  RuntimeEvent,
  Session,
  StreamFrame,
  Thread,
} from '../../engine/records/types';
import type { EventStreamHandlers } from '../../engine/stream/openEventStream';
import { createEngineState } from './createEngineState';
import type { DeferredEnvironment, EngineEnvironment } from './environment';
import { loadDeferredEngineState } from './lazyEngineState';
import { restoreOfflineBots } from './offline/offlineContext';

/**
 * Uses the offline restore to fill in the fields of a bot, so a test names only the values it
 * cares about. `makeBot('a')` gets the main thread `a-main`, which is also the default thread of
 * the events made by `runtime`.
 */
export function makeBot(id: string, values: Partial<Bot> = {}): Bot {
  const [bot] = restoreOfflineBots({
    v: 1,
    paired: true,
    savedAt: 0,
    bots: [{ id, name: id, isDefault: false, threadId: `${id}-main`, threads: [] }],
    selection: { botId: id, threadId: `${id}-main`, threadTitle: '' },
  });
  if (!bot) throw new Error('no bot');
  return { ...bot, hasMore: false, ...values };
}

export const makeThread = (threadId: string, values: Partial<Bot['tasks'][number]> = {}) => ({
  threadId,
  title: threadId,
  createdAt: 0,
  busy: false,
  ...values,
});

export const makeMessage = (id: string, at: number, values: Partial<Message> = {}): Message => ({
  id,
  role: 'bot',
  kind: 'text',
  text: id,
  at,
  ...values,
});

/**
 * Each call has a map of its own, so two engines share entries only if they are given the same
 * storage. Writing always reports success here; a test of blocked storage needs another object.
 */
export function memoryStorage(): DeviceStorage {
  const entries = new Map<string, string>();
  return {
    read: (key) => entries.get(key) ?? null,
    write: (key, value) => {
      entries.set(key, value);
      return true;
    },
    remove: (key) => entries.delete(key),
  };
}

export const session: Session = {
  kind: 'session',
  id: 's1',
  label: 'Laptop',
  scopes: [],
  expiresAt: 0,
};

/** Waits until all resolved promises have been handled. */
export async function settle(): Promise<void> {
  // Each turn lets the promise callbacks that are already queued run, so a chain of several awaits
  // moves on step by step. Timers are not advanced, and a chain much longer than 30 steps would
  // still be pending afterwards.
  for (let turn = 0; turn < 30; turn += 1) await Promise.resolve();
}

/**
 * The counter is shared by the whole module, so events get different ids even across tests, unless
 * a test passes its own `eventId`.
 */
let eventNumber = 0;
export const runtime = (type: string, values: Partial<RuntimeEvent> = {}): StreamFrame => {
  eventNumber += 1;
  const event = { eventId: `e${eventNumber}`, type, threadId: 'a-main', startedAt: 1, ...values };
  return { type: 'runtime', event };
};

/**
 * The turn and item ids are fixed by default, so several deltas in a row belong to the same text.
 * Override `itemId` to begin another one.
 */
export const textDelta = (delta: string, values: Partial<RuntimeEvent> = {}): StreamFrame =>
  runtime('content.delta', {
    streamKind: 'assistant_text',
    turnId: 't1',
    itemId: 'i1',
    delta,
    ...values,
  });

// Loads the deferred code in advance, because the tests need it from the start.
await Promise.all([loadDeferredEngineState(), describeError(null)]);

/** An engine state whose engine, event stream, storage and animation frames the test controls. */
export function makeEngine({ device, tab } = { device: memoryStorage(), tab: memoryStorage() }) {
  const bots = [
    makeBot('a', { isDefault: true, tasks: [makeThread('a-2')] }),
    makeBot('b', { tasks: [makeThread('b-2')] }),
  ];
  // The mocks with a body answer the requests with mostly empty data. Those without one return
  // undefined until a test gives them an answer.
  const calls = {
    getSession: vi.fn(async () => session as Session),
    logout: vi.fn(async () => ({})),
    getBots: vi.fn(async () => bots),
    getThread: vi.fn(async (_threadId: string, _isDefault?: boolean, _before?: string) => ({
      messages: [] as Message[],
      hasMore: false,
      activeLeafId: null as string | null,
    })),
    getRoutines: vi.fn(async () => ({ routines: [], runs: [] })),
    getInstances: vi.fn(async () => []),
    getDevices: vi.fn(async () => []),
    getConnections: vi.fn(async () => []),
    getConfig: vi.fn(async () => {
      // The engine state therefore runs without a configuration unless a test replaces this
      // answer.
      throw new Error('no configuration here');
    }),
    getComputerRows: vi.fn(async () => ({ now: null, rows: [] })),
    sendMessage: vi.fn(),
    sendFollowUp579: vi.fn(),
    interrupt579: vi.fn(async () => ({ ok: true, status: 200 })),
    steerQueued579: vi.fn(),
    cancelQueued579: vi.fn(),
    editMessageSeq65: vi.fn(),
    switchBranchSeq65: vi.fn(),
    forkFromMessageSeq65: vi.fn(),
    createThread: vi.fn(),
    getThreadMetadata: vi.fn(
      async (_botId: string, _threadId: string): Promise<Partial<Thread> | null> => null,
    ),
    activateThread: vi.fn(),
  };
  // The environment below reads these fields at the moment of each call. A test can therefore
  // change `now` or `isDeviceOffline` after the engine has been created.
  const page = {
    loseAuth: (_path: string): void => {},
    stream: null as EventStreamHandlers | null,
    streams: 0,
    now: 1_000_000,
    frames: [] as (() => void)[],
    isDeviceOffline: false,
    clearPendingInvite: vi.fn(),
    cloudLogout: vi.fn(async () => ({ ok: true, status: 200 })),
    reconnect: vi.fn(),
    /** Sends frames through the event stream. */
    emit: (...frames: StreamFrame[]) => {
      for (const frame of frames) page.stream?.onFrame(frame);
    },
    drawFrame: () => {
      // `splice(0)` empties the queue before the first callback runs. A frame requested by a
      // callback therefore waits for the next `drawFrame`, and the loop cannot run forever.
      for (const call of page.frames.splice(0)) call();
    },
  };
  const outside: EngineEnvironment & DeferredEnvironment = {
    device,
    tab,
    createClient: (onAuthLost) => {
      page.loseAuth = onAuthLost;
      return mockEngineCalls(new EngineClient(onAuthLost), calls);
    },
    openStream: (handlers) => {
      page.stream = handlers;
      page.streams += 1;
      // The stream opens and asks for a snapshot at once, before the caller has received the stop
      // function.
      handlers.onPhase('open');
      void handlers.onSnapshotRequired();
      const stop = () => {
        // Without handlers, `emit` drops its frames, as a closed stream would deliver none.
        page.stream = null;
        handlers.onPhase('closed');
      };
      return Object.assign(stop, { reconnect: page.reconnect });
    },
    cloudLogout: page.cloudLogout,
    readComputersOverview: () => Promise.reject(new Error('none')),
    clearPendingInvite: page.clearPendingInvite,
    isDeviceOffline: () => page.isDeviceOffline,
    now: () => page.now,
    nextFrame: (call) => {
      page.frames.push(call);
      // Cancelling removes the callback from the queue; after the frame was drawn, it has no
      // effect.
      return () => {
        page.frames = page.frames.filter((other) => other !== call);
      };
    },
  };
  const engine = createEngineState(outside);
  const texts = () => engine.get().selectedMessages.map((message) => message.text);
  return { engine, outside, calls, page, bots, texts, device, tab };
}

export type TestEngine = ReturnType<typeof makeEngine>;

/** Returns the test engine after the sign-in, with its first data loaded. */
export async function connectedEngine(prepare?: (test: TestEngine) => void): Promise<TestEngine> {
  const test = makeEngine();
  // This has to come before the start, so that a test can change the answers to the first requests
  // or fill the storage.
  prepare?.(test);
  test.engine.start();
  await settle();
  return test;
}
