import { cleanDisplayName } from '../../i18n/botText';
import { EngineError } from '../errors';
import { asRecord, isNumber, nonEmptyText, type RawRecord } from '../records/coerce';

const quotaMarker = 'ERR_SPONSOR_QUOTA_PROTECTED';

export function isPairPath(path: string): boolean {
  return path.split('?')[0] === '/api/auth/pair';
}

/** Returns the error text of the engine, or the HTTP status. */
export function failureMessage(body: RawRecord, status: number): string {
  const { error } = body;
  const text = typeof error === 'string' ? error : asRecord(error).message;
  return typeof text === 'string' ? cleanDisplayName(text) : `HTTP ${status}`;
}

/**
 * Returns the message for an error that protects the quota of a bot's owner from guests. Screens
 * read the numbers in it.
 */
export function quotaProtectedMessage(
  body: RawRecord,
  error: RawRecord,
  code: string | undefined,
): string | undefined {
  const codes = [code, body.code, body.errorKey, body.error, error.code, error.errorKey];
  if (!codes.some((mark) => typeof mark === 'string' && mark.includes(quotaMarker))) {
    return undefined;
  }
  const figures: Record<string, number> = {};
  for (const name of ['sponsor_quota_stop_pct', 'current_quota_pct', 'retry_after_sec']) {
    const value = isNumber(body[name]) ? body[name] : error[name];
    if (isNumber(value)) figures[name] = value;
  }
  return `${quotaMarker} ${JSON.stringify(figures)}`;
}

/** Converts the response of a failed JSON request to an EngineError. */
export function classifyFailure(path: string, status: number, response: unknown): EngineError {
  const body = asRecord(response);
  const code = nonEmptyText(body.code) ?? nonEmptyText(body.errorKey) ?? undefined;
  if (isPairPath(path) && status === 401) {
    return new EngineError(failureMessage(body, status), status, 'pairing_code_rejected_r14');
  }
  const quota = quotaProtectedMessage(body, asRecord(body.error), code);
  if (quota !== undefined) return new EngineError(quota, status, quotaMarker);
  return new EngineError(failureMessage(body, status), status, code);
}

/**
 * True if a failed JSON request means that this page is signed out. A wrong pairing code returns
 * 401 too and does not count.
 */
export function isAuthLoss(path: string, status: number): boolean {
  if (isPairPath(path)) return false;
  return status === 401 || (status === 403 && path === '/api/auth/session');
}
