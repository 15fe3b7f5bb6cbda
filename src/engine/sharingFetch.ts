import { currentLanguage } from '../i18n/translate';
import { jsonInit } from './callApi';
import { askEngine } from './client/engineFetch';
import { newId } from './client/headers';
import { EngineError } from './errors';
import { asRecord, type RawRecord } from './records/coerce';

/** A number above 0, also one written as text. */
function positive(value: unknown): number | null {
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) && number > 0 ? number : null;
}

function retryTimeOf(headers: Headers | undefined, body: RawRecord): number | null {
  const now = Date.now();
  const resetAt = positive(body.reset_at ?? body.resets_at);
  if (resetAt !== null) return resetAt < 1e12 ? resetAt * 1000 : resetAt;
  const header = headers?.get('retry-after') ?? null;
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

/** Asks the sharing service. Rejects with an EngineError that bears a code for every failure. */
export async function sharingFetch(
  path: string,
  init?: RequestInit,
  timeoutMs?: number,
): Promise<RawRecord> {
  const headers = { 'content-type': 'application/json' };
  const answer = await askEngine(path, { headers, ...init }, timeoutMs);
  // A service that does not answer is as good as one that says it is away.
  const status = answer.status === 0 || answer.status === 408 ? 503 : answer.status;
  const body = asRecord(answer.body);
  if (answer.ok && body.ok !== false) return body;
  const retryAt = status === 429 ? retryTimeOf(answer.headers, body) : null;
  const code = failureCode(status, body);
  throw new EngineError(code, status, code, false, retryAt);
}

export function sharingPost(path: string, payload: object = {}): Promise<RawRecord> {
  return sharingFetch(path, jsonInit('POST', payload));
}

export const langQuery = () => `lang=${currentLanguage()}`;

/** For the `idempotency_key` of a sharing call. */
export const randomId = newId;
