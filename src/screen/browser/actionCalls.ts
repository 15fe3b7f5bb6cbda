import { engineErrorText } from '../../engine/errorTexts';
import { asRecord, type RawRecord } from '../../engine/records/coerce';

const TIMEOUT = 15_000;

export interface Answer {
  ok: boolean;
  /** 0 when no answer came, 408 when the time ran out. */
  status: number;
  body: RawRecord;
}

export const jsonOf = (response: Response): Promise<RawRecord> =>
  response.json().then(asRecord, () => ({}));

/** The short calls of one viewer, which can all be broken off at once. */
export function createActionCalls(url: string, ask: typeof fetch) {
  const running = new Set<AbortController>();
  return {
    async send(action: object): Promise<Answer> {
      const call = new AbortController();
      running.add(call);
      const timer = setTimeout(() => call.abort(), TIMEOUT);
      try {
        const response = await ask(url, {
          method: 'POST',
          headers: { accept: 'application/json', 'content-type': 'application/json' },
          credentials: 'include',
          body: JSON.stringify(action),
          signal: call.signal,
        });
        const body = await jsonOf(response);
        // Breaking off while the answer is read looks like an answer without contents.
        if (call.signal.aborted) throw call.signal.reason;
        return { ok: response.ok, status: response.status, body };
      } catch (error) {
        return call.signal.aborted
          ? { ok: false, status: 408, body: { error: 'timeout' } }
          : { ok: false, status: 0, body: { error: engineErrorText(error) } };
      } finally {
        clearTimeout(timer);
        running.delete(call);
      }
    },
    endAll(): void {
      for (const call of running) call.abort();
    },
  };
}
