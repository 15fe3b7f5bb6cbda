import { isLocalOrPrivateHost } from '../../../src/engine/connectors/localHosts';
import { anySignal } from '../../base/anySignal';
import { ModelError } from './modelErrors';

/**
 * How long a server may send nothing, in milliseconds: before the response starts, and between
 * two chunks.
 */
export interface ResponseTimeouts {
  first: number;
  between: number;
}

/**
 * Some models reason for minutes without any output, and a few servers send no headers before the
 * first word.
 */
const defaultTimeouts: ResponseTimeouts = { first: 120_000, between: 180_000 };

/**
 * A local program first loads the model and reads the whole conversation, and it sends a tool
 * call in one piece.
 */
const localServerTimeouts: ResponseTimeouts = { first: 240_000, between: 240_000 };

/**
 * For models with a high reasoning effort, which take long. The values are just below five
 * minutes, after which `fetch` itself gives up.
 */
const highEffortTimeouts: ResponseTimeouts = { first: 290_000, between: 290_000 };

export function timeoutsFor(url: string, effort?: string): ResponseTimeouts {
  if (['high', 'xhigh', 'max'].includes(effort ?? '')) return highEffortTimeouts;
  return isLocalOrPrivateHost(new URL(url).hostname) ? localServerTimeouts : defaultTimeouts;
}

const isStreamRequest = (address: Parameters<typeof fetch>[0], body: unknown): boolean =>
  String(address).includes(':streamGenerateContent') ||
  (typeof body === 'string' && body.includes('"stream":true'));

/**
 * Aborts a streamed response when the server has been silent for too long. Every byte counts,
 * including the comments that servers send to keep the connection alive.
 */
export const withTimeouts =
  (sendRequest: typeof fetch, { first, between }: ResponseTimeouts): typeof fetch =>
  async (address, init) => {
    if (!isStreamRequest(address, init?.body)) return sendRequest(address, init);
    const abortController = new AbortController();
    let timer: NodeJS.Timeout | undefined;
    const restartTimer = (ms: number) => {
      clearTimeout(timer);
      const text = 'The model has not responded for {seconds} seconds.';
      const failure = new ModelError(text, { seconds: Math.round(ms / 1000) });
      timer = setTimeout(() => abortController.abort(failure), ms).unref();
    };
    const signals = [abortController.signal, ...(init?.signal ? [init.signal] : [])];
    restartTimer(first);
    try {
      const response = await sendRequest(address, { ...init, signal: anySignal(...signals) });
      if (!response.ok || !response.body) {
        clearTimeout(timer);
        return response;
      }
      restartTimer(between);
      const watched = new TransformStream<Uint8Array, Uint8Array>({
        transform(piece, controller) {
          restartTimer(between);
          controller.enqueue(piece);
        },
        flush: () => clearTimeout(timer),
      });
      const { status, headers } = response;
      return new Response(response.body.pipeThrough(watched), { status, headers });
    } catch (error) {
      clearTimeout(timer);
      throw error;
    }
  };
