/*
 * Sends the requests for the free allowance and for signing in by email, and turns failed answers
 * into `EngineError`s. Both kinds of request go through `sendRequest`, which throws only if there
 * is no usable response. Other failures come back as a `StarterResponse`, so a caller has to check
 * `ok` and can then pass the answer to the error builder that fits the request.
 */
import { jsonInit } from '../../engine/callApi';
import { isLocalOnlyPath, onCloudHost } from '../../engine/client/addresses';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { EngineError } from '../../engine/errors';
import { asRecord, isNonBlankText, oneOf, type RawRecord } from '../../engine/records/coerce';

/** The free allowance is a separate service, so its requests do not use the engine's client. */
const STARTER_PREFIX = '/api/tolva-starter/';

export interface StarterResponse {
  ok: boolean;
  status: number;
  body: RawRecord;
}

interface CallOptions {
  timeoutMs: number;
  /** The error message if there is no response. */
  unreachable: string;
}

async function sendRequest(
  path: string,
  init: RequestInit,
  call: CallOptions,
): Promise<StarterResponse> {
  const { ok, status, body } = await fetchEngineJson(path, init, call.timeoutMs);
  // Status 0 and 408 count as no response and share one code. A 500, for example, is returned with
  // `ok` and its body, so that the caller can still read the code in it.
  if (status !== 0 && status !== 408) return { ok, status, body: asRecord(body) };
  throw new EngineError(call.unreachable, 0, 'starter_unreachable');
}

/** Calls the service for the free allowance. Resolves for every HTTP status. */
export async function starterFetch(
  path: string,
  init: RequestInit = {},
  timeoutMs = 10_000,
): Promise<StarterResponse> {
  // Both checks run before anything is sent. A query string is refused even under the right
  // prefix, so `/api/tolva-starter/status?x=1` fails with `bad_path`.
  if (!path.startsWith(STARTER_PREFIX) || path.includes('?')) {
    throw new EngineError('Only the local Starter seam is allowed', 0, 'bad_path');
  }
  if (onCloudHost() && isLocalOnlyPath(path)) {
    throw new EngineError('Not available on Tolva Cloud', 0, 'cloud_unsupported');
  }
  return sendRequest(path, init, { timeoutMs, unreachable: 'Starter gateway unreachable' });
}

/**
 * Sends a request to the sign-in of the engine's own accounts, which is separate from the free
 * allowance.
 */
export const postEmailAuth = (path: string, body: RawRecord): Promise<StarterResponse> => {
  const call = { timeoutMs: 15_000, unreachable: 'Sign-in service unreachable' };
  return sendRequest(path, jsonInit('POST', body), call);
};

const getErrorMessage = ({ status, body }: StarterResponse): string =>
  isNonBlankText(body.error) ? body.error : `HTTP ${status}`;

const firstText = (...values: unknown[]): string | undefined => values.find(isNonBlankText)?.trim();

/**
 * Keeps any code that the service sends, with `code` before `errorKey`. Without one, a 503 means
 * that the accounting is unavailable, and other statuses get the caller's fallback.
 */
export function starterErrorFrom(answer: StarterResponse, fallbackCode: string): EngineError {
  const { status, body } = answer;
  const defaultCode = status === 503 ? 'starter_accounting_unavailable' : fallbackCode;
  const code = firstText(body.code, body.errorKey) ?? defaultCode;
  return new EngineError(getErrorMessage(answer), status, code);
}

const signInCodes = [
  'email_not_set_up',
  'cloud_personal',
  'email_code_wrong',
  'sign_in_too_many',
  'invalid_email',
  'invalid_code',
] as const;

const errorCodesByStatus: Record<number, string> = {
  401: 'email_code_wrong',
  403: 'cloud_personal',
  404: 'email_not_set_up',
  429: 'sign_in_too_many',
};

/**
 * Unlike `starterErrorFrom`, this accepts only the codes in `signInCodes` and also looks for one
 * in `error`. If `error` holds a sentence instead, the status decides: a 429 with "Slow down" gets
 * the code `sign_in_too_many` and keeps "Slow down" as its message.
 */
export function emailAuthError(answer: StarterResponse, fallbackCode: string): EngineError {
  const { status, body } = answer;
  const receivedCode = oneOf(firstText(body.code, body.errorKey, body.error), signInCodes);
  return new EngineError(
    getErrorMessage(answer),
    status,
    receivedCode ?? errorCodesByStatus[status] ?? fallbackCode,
  );
}
