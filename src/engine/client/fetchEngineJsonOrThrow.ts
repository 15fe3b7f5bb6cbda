import { EngineError } from '../errors';
import { asRecord } from '../records/coerce';
import { fetchEngineJson } from './engineFetch';

const defaultCodes: Record<number, string> = { 401: 'unauthorized', 403: 'unauthorized' };

const readCode = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[a-z][\w-]{0,63}$/i.test(value) ? value : undefined;

/** An error that is identified by its code. Its message is never shown. */
export const codedError = (code: string, status = 0) => new EngineError(code, status, code);

/**
 * Fetches JSON from a service that reports errors by code. Throws an error with the code
 * "network" if there is no response.
 */
export async function fetchEngineJsonOrThrow(
  path: string,
  init?: RequestInit,
  { conflict = 'conflict', timeoutMs }: { conflict?: string; timeoutMs?: number } = {},
): Promise<unknown> {
  const { ok, status, body } = await fetchEngineJson(path, init, timeoutMs);
  if (ok) return body;
  if (status === 0 || status === 408) throw codedError('network');
  const { code, error } = asRecord(body);
  const defaultCode = status === 409 ? conflict : (defaultCodes[status] ?? 'unavailable');
  throw codedError(readCode(code ?? error) ?? defaultCode, status);
}
