import { newUuid } from '../newUuid';

/** What a reading window tells the others. */
interface Told {
  reader: string;
  session: string | null;
  /** The event before this one: whoever is somewhere else has missed something. */
  before: string;
  id: string;
  /** Absent in a mere sign of life. */
  data?: string;
}

interface Handlers {
  open(): void;
  error(): void;
  message(data: string, id: string): void;
  /** To whom the engine tells these events; undefined as long as it has not said so. */
  session(): string | null | undefined;
}

/** So long a reading window may be silent before it is asked, and then again before it counts as gone. */
const PATIENCE = 5000;

/**
 * Reads the events for all windows by one line: a browser opens at most six to an engine, and while
 * all are taken, every call waits.
 *
 * Each window begins with a line of its own. Once an older window tells the same event, both are at
 * the same place: the younger gives its line back and listens. When the older one ends, falls silent
 * or leaves a gap, the younger reads on by itself from where it was.
 */
export function openSharedSource(
  since: string,
  addressAfter: (cursor: string) => string,
  on: Handlers,
): { close(): void } {
  const name = `${Date.now()} ${newUuid()}`;
  let own: EventSource | null = null;
  let cursor = since;
  /** The last event by the present way; none until it has caught up. */
  let place = '';
  let older: Told | null = null;
  let isAlive = false;
  let watch: ReturnType<typeof setInterval> | undefined;

  function tell(before: string, id: string, data?: string): void {
    const session = on.session();
    if (session === undefined) return;
    channel.postMessage({ reader: name, session, before, id, data } satisfies Told);
  }

  function read(): void {
    clearInterval(watch);
    older = null;
    place = '';
    // Looked up each time: the phone shell may have put its own transport here.
    own = new window.EventSource(addressAfter(cursor), { withCredentials: true });
    own.onopen = on.open;
    own.onerror = on.error;
    own.onmessage = ({ data, lastEventId }) => {
      // What comes before the first id, such as the greeting, is for this window alone.
      if (lastEventId) {
        tell(place, lastEventId, data);
        place = lastEventId;
        cursor = place;
      }
      on.message(data, lastEventId);
      joinOlder();
    };
  }

  function stopReading(): void {
    if (!own) return;
    own.onopen = null;
    own.onerror = null;
    own.onmessage = null;
    own.close();
    own = null;
    // Leads nowhere: whoever listens reads on by itself.
    tell('', '');
  }

  function joinOlder(): void {
    if (!own || !place || older?.id !== place || older.session !== on.session()) return;
    const { reader } = older;
    stopReading();
    isAlive = true;
    watch = setInterval(() => {
      if (!isAlive) return read();
      isAlive = false;
      channel.postMessage(reader);
    }, PATIENCE);
  }

  function hear(told: Told): void {
    if (own) {
      if (told.reader < name) older = told;
      joinOlder();
      return;
    }
    if (told.reader !== older?.reader) return;
    if (told.before !== place || told.session !== on.session()) {
      read();
      return;
    }
    isAlive = true;
    place = told.id;
    cursor = place;
    if (told.data !== undefined) on.message(told.data, place);
  }

  // Where there are no streams this fails, before anything is left open.
  read();
  const channel = new BroadcastChannel('tolva:events');
  channel.onmessage = ({ data }: MessageEvent<Told | string>) => {
    if (typeof data !== 'string') hear(data);
    else if (own && data === name) tell(place, place);
  };

  return {
    close(): void {
      clearInterval(watch);
      stopReading();
      channel.close();
    },
  };
}
