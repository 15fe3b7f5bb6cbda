/*
 * Keeps one stream object alive for the page across many short-lived connections. `connect`
 * obtains an address, `attach` subscribes to the new source, and `forward` updates `readyState`
 * and hands copies of the events to `dispatch`. After an error, an engine stream goes back to
 * `connect` once the delay is over, while other addresses leave reconnecting to the browser. All
 * steps compare against `source` or `readyState`, since a stream can be closed or replaced between
 * them.
 */
import type { GetStreamUrl } from './createStreamUrl';
import { getApiPath } from './getApiPath';

const RECONNECT_DELAY_MS = 3000;

/** An event can be dispatched only once, so listeners get a copy. */
const cloneEvent = (event: Event): Event =>
  event instanceof MessageEvent
    ? new MessageEvent(event.type, {
        data: event.data,
        lastEventId: event.lastEventId,
        origin: event.origin,
      })
    : new Event(event.type);

type Handler = ((event: Event) => void) | null;

/**
 * Creates the replacement for the page's `EventSource`. It connects the engine's streams to the
 * paired server, with a new ticket for each connection.
 */
export function createNativeEventSource(
  PageEventSource: typeof EventSource,
  getStreamUrl: GetStreamUrl,
): typeof EventSource {
  class TolvaNativeEventSource extends EventTarget {
    /**
     * The standard class has these constants on itself and on its instances, so code may read them
     * from either.
     */
    static readonly CONNECTING = 0;
    static readonly OPEN = 1;
    static readonly CLOSED = 2;
    readonly CONNECTING = 0;
    readonly OPEN = 1;
    readonly CLOSED = 2;
    readonly url: string;
    readonly withCredentials: boolean;
    readyState = 0;
    onopen: Handler = null;
    onmessage: Handler = null;
    onerror: Handler = null;
    /**
     * Remembers each name that was ever listened for, so that a later source is subscribed to it
     * as well.
     */
    private readonly eventNames = new Set(['open', 'message', 'error']);
    private source: EventSource | null = null;

    constructor(url: string | URL, options: EventSourceInit = {}) {
      super();
      this.url = String(url);
      this.withCredentials = options.withCredentials === true;
      const path = getApiPath(this.url);
      if (path === null) this.attach(new PageEventSource(url, options));
      else void this.connect(path);
    }

    override addEventListener(
      name: string,
      listener: EventListenerOrEventListenerObject | null,
      options?: AddEventListenerOptions | boolean,
    ): void {
      super.addEventListener(name, listener, options);
      // The source needs one subscription per name, however many listeners there are. Before the
      // first connection `source` is null, and `attach` catches up from the set.
      if (this.eventNames.has(name)) return;
      this.eventNames.add(name);
      this.source?.addEventListener(name, this.forward);
    }

    close(): void {
      this.readyState = this.CLOSED;
      this.source?.close();
      this.source = null;
    }

    private async connect(path: string): Promise<void> {
      // A rejected request for an address counts as null, and both end the stream for good.
      const address = await getStreamUrl(path).catch(() => null);
      // The page may have closed the stream during the await, and opening a source now would leave
      // it running with no owner.
      if (this.readyState === this.CLOSED) return;
      if (address) return this.attach(new PageEventSource(address), path);
      // `close` runs before the event, so that handlers find CLOSED and can tell this from a
      // passing error.
      this.close();
      this.dispatch(new Event('error'));
    }

    private attach(source: EventSource, path?: string): void {
      this.source = source;
      // Order matters: `forward` has to see an error before the listener below clears `source`, or
      // its first check would discard the event.
      for (const name of this.eventNames) source.addEventListener(name, this.forward);
      if (path === undefined) return;
      source.addEventListener('error', () => {
        // Closes the stream, because the browser would reconnect with the same ticket, which is
        // valid only once.
        source.close();
        // After `close` or a replacement this source no longer counts, and must not schedule a
        // connection.
        if (this.source !== source) return;
        this.source = null;
        // Checked when the timer fires, because the page can close the stream within the 3
        // seconds.
        const reconnect = () => this.readyState !== this.CLOSED && void this.connect(path);
        setTimeout(reconnect, RECONNECT_DELAY_MS);
      });
    }

    private readonly forward = (event: Event): void => {
      if (event.target !== this.source) return;
      if (event.type === 'open') this.readyState = this.OPEN;
      if (event.type === 'error') {
        // If a server refuses an engine stream, its source may be CLOSED already, yet the page
        // sees CONNECTING because a new attempt follows. For other addresses CLOSED means that the
        // browser has given up.
        const isClosed = this.source?.readyState === this.CLOSED && getApiPath(this.url) === null;
        this.readyState = isClosed ? this.CLOSED : this.CONNECTING;
      }
      this.dispatch(cloneEvent(event));
    };

    private dispatch(event: Event): void {
      const handlers: Record<string, Handler> = {
        open: this.onopen,
        message: this.onmessage,
        error: this.onerror,
      };
      // Handlers are looked up at each event, so one assigned later still takes effect. Named
      // events such as `room` go to listeners alone.
      handlers[event.type]?.call(this, event);
      this.dispatchEvent(event);
    }
  }
  return TolvaNativeEventSource as unknown as typeof EventSource;
}
