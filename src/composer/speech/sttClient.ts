import { jsonInit } from '../../engine/callApi';
import { engineFetch } from '../../engine/client/engineFetch';
import { isNonBlankText, parseRecord } from '../../engine/records/coerce';
import { readBytes, sniffAudioMime, toBase64 } from './audioFile';

/**
 * Creates one type for each kind, so that TypeScript knows the other fields after a check of
 * `kind`.
 */
type ResultOf<Kind, Fields = unknown> = Kind extends string ? { kind: Kind } & Fields : never;

export type SttResult =
  | ResultOf<'ok', { text: string }>
  | ResultOf<'empty' | 'too-large' | 'cap-reached' | 'timeout' | 'network' | 'aborted'>
  | ResultOf<
      'not-configured' | 'missing-route' | 'server' | 'fallback-unavailable',
      { status: number }
    >;

/** All results without a text, except those that the user has cancelled. */
export type SttFailure = Exclude<SttResult, { kind: 'ok' | 'aborted' }>;

/** The result, and the endpoint that returned it. */
export type RoutedSttResult = SttResult & { route: 'tolva-stt' | 'tts' };

interface SttOptions {
  signal?: AbortSignal | undefined;
  timeoutMs?: number | undefined;
}

const STT_PATH = '/api/tts/transcribe';
const PRIMARY_TIMEOUT_MS = 45_000;
const FALLBACK_TIMEOUT_MS = 20_000;
const MAX_BYTES = 10 * 1024 * 1024;

const isMissingRoute = (status: number) => status === 404 || status === 501;

/** Tests and host pages can set this timeout on the window. */
const getCustomTimeoutMs = (): number | undefined => {
  const ms = (window as { __r13SttTimeoutMs?: unknown }).__r13SttTimeoutMs;
  return typeof ms === 'number' && Number.isFinite(ms) && ms > 0 ? ms : undefined;
};

export const sttTimeoutMs = (): number => getCustomTimeoutMs() ?? FALLBACK_TIMEOUT_MS;
export const primaryTimeoutMs = (): number => getCustomTimeoutMs() ?? PRIMARY_TIMEOUT_MS;

/** Resolves to "timeout" if the promise takes longer. */
export const raceTimeout = <Value>(promise: Promise<Value>, ms: number) =>
  Promise.race([
    promise,
    new Promise<'timeout'>((resolve) => setTimeout(() => resolve('timeout'), ms)),
  ]);

// These requests do not use the engine client, because its offline mode would block them.
const postJson = (path: string, body: object, signal: AbortSignal) =>
  engineFetch(path, { ...jsonInit('POST', body), signal });

async function readTranscript(response: Response): Promise<string | null> {
  const { text } = parseRecord(await response.text());
  return isNonBlankText(text) ? text.trim() : null;
}

async function readResult(response: Response): Promise<SttResult> {
  const { status } = response;
  if (isMissingRoute(status)) return { kind: 'missing-route', status };
  if (status === 402) return { kind: 'cap-reached' };
  if (status === 409) return { kind: 'not-configured', status };
  if (!response.ok) return { kind: 'server', status };
  const text = await readTranscript(response);
  return text ? { kind: 'ok', text } : { kind: 'empty' };
}

/** Sends a request and converts every failure into a result. */
async function transcribe(
  request: (signal: AbortSignal) => Promise<Response>,
  { signal, timeoutMs = 0 }: SttOptions,
): Promise<SttResult> {
  if (signal?.aborted) return { kind: 'aborted' };
  const controller = new AbortController();
  return new Promise((resolve) => {
    const finish = (result: SttResult) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', cancel);
      resolve(result);
      controller.abort();
    };
    const cancel = () => finish({ kind: 'aborted' });
    const timer = setTimeout(() => finish({ kind: 'timeout' }), timeoutMs);
    signal?.addEventListener('abort', cancel);
    request(controller.signal)
      .then(readResult)
      .then(finish, () => finish({ kind: 'network' }));
  });
}

export async function transcribeAudio(
  audio: Blob,
  { signal, timeoutMs = PRIMARY_TIMEOUT_MS, language = 'auto' }: SttOptions & { language?: string },
): Promise<SttResult> {
  if (signal?.aborted) return { kind: 'aborted' };
  if (audio.size > MAX_BYTES) return { kind: 'too-large' };
  const bytes = await readBytes(audio);
  const mimeType = sniffAudioMime(bytes, audio.type);
  const body = { audioBase64: toBase64(bytes), mimeType, language };
  const call = (end: AbortSignal) => postJson('/api/tolva-stt/transcribe', body, end);
  const result = await transcribe(call, { signal, timeoutMs });
  return result.kind === 'server' && result.status === 413 ? { kind: 'too-large' } : result;
}

/** Transcribes with the older endpoint, which accepts only WAV. */
export const transcribeWavFallback = (
  wav: Blob,
  { signal, timeoutMs = FALLBACK_TIMEOUT_MS }: SttOptions,
): Promise<SttResult> =>
  transcribe(
    (end) => {
      const headers = { 'content-type': 'audio/wav' };
      return engineFetch(STT_PATH, { method: 'POST', headers, body: wav, signal: end });
    },
    { signal, timeoutMs },
  );

interface FallbackOptions {
  signal?: AbortSignal;
  language?: string;
  primaryTimeoutMs?: number;
  fallbackTimeoutMs?: number;
}

export async function transcribeWithFallback(
  audio: Blob,
  getWav: () => Promise<Blob>,
  { signal, language, primaryTimeoutMs, fallbackTimeoutMs }: FallbackOptions,
): Promise<RoutedSttResult> {
  const result = await transcribeAudio(audio, {
    signal,
    timeoutMs: primaryTimeoutMs,
    ...(language && { language }),
  });
  if (result.kind !== 'missing-route') return { ...result, route: 'tolva-stt' };
  let wav: Blob;
  try {
    wav = await getWav();
  } catch {
    return { kind: 'fallback-unavailable', status: result.status, route: 'tolva-stt' };
  }
  const fallback = await transcribeWavFallback(wav, { signal, timeoutMs: fallbackTimeoutMs });
  return { ...fallback, route: 'tts' };
}

export type SttChunkResult =
  | { kind: 'ok'; text: string; seq: number }
  | { kind: 'empty'; seq: number }
  | { kind: 'missing-route'; status: number }
  | { kind: 'error'; status?: number }
  | { kind: 'aborted' };

const PROMPT_LENGTH = 200;

interface ChunkOptions {
  /** The number of the chunk within its recording. */
  seq: number;
  /** The text that was already transcribed from the audio before this chunk. */
  committed: string;
  signal: AbortSignal;
}

/**
 * Transcribes a part of a running recording. The caller cancels the request if it takes too long.
 */
export async function transcribeChunk(
  wav: ArrayBuffer,
  { seq, committed, signal }: ChunkOptions,
): Promise<SttChunkResult> {
  const body = {
    audioBase64: toBase64(new Uint8Array(wav)),
    mimeType: 'audio/wav',
    language: 'auto',
    prompt: committed.slice(-PROMPT_LENGTH),
    seq,
  };
  try {
    const response = await postJson('/api/tolva-stt/chunk', body, signal);
    const { status } = response;
    if (isMissingRoute(status)) return { kind: 'missing-route', status };
    if (!response.ok) return { kind: 'error', status };
    const text = await readTranscript(response);
    return text ? { kind: 'ok', text, seq } : { kind: 'empty', seq };
  } catch {
    return { kind: signal.aborted ? 'aborted' : 'error' };
  }
}
