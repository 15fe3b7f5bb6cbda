import type { RequestCore } from '../client/core';
import { normalizeLibrary } from '../records/workspaceLibrary';
import type { LibraryListing } from '../records/workspaceTypes';
import { botPath } from './botPath';

export const getLibrary = (client: RequestCore, botId: string): Promise<LibraryListing> =>
  client.request(`${botPath(botId)}/library`, {}, (answer) => normalizeLibrary(answer));

/** The library of all bots, or of one with the names of its threads. */
export function getAllLibrary(client: RequestCore, botId?: string | null): Promise<LibraryListing> {
  const query = new URLSearchParams({ includeHidden: '0', limit: '200' });
  if (botId) query.set('botId', botId);
  return client.request(`/api/tolva-library/all?${query}`, {}, (answer) =>
    normalizeLibrary(answer, true),
  );
}
