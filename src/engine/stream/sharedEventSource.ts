import { newUuid } from '../newUuid';

/**
 * The message by which a window with its own connection passes an event on to the other windows.
 */
interface BroadcastEvent {
  reader: string;
  session: string | null;
  /**
   * The id of the previous event. If a window has another id as its last one, it has missed an
   * event.
   */
  before: string;
  id: string;
  /** Absent in a message that only shows that the window is still alive. */
  data?: string;
}

interface Handlers {
  open(): void;
  error(): void;
  message(data: string, id: string): void;
  /** The session that receives the events; undefined until the engine has reported it. */
  session(): string | null | undefined;
}

/**
 * In ms. After this time without a message, the reading window is asked whether it is alive.
 * After the same time again, it counts as closed.
 */
const SILENCE_TIMEOUT = 5000;

/**
 * Shares one event stream among all windows. A browser opens at most six connections to an
 * engine, and while all are in use, other requests have to wait. Each window starts with its own
 * connection. When an older window broadcasts the same event, both are at the same position: the
 * newer window closes its connection and listens to the older one. If the older window closes,
 * falls silent or skips an event, the newer window connects again and continues from its own
 * position.
 */
export function openSharedEventSource(
  since: string,
  addressAfter: (cursor: string) => string,
  handlers: Handlers,
): { close(): void } {
  // The ids of hidden windows come last, so that no visible window listens to a hidden one: the
  // engine would not know that somebody is there.
  const windowId = `${document.hidden ? '~' : ''}${Date.now()} ${newUuid()}`;
  let ownSource: EventSource | null = null;
  let cursor = since;
  /** The id of the last event from the current source; empty until the window has caught up. */
  let position = '';
  let olderReader: BroadcastEvent | null = null;
  let isAlive = false;
  let watchdog: ReturnType<typeof setInterval> | undefined;

  function broadcast(before: string, id: string, data?: string): void {
    const session = handlers.session();
    if (session === undefined) return;
    channel.postMessage({ reader: windowId, session, before, id, data } satisfies BroadcastEvent);
  }

  function openOwnSource(): void {
    clearInterval(watchdog);
    olderReader = null;
    position = '';
    // `window.EventSource` is read each time, because the phone app may have replaced it.
    ownSource = new window.EventSource(addressAfter(cursor), { withCredentials: true });
    ownSource.onopen = handlers.open;
    ownSource.onerror = handlers.error;
    ownSource.onmessage = ({ data, lastEventId }) => {
      // Events without an id, such as the greeting, are only meant for this window and are not
      // passed on.
      if (lastEventId) {
        broadcast(position, lastEventId, data);
        position = lastEventId;
        cursor = position;
      }
      handlers.message(data, lastEventId);
      followOlderReader();
    };
  }

  function closeOwnSource(): void {
    if (!ownSource) return;
    ownSource.onopen = null;
    ownSource.onerror = null;
    ownSource.onmessage = null;
    ownSource.close();
    ownSource = null;
    // Tells the windows that listen to this one to open their own connections. The empty position
    // matches none of theirs.
    broadcast('', '');
  }

  function followOlderReader(): void {
    if (
      !ownSource ||
      !position ||
      olderReader?.id !== position ||
      olderReader.session !== handlers.session()
    )
      return;
    const { reader } = olderReader;
    closeOwnSource();
    isAlive = true;
    watchdog = setInterval(() => {
      if (!isAlive) return openOwnSource();
      isAlive = false;
      channel.postMessage(reader);
    }, SILENCE_TIMEOUT);
  }

  function receive(message: BroadcastEvent): void {
    if (ownSource) {
      if (message.reader < windowId) olderReader = message;
      followOlderReader();
      return;
    }
    if (message.reader !== olderReader?.reader) return;
    if (message.before !== position || message.session !== handlers.session()) {
      openOwnSource();
      return;
    }
    isAlive = true;
    position = message.id;
    cursor = position;
    if (message.data !== undefined) handlers.message(message.data, position);
  }

  // Throws in browsers without event streams, before anything else is open.
  openOwnSource();
  const channel = new BroadcastChannel('tolva:events');
  channel.onmessage = ({ data }: MessageEvent<BroadcastEvent | string>) => {
    if (typeof data !== 'string') receive(data);
    else if (ownSource && data === windowId) broadcast(position, position);
  };

  return {
    close(): void {
      clearInterval(watchdog);
      closeOwnSource();
      channel.close();
    },
  };
}
