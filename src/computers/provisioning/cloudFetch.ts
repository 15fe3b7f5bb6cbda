import { isLocalOnlyPath, onCloudHost } from '../../engine/client/addresses';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { EngineError } from '../../engine/errors';
import { asRecord, isNonBlankText, type RawRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

export interface CloudAnswer {
  ok: boolean;
  status: number;
  body: RawRecord;
}

interface CloudRequest {
  body?: object;
  headers?: Record<string, string>;
  timeoutMs?: number;
}

const isAllowed = (path: string, method: string): boolean =>
  path.startsWith('/api/tolva-vps/') ||
  path === '/api/provisioner/provision' ||
  (method === 'GET' && /^\/api\/provisioner\/tenants\/[a-z\d-]+$/.test(path));

/** Sends and waits, whatever status comes back. */
export async function sendCloud(path: string, init: RequestInit, ms: number): Promise<CloudAnswer> {
  const { ok, status, body } = await fetchEngineJson(path, init, ms);
  if (status !== 0 && status !== 408) return { ok, status, body: asRecord(body) };
  throw new EngineError(translate('Сервис облачных компьютеров недоступен'), 0, 'unreachable');
}

export async function cloudComputerFetch(
  path: string,
  method: 'GET' | 'POST',
  { body, headers, timeoutMs = method === 'POST' ? 30_000 : 15_000 }: CloudRequest = {},
): Promise<CloudAnswer> {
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
  return sendCloud(path, init, timeoutMs);
}

/** What the server says of its refusal. */
export function failureOf({ status, body }: CloudAnswer, usualCode: string): EngineError {
  const { error } = body;
  const words = isNonBlankText(error) ? error : asRecord(error).message;
  const code = [body.code, body.errorKey].find(isNonBlankText) ?? usualCode;
  return new EngineError(isNonBlankText(words) ? words : `HTTP ${status}`, status, code);
}
