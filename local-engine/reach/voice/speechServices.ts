/*
 * Finds a service that can turn a recording into text and wraps it as a Listener. findListener
 * tries the chosen service, then the connected makers in a fixed order, then the user's own
 * servers, which are asked for their models. Whichever is found, hear sends the recording as a
 * form and readText takes the text out of the answer. The models found on own servers are
 * remembered for a minute in a map shared by the whole process.
 */
import { isRecord } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { askService, readList } from '../models/askService';
import { accessTo, isConnected, listProviders, type Provider } from '../models/providers';
import { fetchFor, needReachableIn } from '../neighbours';
import { openKey } from '../settings/config';

/**
 * One piece of speech, complete in memory, with what may help the service understand it.
 */
export interface Recording {
  content: Uint8Array<ArrayBuffer>;
  mime: string;
  /** Absent: the service finds out by itself. */
  language?: string | undefined;
  /** What was said before. */
  prompt?: string | undefined;
}

/** Somebody who turns speech into text. */
export interface Listener {
  name: string;
  /**
   * Rejects where the service fails or sends no text; the signal is handed on to the request.
   */
  hear: (recording: Recording, signal: AbortSignal) => Promise<string>;
}

/** Services tell the kind of a file by its name. */
const extensions: Record<string, string> = {
  'audio/wav': 'wav',
  'audio/webm': 'webm',
  'audio/ogg': 'ogg',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
};

/**
 * Fields that are undefined or empty are left out, so the service does not get an empty language.
 * The file is named after its type: audio/mp4 becomes speech.m4a, and a type that is not in the
 * table, such as one with a codec added, becomes speech.webm.
 */
function writeForm({ content, mime }: Recording, fields: Record<string, string | undefined>) {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) if (value) form.set(name, value);
  form.set('file', new File([content], `speech.${extensions[mime] ?? 'webm'}`, { type: mime }));
  return form;
}

/**
 * A body that is not JSON counts as null and ends in the same refusal as one without a text. An
 * empty text is no failure: it comes back as an empty string.
 */
async function readText(answer: Response): Promise<string> {
  const body: unknown = await answer.json().catch(() => null);
  if (isRecord(body) && typeof body.text === 'string') return body.text.trim();
  throw new Refusal(502, 'server_failed', 'The service has sent no text.');
}

/** What the makers call their model for speech. */
const makersModels: Record<string, string> = {
  openai: 'gpt-4o-mini-transcribe',
  groq: 'whisper-large-v3-turbo',
  mistral: 'voxtral-mini-latest',
};

/** The server's address, and what it wants to see with each request. */
async function reach(w: Workspace, provider: Provider) {
  // The provider's own headers come last and win over the authorization made from the key if both
  // use the same name. Slashes at the end are cut, since callers append a path that begins with
  // one.
  const { url, key, headers } = accessTo(w, provider);
  await needReachableIn(w, { url });
  return {
    url: url.replace(/\/+$/, ''),
    headers: { ...(key && { authorization: `Bearer ${key}` }), ...headers },
    fetch: fetchFor(w),
  };
}

/**
 * The address and key are looked up at each recording, not when the listener is made, so a change
 * of either counts from the next one on.
 */
const listenAt = (w: Workspace, provider: Provider, model: string): Listener => ({
  name: provider.name,
  async hear(recording, signal) {
    const { url, ...way } = await reach(w, provider);
    const { language, prompt } = recording;
    const body = writeForm(recording, { model, language, prompt });
    return readText(await askService(`${url}/audio/transcriptions`, { ...way, body, signal }));
  },
});

const elevenLabs = (w: Workspace, key: string): Listener => ({
  name: 'ElevenLabs',
  async hear(recording, signal) {
    const url = w.settings.makersUrl ?? 'https://api.elevenlabs.io/v1';
    const headers = { 'xi-api-key': key };
    const fields = { model_id: 'scribe_v1', language_code: recording.language };
    const body = writeForm(recording, fields);
    return readText(await askService(`${url}/speech-to-text`, { headers, body, signal }));
  },
});

/**
 * Tells a speech model by its name alone, in any case: "Whisper-Large" and "gpt-4o-transcribe"
 * both match.
 */
const hearing = /whisper|transcri|parakeet|voxtral|moonshine|canary/i;
const LIST_WITHIN = patient(1000);
const LIST_LASTS = 60_000;
/**
 * By the server's address without slashes at its end. An entry without a model is kept too, so a
 * server that has none is not asked at every recording.
 */
const known = new Map<string, { model: string | undefined; until: number }>();

/** The model for speech of a server of the user's own, if it has one. */
async function findOwnModel(w: Workspace, provider: Provider): Promise<string | undefined> {
  // Runs even when the model is already known, as the address is the key to the map; its check of
  // the server is therefore never skipped.
  const { url, ...way } = await reach(w, provider);
  const last = known.get(url);
  if (last && Date.now() < last.until) return last.model;
  // A list that fails counts as an empty one. The server is then held to have no speech model
  // until the entry runs out.
  const models = await askService(`${url}/models`, { ...way, within: LIST_WITHIN })
    .then((answer) => readList(answer, 'data'))
    .catch(() => []);
  const model = models.map(({ id }) => String(id)).find((id) => hearing.test(id));
  known.set(url, { model, until: Date.now() + LIST_LASTS });
  return model;
}

/** Who hears: the service that was chosen for it, else the first that is connected and can. */
export async function findListener(w: Workspace): Promise<Listener | undefined> {
  // Without a stored key this choice is passed over, and the search goes on below.
  const key = readGroup(w, 'tts').hearWith === 'elevenlabs' && openKey(w, 'tts.key');
  if (key) return elevenLabs(w, key);
  const connected = listProviders(w).filter(isConnected);
  // The order of the table is the order of preference: with openai and groq both connected, openai
  // hears.
  for (const [id, model] of Object.entries(makersModels)) {
    const maker = connected.find((one) => one.id === id);
    if (maker) return listenAt(w, maker, model);
  }
  const own = connected.filter(({ kind }) => kind !== 'maker');
  // All servers are asked at once, and one that fails only drops out, without spoiling the search
  // for the others.
  const models = await Promise.all(own.map((one) => findOwnModel(w, one).catch(() => undefined)));
  // The models stand in the same order as their servers, so the first in the list wins, not the
  // quickest: from [undefined, "whisper-1"] the second server is taken. With no match the result
  // is undefined.
  const [first] = own.flatMap((one, at) => (models[at] ? listenAt(w, one, models[at]) : []));
  return first;
}
