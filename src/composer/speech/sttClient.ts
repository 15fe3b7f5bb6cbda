import { jsonInit } from '../../engine/callApi';
import { engineFetch } from '../../engine/client/engineFetch';
import { isNonBlankText, parseRecord } from '../../engine/records/coerce';
import { readBytes, sniffAudioMime, toBase64 } from './audioFile';

/** One record for each kind, so that a look at the kind tells its other fields. */
type Each<Kind, Fields = unknown> = Kind extends string ? { kind: Kind } & Fields : never;

export type SttResult =
  | Each<'ok', { text: string }>
  | Each<'empty' | 'too-large' | 'timeout' | 'network' | 'aborted'>
  | Each<
      'not-configured' | 'missing-route' | 'server' | 'fallback-unavailable',
      { status: number }
    >;

/** Nothing came of it, and nobody wanted it so. */
export type SttFailure = Exclude<SttResult, { kind: 'ok' | 'aborted' }>;

/** The result with the road that gave it. */
export type RoutedSttResult = SttResult & { route: 'tolva-stt' | 'tts' };

interface SttOptions {
  signal?: AbortSignal | undefined;
  timeoutMs?: number | undefined;
}

const STT_PATH = '/api/tts/transcribe';
const PRIMARY_TIMEOUT_MS = 45_000;
const FALLBACK_TIMEOUT_MS = 20_000;
const MOST_BYTES = 10 * 1024 * 1024;

const isMissing = (status: number) => status === 404 || status === 501;

/** A number that tests and hosts set on the page. */
const setTimeoutMs = (): number | undefined => {
  const ms = (window as { __r13SttTimeoutMs?: unknown }).__r13SttTimeoutMs;
  return typeof ms === 'number' && Number.isFinite(ms) && ms > 0 ? ms : undefined;
};

export const sttTimeoutMs = (): number => setTimeoutMs() ?? FALLBACK_TIMEOUT_MS;
export const primaryTimeoutMs = (): number => setTimeoutMs() ?? PRIMARY_TIMEOUT_MS;

/** The outcome of a promise, or "timeout" when it takes longer. */
export const raceTimeout = <Value>(promise: Promise<Value>, ms: number) =>
  Promise.race([
    promise,
    new Promise<'timeout'>((resolve) => setTimeout(() => resolve('timeout'), ms)),
  ]);

// These calls work without the engine client: its offline mode must not stop them.
const postJson = (path: string, body: object, signal: AbortSignal) =>
  engineFetch(path, { ...jsonInit('POST', body), signal });

async function readText(answer: Response): Promise<string | null> {
  const { text } = parseRecord(await answer.text());
  return isNonBlankText(text) ? text.trim() : null;
}

async function readResult(answer: Response): Promise<SttResult> {
  const { status } = answer;
  if (isMissing(status)) return { kind: 'missing-route', status };
  if (status === 409) return { kind: 'not-configured', status };
  if (!answer.ok) return { kind: 'server', status };
  const text = await readText(answer);
  return text ? { kind: 'ok', text } : { kind: 'empty' };
}

/** Ends a call with the reason why nothing came of it. */
async function transcribe(
  call: (signal: AbortSignal) => Promise<Response>,
  { signal, timeoutMs = 0 }: SttOptions,
): Promise<SttResult> {
  if (signal?.aborted) return { kind: 'aborted' };
  const end = new AbortController();
  return new Promise((resolve) => {
    const finish = (result: SttResult) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', cancel);
      resolve(result);
      end.abort();
    };
    const cancel = () => finish({ kind: 'aborted' });
    const timer = setTimeout(() => finish({ kind: 'timeout' }), timeoutMs);
    signal?.addEventListener('abort', cancel);
    call(end.signal)
      .then(readResult)
      .then(finish, () => finish({ kind: 'network' }));
  });
}

/** The text of a whole recording. */
export async function transcribeAudio(
  audio: Blob,
  { signal, timeoutMs = PRIMARY_TIMEOUT_MS, language = 'auto' }: SttOptions & { language?: string },
): Promise<SttResult> {
  if (signal?.aborted) return { kind: 'aborted' };
  if (audio.size > MOST_BYTES) return { kind: 'too-large' };
  const bytes = await readBytes(audio);
  const mimeType = sniffAudioMime(bytes, audio.type);
  const body = { audioBase64: toBase64(bytes), mimeType, language };
  const call = (end: AbortSignal) => postJson('/api/tolva-stt/transcribe', body, end);
  const result = await transcribe(call, { signal, timeoutMs });
  return result.kind === 'server' && result.status === 413 ? { kind: 'too-large' } : result;
}

/** The older way, which takes nothing but WAV. */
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

interface BothOptions {
  signal?: AbortSignal;
  language?: string;
  primaryTimeoutMs?: number;
  fallbackTimeoutMs?: number;
}

export async function transcribeWithFallback(
  audio: Blob,
  getWav: () => Promise<Blob>,
  { signal, language, primaryTimeoutMs, fallbackTimeoutMs }: BothOptions,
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
  const older = await transcribeWavFallback(wav, { signal, timeoutMs: fallbackTimeoutMs });
  return { ...older, route: 'tts' };
}

export type SttChunkResult =
  | { kind: 'ok'; text: string; seq: number }
  | { kind: 'empty'; seq: number }
  | { kind: 'missing-route'; status: number }
  | { kind: 'error'; status?: number }
  | { kind: 'aborted' };

const PROMPT_LENGTH = 200;

interface ChunkOptions {
  /** Counts the pieces of one recording. */
  seq: number;
  /** The text before this piece. */
  committed: string;
  signal: AbortSignal;
}

/** The text of a piece of a recording that still goes on. Whoever asks also ends the call. */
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
    const answer = await postJson('/api/tolva-stt/chunk', body, signal);
    const { status } = answer;
    if (isMissing(status)) return { kind: 'missing-route', status };
    if (!answer.ok) return { kind: 'error', status };
    const text = await readText(answer);
    return text ? { kind: 'ok', text, seq } : { kind: 'empty', seq };
  } catch {
    return { kind: signal.aborted ? 'aborted' : 'error' };
  }
}
