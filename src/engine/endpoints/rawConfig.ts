import { cleanErrorText, jsonInit } from '../callApi';
import { askEngine } from '../client/engineFetch';
import { EngineError } from '../errors';
import { asRecord } from '../records/coerce';

async function ask(init?: RequestInit): Promise<unknown> {
  const { ok, status, body } = await askEngine('/api/config', init);
  if (ok) return body;
  throw new EngineError(cleanErrorText(asRecord(body).error) || `HTTP ${status}`, status);
}

/** The engine's configuration exactly as sent. */
export const readConfigRaw = (): Promise<unknown> => ask();

/** Changes parts of it, and gives what the engine answers. */
export const patchConfigRaw = (fields: object): Promise<unknown> => ask(jsonInit('PATCH', fields));
