import type { RawRecord } from '../../engine/records/coerce';
import { createEventParser, type StreamEvent } from '../../engine/stream/eventParser';
import { readJson } from './actionClient';

const RETRY_DELAYS_MS = [1000, 2000, 4000, 8000, 15_000];
const STALL_TIMEOUT_MS = 25_000;
const STALL_CHECK_INTERVAL_MS = 5000;

/**
 * What happens to the stream after an event: "final" ends it for good, "retry" reconnects later,
 * and undefined keeps it open.
 */
export type StopMode = 'final' | 'retry' | undefined;

interface LiveStreamOptions {
  fetch: typeof fetch;
  getUrl(): string;
  onConnect(): void;
  onEvent(event: StreamEvent): StopMode;
  /** Called for a response that is not an event stream. Returns whether to retry. */
  onErrorResponse(status: number, body: RawRecord): boolean;
  /** Called when the connection is lost. */
  onDisconnect(willRetry: boolean): void;
}

/** Keeps an event stream open. Detects stalled connections, and reconnects with growing delays. */
export function createLiveStream(options: LiveStreamOptions) {
  let current: AbortController | null = null;
  let lastBytesAt = 0;
  /**
   * Whether the engine has confirmed this connection. It then sends heartbeats, so silence means
   * that the connection has stalled.
   */
  let isConfirmed = false;
  let retryCount = 0;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  let stallTimer: ReturnType<typeof setInterval> | undefined;

  function end(): void {
    clearTimeout(retryTimer);
    clearInterval(stallTimer);
    current?.abort();
    current = null;
  }

  async function connect(): Promise<void> {
    const controller = new AbortController();
    current = controller;
    isConfirmed = false;
    options.onConnect();
    let response: Response;
    try {
      response = await options.fetch(options.getUrl(), {
        headers: { accept: 'text/event-stream' },
        credentials: 'include',
        signal: controller.signal,
      });
    } catch {
      if (current === controller) scheduleRetry();
      return;
    }
    if (current !== controller) return;
    const isStream = response.headers.get('content-type')?.includes('text/event-stream');
    if (response.ok && isStream && response.body) return read(response.body, controller);
    const refusal = await readJson(response);
    if (current !== controller) return;
    current = null;
    if (options.onErrorResponse(response.status, refusal)) scheduleRetry();
  }

  async function read(
    body: ReadableStream<Uint8Array>,
    controller: AbortController,
  ): Promise<void> {
    const parse = createEventParser();
    const decoder = new TextDecoder();
    const reader = body.getReader();
    let stop: StopMode;
    lastBytesAt = Date.now();
    try {
      while (!stop) {
        const { done, value } = await reader.read();
        if (done || current !== controller) break;
        lastBytesAt = Date.now();
        for (const event of parse(decoder.decode(value, { stream: true }))) {
          stop = options.onEvent(event);
          // If the event has ended the stream, the events after it are ignored.
          if (stop || current !== controller) break;
        }
      }
    } catch {
      // The code below reconnects after a network error.
    }
    if (current !== controller) return;
    controller.abort();
    current = null;
    if (stop !== 'final') scheduleRetry();
  }

  function scheduleRetry(): void {
    const delay = RETRY_DELAYS_MS[retryCount];
    options.onDisconnect(delay !== undefined);
    if (delay === undefined) return;
    retryCount += 1;
    retryTimer = setTimeout(connect, delay);
  }

  return {
    start(): void {
      end();
      retryCount = 0;
      stallTimer = setInterval(() => {
        if (isConfirmed && Date.now() - lastBytesAt > STALL_TIMEOUT_MS) current?.abort();
      }, STALL_CHECK_INTERVAL_MS);
      void connect();
    },
    end,
    isOpen: () => current !== null,
    /** Marks the connection as working, which resets the retry delays. */
    confirm(): void {
      isConfirmed = true;
      retryCount = 0;
    },
    /** Aborts the connection, which then reconnects as after a network error. */
    reconnect: (): void => current?.abort(),
  };
}
