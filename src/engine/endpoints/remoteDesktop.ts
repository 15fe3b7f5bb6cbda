import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asRecord, nonEmptyText } from '../records/coerce';

const desktopPath = '/api/live-screen/primary/desktop';
/** In ms. A sleeping computer responds late or not at all. */
const SAVE_TIMEOUT = 15_000;

/** Returns the address of the remote desktop as the user typed it. */
export const getDesktopAddress = (client: RequestCore): Promise<string | null> =>
  client.request(desktopPath, {}, (response) => nonEmptyText(asRecord(response).address));

export const saveDesktop = (
  client: RequestCore,
  fields: { address: string; password: string },
): Promise<unknown> => {
  const { address, password } = fields;
  const init = jsonInit('PUT', { address, ...(password && { password }) });
  return client.request(desktopPath, init, undefined, SAVE_TIMEOUT);
};

export const deleteDesktop = (client: RequestCore): Promise<unknown> =>
  client.request(desktopPath, { method: 'DELETE' });
