import type { ApiResult } from '../callApi';
import { asRecord, asSentText, collect, nonEmptyText, type RawRecord } from '../records/coerce';
import { type ApiClient, callFeatureApi } from './callFeatureApi';

export interface AppEvent {
  app: string;
  event: string;
  /** Names of the app and the event. */
  label: string;
}

export interface AppEventCatalogue {
  events: AppEvent[];
  /** Why events are missing, as a text from the engine. */
  unavailable: string;
  /** Names of apps that offer more events once they are connected. */
  notConnected: string[];
}

const [MAX_EVENTS, MAX_NAMES] = [200, 12];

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
  events: collect(apps, readApp).flat().slice(0, MAX_EVENTS),
  unavailable: asSentText(unavailable),
  notConnected: collect(notConnected, (entry) => nonEmptyText(asRecord(entry).name)).slice(
    0,
    MAX_NAMES,
  ),
});

/** Returns the app events that can start a bot. */
export const getAppTriggerEvents = (
  client: ApiClient,
  botId: string,
): Promise<ApiResult<AppEventCatalogue>> => {
  const path = `/api/app-triggers/events?botId=${encodeURIComponent(botId)}`;
  return callFeatureApi(client, path, {}, readCatalogue);
};
