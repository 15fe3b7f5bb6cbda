/*
 * Chooses a speech-to-text service for a workspace and wraps it in one common interface. The
 * choice goes from ElevenLabs, if selected and given a key, to the known API providers and then to
 * the user's other connected servers, which are asked for their models. Both kinds of service send
 * the recording as a form and read the text from a JSON answer. Model lookups are cached by server
 * address for the whole process.
 */
import { ApiError } from '../../base/http/apiError';
import { isRecord } from '../../base/http/input';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { callService, readRecords } from '../models/callService';
import { isConnected, listProviders, modelServerAccess, type Provider } from '../models/providers';
import { fetchFor, requireUrlAccess } from '../networkAccess';
import { readApiKey } from '../settings/config';

export interface Recording {
  content: Uint8Array<ArrayBuffer>;
  mime: string;
  /** Absent if the service should detect the language. */
  language?: string | undefined;
  /** What the user said before, which helps the service. */
  prompt?: string | undefined;
}

export interface SpeechToTextService {
  name: string;
  /** Requests cost money. As with models, a server without an API key counts as free. */
  isBilled: boolean;
  transcribe: (recording: Recording, signal: AbortSignal) => Promise<string>;
}

/** Services detect the format of a file by its name. */
const extensions: Record<string, string> = {
  'audio/wav': 'wav',
  'audio/webm': 'webm',
  'audio/ogg': 'ogg',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
};

function createForm({ content, mime }: Recording, fields: Record<string, string | undefined>) {
  const form = new FormData();
  // Empty values must be skipped, because `FormData` would turn undefined into the text
  // "undefined" and send that as the language.
  for (const [name, value] of Object.entries(fields)) if (value) form.set(name, value);
  form.set('file', new File([content], `speech.${extensions[mime] ?? 'webm'}`, { type: mime }));
  return form;
}

async function readText(response: Response): Promise<string> {
  // A body that isn't JSON becomes null and ends in the same error as one without `text`. An empty
  // `text` is valid and returns an empty string.
  const body: unknown = await response.json().catch(() => null);
  if (isRecord(body) && typeof body.text === 'string') return body.text.trim();
  throw new ApiError(502, 'server_failed', 'The service did not send any text.');
}

/** The speech-to-text model of each API provider. */
const providerModels: Record<string, string> = {
  openai: 'gpt-4o-mini-transcribe',
  groq: 'whisper-large-v3-turbo',
  mistral: 'voxtral-mini-latest',
};

/**
 * Returns the address and headers for requests to a provider. Throws if the user may not access
 * its network.
 */
async function getServerAccess(w: Workspace, provider: Provider) {
  const { url, key, headers } = modelServerAccess(w, provider);
  await requireUrlAccess(w, { url });
  return {
    url: url.replace(/\/+$/, ''),
    headers: { ...(key && { authorization: `Bearer ${key}` }), ...headers },
    fetch: fetchFor(w),
  };
}

const createProviderService = (
  w: Workspace,
  provider: Provider,
  model: string,
): SpeechToTextService => ({
  name: provider.name,
  isBilled: provider.hasKey,
  async transcribe(recording, signal) {
    // Network access is checked again for each recording, not just when the service is chosen.
    const { url, ...access } = await getServerAccess(w, provider);
    const { language, prompt } = recording;
    const body = createForm(recording, { model, language, prompt });
    return readText(await callService(`${url}/audio/transcriptions`, { ...access, body, signal }));
  },
});

const createElevenLabsService = (w: Workspace, key: string): SpeechToTextService => ({
  name: 'ElevenLabs',
  isBilled: true,
  async transcribe(recording, signal) {
    const url = w.settings.testProviderUrl ?? 'https://api.elevenlabs.io/v1';
    const headers = { 'xi-api-key': key };
    // The `prompt` of the recording is not passed on here.
    const fields = { model_id: 'scribe_v1', language_code: recording.language };
    const body = createForm(recording, fields);
    return readText(await callService(`${url}/speech-to-text`, { headers, body, signal }));
  },
});

const speechModelPattern = /whisper|transcri|parakeet|voxtral|moonshine|canary/i;
const LIST_TIMEOUT_MS = scaleTimeout(1000);
const CACHE_MS = 60_000;
const modelCache = new Map<string, { model: string | undefined; until: number }>();

/** Returns the speech-to-text model on a server of the user's own, if it has one. */
async function findSpeechModel(w: Workspace, provider: Provider): Promise<string | undefined> {
  // This comes before the cache lookup, so a cached model is never returned to a user who may not
  // access the server.
  const { url, ...access } = await getServerAccess(w, provider);
  const cached = modelCache.get(url);
  if (cached && Date.now() < cached.until) return cached.model;
  // A failed request counts as an empty list, and that result is cached too. A server that comes
  // up 10 seconds after a failed lookup is therefore noticed only about 50 seconds later.
  const models = await callService(`${url}/models`, { ...access, timeoutMs: LIST_TIMEOUT_MS })
    .then((answer) => readRecords(answer, 'data'))
    .catch(() => []);
  const model = models.map(({ id }) => String(id)).find((id) => speechModelPattern.test(id));
  modelCache.set(url, { model, until: Date.now() + CACHE_MS });
  return model;
}

/** Returns the service that the user has chosen, or else the first connected one. */
export async function findSpeechToTextService(
  w: Workspace,
): Promise<SpeechToTextService | undefined> {
  // Without this choice or without a key, `key` is falsy and the search goes on with the connected
  // providers.
  const key = readConfigGroup(w, 'tts').hearWith === 'elevenlabs' && readApiKey(w, 'tts.key');
  if (key) return createElevenLabsService(w, key);
  const connected = listProviders(w).filter(isConnected);
  // The order of `providerModels` decides: with both groq and mistral connected, groq is used.
  for (const [id, model] of Object.entries(providerModels)) {
    const provider = connected.find((one) => one.id === id);
    if (provider) return createProviderService(w, provider, model);
  }
  const ownServers = connected.filter(({ kind }) => kind !== 'maker');
  // The servers are asked at the same time, and one that fails or may not be accessed counts as
  // having no model. Results keep the order of `ownServers`, so `models[at]` belongs to the server
  // at `at`.
  const models = await Promise.all(
    ownServers.map((one) => findSpeechModel(w, one).catch(() => undefined)),
  );
  // The first server in the list with a model wins, not the fastest to answer. If models are
  // undefined, "whisper-small" and "parakeet", the second server is taken. With no match, `first`
  // is undefined.
  const [first] = ownServers.flatMap((one, at) =>
    models[at] ? createProviderService(w, one, models[at]) : [],
  );
  return first;
}
