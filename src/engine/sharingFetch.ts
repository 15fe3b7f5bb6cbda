import { currentLanguage } from '../i18n/translate';
import { newId } from './client/headers';
import { asRecord, type RawRecord } from './records/coerce';

export class SharingApiError extends Error {
  override readonly name = 'SharingApiError';

  constructor(
    readonly status: number,
    readonly code: string,
    /** When a refused call may succeed, in ms since the epoch. */
    readonly retryAt: number | null = null,
  ) {
    super(code);
  }
}

export const SHARING_JSON_HEADERS = {
  accept: 'application/json',
  'content-type': 'application/json',
};

/** A number above 0, also one written as text. */
function positive(value: unknown): number | null {
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) && number > 0 ? number : null;
}

export function retryTimeOf(
  response: Pick<Response, 'headers'>,
  body: RawRecord,
  now = Date.now(),
): number | null {
  const resetAt = positive(body.reset_at ?? body.resets_at);
  if (resetAt !== null) return resetAt < 1e12 ? resetAt * 1000 : resetAt;
  const header = response.headers.get('retry-after');
  const seconds = positive(body.retry_after ?? body.retry_after_sec) ?? positive(header);
  if (seconds !== null) return now + seconds * 1000;
  const date = Date.parse(header ?? '');
  return date > now ? date : null;
}

function failureCode(status: number, { code, error }: RawRecord): string {
  if (typeof code === 'string') return code;
  if (typeof error === 'string') return error;
  if (status === 401) return 'ERR_AUTH_REQUIRED';
  return status >= 500 ? 'ERR_UPSTREAM_UNAVAILABLE' : `HTTP_${status}`;
}

/** The one way to the sharing service. Rejects with a SharingApiError for every failure. */
export async function sharingFetch(path: string, init: RequestInit = {}): Promise<RawRecord> {
  const headers = new Headers({ ...SHARING_JSON_HEADERS, 'accept-language': currentLanguage() });
  new Headers(init.headers).forEach((value, name) => {
    headers.set(name, value);
  });
  let response: Response;
  try {
    response = await fetch(path, { credentials: 'include', ...init, headers });
  } catch {
    throw new SharingApiError(503, 'ERR_UPSTREAM_UNAVAILABLE');
  }
  const body = asRecord(await response.json().catch(() => null));
  if (!response.ok || body.ok === false) {
    const retryAt = response.status === 429 ? retryTimeOf(response, body) : null;
    throw new SharingApiError(response.status, failureCode(response.status, body), retryAt);
  }
  return body;
}

export function sharingPost(path: string, payload: object = {}): Promise<RawRecord> {
  return sharingFetch(path, { method: 'POST', body: JSON.stringify(payload) });
}

export const langQuery = () => `lang=${currentLanguage()}`;

/** For the `idempotency_key` of a sharing call. */
export const randomId = newId;
