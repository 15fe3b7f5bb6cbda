import { setTimeout as wait } from 'node:timers/promises';
import { ApiError } from '../../base/http/apiError';
import { isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { limitResponse } from '../responseLimit';
import { readApiKey } from '../settings/config';
import { callGemini, GEMINI_URL, listGeminiModels } from './gemini';
import { type ListedMediaModel, type MediaModel, readMediaModel } from './imageGeneration';

export interface VideoModel extends ListedMediaModel {
  seconds: number;
  usd: number;
}

const VIDEO_SECONDS = 8;

/**
 * US dollars per second by the public price list. A model without a known price is not offered,
 * because no spending cap could limit it.
 */
const pricesPerSecond: [model: RegExp, usd: number][] = [
  [/^veo-3.*lite/, 0.05],
  [/^veo-3.*fast/, 0.15],
  [/^veo-3/, 0.4],
  [/^veo-2/, 0.35],
];

const pricePerSecondOf = (model: string): number | undefined =>
  pricesPerSecond.find(([name]) => name.test(model))?.[1];

const findGeminiAccess = (w: Workspace) => {
  const key = readApiKey(w, 'imageGen.geminiKey');
  return key ? { url: w.settings.testProviderUrl ?? GEMINI_URL, key } : undefined;
};

export async function listVideoModels(w: Workspace): Promise<VideoModel[]> {
  const access = findGeminiAccess(w);
  if (!access) return [];
  return (await listGeminiModels(access)).flatMap(({ id, name, methods }) => {
    const price = pricePerSecondOf(id);
    if (!price || !methods.includes('predictLongRunning')) return [];
    const model = { provider: 'gemini', providerName: 'Gemini', model: id, label: name };
    return [
      { ...model, seconds: VIDEO_SECONDS, usd: Math.round(price * VIDEO_SECONDS * 100) / 100 },
    ];
  });
}

/**
 * Returns the wanted video model, or else the configured one, or else the first one. Throws if
 * the provider does not list it.
 */
export async function findVideoModel(w: Workspace, wanted: MediaModel | null): Promise<VideoModel> {
  const chosen = wanted ?? readMediaModel(readConfigGroup(w, 'videoGen'));
  const models = await listVideoModels(w);
  const found = chosen ? models.find(({ model }) => model === chosen.model) : models[0];
  if (found) return found;
  throw new ApiError(400, 'no_video_model', 'This video model is not available with your keys.');
}

const POLL_INTERVAL_MS = 10_000;
/** Far more than a generated video of a few seconds needs. */
const MAX_VIDEO_BYTES = 100 * 1024 * 1024;
const tooLarge = () => new ApiError(400, 'server_failed', 'The finished video is too large.');

/** The position of the video URL in the response differs between models. */
function findVideoUrl(value: unknown): string | undefined {
  if (Array.isArray(value)) return value.map(findVideoUrl).find(Boolean);
  if (!isRecord(value)) return undefined;
  if (typeof value.uri === 'string') return value.uri;
  return findVideoUrl(Object.values(value));
}

/** Generates a video and downloads it. This takes minutes. */
export async function generateVideo(
  w: Workspace,
  { model }: VideoModel,
  { prompt, signal, whenBegun }: { prompt: string; signal: AbortSignal; whenBegun: () => void },
): Promise<Uint8Array> {
  const access = findGeminiAccess(w);
  if (!access) throw new ApiError(400, 'no_video_model', 'No video model is connected.');
  const body = { instances: [{ prompt }] };
  const operation = await callGemini(access, `/models/${model}:predictLongRunning`, body, signal);
  const name = isRecord(operation) ? String(operation.name) : '';
  whenBegun();
  for (;;) {
    const state = await callGemini(access, `/${name}`, undefined, signal);
    if (isRecord(state) && state.done === true)
      return downloadVideo(access, state.response, signal);
    await wait(w.settings.isFast ? 10 : POLL_INTERVAL_MS, undefined, { signal });
  }
}

async function downloadVideo(
  { url, key }: { url: string; key: string },
  result: unknown,
  signal: AbortSignal,
): Promise<Uint8Array> {
  const address = findVideoUrl(result);
  // The API key is sent only to the API host. A redirect to the file is followed without the key.
  if (!address || new URL(address).origin !== new URL(url).origin) {
    throw new ApiError(400, 'service_refused', 'The model did not create a video from this text.');
  }
  let download = await fetch(address, {
    headers: { 'x-goog-api-key': key },
    redirect: 'manual',
    signal,
  });
  const next = download.headers.get('location');
  if (next) download = await fetch(new URL(next, address), { signal });
  if (!download.ok) throw new ApiError(400, 'server_failed', 'The finished video did not arrive.');
  return new Uint8Array(
    await limitResponse(download, { text: MAX_VIDEO_BYTES, fail: tooLarge }).arrayBuffer(),
  );
}
