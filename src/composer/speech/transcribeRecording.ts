import { audioToWav16k } from './audioFile';
import { startBrowserSpeech } from './browserSpeech';
import type { Desk } from './desk';
import { askDesktopApp } from './desktopDictation';
import { explainFailure } from './explainFailure';
import type { EndReason } from './micWatch';
import {
  primaryTimeoutMs,
  raceTimeout,
  type SttResult,
  sttTimeoutMs,
  transcribeWithFallback,
} from './sttClient';

/** Nobody is there, or nobody has a key. */
const isUnserved = ({ kind }: SttResult) => kind === 'missing-route' || kind === 'not-configured';

/** Turns a recording into text with whatever there is. */
export async function transcribeRecording(
  desk: Desk,
  attempt: AbortSignal,
  recording: Blob,
  reason?: EndReason,
): Promise<void> {
  const { language } = desk;
  desk.keep(recording);
  desk.work('Распознаём речь. Текст появится в поле ввода, без автоматической отправки.');
  const fallbackTimeoutMs = sttTimeoutMs();
  const prepared = await raceTimeout(
    audioToWav16k(recording).catch(() => null),
    fallbackTimeoutMs,
  );
  if (attempt.aborted) return;
  const wav = prepared === 'timeout' ? null : prepared;
  const result = await transcribeWithFallback(
    wav ?? recording,
    async () => wav ?? Promise.reject(new Error('There is no WAV.')),
    { signal: attempt, language, primaryTimeoutMs: primaryTimeoutMs(), fallbackTimeoutMs },
  );
  if (attempt.aborted || result.kind === 'aborted') return;
  if (result.kind === 'ok') return desk.insert(result.text, desk.finished(reason));
  const text = isUnserved(result) && (await askDesktopApp(recording, language));
  if (attempt.aborted) return;
  if (text) {
    const note = 'Готово через диктовку Tolva.app. Проверьте текст перед отправкой.';
    return desk.insert(text, note);
  }
  if (result.kind === 'missing-route') {
    const isHeard = await startBrowserSpeech(desk, attempt).catch(() => false);
    if (!isHeard && !attempt.aborted) desk.attachAudio();
    return;
  }
  const { failure, ...note } = explainFailure(result);
  const run = (again: AbortSignal) => void transcribeRecording(desk, again, recording, reason);
  const canRetry = failure && failure !== 'prepare';
  desk.fail(note, { failure, retry: canRetry ? { isLive: false, run } : null });
}
