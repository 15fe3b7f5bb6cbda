// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { StreamFrame, StreamPhase } from '../records/types';
import { type EventStreamHandle, openEventStream, whileHidden } from './openEventStream';

/**
 * Replaces the browser's EventSource and records each instance, so that tests can play the engine.
 * Nothing happens by itself: a connection opens, fails or receives a message only when a test
 * calls its handler.
 */
class FakeSource {
  static all: FakeSource[] = [];
  static get latest(): FakeSource {
    const source = FakeSource.all.at(-1);
    if (!source) throw new Error('No connection was made');
    return source;
  }
  static get open() {
    return FakeSource.all.filter(({ isClosed }) => !isClosed);
  }

  onopen: (() => void) | null = null;
  onerror: (() => void) | null = null;
  onmessage: ((event: object) => void) | null = null;
  isClosed = false;

  constructor(readonly url: string) {
    FakeSource.all.push(this);
  }
  close() {
    this.isClosed = true;
  }
  /**
   * An empty ID stands for an event without one, which must not move the position from which the
   * stream continues.
   */
  send(frame: object, lastEventId = '') {
    this.onmessage?.({ data: JSON.stringify(frame), lastEventId });
  }
  say(word: string, id = '') {
    this.send({ kind: word }, id);
  }
}

let hostname = 'engine.example';
let isOnline = true;
let visibility: DocumentVisibilityState = 'visible';
let phases: StreamPhase[];
let retries: number[];
let words: string[];
let reload: ReturnType<typeof vi.fn<() => Promise<boolean>>>;
let stream: EventStreamHandle;

