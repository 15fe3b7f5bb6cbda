import type { DeviceStorage } from '../../engine/deviceStorage';
import { sameJson } from '../../shell/engineState/sameJson';
import {
  getPersonId,
  hashPersonLabel,
  readLastPersonId,
} from '../../shell/engineState/session/personalStorage';
import type { EngineState } from '../../shell/engineState/types';
import { sendErrorText } from '../uploadFile';
import { createOutboxFlusher, type FlusherOptions } from './flusher';
import type { OutboxStore } from './OutboxStore';
import { type ConnectionState, isReachable, isTreatedAsOffline } from './outboxRules';
import { createOutboxState } from './outboxState';
import { createOutboxStorage } from './outboxStorage';
import { createTransport } from './transport';
import type { OutboxFlushReport, OutboxInput, OutboxItem } from './types';

const minRetryDelay = 250;
/**
 * The delay in milliseconds before the next attempt to send messages after IndexedDB has failed.
 */
const storageRetryDelay = 5000;

export interface OutboxEnvironment {
  engine: Pick<EngineState, 'get' | 'subscribe' | 'api' | 'loadThread' | 'mergeThreadSeq70'>;
  openStore: () => Promise<OutboxStore>;
  storage: DeviceStorage;
  isLoopback: boolean;
  isBrowserOnline: () => boolean;
  now: () => number;
  lock: FlusherOptions['lock'];
}

export type OutboxController = ReturnType<typeof createOutbox>;

