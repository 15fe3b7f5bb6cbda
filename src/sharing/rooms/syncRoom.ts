import { newRoomClientId, RoomsApi, roomEventsPath } from '../../engine/endpoints/rooms';
import type { EngineError } from '../../engine/errors';
import { parseRecord } from '../../engine/records/coerce';
import { shareConnections } from '../../engine/stream/shareConnections';
import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';
import { applyRoomEvent, findFirstUnread, mergeRefreshedMessages } from './roomMessages';
import { findMe, isMyParticipant } from './roomRules';
import { findRoom, openRoom, patchRoom, upsertRoom } from './roomsStore';

const eventNames = [
  'message',
  'turn',
  'c9',
  'budget',
  'presence',
  'memory',
  'revoked',
  'participant',
  'concierge',
].map((name) => `room.${name}`);

const MAX_RETRY_DELAY_MS = 10_000;
const POLL_INTERVAL_MS = 3000;
/** The number of messages that stay in memory when a room is closed. */
const MAX_CLOSED_ROOM_MESSAGES = 100;

/**
 * Keeps an open room up to date through its event stream. Refreshes it after the stream was
 * interrupted and when the page becomes visible. Returns a function that stops it.
 */
export function syncRoom(roomId: string): () => void {
  let source: EventSource | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let failures = 0;
  let isStopped = false;
  let isRefreshing = false;
  let isStale = false;
  /**
   * Whether this window polls instead of keeping an event stream open. A browser allows only a
   * few connections, and other windows may need them.
   */
  let isPolling = false;
  /**
   * Whether the first unread message has been determined since the user has opened the room or
   * returned to it.
   */
  let hasFirstUnread = false;

  /**
   * Runs one refresh at a time, so that responses arrive in order. Events during a refresh
   * trigger another one.
   */
  async function refresh(): Promise<void> {
    if (isRefreshing) {
      isStale = true;
      return;
    }
    isRefreshing = true;
    do {
      isStale = false;
      const atRequest = findRoom(roomId)?.messages ?? [];
      const fresh = await RoomsApi.get(roomId).catch((error: EngineError) => {
        // The user was removed from the room while there was no stream that could report it.
        if (!isStopped && error.status === 404) handleAccessRemoved();
        return null;
      });
      if (isStopped) return;
      if (fresh) {
        const known = findRoom(roomId)?.messages ?? [];
        const messages = mergeRefreshedMessages(fresh.messages, known, atRequest);
        // The response also means that the user has access, so `accessRevoked` is reset.
        const firstUnread = hasFirstUnread ? {} : { firstNewId: findFirstUnread(fresh) };
        hasFirstUnread = true;
        upsertRoom({ ...fresh, ...firstUnread, messages, accessRevoked: false });
      }
    } while (isStale);
    isRefreshing = false;
  }

  function handleAccessRemoved(): void {
    stop();
    if (!findRoom(roomId)) {
      openRoom(null);
      showToast(translate('r20a.access_gone_title'));
    }
    patchRoom(roomId, () => ({ accessRevoked: true, activeTurn: null }));
  }

  function receive(name: string, data: unknown): void {
    const room = findRoom(roomId);
    const payload = parseRecord(String(data));
    if (name === 'room.revoked' && isMyParticipant(payload, findMe(room?.people ?? [])?.id)) {
      handleAccessRemoved();
      return;
    }
    const change = room && applyRoomEvent(room, name, payload);
    if (change) patchRoom(roomId, () => change);
    // The event does not say who can stop the turn, which bot is working, and what it costs. The
    // room has to be loaded again.
    if (!change || 'activeTurn' in change) void refresh();
  }

  function disconnect(): void {
    clearTimeout(timer);
    source?.close();
    source = null;
  }

  /** While there is no stream, each attempt to reconnect also refreshes the room. */
  function retryLater(): void {
    disconnect();
    if (isStopped) return;
    timer = setTimeout(connect, Math.min(MAX_RETRY_DELAY_MS, 500 * 2 ** failures));
    failures += 1;
  }

  function connect(): void {
    disconnect();
    // Loads nothing while the page is hidden. The user does not read the room then, and new
    // messages must stay unread.
    if (document.hidden) return;
    void refresh();
    if (isPolling) {
      timer = setTimeout(connect, POLL_INTERVAL_MS);
      return;
    }
    try {
      // Reads the constructor at each call, because the phone app replaces it with its own
      // transport, which may throw.
      const opened = new window.EventSource(roomEventsPath(roomId), { withCredentials: true });
      source = opened;
      opened.onerror = retryLater;
      // The engine sends an unnamed event if the new connection has missed earlier events.
      opened.onmessage = () => void refresh();
      opened.onopen = () => {
        failures = 0;
      };
      for (const name of eventNames) {
        opened.addEventListener(name, (event) => receive(name, event.data));
      }
    } catch {
      retryLater();
    }
  }

  /**
   * Messages may have arrived while the user was away, so the first unread one is determined
   * again.
   */
  function returnToRoom(): void {
    hasFirstUnread = false;
    connect();
  }

  const onVisibility = () => (document.hidden ? disconnect() : returnToRoom());
  const listening = new AbortController();
  const { signal } = listening;
  document.addEventListener('visibilitychange', onVisibility, { signal });
  window.addEventListener('online', returnToRoom, { signal });

  function stop(): void {
    if (isStopped) return;
    isStopped = true;
    disconnect();
    listening.abort();
    releaseConnection();
  }

  connect();
  const releaseConnection = shareConnections({
    kind: 'room',
    isHeld: () => source !== null,
    settle(mayHold) {
      if (mayHold !== isPolling) return;
      isPolling = !mayHold;
      connect();
    },
  });
  RoomsApi.presence(roomId, newRoomClientId()).catch(() => {});
  return () => {
    stop();
    // Removes the unread marker, so that the room opens at the end next time.
    patchRoom(roomId, ({ messages }) => ({
      messages: messages.slice(-MAX_CLOSED_ROOM_MESSAGES),
      firstNewId: null,
    }));
  };
}
