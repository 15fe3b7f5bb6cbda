import { cleanErrorText, jsonInit } from '../callApi';
import { fetchEngineJson } from '../client/engineFetch';
import { EngineError } from '../errors';
import { asRecord } from '../records/coerce';

async function requestConfig(init?: RequestInit): Promise<unknown> {
  const { ok, status, body } = await fetchEngineJson('/api/config', init);
  if (ok) return body;
  throw new EngineError(cleanErrorText(asRecord(body).error) || `HTTP ${status}`, status);
}

/** Returns the engine's configuration without parsing it. */
export const readConfigRaw = (): Promise<unknown> => requestConfig();

/** Changes some settings and returns the unparsed response. */
export const patchConfigRaw = (fields: object): Promise<unknown> =>
  requestConfig(jsonInit('PATCH', fields));