export function createOutbox(
  environment: OutboxEnvironment,
  state = createOutboxState(environment.isBrowserOnline()),
) {
  const { engine, isLoopback, isBrowserOnline, now, lock } = environment;
  /**
   * While the engine is unreachable, the workspace can only belong to the user who signed in
   * last.
   */
  let account: string | null | undefined = readLastPersonId() ?? undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStarted = false;
  /** The account to which the messages of older versions have already been assigned. */
  let claimedAccount: string | null = null;
  let hasFailedLately = false;
  let wasDue = false;
  let wasOpen = false;
  /** Until the messages of earlier pages are recovered, a new message could overtake them. */
  let hasRecovered = false;
  let runningRefresh: Promise<void> | null = null;
  let nextRefresh: Promise<void> | null = null;
  const outboxStorage = createOutboxStorage({
    ...environment,
    readAccount: () => account,
    isStarted: () => isStarted,
  });

  function readConnection(): ConnectionState {
    const { authPhase, livePhase, liveRetry } = engine.get();
    const { browserOnline } = state.get();
    return { authPhase, livePhase, liveRetry, isLoopback, browserOnline, hasFailedLately };
  }

  async function claimLegacyMessages(): Promise<void> {
    const { session, allBots, loading } = engine.get();
    if (!isStarted || !session || !account || loading || account === claimedAccount) return;
    claimedAccount = account;
    const label = session.kind === 'session' ? session.label : '';
    const botIds = new Set(allBots.map(({ id }) => id));
    await outboxStorage.claim(account, [label, hashPersonLabel(label)], botIds).catch(() => {});
    await refresh();
  }

  /** Updates the connection state, and starts a flush when delivery becomes possible. */
  function updateConnection(): void {
    const { session, authPhase, livePhase } = engine.get();
    const currentAccount = session ? getPersonId(session) : account;
    if (currentAccount !== account) {
      account = currentAccount;
      void refresh();
    }
    void claimLegacyMessages();
    const hasOpened = livePhase === 'open' && !wasOpen;
    wasOpen = livePhase === 'open';
    if (hasOpened) hasFailedLately = false;
    // The code that opens the storage is loaded from the engine. If the engine was unreachable,
    // opening failed and is repeated now.
    if (hasOpened && state.get().storeError) void recoverMessages();
    const connection = readConnection();
    const offline = isTreatedAsOffline(connection);
    const localReconnecting = isLoopback && offline && authPhase !== 'offline';
    state.set({ offline, localReconnecting });

    const { ready, pendingCount } = state.get();
    const isDue = isStarted && ready && pendingCount > 0 && isReachable(connection);
    const hasBecomeDue = isDue && !wasDue;
    wasDue = isDue;
    // When the event stream reconnects, messages are sent without waiting for their next planned
    // attempt.
    if (hasBecomeDue || (isDue && hasOpened)) void flush(hasOpened);
  }

  async function readItems(): Promise<void> {
    try {
      const known = new Map(state.get().items.map((item) => [item.id, item]));
      // Reuses unchanged objects, so that their components do not re-render.
      const items = (await outboxStorage.list()).map((item) => {
        const last = known.get(item.id);
        return last && sameJson(last, item) ? last : item;
      });
      const pending = items.filter((item) => item.status !== 'failed');
      state.set({
        items,
        ready: hasRecovered,
        storeError: false,
        queuedCount: items.filter((item) => item.status !== 'failed' || !item.isRefused).length,
        pendingCount: pending.length,
        flushing: pending.some((item) => item.status === 'sending'),
      });
    } catch {
      state.set({ ready: hasRecovered, storeError: true });
    }
    updateConnection();
  }

  /** Many changes in a short time cause at most one running and one following refresh. */
  function refresh(): Promise<void> {
    if (!runningRefresh) {
      runningRefresh = readItems().finally(() => {
        runningRefresh = null;
      });
      return runningRefresh;
    }
    nextRefresh ??= runningRefresh.then(() => {
      nextRefresh = null;
      return refresh();
    });
    return nextRefresh;
  }

  const flusher = createOutboxFlusher({
    ...createTransport(environment),
    store: {
      list: outboxStorage.list,
      get: (id) => outboxStorage.use((store) => store.get(id)),
      patch: (id, changes) => outboxStorage.use((store) => store.patch(id, changes)),
      remove: (id) => outboxStorage.use((store) => store.remove(id)),
    },
    isOnline: () => engine.get().authPhase === 'connected' && (isLoopback || isBrowserOnline()),
    now,
    describeError: sendErrorText,
    onChange: () => void refresh(),
    lock,
  });

  function scheduleFlush(nextAttemptAt: number | null): void {
    clearTimeout(timer);
    if (nextAttemptAt === null || !isStarted) return;
    timer = setTimeout(flush, Math.max(minRetryDelay, nextAttemptAt - now()));
  }

  async function flush(isForced = false): Promise<OutboxFlushReport | null> {
    let report: OutboxFlushReport | null = null;
    if (engine.get().authPhase === 'connected') {
      report = await flusher.flush(isForced).catch(() => null);
      if (!report) scheduleFlush(now() + storageRetryDelay);
    }
    if (report) {
      const { sent, temporaryFailure, nextAttemptAt } = report;
      // A flush that sent nothing because every message waits for its next attempt says nothing
      // about the connection.
      const hasTried = temporaryFailure || sent.length > 0 || nextAttemptAt === null;
      if (hasTried) hasFailedLately = temporaryFailure;
      scheduleFlush(nextAttemptAt);
    }
    await refresh();
    return report;
  }

  /** Recovers the messages of earlier pages that closed before sending them. */
  async function recoverMessages(): Promise<void> {
    await outboxStorage.recoverInFlight().catch(() => {});
    hasRecovered = true;
    await refresh();
    // A page that is still sending holds the lock, so its messages are not reset.
    await lock(outboxStorage.resetAbandoned).catch(() => {});
    await refresh();
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    saveInFlight: outboxStorage.saveInFlight,
    flush,

    /** `onStored` is called as soon as the message is stored on this device. */
    async enqueue(input: OutboxInput, onStored?: () => void): Promise<OutboxItem> {
      const item = await outboxStorage.enqueue(input);
      onStored?.();
      await refresh();
      if (isLoopback || isBrowserOnline()) void flush();
      return item;
    },

    async retry(id: number) {
      const changes = { status: 'queued', nextAttemptAt: 0, lastError: null } as const;
      await outboxStorage.use((store) => store.patch(id, changes));
      await refresh();
      await flush(true);
    },

    async cancel(id: number) {
      await outboxStorage.removeIdle([id]);
      await refresh();
    },

    /** Removes messages that need no delivery any more. */
    async acknowledge(sendIds: string[]) {
      outboxStorage.removeInFlight(sendIds);
      const known = state.get().items.filter((item) => sendIds.includes(item.sendId));
      if (known.length === 0) return;
      await outboxStorage.removeIdle(known.map((item) => item.id));
      await refresh();
    },

    markNetworkError() {
      hasFailedLately = true;
      updateConnection();
    },

    /** Starts the automatic delivery. Returns a function that stops it. */
    start() {
      isStarted = true;
      const onOnlineChange = () => {
        state.set({ browserOnline: isBrowserOnline() });
        updateConnection();
      };
      // `key` is null when the whole storage has changed, as after a sign-in that restores the
      // messages of a user.
      const onStorageEvent = ({ key }: StorageEvent) => {
        if (key === null) void recoverMessages();
      };
      const unsubscribe = engine.subscribe(updateConnection);
      window.addEventListener('online', onOnlineChange);
      window.addEventListener('offline', onOnlineChange);
      window.addEventListener('storage', onStorageEvent);
      updateConnection();
      void recoverMessages();
      return () => {
        isStarted = false;
        clearTimeout(timer);
        unsubscribe();
        window.removeEventListener('online', onOnlineChange);
        window.removeEventListener('offline', onOnlineChange);
        window.removeEventListener('storage', onStorageEvent);
        outboxStorage.closeIdle();
      };
    },

    /**
     * Hides the unsent messages of the user who has signed out. They are stored until the same
     * user signs in again.
     */
    async hideAfterSignOut() {
      account = null;
      await refresh();
    },
  };
}
