/*
 * Carries the two calls of a pairing, start and poll, once over HTTP and once through the methods
 * of the desktop app. Rejected calls become values here: a start gives an `error`, a poll gives
 * the pending state. Answers are read by the parsers of deviceCode, and what remains is sorted
 * into pending, failed or finished. No progress is stored, so the caller holds the device code and
 * decides how long to ask.
 */
import { asRecord, cutText } from '../../engine/records/coerce';
import { fetchDeviceJson, isMissingEndpoint } from '../macs/devicesClient';
import { cleanShortText } from './bridgeStatus';
import {
  type BridgeDeviceStart,
  isStillPending,
  type PairingProblem,
  parseDeviceStart,
  readCredential,
} from './deviceCode';
import type { BridgeHostCredential, MacBridge } from './macBridge';

const PATH = '/api/cloud-auth/mac-bridge';
const UNAVAILABLE = 'device_flow_unavailable';

type Pending = { state: 'pending' };
type Failed = { state: 'error' } & PairingProblem;

export type BridgeDevicePoll = Pending | Failed | { state: 'done'; payload: BridgeHostCredential };

export type InAppDevicePoll =
  Pending | Failed | { state: 'approved'; code: string | null; ok: boolean };

/**
 * One shared object serves each pending answer, so callers must not change it.
 */
const pending: Pending = { state: 'pending' };
const fail = (error: string): Failed => ({ state: 'error', error });

/** Asks the engine for a code; never rejects. */
export async function startBridgeDeviceFlow(
  label: string,
): Promise<BridgeDeviceStart | PairingProblem> {
  const answer = await fetchDeviceJson(`${PATH}/device-start`, {
    label: cutText(label, 80),
    appVersion: null,
    client: 'tolva_app',
    platform: 'darwin',
  }).catch(() => null);
  if (!answer) return { error: 'network' };
  // A missing endpoint is told apart from other HTTP failures, which carry their status, such as
  // "http_500".
  if (isMissingEndpoint(answer.status)) return { error: UNAVAILABLE };
  return answer.ok ? parseDeviceStart(answer.body) : { error: `http_${answer.status}` };
}

/** Asks whether the code was confirmed. A lost connection is no answer, and never rejects. */
export async function pollBridgeDeviceFlow(deviceCode: string): Promise<BridgeDevicePoll> {
  const answer = await fetchDeviceJson(`${PATH}/device-poll`, { deviceCode }).catch(() => null);
  // 202 is a success status, so without this line its body would be searched for a credential.
  if (!answer || answer.status === 428 || answer.status === 202) return pending;
  const body = asRecord(answer.body);
  // The error text of the body is preferred; a 400 without one gives "http_400".
  if (!answer.ok) {
    return fail(cleanShortText(body.error) ?? `http_${answer.status}`);
  }
  const payload = readCredential(body);
  if (payload) return { state: 'done', payload };
  // Reached only without a valid credential. A status word outside the pending ones ends the
  // pairing as an error.
  const word = cleanShortText(body.status ?? body.error);
  return isStillPending(word) ? pending : fail(word as string);
}

/**
 * Both methods are needed, since a code obtained from the app is also polled through the app.
 */
export const hasDevicePairing = (bridge: MacBridge): boolean =>
  typeof bridge.startDevicePairing === 'function' && typeof bridge.pollDevicePairing === 'function';

/** The same through the app, which then keeps the credential to itself. */
export async function startPairingInApp(
  bridge: MacBridge,
  label: string,
): Promise<BridgeDeviceStart | PairingProblem> {
  try {
    const answer = await bridge.startDevicePairing?.({
      label: cutText(label, 80),
      appVersion: null,
      platform: 'darwin',
    });
    const start = parseDeviceStart(answer);
    // The pattern searches the whole error text, so "http_501" and "endpoint_not_found" both count
    // as unavailable.
    const isMissing = 'error' in start && /404|501|unavailable|not_found/.test(start.error);
    return isMissing ? { error: UNAVAILABLE } : start;
  } catch {
    return { error: 'network' };
  }
}

type PairingLook = Parameters<NonNullable<MacBridge['pollDevicePairing']>>[0];

export async function pollPairingInApp(
  bridge: MacBridge,
  look: PairingLook,
): Promise<InAppDevicePoll> {
  let answer: Record<string, unknown>;
  try {
    answer = asRecord(await bridge.pollDevicePairing?.(look));
  } catch {
    return pending;
  }
  // With `ok: false` and no usable text the word is "error", which keeps the failure from passing
  // as pending.
  const failure =
    answer.ok === false ? (cleanShortText(answer.error ?? answer.code) ?? 'error') : null;
  const verdict = cleanShortText(answer.status) ?? failure;
  if (isStillPending(verdict)) return pending;
  if (verdict === 'approved') {
    // The code may lie at the top or inside `handoff`; the top one wins unless it is null or
    // undefined.
    const code = cleanShortText(answer.code ?? asRecord(answer.handoff).code);
    return { state: 'approved', code, ok: answer.ok !== false };
  }
  // "expired" and "denied" get the names used for HTTP errors; other words pass through unchanged.
  if (verdict === 'expired') return fail('expired_token');
  return fail(verdict === 'denied' ? 'access_denied' : (verdict as string));
}
