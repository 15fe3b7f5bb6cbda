import { currentFetch } from '../../engine/callApi';
import { isLocalOnlyPath, onCloudHost } from '../../engine/client/addresses';
import { asRecord, isFilledText, type RawRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

/** Why a computer of the cloud, or a server of the user's, could not be reached. */
export class CloudComputerError83 extends Error {
  override name = 'CloudComputerError83';
  constructor(
    readonly code: string,
    message: string,
    readonly status = 0,
  ) {
    super(message);
  }
}

export interface CloudAnswer {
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
  try {
    const answer = await currentFetch(path, {
      credentials: 'include',
      cache: 'no-store',
      ...init,
      signal: AbortSignal.timeout(ms),
    });
    const text = await answer.text();
    return { status: answer.status, body: asRecord(parse(text)) };
  } catch {
    throw new CloudComputerError83(
      'unreachable',
      translate('Сервис облачных компьютеров недоступен'),
    );
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

export async function cloudComputerFetch(
  path: string,
  method: 'GET' | 'POST',
  { body, headers, timeoutMs = method === 'POST' ? 30_000 : 15_000 }: CloudRequest = {},
): Promise<CloudAnswer> {
  if (!isAllowed(path, method)) {
    throw new CloudComputerError83('bad_path', translate('Неожиданный путь'));
  }
  if (onCloudHost() && isLocalOnlyPath(path)) {
    throw new CloudComputerError83('cloud_unsupported', translate('Недоступно в Tolva Cloud'));
  }
  const init = {
    method,
    headers: {
      accept: 'application/json',
      ...(body && { 'content-type': 'application/json' }),
      ...headers,
    },
    ...(body && { body: JSON.stringify(body) }),
  };
  return sendCloud(path, init, timeoutMs);
}

export const isSuccess = ({ status }: CloudAnswer): boolean => status >= 200 && status <= 299;

/** What the server says of its refusal. */
export function failureOf({ status, body }: CloudAnswer, usualCode: string): CloudComputerError83 {
  const { error } = body;
  const words = isFilledText(error) ? error : asRecord(error).message;
  const code = [body.code, body.errorKey].find(isFilledText) ?? usualCode;
  return new CloudComputerError83(code, isFilledText(words) ? words : `HTTP ${status}`, status);
}
