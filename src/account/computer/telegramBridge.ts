/*
 * Talks to the local bridge endpoints of the engine and turns their loosely shaped answers into
 * typed values. Requests go through localBridgeFetch, which pairs the response with an error kind
 * derived from its HTTP status. Loading the status falls back to an empty status when the request
 * fails, while issuing, redeeming and revoking return either a value or an error kind. A code that
 * was issued or redeemed is also handed to the local pair helper together with its expiry time.
 */
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asList, asRecord, isNumber, isRecord } from '../../engine/records/coerce';
import { isUsableTime } from '../../i18n/isUsableTime';
import { notifyLocalPairHelper, thisComputerLabel } from './localPairHelper';
import {
  type HistoryScope,
  isHistoryScope,
  normalizeTelegramPairCode,
  type TelegramBridgeError,
  type TelegramLinkState,
} from './telegramRules';

const LOCAL_BRIDGE_API = '/api/local-bridge';
/**
 * Lifetime assumed for a code whose answer has no usable expiry time: 900,000 ms are 15 minutes.
 */
const TELEGRAM_CODE_FALLBACK_TTL_MS = 900_000;
const MAX_DEVICES = 20;

export interface TelegramBridgeDevice {
  id: string;
  name: string;
  platform: 'mac' | 'pc' | 'other';
  status: TelegramLinkState;
  isPrimary: boolean;
  isThis: boolean;
}

export interface TelegramBridgeStatus {
  /** False if the engine has no Telegram bridge. */
  available: boolean;
  status: TelegramLinkState;
  deviceName: string;
  deviceId: string | null;
  scope: HistoryScope;
  activeJobs: number;
  pairingExpiresAt: number | null;
  devices: TelegramBridgeDevice[];
}

export const EMPTY_TELEGRAM_BRIDGE_STATUS: TelegramBridgeStatus = {
  available: false,
  status: 'disconnected',
  deviceName: '',
  deviceId: null,
  scope: 'full_history',
  activeJobs: 0,
  pairingExpiresAt: null,
  devices: [],
};

/**
 * Control characters become spaces before the trim, so "Bed\nroom" turns into "Bed room" and a
 * text of nothing but control characters into ''. Callers rely on that empty result to fall back
 * to a default.
 */
const cleanLabelText = (text: unknown, limit = 60): string =>
  typeof text === 'string'
    ? text
        .replace(/\p{Cc}/gu, ' ')
        .trim()
        .slice(0, limit)
    : '';

const linkStates: [TelegramLinkState, string[]][] = [
  ['online', ['online', 'connected', 'active']],
  ['sleeping', ['sleeping', 'asleep', 'sleep']],
  ['pending', ['pending', 'awaiting_confirmation', 'awaiting_telegram']],
];

/**
 * Compares without regard to case. A missing or unlisted name counts as disconnected, so a new
 * state of the engine needs an entry in linkStates to show up as anything else.
 */
function normalizeBridgeDeviceStatus(value: unknown): TelegramLinkState {
  const name = String(value ?? '').toLowerCase();
  return linkStates.find(([, names]) => names.includes(name))?.[0] ?? 'disconnected';
}

function devicePlatformKind(value: unknown): TelegramBridgeDevice['platform'] {
  const name = String(value ?? '').toLowerCase();
  // This check has to come first: "darwin" contains "win", so the pattern below would class it as
  // a PC.
  if (name.includes('mac') || name === 'darwin') return 'mac';
  return /win|linux|^pc$/.test(name) ? 'pc' : 'other';
}

/**
 * A revocation time outweighs whatever status the device reports. The index serves only as a
 * substitute id and counts the records before disconnected ones are dropped, so "device-2" can
 * appear in a list that has no "device-1".
 */
function normalizeDevice(raw: Record<string, unknown>, index: number): TelegramBridgeDevice {
  return {
    id: cleanLabelText(raw.device_id ?? raw.id, 80) || `device-${index}`,
    name: cleanLabelText(raw.device_name ?? raw.name) || 'Computer',
    platform: devicePlatformKind(raw.platform),
    status: raw.revoked_at
      ? 'disconnected'
      : normalizeBridgeDeviceStatus(raw.device_status ?? raw.status),
    isPrimary: raw.is_primary === true,
    isThis: raw.is_this_device === true || raw.this_device === true,
  };
}

/**
 * Other types become NaN first, because new Date(null) would otherwise give the valid time 0.
 */
const readTime = (value: unknown): number | null => {
  const at = typeof value === 'string' || isNumber(value) ? new Date(value).getTime() : Number.NaN;
  return isUsableTime(at) ? at : null;
};

