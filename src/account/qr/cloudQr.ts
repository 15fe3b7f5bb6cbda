/*
 * Carries a QR sign-in between a computer, a phone and the engine. The computer starts it, shows
 * the token as a link and polls with the id; the phone sends the token back to approve it. All
 * three calls go through `sendRequest` and turn HTTP statuses and loosely shaped bodies into a few
 * fixed words, so callers need not know either. The deadline and the next polling step are
 * computed from arguments alone, which leaves the clock and the failure count to the caller.
 */
import { jsonInit } from '../../engine/callApi';
import { engineLocation } from '../../engine/client/addresses';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { isLocalhostName } from '../../engine/hosts';
import { asRecord } from '../../engine/records/coerce';
import { qrTokenOrNull } from '../pairing/pairingLinks';

/** Signs in a computer with a phone: the API calls of both, and the polling rules. */

const PATH = '/api/cloud-auth/qr';
const CLOUD_QR_TIMEOUT_MS = 10_000;
const CLOUD_QR_DEFAULT_TTL_MS = 5 * 60_000;
/**
 * Compared with the failure count that the caller passes to `cloudQrPollStep`; two failures still
 * allow another attempt.
 */
const CLOUD_QR_MAX_FAILURES = 3;
/** The engine's expiry time is also accepted if this device's clock is slightly ahead. */
const CLOCK_TOLERANCE_MS = 60_000;

async function sendRequest(path: string, init: RequestInit = {}) {
  // With `redirect: 'error'`, fetch fails on a redirect instead of following it. It comes after
  // the spread, so `init` cannot override it.
  const answer = await fetchEngineJson(
    PATH + path,
    { ...init, redirect: 'error' },
    CLOUD_QR_TIMEOUT_MS,
  );
  // The functions below read fields directly from the body, so it is made a record here, whatever
  // JSON arrived.
  return { ...answer, body: asRecord(answer.body) };
}

/**
 * The two values are not interchangeable: `id` goes into status requests, while `token` goes into
 * the QR link and the approval.
 */
export interface QrTicket {
  id: string;
  token: string;
  /** In milliseconds since the epoch. */
  expiresAt: number | null;
  /** The engine's address for phones, if it differs from the address of this page. */
  origin?: string;
}

/**
 * Accepts milliseconds or a date text. `Date.parse` returns NaN for an unreadable text, which the
 * finite check turns into null, so a bad time does not reject the whole ticket.
 */
function readTime(value: unknown): number | null {
  const time = typeof value === 'string' ? Date.parse(value) : value;
  return typeof time === 'number' && Number.isFinite(time) ? time : null;
}

/** On the engine's own computer the page's address is `localhost`, which a phone cannot use. */
function getOriginForPhones(value: unknown): string | undefined {
  const isNeeded = isLocalhostName(engineLocation().hostname);
  return isNeeded && typeof value === 'string' && URL.canParse(value) ? value : undefined;
}

export async function startCloudQr(): Promise<QrTicket | 'not_available' | 'error'> {
  const { ok, status, body } = await sendRequest('/start', jsonInit('POST', {}));
  // Comes before the `ok` check, which would report these statuses as a plain error.
  if ([404, 405, 501].includes(status)) return 'not_available';
  // The id may arrive under either name. Whichever is used must still pass the pattern below, with
  // 4 to 128 characters.
  const id = typeof body.id === 'string' ? body.id : body.requestId;
  const token = typeof body.token === 'string' ? qrTokenOrNull(body.token) : null;
  const isTicket = typeof id === 'string' && /^[A-Za-z0-9_-]{4,128}$/.test(id);
  if (!ok || !isTicket || !token) return 'error';
  return {
    id,
    token,
    expiresAt: readTime(body.expiresAt),
    origin: getOriginForPhones(body.origin),
  };
}

/**
 * There is no separate value for a rejected sign-in; it is reported as `expired`.
 */
export type QrPoll = 'pending' | 'approved' | 'expired' | 'not_available' | 'error';

export async function pollCloudQr(id: string, signal?: AbortSignal): Promise<QrPoll> {
  const { ok, status, body } = await sendRequest(`/status?id=${encodeURIComponent(id)}`, {
    signal,
  });
  if (status === 404 || status === 501) return 'not_available';
  if (status === 410) return 'expired';
  if (!ok) return 'error';
  // A missing state becomes the text `undefined` and, like an unknown one, falls through to
  // `pending`. Polling then goes on until the caller's deadline.
  const state = String(body.status ?? body.state).toLowerCase();
  if (state === 'approved') return 'approved';
  return state === 'expired' || state === 'rejected' ? 'expired' : 'pending';
}

export type QrApproval =
  'approved' | 'signed_out' | 'not_confirmed' | 'expired' | 'not_available' | 'error';

export async function approveCloudQr(token: string): Promise<QrApproval> {
  // A token that the check refuses or would change is not sent at all.
  if (qrTokenOrNull(token) !== token) return 'expired';
  const { ok, status, body } = await sendRequest('/approve', jsonInit('POST', { token }));
  if (ok) return 'approved';
  // The code in the body is more specific than the status, so it is read first. Otherwise a 401 or
  // 403 with this code would be reported as `signed_out`.
  if (body.code === 'device_not_confirmed') return 'not_confirmed';
  if (status === 401 || status === 403) return 'signed_out';
  if ([400, 409, 410].includes(status)) return 'expired';
  return status === 404 || status === 501 ? 'not_available' : 'error';
}

/**
 * The `Record` type makes the compiler demand a text for every result except `approved`.
 */
export const approvalErrors: Record<Exclude<QrApproval, 'approved'>, string> = {
  signed_out: 'Сначала войдите в Tolva на телефоне, затем отсканируйте QR снова.',
  not_confirmed:
    'Это устройство новое. Подтвердите его на том, которым вы уже пользовались, или войдите здесь с Passkey.',
  expired: 'QR-код устарел. Обновите QR на компьютере и отсканируйте снова.',
  not_available: 'Вход по QR пока недоступен на этом сервере. Войдите на компьютере по email-коду.',
  error: 'Не удалось подключить компьютер. Попробуйте ещё раз.',
};

/**
 * An expiry time older than the tolerance, or none, is replaced by five minutes from `now`: with
 * `now` at 1,000,000 the deadline becomes 1,300,000.
 */
export const cloudQrDeadline = (expiresAt: number | null, now: number): number =>
  expiresAt !== null && expiresAt > now - CLOCK_TOLERANCE_MS
    ? expiresAt
    : now + CLOUD_QR_DEFAULT_TTL_MS;

export function cloudQrPollStep(
  now: number,
  deadline: number,
  failures: number,
): 'expired' | 'failed' | 'continue' {
  // The deadline is checked first, so an outdated code is reported as `expired` even after three
  // failures.
  if (now >= deadline) return 'expired';
  return failures >= CLOUD_QR_MAX_FAILURES ? 'failed' : 'continue';
}

/** The link in the QR code that the computer shows. */
export const cloudQrLink = (token: string, origin = engineLocation().origin): string =>
  `${origin.replace(/\/+$/, '')}/pair#qr=${encodeURIComponent(token)}`;
