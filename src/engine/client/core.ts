import { cleanDisplayName } from '../../i18n/botText';
import { EngineError } from '../errors';
import { asRecord, parseRecord, type RawRecord } from '../records/coerce';
import { startDeadline } from './deadline';
import { askEngine, defaultTimeout, engineFetch, isRead } from './engineFetch';
import { classifyFailure, isAuthLoss } from './failure';
import { assertOnline } from './offline';

export { isPairPath, quotaProtectedMessage } from './failure';
export {
  csrfHeader,
  deleteConfirmHeader,
  newId,
  type StepUpGrant,
  stepUpHeaders,
} from './headers';
export { assertOnline, setOfflineMode } from './offline';

export interface RawResponse {
  ok: boolean;
  /** 408 when the call's own time ran out, 0 when no answer arrived. */
  status: number;
  body: RawRecord;
}

export interface BlobDownload {
  blob: Blob;
  filename: string;
}

/** The three ways to the engine. Every endpoint function takes this as its first argument. */
export interface RequestCore {
  /** JSON; rejects with an EngineError, or with the platform's abort error on time-out. */
  request<T = unknown>(
    path: string,
    init?: RequestInit,
    parse?: (body: unknown) => T,
    timeoutMs?: number,
  ): Promise<T>;
  /** JSON; resolves for every status and for a lost connection, and refuses DELETE. */
  send590(path: string, init?: RequestInit, timeoutMs?: number): Promise<RawResponse>;
  /** Bytes with their file name; fails like `request`. */
  requestBlob(path: string, init?: RequestInit): Promise<BlobDownload>;
  /** The follow-up queues that came with the last bot list, as sent. */
  lastQueued579?: unknown;
}

/** The one path outside /api/ that `request` accepts. */
export const STAGING_MINT_PATH = '/__tolva-staging/mint-manifest';
const wrongPath = 'Only same-origin engine API paths are allowed';

function parseAnswer(text: string, response: Response): unknown {
  if (text === '') return {};
  try {
    return JSON.parse(text);
  } catch {
    if (response.ok) throw new EngineError('Invalid JSON response', response.status, 'bad_json');
    return {};
  }
}

const unreachable = () => new EngineError('Engine unreachable', 0, undefined, true);

/** Known errors and cancellation pass; anything else means that no answer arrived. */
function asCallError(error: unknown, signal: AbortSignal): unknown {
  if (error instanceof EngineError) return error;
  // A body that breaks off by cancellation fails with another error in each browser.
  if (signal.aborted) return signal.reason;
  return unreachable();
}

function fileNameOf(response: Response): string {
  const header = response.headers.get('content-disposition') ?? '';
  const name = /filename\*?=(?:UTF-8''|")?([^";]+)/i.exec(header)?.[1];
  try {
    return name ? decodeURIComponent(name) : 'tolva-file';
  } catch {
    return 'tolva-file';
  }
}

/** Reads the bytes and tells of each piece, so that a large file may take its time. */
function readBytes(response: Response, onPiece: () => void): Promise<Blob> {
  if (!response.body) return response.blob();
  const watch = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      onPiece();
      controller.enqueue(piece);
    },
  });
  const type = response.headers.get('content-type');
  const headers = type ? { 'content-type': type } : undefined;
  return new Response(response.body.pipeThrough(watch), { headers }).blob();
}

/** The functions hold no `this`, so they may be handed on alone. */
export function createRequestCore(onAuthLost: (path: string) => void): RequestCore {
  return {
    async request<T>(
      path: string,
      init: RequestInit = {},
      parse: (body: unknown) => T = (body) => body as T,
      timeoutMs = defaultTimeout(init),
    ): Promise<T> {
      if (!path.startsWith('/api/') && path !== STAGING_MINT_PATH) throw new Error(wrongPath);
      assertOnline(path);
      const deadline = startDeadline(timeoutMs, init.signal);
      try {
        deadline.signal.throwIfAborted();
        const response = await engineFetch(path, { ...init, signal: deadline.signal });
        const body = parseAnswer(await response.text(), response);
        if (response.ok) return parse(body);
        if (isAuthLoss(path, response.status)) onAuthLost(path);
        throw classifyFailure(path, response.status, body);
      } catch (error) {
        throw asCallError(error, deadline.signal);
      } finally {
        deadline.end();
      }
    },

    async send590(path, init = {}, timeoutMs = defaultTimeout(init)) {
      if (!path.startsWith('/api/')) throw new Error(wrongPath);
      if (init.method?.toUpperCase() === 'DELETE') throw new Error('r11 never deletes');
      assertOnline(path);
      const { ok, status, body } = await askEngine(path, init, timeoutMs);
      if (status === 401) onAuthLost(path);
      return { ok, status, body: asRecord(body) };
    },

    async requestBlob(path, init = {}) {
      if (!path.startsWith('/api/')) throw new EngineError(wrongPath, 0, 'bad_path');
      assertOnline(path);
      const deadline = startDeadline(isRead(init) ? 30_000 : 120_000, init.signal);
      try {
        deadline.signal.throwIfAborted();
        const headers = new Headers(init.headers);
        headers.set('accept', 'application/octet-stream, application/json');
        const response = await engineFetch(path, { ...init, headers, signal: deadline.signal });
        if (response.ok) {
          const blob = await readBytes(response, deadline.extend);
          return { blob, filename: fileNameOf(response) };
        }
        const { code, error } = parseRecord(await response.text());
        if (response.status === 401) onAuthLost(path);
        throw new EngineError(
          typeof error === 'string' ? cleanDisplayName(error) : `HTTP ${response.status}`,
          response.status,
          typeof code === 'string' && code !== '' ? code : undefined,
        );
      } catch (error) {
        throw asCallError(error, deadline.signal);
      } finally {
        deadline.end();
      }
    },
  };
}
