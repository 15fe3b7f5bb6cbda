import { newUuid } from '../newUuid';

/**
 * A browser opens at most six connections to an engine. One receives the events, and two have to
 * stay free for other requests.
 */
const MAX_CONNECTIONS = 3;
const BROADCAST_INTERVAL = 4000;
/** In ms. A window that was killed cannot report that its connection is closed. */
const WINDOW_TIMEOUT = 12_500;

interface ConnectionMessage {
  line: string;
  /** Connections with a higher rank are preferred. Null if there is no connection. */
  rank: string | null;
}

interface LongConnection {
  /** Screens are preferred, because rooms can poll instead. */
  kind: 'room' | 'screen';
  isHeld(): boolean;
  /**
   * Called repeatedly. `mayHold` is true if this connection may be open, and false if the
   * connections of other windows have a higher rank.
   */
  settle(mayHold: boolean): void;
}

/**
 * Shares the few available connections among all windows. The most recently used windows are
 * preferred.
 */
export function shareConnections({ kind, isHeld, settle }: LongConnection): () => void {
  const line = newUuid();
  const others = new Map<string, { rank: string; heardAt: number }>();
  const channel = new BroadcastChannel('tolva:lines');
  let rank = '';

  const broadcast = (isHolding = isHeld()) =>
    channel.postMessage({ line, rank: isHolding ? rank : null } satisfies ConnectionMessage);

  function updatePermission(): void {
    const since = Date.now() - WINDOW_TIMEOUT;
    const preferred = [...others.values()].filter((it) => it.heardAt > since && it.rank > rank);
    settle(preferred.length < MAX_CONNECTIONS);
  }

  function claimConnection(): void {
    rank = `${kind} ${Date.now()} ${line}`;
    updatePermission();
    broadcast();
  }

  channel.onmessage = ({ data }: MessageEvent<ConnectionMessage>) => {
    if (data.rank === null) others.delete(data.line);
    else others.set(data.line, { rank: data.rank, heardAt: Date.now() });
    updatePermission();
  };
  const timer = setInterval(() => {
    updatePermission();
    broadcast();
  }, BROADCAST_INTERVAL);
  window.addEventListener('focus', claimConnection);
  claimConnection();

  return () => {
    clearInterval(timer);
    window.removeEventListener('focus', claimConnection);
    broadcast(false);
    channel.close();
  };
}
