/*
 * Sends storage requests to the engine and turns each answer into a checked record or an error.
 * Reads go straight to `request`, while changes pass through `change`, which adds a POST body and
 * an idempotency key. `request` tries one prefix and, if the route is not served there, the other.
 * `requestOnce` does a single exchange and tells apart failures of connection, status, JSON and
 * content.
 */
import { newId } from './client/core';
import { askEngine } from './client/engineFetch';
import { NO_TIME_LIMIT } from './client/noTimeLimit';
import { EngineError } from './errors';
import { asRecord, isFilledText } from './records/coerce';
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

const primaryPrefix = '/api/tolva-storage/';
/** Where some engines serve the same service. */
const otherPrefix = '/storage/';

/** One key for each change, so that the service does a repeated one only once. */
export function storageIdempotencyKey(): string {
  // Browsers offer `randomUUID` only in secure contexts, so a page opened over plain HTTP gets the
  // key built below.
  if (typeof crypto !== 'undefined' && typeof crypto.randomUUID === 'function') {
    return crypto.randomUUID();
  }
  return `storage472-${newId()}-${Math.random().toString(36).slice(2)}`;
}

/**
 * The error may be a plain text or a record with its own code and message, so several places are
 * searched in order. Status 500 with `{ error: 'Disk' }` gives the message `Disk` and no code;
 * without any text the message is `HTTP 500`.
 */
function failureOf(answer: unknown, status: number): EngineError {
  const body = asRecord(answer);
  const error = asRecord(body.error);
  const code = [body.code, body.errorKey, error.code].find(isFilledText);
  const message = [error.message, body.error].find(isFilledText) ?? `HTTP ${status}`;
  return new EngineError(message, status, code, [404, 501, 503].includes(status));
}

/** The route is missing there. A missing job or preview bears a code of its own. */
const isNotServed = (error: unknown): boolean =>
  error instanceof EngineError &&
  (error.status === 404 || error.status === 501) &&
  error.code === undefined;

/** Measures and cleans what the workspace keeps. A malformed answer is refused whole. */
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

  /**
   * An empty `stepUpGrant` becomes undefined, which `JSON.stringify` leaves out, so the body then
   * holds only `previewId`.
   */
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

  /**
   * The default key is made here, before `request`, so that both prefixes get the same one. A
   * caller that wants to repeat a change later has to pass its own key, as each call without one
   * makes a new key.
   */
  private change<Result>(
    route: string,
    payload: object,
    map: (answer: unknown) => Result,
    key = storageIdempotencyKey(),
    signal?: AbortSignal,
  ): Promise<Result> {
    const init = { method: 'POST', body: JSON.stringify(payload), signal };
    return this.request(route, init, map, key);
  }

  /** Asks once more under the other prefix when the first one is not served. */
  private async request<Result>(
    route: string,
    init: RequestInit,
    map: (answer: unknown) => Result,
    key?: string,
  ): Promise<Result> {
    try {
      // The `await` is needed: without it a rejection would leave this method without reaching the
      // `catch`.
      return await this.requestOnce(primaryPrefix + route, init, map, key);
    } catch (error) {
      if (!isNotServed(error)) throw error;
      return this.requestOnce(otherPrefix + route, init, map, key);
    }
  }

  private async requestOnce<Result>(
    path: string,
    init: RequestInit,
    map: (answer: unknown) => Result,
    key?: string,
  ): Promise<Result> {
    const headers = key ? { 'Idempotency-Key': key } : undefined;
    const { ok, status, body } = await askEngine(path, { ...init, headers }, NO_TIME_LIMIT);
    // Status 0 means that no answer came. It is checked before `ok`, or else `failureOf` would
    // report `HTTP 0` and not mark the service as unavailable.
    if (status === 0) {
      throw new EngineError('Storage API unreachable', 0, 'unavailable', true);
    }
    if (!ok) throw failureOf(body, status);
    if (body === null) throw new EngineError('Invalid JSON', status, 'bad_json');
    // The normalizers throw plain errors when a required field is missing. Here they become an
    // `EngineError` that keeps the HTTP status.
    try {
      return map(body);
    } catch {
      throw new EngineError('Invalid storage response', status, 'bad_response');
    }
  }
}
