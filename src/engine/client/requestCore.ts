import { cleanDisplayName } from '../../i18n/botText';
import { EngineError } from '../errors';
import { asRecord, parseRecord, type RawRecord } from '../records/coerce';
import { startDeadline } from './deadline';
import { defaultTimeout, engineFetch, fetchEngineJson, isGetRequest } from './engineFetch';
import { classifyFailure, isAuthLoss } from './failure';

export { isPairPath, quotaProtectedMessage } from './failure';
export {
  csrfHeader,
  deleteConfirmHeader,
  type StepUpGrant,
  stepUpHeaders,
} from './headers';

export interface RawResponse {
  ok: boolean;
  /** 408 after a timeout, 0 if there was no response. */
  status: number;
  body: RawRecord;
}

export interface BlobDownload {
  blob: Blob;
  filename: string;
}

/**
 * The three ways to send a request to the engine. Every endpoint function takes this as its first
 * argument.
 */
export interface RequestCore {
  /**
   * Parses JSON. Rejects with an EngineError, or with the browser's abort error after a timeout.
   */
  request<T = unknown>(
    path: string,
    init?: RequestInit,
    parse?: (body: unknown) => T,
    timeoutMs?: number,
  ): Promise<T>;
  /** Parses JSON. Resolves for every status and for a lost connection. Does not accept DELETE. */
  send590(path: string, init?: RequestInit, timeoutMs?: number): Promise<RawResponse>;
  /** Downloads a file. Rejects like `request`. */
  requestBlob(path: string, init?: RequestInit): Promise<BlobDownload>;
  /**
   * The follow-up messages that wait in the engine, as the last response with the bot list
   * contained them.
   */
  lastQueued579?: unknown;
}

/** The only path outside /api/ that `request` accepts. */
export const STAGING_MINT_PATH = '/__tolva-staging/mint-manifest';
const invalidPathMessage = 'Only same-origin engine API paths are allowed';

function parseResponse(text: string, response: Response): unknown {
  if (text === '') return {};
  try {
    return JSON.parse(text);
  } catch {
    if (response.ok) throw new EngineError('Invalid JSON response', response.status, 'bad_json');
    return {};
  }
}

const unreachableError = () => new EngineError('Engine unreachable', 0, undefined, true);

/**
 * Returns engine errors and cancellations unchanged. Any other error means that the engine did
 * not respond.
 */
function toRequestError(error: unknown, signal: AbortSignal): unknown {
  if (error instanceof EngineError) return error;
  // Browsers throw different errors when the body of a cancelled request breaks off.
  if (signal.aborted) return signal.reason;
  return unreachableError();
}

function readFileName(response: Response): string {
  const header = response.headers.get('content-disposition') ?? '';
  const name = /filename\*?=(?:UTF-8''|")?([^";]+)/i.exec(header)?.[1];
  try {
    return name ? decodeURIComponent(name) : 'tolva-file';
  } catch {
    return 'tolva-file';
  }
}

/**
 * Reads the body and reports each chunk, so that the timeout restarts while a large file
 * downloads.
 */
function readBlob(response: Response, onChunk: () => void): Promise<Blob> {
  if (!response.body) return response.blob();
  const watch = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      onChunk();
      controller.enqueue(chunk);
    },
  });
  const type = response.headers.get('content-type');
  const headers = type ? { 'content-type': type } : undefined;
  return new Response(response.body.pipeThrough(watch), { headers }).blob();
}

// True while the engine cannot be reached. All clients of the page share this flag, because they
// use the same engine.
let isOffline = false;

export function setOfflineMode(flag: boolean): void {
  isOffline = flag;
}

/**
 * Throws in offline mode. Only the session check is still sent, because it detects when the
 * engine is reachable again.
 */
export function assertOnline(path: string): void {
  if (isOffline && path !== '/api/auth/session') {
    throw new EngineError('Offline: no verified engine session', 0, 'offline_mode', true);
  }
}

/**
 * Creates the three request functions. They don't use `this`, so they can be passed on without
 * their object.
 */
export function createRequestCore(onAuthLost: (path: string) => void): RequestCore {
  return {
    async request<T>(
      path: string,
      init: RequestInit = {},
      parse: (body: unknown) => T = (body) => body as T,
      timeoutMs = defaultTimeout(init),
    ): Promise<T> {
      if (!path.startsWith('/api/') && path !== STAGING_MINT_PATH)
        throw new Error(invalidPathMessage);
      assertOnline(path);
      const deadline = startDeadline(timeoutMs, init.signal);
      try {
        deadline.signal.throwIfAborted();
        const response = await engineFetch(path, { ...init, signal: deadline.signal });
        const body = parseResponse(await response.text(), response);
        if (response.ok) return parse(body);
        if (isAuthLoss(path, response.status)) onAuthLost(path);
        throw classifyFailure(path, response.status, body);
      } catch (error) {
        throw toRequestError(error, deadline.signal);
      } finally {
        deadline.end();
      }
    },

    async send590(path, init = {}, timeoutMs = defaultTimeout(init)) {
      if (!path.startsWith('/api/')) throw new Error(invalidPathMessage);
      if (init.method?.toUpperCase() === 'DELETE') throw new Error('r11 never deletes');
      assertOnline(path);
      const { ok, status, body } = await fetchEngineJson(path, init, timeoutMs);
      if (status === 401) onAuthLost(path);
      return { ok, status, body: asRecord(body) };
    },

    async requestBlob(path, init = {}) {
      if (!path.startsWith('/api/')) throw new EngineError(invalidPathMessage, 0, 'bad_path');
      assertOnline(path);
      const deadline = startDeadline(isGetRequest(init) ? 30_000 : 120_000, init.signal);
      try {
        deadline.signal.throwIfAborted();
        const headers = new Headers(init.headers);
        headers.set('accept', 'application/octet-stream, application/json');
        const response = await engineFetch(path, { ...init, headers, signal: deadline.signal });
        if (response.ok) {
          const blob = await readBlob(response, deadline.extend);
          return { blob, filename: readFileName(response) };
        }
        const { code, error } = parseRecord(await response.text());
        if (response.status === 401) onAuthLost(path);
        throw new EngineError(
          typeof error === 'string' ? cleanDisplayName(error) : `HTTP ${response.status}`,
          response.status,
          typeof code === 'string' && code !== '' ? code : undefined,
        );
      } catch (error) {
        throw toRequestError(error, deadline.signal);
      } finally {
        deadline.end();
      }
    },
  };
}
