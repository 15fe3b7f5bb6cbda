import type { LookupFunction } from 'node:net';
import { isLocalOrHttpsEndpoint } from '../../../src/engine/keyAddresses';
import { ApiError } from '../../base/http/apiError';
import { getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { requireBot } from '../../workspaces/bots/bots';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { callService } from '../models/callService';
import { fetchFor, lookupFor } from '../networkAccess';
import { readApiKey } from '../settings/config';

interface ServiceConfig {
  url: string;
  headers: Record<string, string>;
  model: string;
  /** The service accepts a call only with a temporary key, which must be requested first. */
  needsClientSecret?: boolean;
}

/** A voice service that supports OpenAI's Realtime API. */
export interface LiveService extends ServiceConfig {
  id: string;
  /** Calls cost money. As with models, a service without an API key counts as free. */
  isBilled: boolean;
  fetch: typeof fetch;
  lookup: LookupFunction;
}

const MODEL = 'gpt-realtime';
export const TRANSCRIPTION_MODEL = 'gpt-4o-mini-transcribe';

const bearer = (key: string): Record<string, string> =>
  key ? { authorization: `Bearer ${key}` } : {};

const notConfigured = () =>
  new ApiError(409, 'live_not_configured', 'Set up a voice service for calls first.');

function requireSecureUrl(address: string): string {
  if (!isLocalOrHttpsEndpoint(address)) throw notConfigured();
  return address.replace(/\/+$/, '');
}

type FindService = (w: Workspace, live: Record<string, unknown>) => ServiceConfig;

const services: Record<string, FindService | undefined> = {
  openai(w) {
    const key = readApiKey(w, 'live.key') ?? readApiKey(w, 'openai.key');
    if (!key) throw notConfigured();
    const url = `${w.settings.testProviderUrl ?? 'https://api.openai.com/v1'}/realtime`;
    return { url, headers: bearer(key), model: MODEL };
  },
  azure(w, live) {
    const key = readApiKey(w, 'live.azureKey');
    const model = getText(live, 'azureDeployment');
    if (!key || !model) throw notConfigured();
    const url = `${requireSecureUrl(getText(live, 'azureEndpoint'))}/openai/v1/realtime`;
    return { url, headers: { 'api-key': key }, model, needsClientSecret: true };
  },
  custom: (w, live) => ({
    url: requireSecureUrl(getText(live, 'customEndpoint')),
    headers: bearer(readApiKey(w, 'live.customKey') ?? ''),
    model: getText(live, 'customModel') || MODEL,
  }),
};

/** Returns the service for calls with a bot. Throws if it is not configured. */
export function findLiveService(w: Workspace, botId: string): LiveService {
  const live = readConfigGroup(w, 'live');
  const botProvider = requireBot(w, botId).settings.liveOverride?.provider;
  const id = typeof botProvider === 'string' ? botProvider : getText(live, 'provider') || 'openai';
  const find = services[id];
  if (find) {
    const config = find(w, live);
    const isBilled = Object.keys(config.headers).length > 0;
    return { ...config, id, isBilled, fetch: fetchFor(w), lookup: lookupFor(w) };
  }
  const code = id === 'fish' ? 'fish_web_unavailable' : 'live_service_unsupported';
  throw new ApiError(501, code, 'This service cannot take calls here. Choose another one.');
}

/** What the service must know about the bot that speaks. */
export interface SpeakerSettings {
  instructions: string;
  voice: string;
  /** The silence that ends a phrase of the user. Absent for the default of the service. */
  pauseMs?: number;
}

interface JoinedCall {
  /** The WebRTC answer of the service. */
  sdp: string;
  /** The service's own ID of the call. Some services do not send one. */
  remoteId: string | null;
}

async function createClientSecret(
  service: LiveService,
  session: object,
): Promise<Record<string, string>> {
  const { url, headers, fetch } = service;
  const request = { headers, body: { session }, fetch };
  const response = await callService(`${url}/client_secrets`, request);
  const { value } = (await response.json().catch(() => ({}))) as { value?: unknown };
  return bearer(typeof value === 'string' ? value : '');
}

/** Passes the WebRTC offer of the page to the service. The two then connect directly. */
export async function joinCall(service: LiveService, offer: string, speaker: SpeakerSettings) {
  const detection = { type: 'server_vad', silence_duration_ms: speaker.pauseMs };
  const session = {
    type: 'realtime',
    model: service.model,
    instructions: speaker.instructions,
    audio: {
      input: {
        transcription: { model: TRANSCRIPTION_MODEL },
        turn_detection: detection,
      },
      output: { voice: speaker.voice },
    },
  };
  const form = new FormData();
  form.set('sdp', offer);
  form.set('session', JSON.stringify(session));
  const request = service.needsClientSecret
    ? {
        headers: await createClientSecret(service, session),
        body: new Blob([offer], { type: 'application/sdp' }),
      }
    : { headers: service.headers, body: form };
  const response = await callService(`${service.url}/calls`, { ...request, fetch: service.fetch });
  const sdp = await response.text();
  if (!sdp.startsWith('v=')) {
    throw new ApiError(400, 'server_failed', 'The service did not answer the call.');
  }
  const remoteId = response.headers.get('location')?.split('/').at(-1) ?? null;
  return { sdp, remoteId } satisfies JoinedCall;
}

export const leaveCall = ({ url, headers, fetch }: LiveService, remoteId: string) =>
  callService(`${url}/calls/${encodeURIComponent(remoteId)}/hangup`, { headers, body: {}, fetch });
