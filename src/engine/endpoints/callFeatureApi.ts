import { type ApiResult, failureResult } from '../callApi';
import type { RequestCore } from '../client/core';
import { EngineError } from '../errors';
import type { RawRecord } from '../records/coerce';

/** What every data client needs of the engine client. */
export type ApiClient = Pick<RequestCore, 'send590'>;

/**
 * Like `callApi`, except that only the answer's own `error` text speaks for a failure, also when it
 * is empty: the screens of memory, automations and folders explain a status in their own words.
 */
export async function callFeatureApi<Value>(
  client: ApiClient,
  path: string,
  init: RequestInit,
  map: (body: RawRecord) => Value,
): Promise<ApiResult<Value>> {
  const { ok, status, body } = await client.send590(path, init);
  if (ok) return { ok: true, value: map(body) };
  const error = typeof body.error === 'string' ? body.error : failureResult(status, {}).error;
  return { ok: false, status, error, body };
}

/**
 * Data clients reject while the workspace is offline. A screen that shows failures by their status
 * reads that refusal through here as one more lost connection.
 */
export async function offlineAsFailure<Value>(
  call: Promise<ApiResult<Value>>,
): Promise<ApiResult<Value>> {
  try {
    return await call;
  } catch (error) {
    if (!(error instanceof EngineError) || error.code !== 'offline_mode') throw error;
    return failureResult(0, { code: error.code });
  }
}
