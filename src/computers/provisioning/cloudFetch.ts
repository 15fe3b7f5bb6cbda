/*
 * Carries requests to the cloud computer service and turns its error bodies into engine errors.
 * cloudComputerFetch checks the path and the host, then passes the request to sendCloudRequest,
 * which checks neither and can also be called directly. HTTP errors come back as ordinary
 * responses, so callers must test ok and can then use toEngineError.
 */
import { isLocalOnlyPath, onCloudHost } from '../../engine/client/addresses';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { EngineError } from '../../engine/errors';
import { asRecord, isNonBlankText, type RawRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

export interface CloudResponse {
  ok: boolean;
  status: number;
  body: RawRecord;
}

interface CloudRequest {
  body?: object;
  headers?: Record<string, string>;
  timeoutMs?: number;
}

/**
 * The tenant rule takes GET and a single id segment: /api/provisioner/tenants/one passes, but a
 * further slash or a query does not.
 */
const isAllowed = (path: string, method: string): boolean =>
  path.startsWith('/api/tolva-vps/') ||
  path === '/api/provisioner/provision' ||
  (method === 'GET' && /^\/api\/provisioner\/tenants\/[a-z\d-]+$/.test(path));

/**
 * Sends a request to the cloud and returns the response, whatever its HTTP status. Rejects only
 * on a network error or a timeout.
 */
export async function sendCloudRequest(
  path: string,
  init: RequestInit,
  timeoutMs: number,
): Promise<CloudResponse> {
  const { ok, status, body } = await fetchEngineJson(path, init, timeoutMs);
  // Status 0 and 408 both become "unreachable" with status 0, so callers cannot tell them apart by
  // code.
  if (status !== 0 && status !== 408) return { ok, status, body: asRecord(body) };
  throw new EngineError(translate('Сервис облачных компьютеров недоступен'), 0, 'unreachable');
}

export async function cloudComputerFetch(
  path: string,
  method: 'GET' | 'POST',
  { body, headers, timeoutMs = method === 'POST' ? 30_000 : 15_000 }: CloudRequest = {},
): Promise<CloudResponse> {
  // Both checks throw before anything is sent.
  if (!isAllowed(path, method)) {
    throw new EngineError(translate('Неожиданный путь'), 0, 'bad_path');
  }
  if (onCloudHost() && isLocalOnlyPath(path)) {
    throw new EngineError(translate('Недоступно в Tolva Cloud'), 0, 'cloud_unsupported');
  }
  const init = {
    method,
    ...(headers && { headers }),
    ...(body && { body: JSON.stringify(body) }),
  };
  return sendCloudRequest(path, init, timeoutMs);
}

/** Converts an error response into an `EngineError` with the server's message. */
export function toEngineError({ status, body }: CloudResponse, fallbackCode: string): EngineError {
  // The error may be plain text or an object with a message. With neither, status 503 gives "HTTP
  // 503", and a body without a code gets the fallback code.
  const { error } = body;
  const message = isNonBlankText(error) ? error : asRecord(error).message;
  const code = [body.code, body.errorKey].find(isNonBlankText) ?? fallbackCode;
  return new EngineError(isNonBlankText(message) ? message : `HTTP ${status}`, status, code);
}
