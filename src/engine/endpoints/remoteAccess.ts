import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asRecord, type RawRecord } from '../records/coerce';

type RemoteAccessOption = 'wifi' | 'tailscale' | 'computers' | 'keepAwake';

/** Returns how other devices can reach the engine's computer. */
export const getRemoteAccess = (client: RequestCore): Promise<RawRecord> =>
  client.request('/api/outside', {}, asRecord);

/**
 * Tests again whether other devices can reach the engine, and returns the same data as
 * `getRemoteAccess`.
 */
export const checkRemoteAccess = (client: RequestCore): Promise<RawRecord> =>
  client.request('/api/outside/check', jsonInit('POST', {}), asRecord);

export const setRemoteAccess = (
  client: RequestCore,
  name: RemoteAccessOption,
  on: boolean,
): Promise<RawRecord> => client.request(`/api/outside/${name}`, jsonInit('PUT', { on }), asRecord);
