import { EngineError } from '../errors';
import { asRecord } from '../records/coerce';
import { askEngine } from './engineFetch';

const usualCodes: Record<number, string> = { 401: 'unauthorized', 403: 'unauthorized' };

const readCode = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[a-z][\w-]{0,63}$/i.test(value) ? value : undefined;

/** An error whose code says everything; no screen shows its message. */
export const codedError = (code: string, status = 0) => new EngineError(code, status, code);

/** JSON of a service that names a reason for each refusal; without an answer it is "network". */
export async function askByCode(
  path: string,
  init?: RequestInit,
  { conflict = 'conflict', timeoutMs }: { conflict?: string; timeoutMs?: number } = {},
): Promise<unknown> {
  const { ok, status, body } = await askEngine(path, init, timeoutMs);
  if (ok) return body;
  if (status === 0 || status === 408) throw codedError('network');
  const { code, error } = asRecord(body);
  const usual = status === 409 ? conflict : (usualCodes[status] ?? 'unavailable');
  throw codedError(readCode(code ?? error) ?? usual, status);
}
