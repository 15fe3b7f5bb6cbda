import { isLocalOrPrivateHost } from '../../../src/engine/connectors/localHosts';
import { anySignal } from '../../base/anySignal';
import { ModelFailure } from './failures';

/** How long a server may say nothing, in milliseconds: until its first sign, and between two. */
export interface Patience {
  first: number;
  between: number;
}

/** Some models think for minutes without a word, and a few servers answer only with the first one. */
const usual: Patience = { first: 120_000, between: 180_000 };

/** A program at home loads the model first and reads the whole conversation; a call of a tool comes
 * from there in one piece. */
const atHome: Patience = { first: 240_000, between: 240_000 };

/** Who wants a model to think hard must let it. After five minutes the connection gives up by itself. */
const hardThought: Patience = { first: 290_000, between: 290_000 };

export function patienceWith(url: string, effort?: string): Patience {
  if (['high', 'xhigh', 'max'].includes(effort ?? '')) return hardThought;
  return isLocalOrPrivateHost(new URL(url).hostname) ? atHome : usual;
}

const wantsStream = (address: Parameters<typeof fetch>[0], body: unknown): boolean =>
  String(address).includes(':streamGenerateContent') ||
  (typeof body === 'string' && body.includes('"stream":true'));

/** Gives up on a streamed answer that has fallen silent. Every byte is a sign, also the comments by
 * which a server says that it still works. */
export const withPatience =
  (ask: typeof fetch, { first, between }: Patience): typeof fetch =>
  async (address, init) => {
    if (!wantsStream(address, init?.body)) return ask(address, init);
    const stopper = new AbortController();
    let timer: NodeJS.Timeout | undefined;
    const waitAtMost = (ms: number) => {
      clearTimeout(timer);
      const text = 'The model has said nothing for {seconds} seconds.';
      const failure = new ModelFailure(text, { seconds: Math.round(ms / 1000) });
      timer = setTimeout(() => stopper.abort(failure), ms).unref();
    };
    const signals = [stopper.signal, ...(init?.signal ? [init.signal] : [])];
    waitAtMost(first);
    try {
      const answer = await ask(address, { ...init, signal: anySignal(...signals) });
      if (!answer.ok || !answer.body) {
        clearTimeout(timer);
        return answer;
      }
      waitAtMost(between);
      const watched = new TransformStream<Uint8Array, Uint8Array>({
        transform(piece, controller) {
          waitAtMost(between);
          controller.enqueue(piece);
        },
        flush: () => clearTimeout(timer),
      });
      const { status, headers } = answer;
      return new Response(answer.body.pipeThrough(watched), { status, headers });
    } catch (error) {
      clearTimeout(timer);
      throw error;
    }
  };
