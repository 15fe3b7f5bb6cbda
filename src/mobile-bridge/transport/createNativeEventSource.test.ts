// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { createNativeEventSource } from './createNativeEventSource';

/** Replaces the browser's `EventSource`, so that the test can send the events itself. */
class PageStream extends EventTarget {
  /**
   * Keeps the streams in the order they were opened, so index 1 is the first reconnection.
   */
  static opened: PageStream[] = [];
  readyState = 0;
  constructor(
    readonly url: string,
    readonly options?: EventSourceInit,
  ) {
    super();
    PageStream.opened.push(this);
  }
  close(): void {
    this.readyState = 2;
  }
}

const page = PageStream as unknown as typeof EventSource;
let tickets = 0;
/**
 * Appends with `&`, so paths in these tests need a query already. The number at the end shows
 * which ticket a stream was opened with.
 */
const getStreamUrl = async (path: string) => {
  tickets += 1;
  return `https://desk.example.org${path}&ticket=${tickets}`;
};

// Fake timers let the tests skip the reconnect delay. Vitest runs the returned function as cleanup
// after each test.
beforeEach(() => {
  PageStream.opened = [];
  tickets = 0;
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

it('forwards events to handlers and listeners, and reconnects with a new ticket', async () => {
  const Stream = createNativeEventSource(page, getStreamUrl);
  const stream = new Stream('/api/rooms/a/events?since=1', { withCredentials: true });
  const received: string[] = [];
  stream.onmessage = ({ data, lastEventId }) => received.push(`${data} ${lastEventId}`);
  stream.onerror = () => received.push(`error ${stream.readyState}`);
  stream.addEventListener('room', ({ data }) => received.push(`room ${data}`));
  // Advancing by 0 ms lets the promise of the address settle, and only then is the inner stream
  // opened.
  await vi.advanceTimersByTimeAsync(0);
  const [first] = PageStream.opened;
  // The inner stream gets no options, although the caller asked for credentials. `withCredentials`
  // only reports that wish.
  expect(first).toMatchObject({ options: undefined });
  first?.dispatchEvent(new Event('open'));
  expect([stream.readyState, stream.withCredentials]).toEqual([1, true]);
  first?.dispatchEvent(new MessageEvent('message', { data: 'hello', lastEventId: '7' }));
  first?.dispatchEvent(new MessageEvent('room', { data: 'joined' }));
  first?.dispatchEvent(new Event('error'));
  // `error 0` means CONNECTING: the handler already sees that another attempt will follow.
  expect(received).toEqual(['hello 7', 'room joined', 'error 0']);
  expect(first?.readyState).toBe(2);

  await vi.advanceTimersByTimeAsync(3000);
  expect(PageStream.opened.map(({ url }) => url.slice(-1))).toEqual(['1', '2']);
  // The `room` listener was added before any stream existed, and must also be subscribed on the
  // second one.
  PageStream.opened[1]?.dispatchEvent(new MessageEvent('room', { data: 'left' }));
  expect(received.at(-1)).toBe('room left');
});

it('never connects after it is closed', async () => {
  const Stream = createNativeEventSource(page, getStreamUrl);
  // Closed while its address is still awaited, so it must neither open a stream nor report an
  // error.
  const early = new Stream('/api/events?a');
  early.onerror = () => expect.unreachable();
  early.close();
  const late = new Stream('/api/events?a');
  await vi.advanceTimersByTimeAsync(0);
  PageStream.opened[0]?.dispatchEvent(new Event('error'));
  // Closes during the 3-second wait after the error. Ten seconds later the single stream in the
  // list is still the first one of `late`.
  late.close();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(PageStream.opened).toHaveLength(1);
});

it('fails permanently when the server issues no ticket', async () => {
  const Stream = createNativeEventSource(page, async () => null);
  const stream = new Stream('/api/events');
  const failed = vi.fn();
  stream.onerror = failed;
  // Ten seconds would cover three reconnect delays, so a single error shows that nothing is
  // retried.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(failed).toHaveBeenCalledOnce();
  expect(stream.readyState).toBe(2);
});
