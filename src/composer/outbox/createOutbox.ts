import type { DeviceStorage } from '../../engine/deviceStorage';
import { sameJson } from '../../shell/engineState/sameJson';
import {
  getPersonId,
  hashPersonLabel,
  readLastPersonId,
} from '../../shell/engineState/session/personalStorage';
import type { EngineState } from '../../shell/engineState/types';
import { sendFailureText } from '../uploadFile';
import { createOutboxFlusher, type FlusherOptions } from './flusher';
import type { OutboxStore } from './OutboxStore';
import { isReachable, isSeenAsOffline, type Surroundings } from './outboxRules';
import { createOutboxState } from './outboxState';
import { createTransport } from './transport';
import type { Outbox, OutboxFlushReport } from './types';
import { createWaitingMessages } from './waitingMessages';

const minRetryPause = 250;
/** When the device's own storage fails in the middle of a flush. */
const storagePause = 5000;

export interface OutboxOutside {
  engine: Pick<EngineState, 'get' | 'subscribe' | 'api' | 'loadThread' | 'mergeThreadSeq70'>;
  openStore: () => Promise<OutboxStore>;
  storage: DeviceStorage;
  isLoopback: boolean;
  isBrowserOnline: () => boolean;
  now: () => number;
  lock: FlusherOptions['lock'];
}

export interface OwnedOutbox extends Outbox {
  /** The result ends what happens by itself. */
  start(): () => void;
  /** Takes out of sight what the person who signed out has not sent. It waits until they are back. */
  hideFromOthers(): Promise<void>;
}

