import { setTimeout as wait } from 'node:timers/promises';
import { isRecord } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { limited } from '../limited';
import { openKey } from '../settings/config';
import { askGemini, GEMINI, listGeminiModels } from './gemini';
import { asModel, type ListedModel, type MediaModel } from './pictures';

export interface FilmModel extends ListedModel {
  seconds: number;
  usd: number;
}

const SECONDS = 8;

/** What a second costs by the public list. A model that is missing cannot be held within a limit, so
 * it is not offered. */
const prices: [model: RegExp, usd: number][] = [
  [/^veo-3.*lite/, 0.05],
  [/^veo-3.*fast/, 0.15],
  [/^veo-3/, 0.4],
  [/^veo-2/, 0.35],
];

const priceOf = (model: string): number | undefined =>
  prices.find(([name]) => name.test(model))?.[1];

const accessTo = (w: Workspace) => {
  const key = openKey(w, 'imageGen.geminiKey');
  return key ? { url: w.settings.makersUrl ?? GEMINI, key } : undefined;
};

export async function listFilmModels(w: Workspace): Promise<FilmModel[]> {
  const access = accessTo(w);
  if (!access) return [];
  return (await listGeminiModels(access)).flatMap(({ id, name, methods }) => {
    const price = priceOf(id);
    if (!price || !methods.includes('predictLongRunning')) return [];
    const model = { provider: 'gemini', providerName: 'Gemini', model: id, label: name };
    return [{ ...model, seconds: SECONDS, usd: Math.round(price * SECONDS * 100) / 100 }];
  });
}

/** The model that is chosen, as its maker lists it now. */
export async function findFilmModel(w: Workspace, wanted: MediaModel | null): Promise<FilmModel> {
  const chosen = wanted ?? asModel(readGroup(w, 'videoGen'));
  const models = await listFilmModels(w);
  const found = chosen ? models.find(({ model }) => model === chosen.model) : models[0];
  if (found) return found;
  throw new Refusal(400, 'no_video_model', 'This video model is not available with your keys.');
}

const LOOK_EVERY = 10_000;
/** More than a clip takes, and all that a workspace takes in at once. */
const LARGEST = 100 * 1024 * 1024;
const tooLarge = () => new Refusal(400, 'server_failed', 'The finished video is too large.');

/** The address of the finished film, wherever it stands in the answer. */
function findAddress(value: unknown): string | undefined {
  if (Array.isArray(value)) return value.map(findAddress).find(Boolean);
  if (!isRecord(value)) return undefined;
  if (typeof value.uri === 'string') return value.uri;
  return findAddress(Object.values(value));
}

/** Makes a clip. It takes minutes. */
export async function makeFilm(
  w: Workspace,
  { model }: FilmModel,
  { prompt, signal, whenBegun }: { prompt: string; signal: AbortSignal; whenBegun: () => void },
): Promise<Uint8Array> {
  const access = accessTo(w);
  if (!access) throw new Refusal(400, 'no_video_model', 'No video model is connected.');
  const body = { instances: [{ prompt }] };
  const begun = await askGemini(access, `/models/${model}:predictLongRunning`, body, signal);
  const name = isRecord(begun) ? String(begun.name) : '';
  whenBegun();
  for (;;) {
    const state = await askGemini(access, `/${name}`, undefined, signal);
    if (isRecord(state) && state.done === true) return fetchFilm(access, state.response, signal);
    await wait(w.settings.isFast ? 10 : LOOK_EVERY, undefined, { signal });
  }
}

async function fetchFilm(
  { url, key }: { url: string; key: string },
  response: unknown,
  signal: AbortSignal,
): Promise<Uint8Array> {
  const address = findAddress(response);
  // The key goes to its maker alone, also when the file lies elsewhere.
  if (!address || new URL(address).origin !== new URL(url).origin) {
    throw new Refusal(400, 'service_refused', 'The model has made no video from these words.');
  }
  let answer = await fetch(address, {
    headers: { 'x-goog-api-key': key },
    redirect: 'manual',
    signal,
  });
  const next = answer.headers.get('location');
  if (next) answer = await fetch(new URL(next, address), { signal });
  if (!answer.ok) throw new Refusal(400, 'server_failed', 'The finished video did not arrive.');
  return new Uint8Array(await limited(answer, { text: LARGEST, fail: tooLarge }).arrayBuffer());
}
