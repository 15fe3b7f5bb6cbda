/*
 * Requests a pairing code and polls for its confirmation, over HTTP or through the desktop app.
 * Both ways start with parseDeviceStart and report failures as values, so a polling loop can treat
 * them alike. They differ at the end: the HTTP poll hands over the credential, while the app poll
 * reports only that the pairing was approved. The device code from a start must go back into the
 * polls of the same way.
 */
import { asRecord } from '../../engine/records/coerce';
import { cutText } from '../../engine/shortenText';
import { fetchDeviceJson, isMissingEndpoint } from '../macs/macDevicesApi';
import { cleanShortText } from './bridgeStatus';
import type { BridgeHostCredential, MacBridge } from './macBridge';
import {
  type BridgeDeviceStart,
  isStillPending,
  type PairingError,
  parseCredential,
  parseDeviceStart,
} from './pairingResponses';

const API_PATH = '/api/cloud-auth/mac-bridge';
const UNAVAILABLE = 'device_flow_unavailable';

type PendingPoll = { state: 'pending' };
type FailedPoll = { state: 'error' } & PairingError;

export type BridgeDevicePoll =
  PendingPoll | FailedPoll | { state: 'done'; payload: BridgeHostCredential };

/**
 * `ok` can be false although the state is approved: the user confirmed, but the app reports a
 * failure.
 */
export type InAppDevicePoll =
  PendingPoll | FailedPoll | { state: 'approved'; code: string | null; ok: boolean };

const pending: PendingPoll = { state: 'pending' };
const fail = (error: string): FailedPoll => ({ state: 'error', error });

/** Requests a pairing code from the engine. Never rejects. */
export async function startBridgeDeviceFlow(
  label: string,
): Promise<BridgeDeviceStart | PairingError> {
  const response = await fetchDeviceJson(`${API_PATH}/device-start`, {
    label: cutText(label, 80),
    appVersion: null,
    client: 'tolva_app',
    platform: 'darwin',
  }).catch(() => null);
  if (!response) return { error: 'network' };
  // This comes before the check of `ok`; otherwise a missing endpoint would end as a plain http
  // error and lose its own message.
  if (isMissingEndpoint(response.status)) return { error: UNAVAILABLE };
  return response.ok ? parseDeviceStart(response.body) : { error: `http_${response.status}` };
}

/**
 * Polls whether the user has confirmed the code. A network error counts as pending. Never
 * rejects.
 */
export async function pollBridgeDeviceFlow(deviceCode: string): Promise<BridgeDevicePoll> {
  const response = await fetchDeviceJson(`${API_PATH}/device-poll`, { deviceCode }).catch(
    () => null,
  );
  // 428 must be caught before the check of `ok`, which would turn it into a failure.
  if (!response || response.status === 428 || response.status === 202) return pending;
  const body = asRecord(response.body);
  if (!response.ok) {
    return fail(cleanShortText(body.error) ?? `http_${response.status}`);
  }
  // The credential is looked for before the status, so a valid token wins over whatever status
  // text comes with it.
  const payload = parseCredential(body);
  if (payload) return { state: 'done', payload };
  const code = cleanShortText(body.status ?? body.error);
  // Null counts as pending, so `code` is a string when `fail` is reached.
  return isStillPending(code) ? pending : fail(code as string);
}

export const hasDevicePairing = (bridge: MacBridge): boolean =>
  typeof bridge.startDevicePairing === 'function' && typeof bridge.pollDevicePairing === 'function';

/** Requests the pairing code through the desktop app, which then stores the credential itself. */
export async function startPairingInApp(
  bridge: MacBridge,
  label: string,
): Promise<BridgeDeviceStart | PairingError> {
  try {
    const response = await bridge.startDevicePairing?.({
      label: cutText(label, 80),
      appVersion: null,
      platform: 'darwin',
    });
    const start = parseDeviceStart(response);
    // The app gives no HTTP status, only a text. An error of "http_404", for example, matches 404
    // and becomes the unavailable error.
    const isMissing = 'error' in start && /404|501|unavailable|not_found/.test(start.error);
    return isMissing ? { error: UNAVAILABLE } : start;
  } catch {
    return { error: 'network' };
  }
}

type PairingPollOptions = Parameters<NonNullable<MacBridge['pollDevicePairing']>>[0];

export async function pollPairingInApp(
  bridge: MacBridge,
  options: PairingPollOptions,
): Promise<InAppDevicePoll> {
  let response: Record<string, unknown>;
  try {
    response = asRecord(await bridge.pollDevicePairing?.(options));
  } catch {
    // A failed call says nothing about the user's decision, so the caller may ask again.
    return pending;
  }
  const failure =
    response.ok === false ? (cleanShortText(response.error ?? response.code) ?? 'error') : null;
  // The status goes before the failure: `ok: false` with the status "approved" still ends as
  // approved, with `ok` false.
  const status = cleanShortText(response.status) ?? failure;
  if (isStillPending(status)) return pending;
  if (status === 'approved') {
    const code = cleanShortText(response.code ?? asRecord(response.handoff).code);
    return { state: 'approved', code, ok: response.ok !== false };
  }
  // The app's words are mapped to the error codes of the HTTP way, so that an expired code gets
  // the same message in both.
  if (status === 'expired') return fail('expired_token');
  return fail(status === 'denied' ? 'access_denied' : (status as string));
}
