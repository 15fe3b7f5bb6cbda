/*
 * Builds the requests about sessions, paired devices, pairing codes and feedback, and joins them
 * with the endpoints for connections, the vault and search into one object. Each method gets the
 * `RequestCore` as its first argument and keeps no state of its own. Answers that are used as
 * records pass through a normalizer, the others are returned as unknown. In the joined object, a
 * later group would replace a method of the same name from an earlier one.
 */
import { jsonInit } from '../callApi';
import { onCloudHost } from '../client/addresses';
import { type RequestCore, type StepUpGrant, stepUpHeaders } from '../client/core';
import { EngineError } from '../errors';
import { normalizeDevices, normalizePairingCode } from '../records/workspaceDevices';
import type { Device, PairingCode, PairingOptions } from '../records/workspaceTypes';
import { connectionEndpoints } from './connections';
import { searchEndpoints } from './search';
import { vaultEndpoints } from './vault';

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
async function readPairedDevices(core: RequestCore): Promise<Device[]> {
  try {
    return await core.request('/api/tolva-devices', {}, normalizeDevices);
  } catch (error) {
    // Other errors, such as a status of 500, go on to the caller, who could otherwise take a
    // failure for an empty list.
    if (error instanceof EngineError && (error.status === 404 || error.status === 501)) return [];
    throw error;
  }
}

const deviceEndpoints = {
  sendFeedback: (core: RequestCore, text: string): Promise<unknown> =>
    core.request('/api/feedback', jsonInit('POST', { text, source: 'tolva-web' })),

  async getDevices(core: RequestCore): Promise<Device[]> {
    // The sessions are read first and are required: if this request fails, the devices are not
    // requested.
    const sessions = await core.request('/api/auth/sessions', {}, normalizeDevices);
    const devices = await readPairedDevices(core);
    // A device that also has a session would be listed twice. The entry of the session wins,
    // because the devices are filtered by its id.
    const known = new Set(sessions.map(({ id }) => id));
    return [...sessions, ...devices.filter(({ id }) => !known.has(id))];
  },

  createPairing(
    core: RequestCore,
    { scopes, label, ttlMs }: PairingOptions = {},
  ): Promise<PairingCode> {
    // Undefined fields are left out of the JSON, so a missing or zero `ttlMs` leaves the lifetime
    // to the engine. Others are rounded and limited: 500 becomes 1,000 and 600,000 becomes
    // 180,000.
    const body = {
      scopes: scopes?.includes('admin') ? ['admin', 'client'] : ['client'],
      label: label || undefined,
      ttlMs: ttlMs ? Math.min(180_000, Math.max(1000, Math.round(ttlMs))) : undefined,
    };
    return core.request('/api/auth/pairing', jsonInit('POST', body), normalizePairingCode);
  },

  cancelPairing(core: RequestCore, pairingId: string): Promise<unknown> {
    // Everything but the path is passed on as the request's init, so the DELETE goes out without a
    // body.
    const { path, ...init } = pairingCancelRequest(pairingId);
    return core.request(path, init);
  },

  revokeDevice: (core: RequestCore, deviceId: string): Promise<unknown> =>
    core.request(`${devicePath(deviceId)}/revoke`, jsonInit('POST', {})),

  revokeOtherDevices: (core: RequestCore, grant?: StepUpGrant | null): Promise<unknown> =>
    core.request('/api/tolva-devices/revoke-others', {
      ...jsonInit('POST', {}),
      headers: stepUpHeaders(grant),
    }),

  /** Trusts a new device. */
  confirmDevice: (core: RequestCore, deviceId: string): Promise<unknown> =>
    core.request(`${devicePath(deviceId)}/confirm`, jsonInit('POST', { confirmed: true })),
};

/** Who is signed in and from where, and the services around the bots. */
export const accountEndpoints = {
  ...deviceEndpoints,
  ...connectionEndpoints,
  ...vaultEndpoints,
  ...searchEndpoints,
};