export function normalizeTelegramBridgeStatus(answer: unknown): TelegramBridgeStatus {
  // The request itself succeeded when loadTelegramBridgeStatus calls this, so an answer of the
  // wrong shape still counts as an available bridge.
  if (!isRecord(answer)) return { ...EMPTY_TELEGRAM_BRIDGE_STATUS, available: true };
  // The limit applies to the records as they arrive; disconnected ones are dropped afterwards.
  // This computer stays in the list even when disconnected, since its name and id are looked up
  // there below.
  const devices = asList(answer.devices)
    .filter(isRecord)
    .slice(0, MAX_DEVICES)
    .map(normalizeDevice)
    .filter((device) => device.status !== 'disconnected' || device.isThis);
  const [only] = devices;
  // Changes an object that normalizeDevice has just created, so the answer of the engine stays
  // untouched.
  if (only && devices.length === 1) only.isPrimary = true;
  const pairingExpiresAt = readTime(asRecord(answer.pairing).expires_at);
  const reportedStatus = normalizeBridgeDeviceStatus(answer.device_status ?? answer.status);
  // An open pairing only lifts "disconnected" to "pending"; a status such as "online" is kept as
  // reported.
  const isOpen = pairingExpiresAt !== null && pairingExpiresAt > Date.now();
  const own = devices.find(({ isThis }) => isThis);
  // A missing count gives NaN and ends up as 0 below, while -3 is raised to 0 and 5000 lowered to
  // 999.
  const jobs = Number(answer.active_jobs_count);
  return {
    available: true,
    status: reportedStatus === 'disconnected' && isOpen ? 'pending' : reportedStatus,
    deviceName: cleanLabelText(answer.device_name) || (own?.name ?? ''),
    deviceId: cleanLabelText(answer.device_id, 80) || (own?.id ?? null),
    scope: [answer.scope ?? answer.history_scope].find(isHistoryScope) ?? 'full_history',
    activeJobs: Number.isFinite(jobs) ? Math.min(999, Math.max(0, jobs)) : 0,
    pairingExpiresAt,
    devices,
  };
}

export type LocalBridgeResult<Value> =
  { ok: true; value: Value } | { ok: false; error: TelegramBridgeError };

const errorsByStatus: [TelegramBridgeError, number[]][] = [
  ['signin', [401, 403]],
  // 0 means that no response arrived, 408 that the request timed out.
  ['not_ready', [0, 408, 404, 405, 501, 502, 503]],
  ['bad_code', [400, 409, 410, 422]],
  ['rate', [429]],
];

/**
 * A status outside the table, such as 500, gives "failed". So does 200, which is why callers check
 * ok before they look at the error.
 */
const localBridgeErrorKind = (status: number): TelegramBridgeError =>
  errorsByStatus.find(([, statuses]) => statuses.includes(status))?.[0] ?? 'failed';

/**
 * Passing fields makes the request a JSON POST. The raw answer is returned beside the coerced body
 * because the status normalizer treats a non-record differently from an empty record.
 */
async function localBridgeFetch(path: string, fields?: object) {
  const init = fields ? jsonInit('POST', fields) : {};
  const { ok, status, body } = await fetchEngineJson(LOCAL_BRIDGE_API + path, {
    ...init,
    credentials: 'same-origin',
  });
  return { ok, body: asRecord(body), answer: body, error: localBridgeErrorKind(status) };
}

export async function loadTelegramBridgeStatus(): Promise<TelegramBridgeStatus> {
  const { ok, answer, error } = await localBridgeFetch('/status');
  if (ok) return normalizeTelegramBridgeStatus(answer);
  // Only "not_ready" marks the bridge as unavailable. After a 401, for example, the status is
  // empty but still available.
  return { ...EMPTY_TELEGRAM_BRIDGE_STATUS, available: error !== 'not_ready' };
}

const getExpiry = (body: Record<string, unknown>): number =>
  readTime(body.expires_at) ?? Date.now() + TELEGRAM_CODE_FALLBACK_TTL_MS;

export interface IssuedCode {
  code: string;
  expiresAt: number;
}

export async function issueTelegramPairCode(
  scope: HistoryScope,
): Promise<LocalBridgeResult<IssuedCode>> {
  const fields = { scope, device_label: thisComputerLabel() };
  const { ok, body, error } = await localBridgeFetch('/pair/code', fields);
  if (!ok) return { ok, error };
  const code = normalizeTelegramPairCode(String(body.code ?? ''));
  // A successful response without a well-formed code is a failure too, and the helper is not
  // notified of it.
  if (!code) return { ok: false, error: 'failed' };
  const value = { code, expiresAt: getExpiry(body) };
  notifyLocalPairHelper(code, value.expiresAt);
  return { ok, value };
}

export async function redeemTelegramPairCode(
  typed: string,
  scope: HistoryScope,
): Promise<LocalBridgeResult<{ expiresAt: number }>> {
  const code = normalizeTelegramPairCode(typed);
  // A malformed code is turned down here without a request, with the same error kind that a 400
  // gives.
  if (!code) return { ok: false, error: 'bad_code' };
  const fields = { code, scope, device_label: thisComputerLabel() };
  const { ok, body, error } = await localBridgeFetch('/pair/redeem', fields);
  if (!ok) return { ok, error };
  const expiresAt = getExpiry(body);
  notifyLocalPairHelper(code, expiresAt);
  return { ok, value: { expiresAt } };
}

export async function revokeTelegramBridge(
  deviceId: string | null,
): Promise<LocalBridgeResult<null>> {
  // Spreading null adds nothing, so device_id is left out of the request when no device is known.
  const fields = { ...(deviceId && { device_id: deviceId }), source: 'web_shell' };
  const { ok, error } = await localBridgeFetch('/revoke', fields);
  return ok ? { ok, value: null } : { ok, error };
}
