import { currentLanguage } from '../../i18n/translate';
import { parseJson } from '../records/coerce';
import { startDeadline } from './deadline';

export const isGetRequest = (init: RequestInit) => (init.method ?? 'GET').toUpperCase() === 'GET';

export const defaultTimeout = (init: RequestInit) => (isGetRequest(init) ? 20_000 : 30_000);

let pendingReads = 0;

/** True while a GET request to the engine is running. */
export const hasPendingReads = (): boolean => pendingReads > 0;

/**
 * Sends every request to the engine, with the language of the page and the user's time zone. The
 * engine may run in another place and uses both for its texts and schedules.
 */
export function engineFetch(path: string, init: RequestInit = {}): Promise<Response> {
  const headers = new Headers({
    accept: 'application/json',
    'accept-language': currentLanguage(),
    'x-tolva-time-zone': Intl.DateTimeFormat().resolvedOptions().timeZone,
    ...(typeof init.body === 'string' && { 'content-type': 'application/json' }),
  });
  new Headers(init.headers).forEach((value, name) => {
    headers.set(name, value);
  });
  const response = fetch(path, { credentials: 'include', ...init, headers });
  if (isGetRequest(init)) {
    pendingReads += 1;
    const end = () => {
      pendingReads -= 1;
    };
    response.then(end, end);
  }
  return response;
}

export interface EngineResponse {
  ok: boolean;
  /** 408 after a timeout, 0 if there was no response. */
  status: number;
  /** Null if the body is not JSON. */
  body: unknown;
  headers?: Headers;
}

/**
 * Fetches JSON and resolves for every status. Rejects only if the caller cancels. Also works in
 * offline mode, in which the engine client blocks all requests.
 */
export async function fetchEngineJson(
  path: string,
  init: RequestInit = {},
  timeoutMs = defaultTimeout(init),
): Promise<EngineResponse> {
  const deadline = startDeadline(timeoutMs, init.signal);
  try {
    const response = await engineFetch(path, {
      cache: 'no-store',
      ...init,
      signal: deadline.signal,
    });
    const { ok, status, headers } = response;
    return { ok, status, headers, body: parseJson(await response.text()) };
  } catch {
    init.signal?.throwIfAborted();
    return { ok: false, status: deadline.signal.aborted ? 408 : 0, body: null };
  } finally {
    deadline.end();
  }
}
