import type { RawRecord } from '../../engine/records/coerce';
import { createEventParser, type StreamEvent } from '../../engine/stream/eventParser';
import { jsonOf } from './actionCalls';

const RETRY_AFTER = [1000, 2000, 4000, 8000, 15_000];
const STALLED_AFTER = 25_000;
const LOOK_EVERY = 5000;

/** The engine ends the stream: for good, or until the next try. */
export type Stop = 'final' | 'retry' | undefined;

interface Options {
  fetch: typeof fetch;
  address(): string;
  onConnect(): void;
  onEvent(event: StreamEvent): Stop;
  /** An answer that is no stream. Gives whether to try again. */
  onRefusal(status: number, body: RawRecord): boolean;
  /** The line is lost and will be taken up again, or not any more. */
  onLoss(isTriedAgain: boolean): void;
}

/**
 * Keeps a stream of server events open: it notices a line that has fallen silent, and takes a lost
 * one up again, later and later.
 */
export function createLiveStream(options: Options) {
  let current: AbortController | null = null;
  let lastBytesAt = 0;
  /** The engine has confirmed this line, and keeps it busy from now on. */
  let isSteady = false;
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let watch: ReturnType<typeof setInterval> | undefined;

  function end(): void {
    clearTimeout(retry);
    clearInterval(watch);
    current?.abort();
    current = null;
  }

  async function connect(): Promise<void> {
    const own = new AbortController();
    current = own;
    isSteady = false;
    options.onConnect();
    let response: Response;
    try {
      response = await options.fetch(options.address(), {
        headers: { accept: 'text/event-stream' },
        credentials: 'include',
        signal: own.signal,
      });
    } catch {
      if (current === own) retryLater();
      return;
    }
    if (current !== own) return;
    const isStream = response.headers.get('content-type')?.includes('text/event-stream');
    if (response.ok && isStream && response.body) return read(response.body, own);
    const refusal = await jsonOf(response);
    if (current !== own) return;
    current = null;
    if (options.onRefusal(response.status, refusal)) retryLater();
  }

  async function read(body: ReadableStream<Uint8Array>, own: AbortController): Promise<void> {
    const parse = createEventParser();
    const decoder = new TextDecoder();
    const reader = body.getReader();
    let stop: Stop;
    lastBytesAt = Date.now();
    try {
      while (!stop) {
        const { done, value } = await reader.read();
        if (done || current !== own) break;
        lastBytesAt = Date.now();
        for (const event of parse(decoder.decode(value, { stream: true }))) {
          stop = options.onEvent(event);
          // Whoever hears of the event may end the stream.
          if (stop || current !== own) break;
        }
      }
    } catch {
      // A lost line is taken up again below.
    }
    if (current !== own) return;
    own.abort();
    current = null;
    if (stop !== 'final') retryLater();
  }

  function retryLater(): void {
    const delay = RETRY_AFTER[failures];
    options.onLoss(delay !== undefined);
    if (delay === undefined) return;
    failures += 1;
    retry = setTimeout(connect, delay);
  }

  return {
    start(): void {
      end();
      failures = 0;
      watch = setInterval(() => {
        if (isSteady && Date.now() - lastBytesAt > STALLED_AFTER) current?.abort();
      }, LOOK_EVERY);
      void connect();
    },
    end,
    isOpen: () => current !== null,
    /** The line works: the next loss counts as the first. */
    confirm(): void {
      isSteady = true;
      failures = 0;
    },
    /** Takes the line up anew, as after a loss. */
    renew: (): void => current?.abort(),
  };
}
