/*
 * Reads, rechecks and switches the ways to reach the engine. Responses are returned as raw
 * records, so callers have to check each field themselves.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asRecord, type RawRecord } from '../records/coerce';

/**
 * Each value is also the last part of the address, so it must match the engine's spelling.
 */
type OutsideSwitch = 'wifi' | 'tailscale' | 'computers' | 'keepAwake';

/** By which ways others reach the engine's computer. */
export const getOutside = (client: RequestCore): Promise<RawRecord> =>
  client.request('/api/outside', {}, asRecord);

/** Also tries the addresses anew. */
export const checkOutside = (client: RequestCore): Promise<RawRecord> =>
  client.request('/api/outside/check', jsonInit('POST', {}), asRecord);

export const turnOutside = (
  client: RequestCore,
  name: OutsideSwitch,
  on: boolean,
): Promise<RawRecord> => client.request(`/api/outside/${name}`, jsonInit('PUT', { on }), asRecord);