export function createOutbox(
  outside: OutboxOutside,
  state = createOutboxState(outside.isBrowserOnline()),
): OwnedOutbox {
  const { engine, isLoopback, isBrowserOnline, now, lock } = outside;
  /** While the engine is away, nobody but the last person can have opened the workspace. */
  let account: string | null | undefined = readLastPersonId() ?? undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStarted = false;
  /** For whom messages under earlier names have been looked for. */
  let claimedFor: string | null = null;
  let hasFailedLately = false;
  let wasDue = false;
  let wasOpen = false;
  /** Until then, a new message could overtake one that an earlier page has left behind. */
  let hasTakenOver = false;
  let reading: Promise<void> | null = null;
  let nextReading: Promise<void> | null = null;
  const waiting = createWaitingMessages({
    ...outside,
    readAccount: () => account,
    isStarted: () => isStarted,
  });

  function readSurroundings(): Surroundings {
    const { authPhase, livePhase, liveRetry } = engine.get();
    const { browserOnline } = state.get();
    return { authPhase, livePhase, liveRetry, isLoopback, browserOnline, hasFailedLately };
  }

  async function claim(): Promise<void> {
    const { session, allBots, loading } = engine.get();
    if (!isStarted || !session || !account || loading || account === claimedFor) return;
    claimedFor = account;
    const label = session.kind === 'session' ? session.label : '';
    const botIds = new Set(allBots.map(({ id }) => id));
    await waiting.claim(account, [label, hashPersonLabel(label)], botIds).catch(() => {});
    await refresh();
  }

  /** Shows how things stand, and delivers as soon as that has become possible. */
  function follow(): void {
    const { session, authPhase, livePhase } = engine.get();
    const known = session ? getPersonId(session) : account;
    if (known !== account) {
      account = known;
      void refresh();
    }
    void claim();
    const hasOpened = livePhase === 'open' && !wasOpen;
    wasOpen = livePhase === 'open';
    if (hasOpened) hasFailedLately = false;
    // What opens the storage is loaded from the engine, which may have been away.
    if (hasOpened && state.get().storeError) void takeOver();
    const around = readSurroundings();
    const offline = isSeenAsOffline(around);
    const localReconnecting = isLoopback && offline && authPhase !== 'offline';
    state.set({ offline, localReconnecting });

    const { ready, pendingCount } = state.get();
    const isDue = isStarted && ready && pendingCount > 0 && isReachable(around);
    const hasBecomeDue = isDue && !wasDue;
    wasDue = isDue;
    // Once the engine answers again, nothing need wait for the time of its next attempt.
    if (hasBecomeDue || (isDue && hasOpened)) void flush(hasOpened);
  }

  async function readItems(): Promise<void> {
    try {
      const known = new Map(state.get().items.map((item) => [item.id, item]));
      // What has not changed stays the same object, and is not drawn again.
      const items = (await waiting.list()).map((item) => {
        const last = known.get(item.id);
        return last && sameJson(last, item) ? last : item;
      });
      const pending = items.filter((item) => item.status !== 'failed');
      state.set({
        items,
        ready: hasTakenOver,
        storeError: false,
        queuedCount: items.length,
        pendingCount: pending.length,
        flushing: pending.some((item) => item.status === 'sending'),
      });
    } catch {
      state.set({ ready: hasTakenOver, storeError: true });
    }
    follow();
  }

  /** A burst of changes costs one reading that runs and one after it. */
  function refresh(): Promise<void> {
    if (!reading) {
      reading = readItems().finally(() => {
        reading = null;
      });
      return reading;
    }
    nextReading ??= reading.then(() => {
      nextReading = null;
      return refresh();
    });
    return nextReading;
  }

  const flusher = createOutboxFlusher({
    ...createTransport(outside),
    store: {
      list: waiting.list,
      get: (id) => waiting.use((store) => store.get(id)),
      patch: (id, changes) => waiting.use((store) => store.patch(id, changes)),
      remove: (id) => waiting.use((store) => store.remove(id)),
    },
    isOnline: () => engine.get().authPhase === 'connected' && (isLoopback || isBrowserOnline()),
    now,
    describeError: sendFailureText,
    onChange: () => void refresh(),
    lock,
  });

  function plan(nextAttemptAt: number | null): void {
    clearTimeout(timer);
    if (nextAttemptAt === null || !isStarted) return;
    timer = setTimeout(flush, Math.max(minRetryPause, nextAttemptAt - now()));
  }

  async function flush(isForced = false): Promise<OutboxFlushReport | null> {
    let report: OutboxFlushReport | null = null;
    if (engine.get().authPhase === 'connected') {
      report = await flusher.flush(isForced).catch(() => null);
      if (!report) plan(now() + storagePause);
    }
    if (report) {
      const { sent, temporaryFailure, nextAttemptAt } = report;
      // A pass that only found a message waiting for its time has learned nothing.
      const hasTried = temporaryFailure || sent.length > 0 || nextAttemptAt === null;
      if (hasTried) hasFailedLately = temporaryFailure;
      plan(nextAttemptAt);
    }
    await refresh();
    return report;
  }

  /** Puts in line what earlier pages have left behind. */
  async function takeOver(): Promise<void> {
    await waiting.adoptLeft().catch(() => {});
    hasTakenOver = true;
    await refresh();
    // A page that still sends holds the lock.
    await lock(waiting.freeAbandoned).catch(() => {});
    await refresh();
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    keep: waiting.keep,
    flush,

    async enqueue(input, onStored) {
      const item = await waiting.enqueue(input);
      onStored?.();
      await refresh();
      if (isLoopback || isBrowserOnline()) void flush();
      return item;
    },

    async retry(id) {
      const changes = { status: 'queued', nextAttemptAt: 0, lastError: null } as const;
      await waiting.use((store) => store.patch(id, changes));
      await refresh();
      await flush(true);
    },

    async cancel(id) {
      await waiting.removeIdle([id]);
      await refresh();
    },

    async acknowledge(sendIds) {
      waiting.drop(sendIds);
      const known = state.get().items.filter((item) => sendIds.includes(item.sendId));
      if (known.length === 0) return;
      await waiting.removeIdle(known.map((item) => item.id));
      await refresh();
    },

    markNetworkError() {
      hasFailedLately = true;
      follow();
    },

    start() {
      isStarted = true;
      const readOnline = () => {
        state.set({ browserOnline: isBrowserOnline() });
        follow();
      };
      // Everything has changed at once: a person's messages may have come back.
      const readAnew = ({ key }: StorageEvent) => {
        if (key === null) void takeOver();
      };
      const stopFollowing = engine.subscribe(follow);
      window.addEventListener('online', readOnline);
      window.addEventListener('offline', readOnline);
      window.addEventListener('storage', readAnew);
      follow();
      void takeOver();
      return () => {
        isStarted = false;
        clearTimeout(timer);
        stopFollowing();
        window.removeEventListener('online', readOnline);
        window.removeEventListener('offline', readOnline);
        window.removeEventListener('storage', readAnew);
        waiting.closeIdle();
      };
    },

    async hideFromOthers() {
      account = null;
      await refresh();
    },
  };
}
