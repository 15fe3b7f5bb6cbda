import { isLoopbackHost } from '../hosts';
import type { StreamFrame, StreamPhase } from '../records/types';
import { parseStreamFrame } from './parseStreamFrame';
import { openSharedEventSource } from './sharedEventSource';

export interface EventStreamHandlers {
  onPhase(phase: StreamPhase): void;
  /** The number of the scheduled attempt; 0 once the stream is open again. */
  onRetry?(attempt: number): void;
  /**
   * Called when the engine starts to send events, with the id of the session that receives them,
   * or null.
   */
  onSession?(id: string | null): void;
  onFrame(frame: StreamFrame): void;
  /** Loads all data again that the events change. Returns false if that failed. */
  onSnapshotRequired(): Promise<boolean>;
  isDefaultThread?(threadId: string): boolean;
}

/** Call the handle to close the stream permanently. */
export interface EventStreamHandle {
  (): void;
  reconnect(): void;
}

/** Events that arrive while all data is loaded again. They are handled afterwards. */
interface SnapshotBuffer {
  newestId: string;
  frames: StreamFrame[];
}

const staleAfterMs = 40_000;
const watchEveryMs = 20_000;

const retryDelay = (attempt: number) => Math.min(10_000, 500 * 2 ** Math.min(attempt, 20));

const isVisible = () => document.visibilityState === 'visible';

/**
 * Whether the page also needs the events while it is hidden. The code that notifies the user sets
 * this.
 */
export const whileHidden = { needsEvents: () => false };

function streamUrl(cursor: string): string {
  const query = new URLSearchParams({
    screens: 'off',
    window: '1',
    frames: 'thread',
    threads: 'page',
  });
  if (cursor) query.set('since', cursor);
  if (!isVisible()) query.set('hidden', '1');
  return `/api/events?${query}`;
}

/**
 * Keeps one connection to the engine's events while the page is online, and visible or able to
 * notify the user. Each new connection continues after the last received event.
 */
export function openEventStream(handlers: EventStreamHandlers): EventStreamHandle {
  // An engine on the same computer is reachable without a network.
  const isLoopback = isLoopbackHost();
  let source: ReturnType<typeof openSharedEventSource> | null = null;
  let buffer: SnapshotBuffer | null = null;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;
  let cursor = '';
  let session: string | null | undefined;
  let attempt = 0;
  let failedReloads = 0;
  let lastActivity = 0;

  const isNeeded = () => isVisible() || whileHidden.needsEvents();
  const canConnect = () => !isStopped && isNeeded() && (isLoopback || navigator.onLine !== false);
  const isStaleOrGone = () => !source || Date.now() - lastActivity >= staleAfterMs;

  function close(): void {
    buffer = null;
    source?.close();
    source = null;
  }

  function cancelRetry(): void {
    clearTimeout(retryTimer);
    retryTimer = undefined;
  }

  function scheduleRetry(): void {
    if (retryTimer !== undefined || !canConnect()) return;
    handlers.onPhase('retrying');
    retryTimer = setTimeout(() => {
      retryTimer = undefined;
      connect();
    }, retryDelay(attempt));
    attempt += 1;
    handlers.onRetry?.(attempt);
  }

  function connect(): void {
    if (source || !canConnect()) return;
    handlers.onPhase('opening');
    lastActivity = Date.now();
    try {
      source = openSharedEventSource(cursor, streamUrl, {
        open() {
          lastActivity = Date.now();
          attempt = 0;
          handlers.onRetry?.(0);
          handlers.onPhase('open');
        },
        error() {
          close();
          scheduleRetry();
        },
        message: receive,
        session: () => session,
      });
    } catch {
      scheduleRetry();
    }
  }

  function reconnect(): void {
    if (isStopped) return;
    cancelRetry();
    close();
    connect();
  }

  function receive(data: string, id: string): void {
    lastActivity = Date.now();
    const frame = parseStreamFrame(data, handlers.isDefaultThread);
    if (!frame) return;
    if (frame.type === 'ping') {
      attempt = 0;
      if (!buffer) cursor = id || cursor;
    } else if (frame.type === 'hello') {
      session = frame.session;
      if (session !== undefined) handlers.onSession?.(session);
      if (!frame.resumed) void reloadSnapshot(frame.cursor);
    } else if (buffer) {
      buffer.newestId = id || buffer.newestId;
      buffer.frames.push(frame);
    } else {
      cursor = id || cursor;
      handlers.onFrame(frame);
    }
  }

  /**
   * Loads all data again, if the engine cannot continue after the last received event. New events
   * wait until then.
   */
  async function reloadSnapshot(boundary: string): Promise<void> {
    const waiting: SnapshotBuffer = { newestId: boundary, frames: [] };
    buffer = waiting;
    const isLoaded = await handlers.onSnapshotRequired().catch(() => false);
    // The stream was closed or restarted in the meantime.
    if (buffer !== waiting) return;
    if (!isLoaded) {
      close();
      // Connecting succeeds each time and resets the delay. So failed reloads are counted
      // separately, to make the delays longer.
      attempt = failedReloads;
      failedReloads += 1;
      scheduleRetry();
      return;
    }
    failedReloads = 0;
    buffer = null;
    cursor = waiting.newestId;
    for (const frame of waiting.frames) handlers.onFrame(frame);
  }

  function pause(phase: StreamPhase): void {
    cancelRetry();
    close();
    handlers.onPhase(phase);
  }

  const refresh = () => {
    if (canConnect() && isStaleOrGone()) reconnect();
  };
  // The engine has to know whether the user sees the page, so each change needs a new connection.
  const onVisibility = () => (isNeeded() ? reconnect() : pause('hidden'));
  const onOffline = () => {
    if (!isLoopback) pause('offline');
  };

  const watchdog = setInterval(refresh, watchEveryMs);
  window.addEventListener('focus', refresh);
  window.addEventListener('online', reconnect);
  window.addEventListener('offline', onOffline);
  document.addEventListener('visibilitychange', onVisibility);
  connect();

  function stop(): void {
    if (isStopped) return;
    isStopped = true;
    clearInterval(watchdog);
    window.removeEventListener('focus', refresh);
    window.removeEventListener('online', reconnect);
    window.removeEventListener('offline', onOffline);
    document.removeEventListener('visibilitychange', onVisibility);
    pause('closed');
  }
  return Object.assign(stop, { reconnect });
}
