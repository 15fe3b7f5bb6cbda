import { currentLanguage } from '../../i18n/translate';
import { parseJson } from '../records/coerce';
import { startDeadline } from './deadline';

export const isRead = (init: RequestInit) => (init.method ?? 'GET').toUpperCase() === 'GET';

export const defaultTimeout = (init: RequestInit) => (isRead(init) ? 20_000 : 30_000);

let readsUnderWay = 0;

/** Whether something is on its way that the page may show. */
export const isReading = (): boolean => readsUnderWay > 0;

/**
 * Every call to the engine leaves the page here, so that each names the language of the page and
 * the clock of the user: the engine may stand elsewhere, and answers and plans by them.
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
  const answer = fetch(path, { credentials: 'include', ...init, headers });
  if (isRead(init)) {
    readsUnderWay += 1;
    const end = () => {
      readsUnderWay -= 1;
    };
    answer.then(end, end);
  }
  return answer;
}

export interface EngineAnswer {
  ok: boolean;
  /** 408 when the call's own time ran out, 0 when no answer arrived. */
  status: number;
  /** Null for what is no JSON. */
  body: unknown;
  headers?: Headers;
}

/**
 * Asks for JSON and gives whatever comes of it; only the caller's own cancellation rejects. Parts
 * that belong to a service beside the engine ask here: its offline mode does not stop them.
 */
export async function askEngine(
  path: string,
  init: RequestInit = {},
  timeoutMs = defaultTimeout(init),
): Promise<EngineAnswer> {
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
