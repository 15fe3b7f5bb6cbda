/*
 * Loads the team map and the published apps, and exports or imports whole teams. Raw responses are
 * normalized before a caller sees them. Published apps take a second step, in which the address of
 * each app is replaced by the one that `findReachableUrl` resolves to.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asCleanText, asList, asRecord, collect, nonEmptyText } from '../records/coerce';
import { normalizePublishedApps, normalizeTeamMap } from '../records/workspaceTeam';
import type { PublishedApp, TeamMap } from '../records/workspaceTypes';
import { findReachableUrl } from '../sandbox/reachableUrl';

export const getTeamMap = (client: RequestCore): Promise<TeamMap> =>
  client.request('/api/team-map', {}, normalizeTeamMap);

export async function getPublishedApps(client: RequestCore): Promise<PublishedApp[]> {
  const apps = await client.request('/api/published-apps', {}, normalizePublishedApps);
  // The lookups run at the same time, and `Promise.all` keeps the order of the apps. If one lookup
  // rejects, the whole call rejects.
  return Promise.all(apps.map(async (app) => ({ ...app, url: await findReachableUrl(app.url) })));
}

export const exportTeamBackup = (client: RequestCore): Promise<Record<string, unknown>> =>
  client.request(
    '/api/teams/export',
    jsonInit('POST', { format: 'backup', name: 'Tolva Team' }),
    asRecord,
  );

/**
 * Only the bots are listed one by one. The other fields are lengths of the lists in the response.
 */
export interface TeamImport {
  bots: { id: string; name: string }[];
  routines: number;
  offeredSkills: number;
  skipped: number;
}

/** Adds the bots of a team document to the existing ones. */
export const importTeam = (client: RequestCore, document: object): Promise<TeamImport> =>
  client.request('/api/teams/import?mode=add', jsonInit('POST', document), (response) => {
    const body = asRecord(response);
    return {
      bots: collect(body.bots, (value) => {
        // A bot needs both an id and a name that is not empty after cleaning. Others are left out,
        // so `bots` can be shorter than the list that the engine sent.
        const bot = asRecord(value);
        const id = nonEmptyText(bot.id);
        const name = asCleanText(bot.name);
        return id === null || name === '' ? null : { id, name };
      }),
      routines: asList(body.routines).length,
      offeredSkills: asList(body.offeredSkills).length,
      skipped: asList(body.skipped).length,
    };
  });
