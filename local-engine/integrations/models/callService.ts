import { isSecretName } from '../../../src/engine/maskUrlSecrets';
import { anySignal } from '../../base/anySignal';
import { createMask, type Mask } from '../../base/createMask';
import { ApiError } from '../../base/http/apiError';
import { asFields, asRecords, type Fields, isRecord } from '../../base/http/input';
import { scaleTimeout } from '../../base/scaleTimeout';
import { limitResponse, MAX_FILE_BYTES, MAX_TEXT_BYTES } from '../responseLimit';
import { isPageType, WEB_PAGE_TEXT } from './modelErrors';

interface ServiceRequest {
  headers?: Record<string, string>;
  /** Sent as JSON unless it is a form or a file. A request without a body is a GET. */
  body?: object;
  timeoutMs?: number;
  signal?: AbortSignal | undefined;
  /** Set it to `fetchFor(w)` if a user entered the address. Other requests do not need it. */
  fetch?: typeof fetch;
}

const DEFAULT_TIMEOUT_MS = scaleTimeout(60_000);

/** Returns what a service could repeat of the keys that it gets. */
const findKeys = (headers: Record<string, string> = {}): string[] =>
  Object.entries(headers)
    .filter(([name]) => isSecretName(name))
    .map(([, value]) => value.replace(/^bearer\s+/i, ''))
    .filter((key) => key.length > 5);

/** Returns the error message of a response body, whose field differs between services. */
export const readErrorMessage = (body: unknown): string => {
  if (!isRecord(body)) return '';
  const { error, detail, message } = body;
  const reason = [error, detail, message].flatMap((one) => (isRecord(one) ? one.message : one));
  return String(reason.find((one) => typeof one === 'string') ?? '');
};

const MAX_REASON_LENGTH = 200;

async function createRefusal(response: Response, hide: Mask): Promise<ApiError> {
  const { status, headers } = response;
  if (status === 403 && isPageType(headers.get('content-type'))) {
    return new ApiError(400, 'server_failed', WEB_PAGE_TEXT);
  }
  if (status === 401 || status === 403) {
    return new ApiError(400, 'key_refused', 'The server does not accept this key.');
  }
  if (status === 429) return new ApiError(429, 'too_many_requests', 'Too many requests.');
  if (status >= 500) {
    const text = 'The server answers, but is having problems.';
    return new ApiError(400, 'server_failed', text);
  }
  const reason = hide(readErrorMessage(await response.json().catch(() => null)));
  return new ApiError(
    400,
    'service_refused',
    reason.slice(0, MAX_REASON_LENGTH) || `The service answered ${status}.`,
  );
}

/**
 * Sends a request to an external service. Redirects fail, because they could carry the API key to
 * another host.
 */
export async function callService(
  url: string,
  {
    headers,
    body,
    timeoutMs = DEFAULT_TIMEOUT_MS,
    signal,
    fetch: send = fetch,
  }: ServiceRequest = {},
): Promise<Response> {
  const signals = [AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])];
  const isJson = body && !(body instanceof FormData || body instanceof Blob);
  let unlimitedResponse: Response;
  try {
    unlimitedResponse = await send(url, {
      method: body ? 'POST' : 'GET',
      headers: { ...(isJson && { 'content-type': 'application/json' }), ...headers },
      body: isJson ? JSON.stringify(body) : body,
      redirect: 'error',
      signal: anySignal(...signals),
    });
  } catch {
    signal?.throwIfAborted();
    const text = 'Nothing answers at this address. Is the server running?';
    throw new ApiError(400, 'server_unreachable', text);
  }
  const response = limitResponse(unlimitedResponse, {
    text: MAX_TEXT_BYTES,
    files: MAX_FILE_BYTES,
    fail: () => new ApiError(400, 'server_failed', 'The server sent more than it was asked for.'),
  });
  if (!response.ok) throw await createRefusal(response, createMask(findKeys(headers)));
  return response;
}

/** Returns the records in a list field, or an empty list if the response has another form. */
export const readRecords = async (response: Response, field: string): Promise<Fields[]> =>
  asRecords(asFields(await response.json().catch(() => null))[field]);
