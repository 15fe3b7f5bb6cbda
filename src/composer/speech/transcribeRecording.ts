/*
 * Takes a finished recording through conversion, the speech service and the fallbacks, and reports
 * the outcome to the dictation session. The desktop app is asked only if no service is available,
 * and browser dictation only if the endpoint is missing as well. Other failures go to the session,
 * in most cases with a retry that uses the same recording. The abort signal is checked after the
 * waits, so a cancelled attempt does not write into the session.
 */
import { audioToWav16k } from './audioFile';
import { startBrowserDictation } from './browserDictation';
import type { DictationSession } from './DictationSession';
import { describeSttFailure } from './describeSttFailure';
import { transcribeInDesktopApp } from './desktopDictation';
import {
  primaryTimeoutMs,
  raceTimeout,
  type SttResult,
  sttTimeoutMs,
  transcribeWithFallback,
} from './sttClient';
import type { EndReason } from './watchRecording';

/** The endpoint is missing, or no key is configured. */
const hasNoService = ({ kind }: SttResult) => kind === 'missing-route' || kind === 'not-configured';

/**
 * Transcribes a recording with the configured service, the desktop app or the browser, in this
 * order.
 */
export async function transcribeRecording(
  session: DictationSession,
  attempt: AbortSignal,
  recording: Blob,
  reason?: EndReason,
): Promise<void> {
  const { language } = session;
  // Runs before the first `await`, so the session has the recording even if this attempt is
  // aborted or fails later.
  session.saveRecording(recording);
  session.showProgress(
    'Распознаём речь. Текст появится в поле ввода, без автоматической отправки.',
  );
  const fallbackTimeoutMs = sttTimeoutMs();
  // A failed conversion yields null and a slow one 'timeout'. Both end as a null `wav`, and the
  // original recording is sent instead.
  const prepared = await raceTimeout(
    audioToWav16k(recording).catch(() => null),
    fallbackTimeoutMs,
  );
  if (attempt.aborted) return;
  const wav = prepared === 'timeout' ? null : prepared;
  // The callback returns the WAV made above instead of converting again, and rejects if there is
  // none.
  const result = await transcribeWithFallback(
    wav ?? recording,
    async () => wav ?? Promise.reject(new Error('There is no WAV.')),
    { signal: attempt, language, primaryTimeoutMs: primaryTimeoutMs(), fallbackTimeoutMs },
  );
  if (attempt.aborted || result.kind === 'aborted') return;
  if (result.kind === 'ok') return session.insert(result.text, session.getDoneText(reason));
  // `text` is false without asking the app if the service exists but failed in another way.
  const text = hasNoService(result) && (await transcribeInDesktopApp(recording, language));
  if (attempt.aborted) return;
  if (text) {
    const note = 'Готово через диктовку Tolva.app. Проверьте текст перед отправкой.';
    return session.insert(text, note);
  }
  // 'not-configured' does not enter this branch. It continues to the failure note below.
  if (result.kind === 'missing-route') {
    // An error while starting counts as not started, so the audio is attached unless the user has
    // aborted.
    const isStarted = await startBrowserDictation(session, attempt).catch(() => false);
    if (!isStarted && !attempt.aborted) session.attachAudio();
    return;
  }
  const { failure, ...note } = describeSttFailure(result);
  // A retry brings its own signal, because the signal of this attempt may already be aborted.
  const run = (again: AbortSignal) => void transcribeRecording(session, again, recording, reason);
  const canRetry = failure && failure !== 'prepare';
  session.fail(note, { failure, retry: canRetry ? { isLive: false, run } : null });
}
