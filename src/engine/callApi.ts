import { renamePredecessor } from '../i18n/messageText';
import type { RequestCore } from './client/requestCore';
import { asRecord, nonEmptyText, type RawRecord } from './records/coerce';
import { shortenText } from './shortenText';

export interface ApiFailure {
  ok: false;
  /** 0 if there was no response, 408 after a timeout. */
  status: number;
  /** Never empty: without an error text it names the status. */
  error: string;
  body: RawRecord;
}

/** Result of a request that resolves even for an error status or a lost connection. */
export type ApiResult<Value> = { ok: true; value: Value } | ApiFailure;

/** Returns the error message in a response, or an empty string. */
export function apiErrorText(body: RawRecord): string {
  if (typeof body.error === 'string') return body.error;
  return nonEmptyText(asRecord(body.error).message) ?? nonEmptyText(body.message) ?? '';
}

const errorsWithoutResponse: Record<number, string> = { 0: 'offline', 408: 'timeout' };

export function failureResult(status: number, body: RawRecord): ApiFailure {
  const error = apiErrorText(body) || errorsWithoutResponse[status] || `HTTP ${status}`;
  return { ok: false, status, error, body };
}

export async function callApi<Value>(
  client: Pick<RequestCore, 'send590'>,
  path: string,
  init: RequestInit,
  map: (body: RawRecord) => Value,
  timeoutMs?: number,
): Promise<ApiResult<Value>> {
  const response = await client.send590(path, init, timeoutMs);
  if (response.ok) return { ok: true, value: map(response.body) };
  return failureResult(response.status, response.body);
}

export const jsonInit = (method: string, payload: unknown): RequestInit => ({
  method,
  body: JSON.stringify(payload),
});

const pendingCalls = new Map<string, Promise<unknown>>();

/**
 * If a call with the same key is still running, returns its result and sends nothing. So a double
 * click sends only one request. Calls that send different data need different keys.
 */
export function dedupeInFlight<Value>(key: string, start: () => Promise<Value>): Promise<Value> {
  const running = pendingCalls.get(key);
  if (running) return running as Promise<Value>;
  const operation = start().finally(() => pendingCalls.delete(key));
  pendingCalls.set(key, operation);
  return operation;
}

/** Formats an error text of the engine for one line of the interface. */
export function cleanErrorText(value: unknown, maxLength = 240): string {
  if (typeof value !== 'string') return '';
  const text = renamePredecessor(value.trim())
    .replace(/\bopen\s*kova\b/gi, 'Tolva')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters
    .replace(/[\u0000-\u001f\u007f]/g, ' ');
  return shortenText(text, maxLength);
}
