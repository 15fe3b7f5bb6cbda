import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import {
  asCleanText,
  asList,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  httpUrlOrNull,
  nonEmptyText,
} from '../records/coerce';

export interface SetupItem {
  name: string;
  source: string;
}

export interface SetupDetection {
  skills: SetupItem[];
  tools: SetupItem[];
}

export interface GrokLook {
  files: { name: string; modifiedAt: number }[];
  bots: string[];
}

export interface GrokConnector {
  available: boolean;
  link?: { url: string; reach: string };
  arrived: { seq: number; at: number }[];
  assets: { seq: number; kind: string; bot: string; name: string; bytes: number }[];
  handoffs: { title: string; state: string; botId: string; threadId: string; at: number }[];
}

const setupItems = (list: unknown): SetupItem[] =>
  collect(list, (value) => {
    const entry = asRecord(value);
    const name = nonEmptyText(entry.name);
    return name === null ? null : { name, source: asSentText(entry.source, 'other') };
  });

function normalizeGrokConnector(response: unknown): GrokConnector {
  const body = asRecord(response);
  const link = asRecord(body.link);
  const url = httpUrlOrNull(link.url);
  return {
    available: asTrue(body.available),
    link: url === null ? undefined : { url, reach: asSentText(link.reach, 'connecting') },
    arrived: asList(body.arrived).map((value) => {
      const entry = asRecord(value);
      return { seq: asNumber(entry.seq), at: asNumber(entry.at) };
    }),
    assets: asList(body.assets).map((value) => {
      const entry = asRecord(value);
      return {
        seq: asNumber(entry.seq),
        kind: asSentText(entry.kind),
        bot: asSentText(entry.bot),
        name: asSentText(entry.name),
        bytes: asNumber(entry.bytes),
      };
    }),
    handoffs: asList(body.handoffs).map((value) => {
      const entry = asRecord(value);
      return {
        title: asCleanText(entry.title),
        state: asSentText(entry.state),
        botId: asSentText(entry.botId),
        threadId: asSentText(entry.threadId),
        at: asNumber(entry.at),
      };
    }),
  };
}

export const getSetupDetection = (client: RequestCore): Promise<SetupDetection> =>
  client.request('/api/setup-import', {}, (response) => ({
    skills: setupItems(asRecord(response).skills),
    tools: setupItems(asRecord(response).tools),
  }));

export const importSetup = (
  client: RequestCore,
  skills: unknown,
  tools: unknown,
): Promise<unknown> => client.request('/api/setup-import', jsonInit('POST', { skills, tools }));

export const getGrokLook = (client: RequestCore): Promise<GrokLook> =>
  client.request('/api/setup-import/grok', {}, (response) => ({
    files: collect(asRecord(response).files, (value) => {
      const file = asRecord(value);
      const name = nonEmptyText(file.name);
      return name === null ? null : { name, modifiedAt: asNumber(file.modifiedAt) };
    }),
    // Names are not cleaned, because the import sends them back to the engine.
    bots: collect(asRecord(response).bots, nonEmptyText),
  }));

export const getGrokConnector = (client: RequestCore): Promise<GrokConnector> =>
  client.request('/api/setup-import/grok/connector', {}, normalizeGrokConnector);

export const connectGrok = (client: RequestCore): Promise<unknown> =>
  client.request('/api/setup-import/grok/connector', jsonInit('POST', {}));

export const importGrokPart = (
  client: RequestCore,
  part: 'history' | 'assets',
  botId: string,
  grokName: string,
): Promise<unknown> =>
  client.request(`/api/setup-import/grok/${part}`, jsonInit('POST', { botId, grokName }));
