/*
 * Sends the requests of the free allowance and of the e-mail sign-in, and turns failed answers
 * into `EngineError`s with a code. Both senders share `ask`, which throws only if no answer came
 * and otherwise hands back the HTTP status for the caller to judge. A caller that finds `ok` false
 * passes the answer to the error builder of its service, together with the code to use if the
 * answer names none.
 */
import { jsonInit } from '../../engine/callApi';
import { isLocalOnlyPath, onCloudHost } from '../../engine/client/addresses';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { EngineError } from '../../engine/errors';
import { asRecord, isNonBlankText, oneOf, type RawRecord } from '../../engine/records/coerce';

/** The free allowance is no part of the engine: its calls go out without the engine's client. */
const STARTER_PREFIX = '/api/tolva-starter/';

export interface StarterAnswer {
  ok: boolean;
  status: number;
  body: RawRecord;
}

interface Call {
  timeoutMs: number;
  /** What is said when no answer comes. */
  unreachable: string;
}

/**
 * Status 0 and 408 count as no answer and become `starter_unreachable`. Other statuses resolve,
 * even 500, so callers must check `ok`.
 */
async function ask(path: string, init: RequestInit, call: Call): Promise<StarterAnswer> {
  const { ok, status, body } = await fetchEngineJson(path, init, call.timeoutMs);
  if (status !== 0 && status !== 408) return { ok, status, body: asRecord(body) };
  throw new EngineError(call.unreachable, 0, 'starter_unreachable');
}

/** Asks the gateway of the allowance. Resolves for every status. */
export async function starterFetch(
  path: string,
  init: RequestInit = {},
  timeoutMs = 10_000,
): Promise<StarterAnswer> {
  // The prefix ends in a slash, so a longer name that merely begins alike does not pass. Queries
  // are refused as well.
  if (!path.startsWith(STARTER_PREFIX) || path.includes('?')) {
    throw new EngineError('Only the local Starter seam is allowed', 0, 'bad_path');
  }
  if (onCloudHost() && isLocalOnlyPath(path)) {
    throw new EngineError('Not available on Tolva Cloud', 0, 'cloud_unsupported');
  }
  return ask(path, init, { timeoutMs, unreachable: 'Starter gateway unreachable' });
}

/** Asks for a sign-in to the engine's own accounts. */
export const postEmailAuth = (path: string, body: RawRecord): Promise<StarterAnswer> => {
  // This bypasses `starterFetch`, whose prefix check would reject the sign-in paths.
  const call = { timeoutMs: 15_000, unreachable: 'Sign-in service unreachable' };
  return ask(path, jsonInit('POST', body), call);
};

const messageOf = ({ status, body }: StarterAnswer): string =>
  isNonBlankText(body.error) ? body.error : `HTTP ${status}`;

const firstText = (...values: unknown[]): string | undefined => values.find(isNonBlankText)?.trim();

export function starterErrorFrom(answer: StarterAnswer, fallbackCode: string): EngineError {
  const { status, body } = answer;
  // A 503 without a code of its own has a fixed meaning here, so it takes precedence over the
  // caller's fallback.
  const silentCode = status === 503 ? 'starter_accounting_unavailable' : fallbackCode;
  const code = firstText(body.code, body.errorKey) ?? silentCode;
  return new EngineError(messageOf(answer), status, code);
}

const signInCodes = [
  'email_not_set_up',
  'cloud_personal',
  'email_code_wrong',
  'sign_in_too_many',
  'invalid_email',
  'invalid_code',
] as const;

const codeOfStatus: Record<number, string> = {
  401: 'email_code_wrong',
  403: 'cloud_personal',
  404: 'email_not_set_up',
  429: 'sign_in_too_many',
};

export function emailAuthError(answer: StarterAnswer, fallbackCode: string): EngineError {
  const { status, body } = answer;
  // `body.error` may hold prose instead of a code, so the text counts only if it is in the list.
  // Otherwise the status decides: 429 gives `sign_in_too_many`, while 500 has no entry and ends at
  // the fallback.
  const told = oneOf(firstText(body.code, body.errorKey, body.error), signInCodes);
  return new EngineError(messageOf(answer), status, told ?? codeOfStatus[status] ?? fallbackCode);
}
