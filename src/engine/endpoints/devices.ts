import { jsonInit } from '../callApi';
import { onCloudHost } from '../client/addresses';
import { type RequestCore, type StepUpGrant, stepUpHeaders } from '../client/core';
import { EngineError } from '../errors';
import { PAIRING_CODE_TTL_MS } from '../pairingCode';
import {
  normalizeCodesToPassOn,
  normalizeDevices,
  normalizePairingCode,
} from '../records/workspaceDevices';
import type { CodeToPassOn, Device, PairingCode, PairingOptions } from '../records/workspaceTypes';

const devicePath = (deviceId: string) => `/api/tolva-devices/${encodeURIComponent(deviceId)}`;

/** The cloud host takes the code back with a POST, an engine of one's own with a DELETE. */
export function pairingCancelRequest(
  pairingId: string,
  isOnCloud = onCloudHost(),
): { path: string; method: 'POST' | 'DELETE'; body?: string } {
  const path = `/api/auth/pairing/${encodeURIComponent(pairingId)}`;
  return isOnCloud
    ? { path: `${path}/revoke`, method: 'POST', body: '{}' }
    : { path, method: 'DELETE' };
}

/** Engines without a list of devices know the sessions alone. */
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

/** What others call whoever is signed in; an empty name takes back the one that was given. */
export const giveName = (client: RequestCore, name: string): Promise<unknown> =>
  client.request('/api/auth/name', jsonInit('PUT', { name }));

export async function getDevices(client: RequestCore): Promise<Device[]> {
  const sessions = await client.request('/api/auth/sessions', {}, normalizeDevices);
  const devices = await readPairedDevices(client);
  const known = new Set(sessions.map(({ id }) => id));
  return [...sessions, ...devices.filter(({ id }) => !known.has(id))];
}

/** Those who wait for a code from the owner of the engine. For everybody else there is nobody. */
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

export const revokeOtherDevices = (
  client: RequestCore,
  grant?: StepUpGrant | null,
): Promise<unknown> =>
  client.request('/api/tolva-devices/revoke-others', {
    ...jsonInit('POST', {}),
    headers: stepUpHeaders(grant),
  });

/** Trusts a new device. */
export const confirmDevice = (client: RequestCore, deviceId: string): Promise<unknown> =>
  client.request(`${devicePath(deviceId)}/confirm`, jsonInit('POST', { confirmed: true }));
