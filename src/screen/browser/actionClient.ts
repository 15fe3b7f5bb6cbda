import { engineErrorText } from '../../engine/errorTexts';
import { asRecord, type RawRecord } from '../../engine/records/coerce';

const TIMEOUT_MS = 15_000;

export interface ActionResponse {
  ok: boolean;
  /** 0 after a network error, 408 after a timeout. */
  status: number;
  body: RawRecord;
}

export const readJson = (response: Response): Promise<RawRecord> =>
  response.json().then(asRecord, () => ({}));

/**
 * Sends the user's actions, such as clicks, to the bot's browser. All pending requests can be
 * aborted at once.
 */
export function createActionClient(url: string, fetchFn: typeof fetch) {
  const running = new Set<AbortController>();
  return {
    async send(action: object): Promise<ActionResponse> {
      const controller = new AbortController();
      running.add(controller);
      const timer = setTimeout(() => controller.abort(), TIMEOUT_MS);
      try {
        const response = await fetchFn(url, {
          method: 'POST',
          headers: { accept: 'application/json', 'content-type': 'application/json' },
          credentials: 'include',
          body: JSON.stringify(action),
          signal: controller.signal,
        });
        const body = await readJson(response);
        // `readJson` returns an empty object if the request was aborted while its body was read.
        // That must not count as a success.
        if (controller.signal.aborted) throw controller.signal.reason;
        return { ok: response.ok, status: response.status, body };
      } catch (error) {
        return controller.signal.aborted
          ? { ok: false, status: 408, body: { error: 'timeout' } }
          : { ok: false, status: 0, body: { error: engineErrorText(error) } };
      } finally {
        clearTimeout(timer);
        running.delete(controller);
      }
    },
    abortAll(): void {
      for (const controller of running) controller.abort();
    },
  };
}