const open = () => {
  stream = openEventStream({
    onPhase: (phase) => phases.push(phase),
    onRetry: (attempt) => retries.push(attempt),
    // Frames of an unknown kind are recorded by that kind. Buffered frames appear here only once
    // they are handled.
    onFrame: (frame: StreamFrame) => words.push(frame.type === 'other' ? frame.kind : frame.type),
    onSnapshotRequired: reload,
  });
};
const setVisibility = (state: DocumentVisibilityState) => {
  visibility = state;
  document.dispatchEvent(new Event('visibilitychange'));
};
const setOnline = (flag: boolean) => {
  isOnline = flag;
  window.dispatchEvent(new Event(flag ? 'online' : 'offline'));
};
const hello = { kind: 'hello', cursor: 'h1', resumed: false };
/**
 * Lets pending promises continue without moving the clock, so no retry delay passes.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const sinceOf = ({ url }: FakeSource) => new URL(url, 'http://x').searchParams.get('since');

beforeEach(() => {
  // Has to come before `open()`, which starts the watchdog and reads the clock at once.
  vi.useFakeTimers();
  vi.stubGlobal('EventSource', FakeSource);
  vi.spyOn(window.navigator, 'onLine', 'get').mockImplementation(() => isOnline);
  vi.spyOn(document, 'visibilityState', 'get').mockImplementation(() => visibility);
  vi.spyOn(window, 'location', 'get').mockImplementation(() => ({ hostname }) as Location);
  FakeSource.all = [];
  hostname = 'engine.example';
  isOnline = true;
  visibility = 'visible';
  phases = [];
  retries = [];
  words = [];
  reload = vi.fn(async () => true);
  open();
});
afterEach(() => {
  // Also removes the listeners on the window, which would otherwise react in later tests. A second
  // stop returns at once, so tests may stop the stream themselves.
  stream();
  vi.useRealTimers();
});

describe('connecting', () => {
  it('requests the events after the last received ID', () => {
    FakeSource.latest.onopen?.();
    expect(FakeSource.latest.url).toBe(
      '/api/events?screens=off&window=1&frames=thread&threads=page',
    );
    FakeSource.latest.say('a', '7');
    FakeSource.latest.say('b');
    stream.reconnect();
    expect(sinceOf(FakeSource.latest)).toBe('7');
    expect(FakeSource.open).toHaveLength(1);
    expect(phases).toEqual(['opening', 'open', 'opening']);
    // The event ids of the engine increase even if this page receives only pings.
    FakeSource.latest.say('ping', '9');
    stream.reconnect();
    expect(sinceOf(FakeSource.latest)).toBe('9');
  });

  it('increases the retry delay after each failure and resets it after a success', async () => {
    // The delay is 500 ms doubled for each failed attempt: the fifth is 500 * 16 = 8000, and the
    // sixth would be 16,000 but is limited to 10,000.
    for (const wait of [500, 1000, 2000, 4000, 8000, 10_000, 10_000]) {
      const made = FakeSource.all.length;
      FakeSource.latest.onerror?.();
      await vi.advanceTimersByTimeAsync(wait - 1);
      // For longer delays this cannot be checked, because the watchdog may reconnect earlier.
      if (wait < 10_000) expect(FakeSource.all).toHaveLength(made);
      await vi.advanceTimersByTimeAsync(1);
      expect(FakeSource.all.length).toBeGreaterThan(made);
    }
    expect(retries).toEqual([1, 2, 3, 4, 5, 6, 7]);
    FakeSource.latest.onopen?.();
    FakeSource.latest.onerror?.();
    await vi.advanceTimersByTimeAsync(500);
    expect(FakeSource.latest.isClosed).toBe(false);
    // Opening reports 0, and the next failure counts from 1 again with the shortest delay.
    expect(retries.slice(-2)).toEqual([0, 1]);
  });

  it('retries when the EventSource cannot be created', async () => {
    stream();
    phases = [];
    vi.stubGlobal('EventSource', undefined);
    open();
    // The constructor throws here, so the retry comes from the `catch` in `connect` and not from
    // `onerror`.
    expect(phases).toEqual(['opening', 'retrying']);
    vi.stubGlobal('EventSource', FakeSource);
    await vi.advanceTimersByTimeAsync(500);
    expect(FakeSource.open).toHaveLength(1);
  });

  it('replaces a silent connection, but not one that receives pings', async () => {
    const first = FakeSource.latest;
    await vi.advanceTimersByTimeAsync(30_000);
    first.say('ping');
    await vi.advanceTimersByTimeAsync(30_000);
    expect(first.isClosed).toBe(false);
    // The watchdog checks every 20 seconds and replaces a connection that was silent for 40. At 60
    // seconds the ping is 30 seconds old, which is still fine; at 80 seconds it is 50 seconds old.
    await vi.advanceTimersByTimeAsync(20_000);
    expect(first.isClosed).toBe(true);
    expect(FakeSource.open).toHaveLength(1);
  });
});

describe('page state', () => {
  it('closes the connection while the page is hidden', async () => {
    // Leaves a retry waiting, which hiding the page has to cancel. Otherwise it would still be
    // pending when the page is shown again.
    FakeSource.latest.onerror?.();
    setVisibility('hidden');
    await vi.advanceTimersByTimeAsync(60_000);
    expect(FakeSource.open).toEqual([]);
    expect(phases.at(-1)).toBe('hidden');
    setVisibility('visible');
    expect(FakeSource.open).toHaveLength(1);
  });

  it('stays connected while the page is hidden and notifies its user, and says so', () => {
    const isHidden = () => new URL(FakeSource.latest.url, 'http://x').searchParams.has('hidden');
    whileHidden.needsEvents = () => true;
    FakeSource.latest.say('a', '7');
    setVisibility('hidden');
    // The change of visibility replaces the connection, because the engine learns of it only from
    // the URL. The new one continues after the last event.
    expect([FakeSource.open.length, isHidden(), sinceOf(FakeSource.latest)]).toEqual([
      1,
      true,
      '7',
    ]);
    setVisibility('visible');
    expect([FakeSource.open.length, isHidden()]).toEqual([1, false]);
    // This object is shared by the whole module, so the default has to be restored for the next
    // tests.
    whileHidden.needsEvents = () => false;
  });

  it('waits for the network, except for an engine on this machine', () => {
    setOnline(false);
    expect(phases.at(-1)).toBe('offline');
    // Focus normally replaces a missing connection, but not while the page is offline.
    window.dispatchEvent(new Event('focus'));
    expect(FakeSource.open).toEqual([]);
    setOnline(true);
    expect(FakeSource.open).toHaveLength(1);

    // Whether the engine is on this machine is determined once, when the stream is opened, so the
    // new host needs a new stream.
    stream();
    hostname = 'localhost';
    open();
    setOnline(false);
    expect(FakeSource.open).toHaveLength(1);
    expect(phases.at(-1)).toBe('opening');
  });
});

describe('after a hello message that could not resume the stream', () => {
  it('buffers all frames until the snapshot is loaded', async () => {
    // A placeholder, replaced at once when the promise below is created.
    let finish = (_isLoaded: boolean) => {};
    reload.mockReturnValue(new Promise((resolve) => (finish = resolve)));
    FakeSource.latest.send(hello);
    for (const [word, id] of [
      ['a', '2'],
      ['b', '3'],
      ['c', ''],
    ])
      FakeSource.latest.say(word ?? '', id);
    await settle();
    expect(words).toEqual([]);
    finish(true);
    await settle();
    FakeSource.latest.say('d');
    expect(words).toEqual(['a', 'b', 'c', 'd']);
    stream.reconnect();
    // The last buffered event has no ID, so the newest one that was received still counts.
    expect(sinceOf(FakeSource.latest)).toBe('3');
  });

  it('continues from the cursor of the hello message when no event followed', async () => {
    FakeSource.latest.send(hello);
    await settle();
    stream.reconnect();
    expect(sinceOf(FakeSource.latest)).toBe('h1');
  });

  it('reconnects with increasing delays when loading the snapshot fails', async () => {
    FakeSource.latest.say('before', '1');
    // A result of false and a rejected promise are both treated as a failed load.
    reload.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('no answer'));
    for (const wait of [500, 1000]) {
      const source = FakeSource.latest;
      // Opening resets the normal retry count. The second delay is still 1000 ms, because failed
      // loads are counted separately.
      source.onopen?.();
      source.send(hello);
      // This event is only buffered, and the buffer is dropped when the load fails. Its ID must
      // not be kept, or the next connection would skip the event; so `since` stays at 1.
      source.say('lost', '9');
      await settle();
      expect(source.isClosed).toBe(true);
      await vi.advanceTimersByTimeAsync(wait - 1);
      expect(FakeSource.latest).toBe(source);
      await vi.advanceTimersByTimeAsync(1);
      expect(sinceOf(FakeSource.latest)).toBe('1');
    }
    expect(words).toEqual(['before']);
  });

  it('ignores a snapshot that a newer connection or hello message made obsolete', async () => {
    const ends: ((isLoaded: boolean) => void)[] = [];
    reload.mockImplementation(() => new Promise((resolve) => ends.push(resolve)));
    FakeSource.latest.send(hello);
    FakeSource.latest.say('old', '2');
    stream.reconnect();
    FakeSource.latest.send(hello);
    FakeSource.latest.say('older', '3');
    FakeSource.latest.send({ ...hello, cursor: 'h2' });
    FakeSource.latest.say('new', '4');
    // The reconnect dropped the buffer of the first load, and the second hello message replaced
    // that of the second. Both results are ignored, so even the failed load does not close the
    // current connection.
    ends[0]?.(true);
    ends[1]?.(false);
    await settle();
    expect([words, FakeSource.open.length]).toEqual([[], 1]);
    ends[2]?.(true);
    await settle();
    // Only the frames that arrived after the last hello message are handled, since the earlier
    // ones went with their buffers.
    expect(words).toEqual(['new']);
  });
});

it('loads no snapshot after a hello message that resumed the stream', () => {
  FakeSource.latest.send({ ...hello, resumed: true });
  FakeSource.latest.say('a');
  expect(words).toEqual(['a']);
  expect(reload).not.toHaveBeenCalled();
});

it('never reconnects after it is stopped', async () => {
  // Leaves a retry waiting, so that stopping has a timer to cancel besides the watchdog.
  FakeSource.latest.onerror?.();
  stream();
  stream.reconnect();
  setOnline(true);
  setVisibility('visible');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(FakeSource.open).toEqual([]);
  expect(phases.at(-1)).toBe('closed');
  // Neither the retry nor the watchdog may remain, or the stopped stream would stay in memory.
  expect(vi.getTimerCount()).toBe(0);
});
