import { type ApiResult, failureResult } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import type { RawRecord } from '../records/coerce';

/** The part of the engine client that these endpoint functions need. */
export type ApiClient = Pick<RequestCore, 'send590'>;

/**
 * Like `callApi`, but the error text comes only from the field `error`, even if it is empty. The
 * screens for memory, automations and folders have their own texts for each status.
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
 * Converts the rejection in offline mode to a failure with status 0, for screens that show
 * failures by status.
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
