import { fetchEngineJson } from './client/engineFetch';
import { EngineError } from './errors';
import { newUuid } from './newUuid';
import { asRecord, isNonBlankText } from './records/coerce';
import {
  type BotContextMetrics,
  type CleanupPreview,
  normalizeBotMetrics,
  normalizeCleanupPreview,
  normalizeStorageJob,
  normalizeStorageUsage,
  type StorageJob,
  type StorageUsage,
} from './storageRecords';

/** The longest delay that a timer accepts, in ms (24 days). For requests that may take any time. */
const NO_TIMEOUT = 2 ** 31 - 1;

const primaryPrefix = '/api/tolva-storage/';
/** Some engines serve the storage API under this prefix. */
const fallbackPrefix = '/storage/';

function toEngineError(response: unknown, status: number): EngineError {
  const body = asRecord(response);
  const error = asRecord(body.error);
  const code = [body.code, body.errorKey, error.code].find(isNonBlankText);
  const message = [error.message, body.error].find(isNonBlankText) ?? `HTTP ${status}`;
  return new EngineError(message, status, code, [404, 501, 503].includes(status));
}

/** True if the engine does not have the route. A missing job or preview has an error code. */
const isMissingRoute = (error: unknown): boolean =>
  error instanceof EngineError &&
  (error.status === 404 || error.status === 501) &&
  error.code === undefined;

/**
 * Measures and cleans up the storage of the workspace. Malformed responses are rejected
 * completely.
 */
export class StorageClient {
  getUsage = (signal?: AbortSignal): Promise<StorageUsage> =>
    this.request('usage', { signal }, normalizeStorageUsage);

  getBots = (signal?: AbortSignal): Promise<BotContextMetrics[]> =>
    this.request('bots', { signal }, normalizeBotMetrics);

  getJob = (jobId: string, signal?: AbortSignal): Promise<StorageJob> =>
    this.request(`jobs/${encodeURIComponent(jobId)}`, { signal }, normalizeStorageJob);

  compact = (botIds: string[], key?: string, signal?: AbortSignal): Promise<StorageJob> =>
    this.change('compact', { botIds }, normalizeStorageJob, key, signal);

  archive = (
    selection: unknown,
    previewId: string,
    key?: string,
    signal?: AbortSignal,
  ): Promise<StorageJob> =>
    this.change('archive', { selection, previewId }, normalizeStorageJob, key, signal);

  previewCleanup = (
    action: string,
    selection: unknown,
    key?: string,
    signal?: AbortSignal,
  ): Promise<CleanupPreview> =>
    this.change('cleanup/preview', { action, selection }, normalizeCleanupPreview, key, signal);

  commitCleanup = (
    previewId: string,
    key?: string,
    stepUpGrant?: unknown,
    signal?: AbortSignal,
  ): Promise<StorageJob> =>
    this.change(
      'cleanup/commit',
      { previewId, stepUpGrant: stepUpGrant || undefined },
      normalizeStorageJob,
      key,
      signal,
    );

  restoreTrash = (previewId: string, key?: string, signal?: AbortSignal): Promise<StorageJob> =>
    this.change('trash/restore', { previewId }, normalizeStorageJob, key, signal);

  /** Each change gets its own key, so that a repeated request is applied only once. */
  private change<Result>(
    route: string,
    payload: object,
    map: (answer: unknown) => Result,
    key = newUuid(),
    signal?: AbortSignal,
  ): Promise<Result> {
    const init = { method: 'POST', body: JSON.stringify(payload), signal };
    return this.request(route, init, map, key);
  }

  /** Tries the fallback prefix if the engine does not have the route under the first one. */
  private async request<Result>(
    route: string,
    init: RequestInit,
    map: (answer: unknown) => Result,
    key?: string,
  ): Promise<Result> {
    try {
      return await this.requestOnce(primaryPrefix + route, init, map, key);
    } catch (error) {
      if (!isMissingRoute(error)) throw error;
      return this.requestOnce(fallbackPrefix + route, init, map, key);
    }
  }

  private async requestOnce<Result>(
    path: string,
    init: RequestInit,
    map: (answer: unknown) => Result,
    key?: string,
  ): Promise<Result> {
    const headers = key ? { 'Idempotency-Key': key } : undefined;
    const { ok, status, body } = await fetchEngineJson(path, { ...init, headers }, NO_TIMEOUT);
    if (status === 0) {
      throw new EngineError('Storage API unreachable', 0, 'unavailable', true);
    }
    if (!ok) throw toEngineError(body, status);
    if (body === null) throw new EngineError('Invalid JSON', status, 'bad_json');
    try {
      return map(body);
    } catch {
      throw new EngineError('Invalid storage response', status, 'bad_response');
    }
  }
}
