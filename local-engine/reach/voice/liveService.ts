import type { LookupFunction } from 'node:net';
import { textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { readGroup } from '../../homes/settings/storedConfig';
import { askService } from '../models/askService';
import { fetchFor, lookupFor } from '../neighbours';
import { openKey } from '../settings/config';
import { isSafeAddress } from './liveSettings';

interface Service {
  url: string;
  headers: Record<string, string>;
  model: string;
  /** It takes a call only with a pass that is made out for it first. */
  needsPass?: boolean;
}

/** A service that talks with the user, as all speak that follow the Realtime interface of OpenAI. */
export interface LiveService extends Service {
  fetch: typeof fetch;
  lookup: LookupFunction;
}

const MODEL = 'gpt-realtime';

const bearer = (key: string): Record<string, string> =>
  key ? { authorization: `Bearer ${key}` } : {};

const notConfigured = () =>
  new Refusal(409, 'live_not_configured', 'Set up a voice service for calls first.');

function needSafe(address: string): string {
  if (!isSafeAddress(address)) throw notConfigured();
  return address.replace(/\/+$/, '');
}

type Find = (w: Workspace, live: Record<string, unknown>) => Service;

const services: Record<string, Find | undefined> = {
  openai(w) {
    const key = openKey(w, 'live.key') ?? openKey(w, 'openai.key');
    if (!key) throw notConfigured();
    const url = `${w.settings.makersUrl ?? 'https://api.openai.com/v1'}/realtime`;
    return { url, headers: bearer(key), model: MODEL };
  },
  azure(w, live) {
    const key = openKey(w, 'live.azureKey');
    const model = textIn(live, 'azureDeployment');
    if (!key || !model) throw notConfigured();
    const url = `${needSafe(textIn(live, 'azureEndpoint'))}/openai/v1/realtime`;
    return { url, headers: { 'api-key': key }, model, needsPass: true };
  },
  custom: (w, live) => ({
    url: needSafe(textIn(live, 'customEndpoint')),
    headers: bearer(openKey(w, 'live.customKey') ?? ''),
    model: textIn(live, 'customModel') || MODEL,
  }),
};

/** The service that answers the calls of a bot. */
export function findLiveService(w: Workspace, botId: string): LiveService {
  const live = readGroup(w, 'live');
  const own = findBot(w, botId).settings.liveOverride?.provider;
  const id = typeof own === 'string' ? own : textIn(live, 'provider') || 'openai';
  const find = services[id];
  if (find) return { ...find(w, live), fetch: fetchFor(w), lookup: lookupFor(w) };
  const code = id === 'fish' ? 'fish_web_unavailable' : 'live_service_unsupported';
  throw new Refusal(501, code, 'This service cannot take calls here. Choose another one.');
}

/** What the service knows of the one whose voice it is. */
export interface LivePart {
  instructions: string;
  voice: string;
  /** How long a silence ends a phrase of the user, where they have set it. */
  pauseMs?: number;
}

interface Joined {
  /** The service's side of the connection. */
  sdp: string;
  /** By which the service knows the call; some do not tell. */
  remoteId: string | null;
}

async function buyPass(service: LiveService, session: object): Promise<Record<string, string>> {
  const { url, headers, fetch } = service;
  const request = { headers, body: { session }, fetch };
  const answer = await askService(`${url}/client_secrets`, request);
  const { value } = (await answer.json().catch(() => ({}))) as { value?: unknown };
  return bearer(typeof value === 'string' ? value : '');
}

/** Hands the page's offer to the service, which then speaks with the page itself. */
export async function joinCall(service: LiveService, offer: string, part: LivePart) {
  const detection = { type: 'server_vad', silence_duration_ms: part.pauseMs };
  const session = {
    type: 'realtime',
    model: service.model,
    instructions: part.instructions,
    audio: {
      input: {
        transcription: { model: 'gpt-4o-mini-transcribe' },
        turn_detection: detection,
      },
      output: { voice: part.voice },
    },
  };
  const form = new FormData();
  form.set('sdp', offer);
  form.set('session', JSON.stringify(session));
  const request = service.needsPass
    ? {
        headers: await buyPass(service, session),
        body: new Blob([offer], { type: 'application/sdp' }),
      }
    : { headers: service.headers, body: form };
  const answer = await askService(`${service.url}/calls`, { ...request, fetch: service.fetch });
  const sdp = await answer.text();
  if (!sdp.startsWith('v=')) {
    throw new Refusal(400, 'server_failed', 'The service has not answered the call.');
  }
  const remoteId = answer.headers.get('location')?.split('/').at(-1) ?? null;
  return { sdp, remoteId } satisfies Joined;
}

export const leaveCall = ({ url, headers, fetch }: LiveService, remoteId: string) =>
  askService(`${url}/calls/${encodeURIComponent(remoteId)}/hangup`, { headers, body: {}, fetch });
