import { sendErrorText } from '../uploadFile';
import type { OutboxEnvironment } from './createOutbox';
import { createOutboxFlusher } from './flusher';
import { isReachable, isTreatedAsOffline } from './outboxRules';
import type { createOutboxState } from './outboxState';
import type { createOutboxStorage } from './outboxStorage';
import { createTransport } from './transport';
import type { OutboxFlushReport } from './types';

const minRetryDelay = 250;
/**
 * The delay in milliseconds before the next attempt to send messages after IndexedDB has failed.
 */
const storageRetryDelay = 5000;

interface FlushScheduleOptions extends OutboxEnvironment {
  state: ReturnType<typeof createOutboxState>;
  outboxStorage: ReturnType<typeof createOutboxStorage>;
  /** Reads the messages again. */
  refresh: () => Promise<void>;
  /** Called after this page has changed a stored message. */
  onChange: () => void;
  /** While the outbox is stopped, messages are sent only on request. */
  isStarted: () => boolean;
}

/** Decides when the waiting messages are sent, and whether new ones have to wait too. */
export function createFlushSchedule(options: FlushScheduleOptions) {
  const { engine, isLoopback, isBrowserOnline, now, state, outboxStorage, refresh, isStarted } =
    options;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasFailedLately = false;
  let wasDue = false;

  const flusher = createOutboxFlusher({
    ...createTransport(options),
    store: {
      list: outboxStorage.list,
      get: (id) => outboxStorage.use((store) => store.get(id)),
      patch: (id, changes) => outboxStorage.use((store) => store.patch(id, changes)),
      remove: (id) => outboxStorage.use((store) => store.remove(id)),
    },
    isOnline: () => engine.get().authPhase === 'connected' && (isLoopback || isBrowserOnline()),
    now,
    describeError: sendErrorText,
    onChange: options.onChange,
    lock: options.lock,
  });

  function scheduleFlush(nextAttemptAt: number | null): void {
    clearTimeout(timer);
    if (nextAttemptAt === null || !isStarted()) return;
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

  /** Call it when the connection or the waiting messages have changed. */
  function update(hasReconnected = false): void {
    if (hasReconnected) hasFailedLately = false;
    const { authPhase, livePhase, liveRetry } = engine.get();
    const { browserOnline, ready, pendingCount } = state.get();
    const connection = {
      authPhase,
      livePhase,
      liveRetry,
      isLoopback,
      browserOnline,
      hasFailedLately,
    };
    const offline = isTreatedAsOffline(connection);
    state.set({ offline, localReconnecting: isLoopback && offline && authPhase !== 'offline' });

    const isDue = isStarted() && ready && pendingCount > 0 && isReachable(connection);
    const hasBecomeDue = isDue && !wasDue;
    wasDue = isDue;
    // When the event stream reconnects, messages are sent without waiting for their next planned
    // attempt.
    if (hasBecomeDue || (isDue && hasReconnected)) void flush(hasReconnected);
  }

  return {
    flush,
    update,
    markNetworkError() {
      hasFailedLately = true;
      update();
    },
    stop: () => clearTimeout(timer),
  };
}
