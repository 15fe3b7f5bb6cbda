import type { RequestCore } from '../client/requestCore';
import { normalizeLibrary } from '../records/workspaceLibrary';
import type { LibraryListing } from '../records/workspaceTypes';
import { botPath } from './botPath';

export const getLibrary = (client: RequestCore, botId: string): Promise<LibraryListing> =>
  client.request(`${botPath(botId)}/library`, {}, (response) => normalizeLibrary(response));

/** Returns the library of all bots, or of one bot with the titles of its threads. */
export function getAllLibrary(client: RequestCore, botId?: string | null): Promise<LibraryListing> {
  const query = new URLSearchParams({ includeHidden: '0', limit: '200' });
  if (botId) query.set('botId', botId);
  return client.request(`/api/tolva-library/all?${query}`, {}, (response) =>
    normalizeLibrary(response, true),
  );
}
