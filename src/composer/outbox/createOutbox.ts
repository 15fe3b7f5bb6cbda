import type { DeviceStorage } from '../../engine/deviceStorage';
import { sameJson } from '../../shell/engineState/sameJson';
import {
  getPersonId,
  hashPersonLabel,
  readLastPersonId,
} from '../../shell/engineState/session/personalStorage';
import type { EngineState, EngineValues } from '../../shell/engineState/types';
import { watch } from '../../shell/engineState/watch';
import type { FlusherOptions } from './flusher';
import { createFlushSchedule } from './flushSchedule';
import type { OutboxStore } from './OutboxStore';
import { createOutboxState } from './outboxState';
import { createOutboxStorage } from './outboxStorage';
import type { OutboxInput, OutboxItem } from './types';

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

/** `closed`: the tab may have left messages that it was still sending. */
type TabEvent = 'changed' | 'closed';

/** Many calls in a short time cause at most one running and one following call of `run`. */
function coalesce(run: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null;
  let next: Promise<void> | null = null;
  return function call(): Promise<void> {
    if (!running) {
      running = run().finally(() => {
        running = null;
      });
      return running;
    }
    next ??= running.then(() => {
      next = null;
      return call();
    });
    return next;
  };
}

export function createOutbox(
  environment: OutboxEnvironment,
  state = createOutboxState(environment.isBrowserOnline()),
) {
  const { engine, isLoopback, isBrowserOnline, lock } = environment;
  let isStarted = false;
  /** All tabs share the stored messages, so that any of them can send what others have left. */
  let otherTabs: BroadcastChannel | null = null;
  /**
   * The user whose messages are shown. While the engine is unreachable, the workspace can only
   * belong to the one who signed in last.
   */
  let account: string | null | undefined = readLastPersonId() ?? undefined;

  const outboxStorage = createOutboxStorage({
    ...environment,
    readAccount: () => account,
    isStarted: () => isStarted,
  });
  const refresh = coalesce(readItems);
  const schedule = createFlushSchedule({
    ...environment,
    state,
    outboxStorage,
    refresh,
    onChange: () => void refreshAllTabs(),
    isStarted: () => isStarted,
  });

  function refreshAllTabs(): Promise<void> {
    otherTabs?.postMessage('changed' satisfies TabEvent);
    return refresh();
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
        storeError: false,
        queuedCount: items.filter((item) => item.status !== 'failed' || !item.isRefused).length,
        pendingCount: pending.length,
        flushing: pending.some((item) => item.status === 'sending'),
      });
    } catch {
      state.set({ storeError: true });
    }
    schedule.update();
  }

  /** Recovers the messages of earlier pages that closed before sending them. */
  async function recoverMessages(): Promise<void> {
    await outboxStorage.recoverInFlight().catch(() => {});
    await refresh();
    // Until now, a new message could have overtaken the recovered ones.
    state.set({ ready: true });
    schedule.update();
    // A page that is still sending holds the lock, so its messages are not reset.
    await lock(outboxStorage.resetAbandoned).catch(() => {});
    await refresh();
  }

  function followSession(): void {
    const { session } = engine.get();
    const user = session ? getPersonId(session) : account;
    if (user === account) return;
    account = user;
    void refresh();
  }

  async function claimLegacyMessages(): Promise<void> {
    const { session, allBots, loading } = engine.get();
    if (!session || loading) return;
    const label = session.kind === 'session' ? session.label : '';
    const names = [label, hashPersonLabel(label)];
    const botIds = new Set(allBots.map(({ id }) => id));
    await outboxStorage.claim(getPersonId(session), names, botIds).catch(() => {});
    await refresh();
  }

  function onSessionChange(): void {
    followSession();
    void claimLegacyMessages();
  }

  function onConnectionChange({ livePhase }: EngineValues, before: EngineValues): void {
    const hasReconnected = livePhase === 'open' && before.livePhase !== 'open';
    // The code that opens the storage is loaded from the engine. If the engine was unreachable,
    // opening failed and is repeated now.
    if (hasReconnected && state.get().storeError) void recoverMessages();
    schedule.update(hasReconnected);
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    saveInFlight: outboxStorage.saveInFlight,
    flush: schedule.flush,
    markNetworkError: schedule.markNetworkError,

    /** `onStored` is called as soon as the message is stored on this device. */
    async enqueue(input: OutboxInput, onStored?: () => void): Promise<OutboxItem> {
      const item = await outboxStorage.enqueue(input);
      onStored?.();
      await refreshAllTabs();
      if (isLoopback || isBrowserOnline()) void schedule.flush();
      return item;
    },

    async retry(id: number) {
      const changes = { status: 'queued', nextAttemptAt: 0, lastError: null } as const;
      await outboxStorage.use((store) => store.patch(id, changes));
      await refreshAllTabs();
      await schedule.flush(true);
    },

    async cancel(id: number) {
      await outboxStorage.removeIdle([id]);
      await refreshAllTabs();
    },

    /** Removes messages that need no delivery any more. */
    async acknowledge(sendIds: string[]) {
      outboxStorage.removeInFlight(sendIds);
      const known = state.get().items.filter((item) => sendIds.includes(item.sendId));
      if (known.length === 0) return;
      await outboxStorage.removeIdle(known.map((item) => item.id));
      await refreshAllTabs();
    },

    /** Starts the automatic delivery. Returns a function that stops it. */
    start() {
      isStarted = true;
      const onOnlineChange = () => {
        state.set({ browserOnline: isBrowserOnline() });
        schedule.update();
      };
      // `key` is null when the whole storage has changed, as after a sign-in that restores the
      // messages of a user.
      const onStorageEvent = ({ key }: StorageEvent) => {
        if (key === null) void recoverMessages();
      };
      const stopWatching = [
        watch(engine, ['session', 'loading'], onSessionChange),
        watch(engine, ['authPhase', 'livePhase', 'liveRetry'], onConnectionChange),
      ];
      const channel = new BroadcastChannel('tolva:outbox');
      otherTabs = channel;
      channel.onmessage = ({ data }: MessageEvent<TabEvent>) =>
        void (data === 'closed' ? recoverMessages() : refresh());
      const onClose = () => channel.postMessage('closed' satisfies TabEvent);
      window.addEventListener('pagehide', onClose);
      window.addEventListener('online', onOnlineChange);
      window.addEventListener('offline', onOnlineChange);
      window.addEventListener('storage', onStorageEvent);
      onSessionChange();
      schedule.update();
      void recoverMessages();
      return () => {
        isStarted = false;
        schedule.stop();
        for (const stop of stopWatching) stop();
        otherTabs = null;
        channel.close();
        window.removeEventListener('pagehide', onClose);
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
      // Another user may have signed in meanwhile.
      followSession();
      await refresh();
    },
  };
}
