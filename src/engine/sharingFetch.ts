/*
 * Sends JSON requests to the sharing service and turns each failure into an error with a code.
 * HTTP errors and bodies with `ok: false` take the same path: the code comes from the body or else
 * the status, and a retry time is read for status 429 only.
 */
import { currentLanguage } from '../i18n/translate';
import { jsonInit } from './callApi';
import { fetchEngineJson } from './client/engineFetch';
import { EngineError } from './errors';
import { asRecord, type RawRecord } from './records/coerce';

/** Accepts a number above 0, also as a text. */
function parsePositiveNumber(value: unknown): number | null {
  // An empty text becomes 0 here and is therefore refused.
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) && number > 0 ? number : null;
}

/**
 * Gives milliseconds since 1970. A reset time in the body comes first, then a wait in seconds,
 * then a date in the header.
 */
function readRetryTime(headers: Headers | undefined, body: RawRecord): number | null {
  const now = Date.now();
  const resetAt = parsePositiveNumber(body.reset_at ?? body.resets_at);
  if (resetAt !== null) return resetAt < 1e12 ? resetAt * 1000 : resetAt;
  const header = headers?.get('retry-after') ?? null;
  const seconds =
    parsePositiveNumber(body.retry_after ?? body.retry_after_sec) ?? parsePositiveNumber(header);
  if (seconds !== null) return now + seconds * 1000;
  const date = Date.parse(header ?? '');
  // Without a readable date this compares NaN, which is never greater, so the result is null.
  return date > now ? date : null;
}

function failureCode(status: number, { code, error }: RawRecord): string {
  if (typeof code === 'string') return code;
  if (typeof error === 'string') return error;
  if (status === 401) return 'ERR_AUTH_REQUIRED';
  return status >= 500 ? 'ERR_UPSTREAM_UNAVAILABLE' : `HTTP_${status}`;
}

/**
 * Sends a request to the sharing service. Each failure rejects with an EngineError that has a
 * code.
 */
export async function sharingFetch(
  path: string,
  init?: RequestInit,
  timeoutMs?: number,
): Promise<RawRecord> {
  // Headers in `init` replace this object as a whole, content type included.
  const headers = { 'content-type': 'application/json' };
  const response = await fetchEngineJson(path, { headers, ...init }, timeoutMs);
  // No response and a timeout are treated like an unavailable service.
  const status = response.status === 0 || response.status === 408 ? 503 : response.status;
  const body = asRecord(response.body);
  if (response.ok && body.ok !== false) return body;
  const retryAt = status === 429 ? readRetryTime(response.headers, body) : null;
  const code = failureCode(status, body);
  throw new EngineError(code, status, code, false, retryAt);
}

export function sharingPost(path: string, payload: object = {}): Promise<RawRecord> {
  return sharingFetch(path, jsonInit('POST', payload));
}

export const langQuery = () => `lang=${currentLanguage()}`;
