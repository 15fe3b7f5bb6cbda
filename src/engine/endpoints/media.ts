/*
 * Fetches voices and media models, tests media generation and turns text into speech. Each JSON
 * call hands client.request a parser that turns the untyped response into a typed value, and list
 * entries without a usable id are dropped instead of failing the whole list. Speech is the
 * exception: it returns binary data through requestBlob.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import { redactErrorText } from '../errorTexts';
import { asCleanText, asRecord, collect, isNumber, nonEmptyText } from '../records/coerce';
import { optionalLabel } from '../records/workspaceFields';

export interface Voice {
  id: string;
  name: string;
}

export interface MediaModel {
  provider: string;
  providerName: string;
  model: string;
  label: string;
}

export interface VideoModel extends MediaModel {
  seconds: number | null;
  usd: number | null;
}

export interface MediaTest {
  ok: boolean;
  message: string;
}

/**
 * The id may come as `id` or `voiceId`. The name falls back to the label and then to the id, so a
 * voice can always be shown.
 */
function normalizeVoice(value: unknown): Voice | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id) ?? nonEmptyText(entry.voiceId);
  if (id === null) return null;
  return { id, name: optionalLabel(entry.name) ?? optionalLabel(entry.label) ?? id };
}

/**
 * Needs both provider and model, because neither alone identifies an entry. The display names fall
 * back to them: provider "a" and model "m" without labels are shown as "a" and "m".
 */
function normalizeMediaModel(value: unknown): MediaModel | null {
  const entry = asRecord(value);
  const provider = nonEmptyText(entry.provider);
  const model = nonEmptyText(entry.model);
  if (provider === null || model === null) return null;
  return {
    provider,
    providerName: asCleanText(entry.providerName, provider),
    model,
    label: asCleanText(entry.label, model),
  };
}

/**
 * Extends the common model, and passes on its null so that collect drops the entry. A length or
 * price that is not a number becomes null, meaning unknown.
 */
function normalizeVideoModel(value: unknown): VideoModel | null {
  const { seconds, usd } = asRecord(value);
  const model = normalizeMediaModel(value);
  return (
    model && {
      ...model,
      seconds: isNumber(seconds) ? seconds : null,
      usd: isNumber(usd) ? usd : null,
    }
  );
}

export const getVoices = (client: RequestCore): Promise<Voice[]> =>
  client.request('/api/tts/voices', {}, (response) => {
    const body = asRecord(response);
    const voices = collect(body.voices, normalizeVoice);
    const error = redactErrorText(asCleanText(body.error));
    // The engine can report a failure inside a successful response, hence status 200. The error is
    // thrown only when no voice is usable; otherwise the voices are returned and the error is
    // ignored.
    if (voices.length === 0 && error !== '') {
      throw new EngineError(error, 200, 'tts_voices_failed');
    }
    return voices;
  });

export const getMediaCatalog656 = (
  client: RequestCore,
): Promise<{ images: MediaModel[]; videos: VideoModel[] }> =>
  client.request('/api/media/models', {}, (response) => ({
    images: collect(asRecord(response).images, normalizeMediaModel),
    videos: collect(asRecord(response).videos, normalizeVideoModel),
  }));

/**
 * Allows 90 seconds for the test. A failed test is a normal result, not an exception.
 */
export const testMedia656 = (
  client: RequestCore,
  kind: 'images' | 'videos',
  fields: object,
): Promise<MediaTest> =>
  client.request(
    `/api/${kind}/test`,
    jsonInit('POST', fields),
    (response) => {
      // `error` may be a text or an object with its own `message`. The response `{ ok: true,
      // error: 'Refused' }` gives `ok: false` with the message "Refused".
      const { ok, error, message } = asRecord(response);
      return {
        ok: ok !== false && !error,
        message: asCleanText(error) || asCleanText(asRecord(error).message ?? message),
      };
    },
    90_000,
  );

/** Converts text to speech. */
export async function ttsSpeak656(client: RequestCore, fields: object): Promise<Blob> {
  // Placed after the spread below, so these headers replace any that jsonInit sets.
  const headers = { 'content-type': 'application/json' };
  const { blob } = await client.requestBlob('/api/tts/speak', {
    ...jsonInit('POST', fields),
    headers,
  });
  return blob;
}
