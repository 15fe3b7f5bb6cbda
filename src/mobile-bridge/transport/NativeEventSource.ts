/*
 * Shows the page one lasting stream while the real `EventSource` beneath it is replaced after
 * errors. For an engine path, `connect` awaits an address, `follow` attaches a new stream to it,
 * and `relay` passes its events on; an error starts the next round after a pause. Other addresses
 * use the page's own class, which does its own reconnecting. `inner` marks the stream that counts,
 * and events from another one are dropped.
 */
import { apiPathOf } from './apiPath';
import type { StreamAddress } from './streamTicket';

const RECONNECT_AFTER = 3000;

/** Listeners hear from this object what the inner stream tells. */
const copyOf = (event: Event): Event =>
  event instanceof MessageEvent
    ? new MessageEvent(event.type, {
        data: event.data,
        lastEventId: event.lastEventId,
        origin: event.origin,
      })
    : new Event(event.type);

type Handler = ((event: Event) => void) | null;

/** The class that takes the place of the page's `EventSource`: streams of the engine come from the
 * paired server, each connection with a ticket of its own. */
export function createNativeEventSource(
  PageEventSource: typeof EventSource,
  addressOf: StreamAddress,
): typeof EventSource {
  class TolvaNativeEventSource extends EventTarget {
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
     * Event names to relay. The set outlives each inner stream, so `follow` can subscribe the next
     * one to the same names.
     */
    private readonly names = new Set(['open', 'message', 'error']);
    private inner: EventSource | null = null;

    constructor(url: string | URL, options: EventSourceInit = {}) {
      super();
      this.url = String(url);
      this.withCredentials = options.withCredentials === true;
      const path = apiPathOf(this.url);
      if (path === null) this.follow(new PageEventSource(url, options));
      else void this.connect(path);
    }

    override addEventListener(
      name: string,
      listener: EventListenerOrEventListenerObject | null,
      options?: AddEventListenerOptions | boolean,
    ): void {
      super.addEventListener(name, listener, options);
      // One relay per name is enough, because `tell` dispatches to all listeners. A name added
      // while `inner` is null waits in the set.
      if (this.names.has(name)) return;
      this.names.add(name);
      this.inner?.addEventListener(name, this.relay);
    }

    close(): void {
      this.readyState = this.CLOSED;
      this.inner?.close();
      this.inner = null;
    }

    private async connect(path: string): Promise<void> {
      const address = await addressOf(path).catch(() => null);
      // `close` may have been called during the wait for the address. Without this check a closed
      // object would open a stream.
      if (this.readyState === this.CLOSED) return;
      if (address) return this.follow(new PageEventSource(address), path);
      // Closing first lets error handlers read `readyState` 2. A missing address is final, and no
      // retry is scheduled.
      this.close();
      this.tell(new Event('error'));
    }

    private follow(inner: EventSource, path?: string): void {
      this.inner = inner;
      // The relay must be added before the error listener below. That listener sets `inner` to
      // null, after which `relay` would drop the error unheard.
      for (const name of this.names) inner.addEventListener(name, this.relay);
      if (path === undefined) return;
      inner.addEventListener('error', () => {
        // The browser would knock with the used ticket.
        inner.close();
        if (this.inner !== inner) return;
        this.inner = null;
        const again = () => this.readyState !== this.CLOSED && void this.connect(path);
        setTimeout(again, RECONNECT_AFTER);
      });
    }

    private readonly relay = (event: Event): void => {
      if (event.target !== this.inner) return;
      if (event.type === 'open') this.readyState = this.OPEN;
      if (event.type === 'error') {
        // An engine stream stays at CONNECTING even if its inner stream has closed, since
        // `connect` will run again. Only for other addresses is a closed inner stream the end.
        const isOver = this.inner?.readyState === this.CLOSED && apiPathOf(this.url) === null;
        this.readyState = isOver ? this.CLOSED : this.CONNECTING;
      }
      this.tell(copyOf(event));
    };

    private tell(event: Event): void {
      const handlers: Record<string, Handler> = {
        open: this.onopen,
        message: this.onmessage,
        error: this.onerror,
      };
      // The `on…` handler runs before the listeners. A custom type such as `room` has no handler
      // here and reaches listeners only.
      handlers[event.type]?.call(this, event);
      this.dispatchEvent(event);
    }
  }
  return TolvaNativeEventSource as unknown as typeof EventSource;
}
