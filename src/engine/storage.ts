import { currentFetch } from './callApi';
import { newId } from './client/core';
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

export class Storage472Error extends Error {
  override readonly name = 'Storage472Error';

  constructor(
    message: string,
    /** 0 when no answer arrived or nothing was sent. */
    readonly status = 0,
    readonly code?: string,
    readonly unavailable = false,
  ) {
    super(message);
  }
}

const primaryPrefix = '/api/tolva-storage/';
/** Where some engines serve the same service. */
const otherPrefix = '/storage/';

/** One key for each change, so that the service does a repeated one only once. */
export function storageIdempotencyKey(): string {
  if (typeof crypto !== 'undefined' && typeof crypto.randomUUID === 'function') {
    return crypto.randomUUID();
  }
  return `storage472-${newId()}-${Math.random().toString(36).slice(2)}`;
}

async function send(
  fetchImpl: typeof fetch,
  path: string,
  init: RequestInit,
): Promise<{ response: Response; text: string }> {
  try {
    const response = await fetchImpl(path, init);
    return { response, text: await response.text() };
  } catch (error) {
    if ((error as { name?: unknown } | null)?.name === 'AbortError') throw error;
    throw new Storage472Error('Storage API unreachable', 0, 'unavailable', true);
  }
}

function parseAnswer(text: string, status: number): unknown {
  if (text === '') return {};
  try {
    return JSON.parse(text);
  } catch {
    const isNotServed = status === 404 || status === 501;
    throw new Storage472Error('Invalid JSON', status, 'bad_json', isNotServed);
  }
}

function failureOf(answer: unknown, status: number): Storage472Error {
  const body = asRecord(answer);
  const error = asRecord(body.error);
  const code = [body.code, body.errorKey, error.code].find(isFilledText);
  const message = [error.message, body.error].find(isFilledText) ?? `HTTP ${status}`;
  return new Storage472Error(message, status, code, [404, 501, 503].includes(status));
}

/** The route is missing there. A missing job or preview bears a code of its own. */
const isNotServed = (error: unknown): boolean =>
  error instanceof Storage472Error &&
  (error.status === 404 || error.status === 501) &&
  (error.code === undefined || error.code === 'bad_json');

/** Measures and cleans what the workspace keeps. A malformed answer is refused whole. */
export class StorageClient {
  constructor(readonly fetchImpl: typeof fetch = currentFetch) {}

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
    const headers: Record<string, string> = { accept: 'application/json' };
    if (init.body) headers['content-type'] = 'application/json';
    if (key) headers['Idempotency-Key'] = key;
    const { response, text } = await send(this.fetchImpl, path, {
      ...init,
      credentials: 'same-origin',
      headers,
    });
    const answer = parseAnswer(text, response.status);
    if (!response.ok) throw failureOf(answer, response.status);
    try {
      return map(answer);
    } catch {
      throw new Storage472Error('Invalid storage response', response.status, 'bad_response');
    }
  }
}
