import { newRoomClientId, RoomsApi, roomEventsPath } from '../../engine/endpoints/rooms';
import type { EngineError } from '../../engine/errors';
import { parseRecord } from '../../engine/records/coerce';
import { shareConnections } from '../../engine/stream/shareConnections';
import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';
import { applyRoomEvent, findFirstNew, mergeRefresh } from './roomMessages';
import { isMyParticipant, meIn } from './roomRules';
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

const LONGEST_PAUSE_MS = 10_000;
const ASK_EVERY_MS = 3000;
/** So many messages stay of a room that is not open. */
const MOST_KEPT = 100;

/**
 * Keeps an open room current until the returned function is called: by the room's own stream, and
 * by asking anew whenever the stream was gone or the page comes back into view.
 */
export function followRoom(roomId: string): () => void {
  let source: EventSource | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let failures = 0;
  let isOver = false;
  let isRefreshing = false;
  let isStale = false;
  /** Other windows need the few connections that a browser opens: this one asks now and then. */
  let isGivingWay = false;
  /** What is said from then on is read as it comes. */
  let hasCome = false;

  /** One at a time, so that answers come in their order; the last one knows of every event. */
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
        // Put out while there was no stream to tell it.
        if (!isOver && error.status === 404) leave();
        return null;
      });
      if (isOver) return;
      if (fresh) {
        const known = findRoom(roomId)?.messages ?? [];
        const messages = mergeRefresh(fresh.messages, known, atRequest);
        // Whoever is answered is in the room, maybe again.
        const arrival = hasCome ? {} : { firstNewId: findFirstNew(fresh) };
        hasCome = true;
        upsertRoom({ ...fresh, ...arrival, messages, accessRevoked: false });
      }
    } while (isStale);
    isRefreshing = false;
  }

  /** The room is closed to the viewer. */
  function leave(): void {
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
    if (name === 'room.revoked' && isMyParticipant(payload, meIn(room?.people ?? [])?.id)) {
      leave();
      return;
    }
    const change = room && applyRoomEvent(room, name, payload);
    if (change) patchRoom(roomId, () => change);
    // Who may stop a turn, which bot works, and what it costs.
    if (!change || 'activeTurn' in change) void refresh();
  }

  function disconnect(): void {
    clearTimeout(timer);
    source?.close();
    source = null;
  }

  /** A room without a stream lives on refreshes. */
  function retryLater(): void {
    disconnect();
    if (isOver) return;
    timer = setTimeout(connect, Math.min(LONGEST_PAUSE_MS, 500 * 2 ** failures));
    failures += 1;
  }

  function connect(): void {
    disconnect();
    // Whoever does not see the room does not read it: what is said meanwhile stays new to them.
    if (document.hidden) return;
    void refresh();
    if (isGivingWay) {
      timer = setTimeout(connect, ASK_EVERY_MS);
      return;
    }
    try {
      // Looked up each time: the phone app puts its own transport here, which may lack parts.
      const opened = new window.EventSource(roomEventsPath(roomId), { withCredentials: true });
      source = opened;
      opened.onerror = retryLater;
      // The first word of a stream asks for what was said before there was one.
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

  /** The viewer is here again, and some of it may have been said without them. */
  function comeBack(): void {
    hasCome = false;
    connect();
  }

  const onVisibility = () => (document.hidden ? disconnect() : comeBack());
  const listening = new AbortController();
  const { signal } = listening;
  document.addEventListener('visibilitychange', onVisibility, { signal });
  window.addEventListener('online', comeBack, { signal });

  function stop(): void {
    if (isOver) return;
    isOver = true;
    disconnect();
    listening.abort();
    leaveLines();
  }

  connect();
  const leaveLines = shareConnections({
    kind: 'room',
    isHeld: () => source !== null,
    settle(mayHold) {
      if (mayHold !== isGivingWay) return;
      isGivingWay = !mayHold;
      connect();
    },
  });
  RoomsApi.presence(roomId, newRoomClientId()).catch(() => {});
  return () => {
    stop();
    // Whoever comes back reads on at the end.
    patchRoom(roomId, ({ messages }) => ({
      messages: messages.slice(-MOST_KEPT),
      firstNewId: null,
    }));
  };
}
