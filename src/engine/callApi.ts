import { renamePredecessor } from '../i18n/messageText';
import type { RequestCore } from './client/core';
import { asRecord, nonEmptyText, type RawRecord, shortenText } from './records/coerce';

export interface ApiFailure {
  ok: false;
  /** 0 when no answer arrived, 408 when the time ran out. */
  status: number;
  /** Never empty. */
  error: string;
  body: RawRecord;
}

/** The outcome of a call that does not reject for a status or a lost connection. */
export type ApiResult<Value> = { ok: true; value: Value } | ApiFailure;

/** The engine's own words, or an empty text. */
export function apiErrorText(body: RawRecord): string {
  if (typeof body.error === 'string') return body.error;
  return nonEmptyText(asRecord(body.error).message) ?? nonEmptyText(body.message) ?? '';
}

const silentFailures: Record<number, string> = { 0: 'offline', 408: 'timeout' };

export function failureResult(status: number, body: RawRecord): ApiFailure {
  const error = apiErrorText(body) || silentFailures[status] || `HTTP ${status}`;
  return { ok: false, status, error, body };
}

export async function callApi<Value>(
  client: Pick<RequestCore, 'send590'>,
  path: string,
  init: RequestInit,
  map: (body: RawRecord) => Value,
  timeoutMs?: number,
): Promise<ApiResult<Value>> {
  const answer = await client.send590(path, init, timeoutMs);
  if (answer.ok) return { ok: true, value: map(answer.body) };
  return failureResult(answer.status, answer.body);
}

export const jsonInit = (method: string, payload: unknown): RequestInit => ({
  method,
  body: JSON.stringify(payload),
});

const pending = new Map<string, Promise<unknown>>();

/**
 * Joins a call to the one with the same key that still runs, so that a double tap sends one
 * request. The later caller gets the earlier call's outcome even if it asked for something else.
 */
export function dedupeInFlight<Value>(key: string, start: () => Promise<Value>): Promise<Value> {
  const running = pending.get(key);
  if (running) return running as Promise<Value>;
  const operation = start().finally(() => pending.delete(key));
  pending.set(key, operation);
  return operation;
}

/** An engine's error text that fits one line of the interface. */
export function cleanErrorText(value: unknown, most = 240): string {
  if (typeof value !== 'string') return '';
  const text = renamePredecessor(value.trim())
    .replace(/\bopen\s*kova\b/gi, 'Tolva')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
    .replace(/[\u0000-\u001f\u007f]/g, ' ');
  return shortenText(text, most);
}
