import { jsonInit } from '../callApi';
import { onCloudHost } from '../client/addresses';
import { type RequestCore, type StepUpGrant, stepUpHeaders } from '../client/requestCore';
import { EngineError } from '../errors';
import { PAIRING_CODE_TTL_MS } from '../pairingCode';
import { asRecord } from '../records/coerce';
import {
  normalizeCodesToPassOn,
  normalizeDevices,
  normalizePairingCode,
} from '../records/workspaceDevices';
import type { CodeToPassOn, Device, PairingCode, PairingOptions } from '../records/workspaceTypes';

const devicePath = (deviceId: string) => `/api/tolva-devices/${encodeURIComponent(deviceId)}`;

/** The cloud host cancels a pairing with POST, a local engine with DELETE. */
export function pairingCancelRequest(
  pairingId: string,
  isOnCloud = onCloudHost(),
): { path: string; method: 'POST' | 'DELETE'; body?: string } {
  const path = `/api/auth/pairing/${encodeURIComponent(pairingId)}`;
  return isOnCloud
    ? { path: `${path}/revoke`, method: 'POST', body: '{}' }
    : { path, method: 'DELETE' };
}

/** Returns the paired devices. The list is empty for older engines, which only list sessions. */
async function readPairedDevices(client: RequestCore): Promise<Device[]> {
  try {
    return await client.request('/api/tolva-devices', {}, normalizeDevices);
  } catch (error) {
    if (error instanceof EngineError && (error.status === 404 || error.status === 501)) return [];
    throw error;
  }
}

export const sendFeedback = (client: RequestCore, text: string): Promise<unknown> =>
  client.request('/api/feedback', jsonInit('POST', { text, source: 'tolva-web' }));

/** Sets the name that other people see. An empty name removes it. */
export const setOwnName = (client: RequestCore, name: string): Promise<unknown> =>
  client.request('/api/auth/name', jsonInit('PUT', { name }));

export async function getDevices(client: RequestCore): Promise<Device[]> {
  const sessions = await client.request('/api/auth/sessions', {}, normalizeDevices);
  const devices = await readPairedDevices(client);
  const known = new Set(sessions.map(({ id }) => id));
  return [...sessions, ...devices.filter(({ id }) => !known.has(id))];
}

/**
 * Returns the sign-in codes that the owner of the engine has to forward, because the engine
 * cannot send mail. The list is empty for all other users.
 */
export const getCodesToPassOn = (client: RequestCore): Promise<CodeToPassOn[]> =>
  client.request('/api/auth/codes-to-pass-on', {}, normalizeCodesToPassOn);

export function createPairing(
  client: RequestCore,
  { scopes, label, ttlMs }: PairingOptions = {},
): Promise<PairingCode> {
  const body = {
    scopes: scopes?.includes('admin') ? ['admin', 'client'] : ['client'],
    label: label || undefined,
    ttlMs: ttlMs ? Math.min(PAIRING_CODE_TTL_MS, Math.max(1000, Math.round(ttlMs))) : undefined,
  };
  return client.request('/api/auth/pairing', jsonInit('POST', body), normalizePairingCode);
}

export function cancelPairing(client: RequestCore, pairingId: string): Promise<unknown> {
  const { path, ...init } = pairingCancelRequest(pairingId);
  return client.request(path, init);
}

export const revokeDevice = (client: RequestCore, deviceId: string): Promise<unknown> =>
  client.request(`${devicePath(deviceId)}/revoke`, jsonInit('POST', {}));

/**
 * Signs out the owner's other browsers on the engine's own computer, which are no devices. Returns
 * their number.
 */
export const endOtherOwnerBrowsers = (client: RequestCore): Promise<number> =>
  client.request(
    '/api/tolva-devices/end-owner-browsers',
    jsonInit('POST', {}),
    (answer) => Number(asRecord(answer).ended) || 0,
  );

export const revokeOtherDevices = (
  client: RequestCore,
  grant?: StepUpGrant | null,
): Promise<unknown> =>
  client.request('/api/tolva-devices/revoke-others', {
    ...jsonInit('POST', {}),
    headers: stepUpHeaders(grant),
  });

/** Marks a new device as trusted. */
export const confirmDevice = (client: RequestCore, deviceId: string): Promise<unknown> =>
  client.request(`${devicePath(deviceId)}/confirm`, jsonInit('POST', { confirmed: true }));
