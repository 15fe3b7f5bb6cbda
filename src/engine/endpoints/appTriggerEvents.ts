import type { ApiResult } from '../callApi';
import { asRecord, asSentText, collect, nonEmptyText, type RawRecord } from '../records/coerce';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

export interface AppEvent {
  app: string;
  event: string;
  /** The names of both. */
  label: string;
}

export interface AppEventCatalogue {
  events: AppEvent[];
  /** Why events are missing, in the engine's words. */
  unavailable: string;
  /** The names of apps that would offer more. */
  notConnected: string[];
}

const [MOST_EVENTS, MOST_NAMES] = [200, 12];

function readApp(value: unknown): AppEvent[] {
  const { app, name, events } = asRecord(value);
  const id = nonEmptyText(app);
  if (id === null) return [];
  return collect(events, (entry) => {
    const event = nonEmptyText(asRecord(entry).event);
    if (event === null) return null;
    const names = [asSentText(name, id), asSentText(asRecord(entry).name, event)];
    return { app: id, event, label: names.join(' · ') };
  });
}

const readCatalogue = ({ apps, unavailable, notConnected }: RawRecord): AppEventCatalogue => ({
  events: collect(apps, readApp).flat().slice(0, MOST_EVENTS),
  unavailable: asSentText(unavailable),
  notConnected: collect(notConnected, (entry) => nonEmptyText(asRecord(entry).name)).slice(
    0,
    MOST_NAMES,
  ),
});

/** What can wake a bot. */
export const getAppTriggerEvents = (
  client: ApiClient,
  botId: string,
): Promise<ApiResult<AppEventCatalogue>> => {
  const path = `/api/app-triggers/events?botId=${encodeURIComponent(botId)}`;
  return callFeatureApi(client, path, {}, readCatalogue);
};
