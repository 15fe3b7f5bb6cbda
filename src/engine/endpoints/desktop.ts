import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asRecord, nonEmptyText } from '../records/coerce';

const path = '/api/live-screen/primary/desktop';
/** A computer that sleeps answers late, or never. */
const PATIENCE = 15_000;

/** Where the desktop of the live screen stands, as people write it. */
export const getDesktopAddress = (client: RequestCore): Promise<string | null> =>
  client.request(path, {}, (answer) => nonEmptyText(asRecord(answer).address));

export const saveDesktop = (
  client: RequestCore,
  fields: { address: string; password: string },
): Promise<unknown> => {
  const { address, password } = fields;
  const init = jsonInit('PUT', { address, ...(password && { password }) });
  return client.request(path, init, undefined, PATIENCE);
};

export const forgetDesktop = (client: RequestCore): Promise<unknown> =>
  client.request(path, { method: 'DELETE' });
