/*
 * Runs one dictation through the speech recognition of the browser and passes its progress to the
 * session. The promise settles once: true when audio starts, false when another way is needed, or
 * a rejection when the microphone is refused before the start. Later problems go to the session,
 * because the promise can no longer report them. The flag for a broken service belongs to the
 * module, so one `deaf` failure makes later calls resolve to false at once.
 */
import { startBrowserRecognition } from './browserRecognition';
import { type DictationSession, NO_MICROPHONE, NOTHING_HEARD } from './DictationSession';
import { DICTATION_MAX_MS, type EndReason } from './watchRecording';

/**
 * Some browsers offer speech recognition without a working service. After such a failure,
 * recordings are used instead.
 */
let isRecognitionBroken = false;

/**
 * Starts a dictation with the speech recognition of the browser. Resolves to false if it does not
 * work. If it fails only after the start, `startFallback` runs.
 */
export function startBrowserDictation(
  session: DictationSession,
  attempt: AbortSignal,
  startFallback?: () => void,
): Promise<boolean> {
  if (isRecognitionBroken) return Promise.resolve(false);
  return new Promise((resolve, reject) => {
    let text = '';
    let isStarted = false;
    let isStopped = false;
    let reason: EndReason | undefined;
    const recognition = startBrowserRecognition({
      signal: attempt,
      onStart(locale) {
        const note = { text: 'Идёт диктовка браузера ({value0}).', values: { value0: locale } };
        // A restart, for example after a change of language, only updates the locale in the note.
        if (isStarted) return session.state.set({ note });
        isStarted = true;
        session.startRecording({ finish, hide: finish, hasNoAudio: true }, { note });
        resolve(true);
      },
      onTranscript(words) {
        text = words;
      },
      onEnd(problem) {
        clearTimeout(timer);
        // Recognised text takes precedence over a problem, so words heard before a failure are not
        // lost.
        if (text) return session.insert(text, session.getDoneText(reason));
        isRecognitionBroken = problem === 'deaf';
        if (!isStarted) return problem === 'refused' ? reject(new Error(problem)) : resolve(false);
        if (problem === 'refused') return session.fail({ text: NO_MICROPHONE });
        if (!problem) return session.fail({ text: NOTHING_HEARD });
        // After `finish` the dictation is over, and a fallback would begin a new recording.
        if (startFallback && !isStopped) {
          session.clear();
          return startFallback();
        }
        const note = 'Распознавание браузера не отвечает. Настройте голос или прикрепите аудио.';
        session.fail({ text: note }, { failure: 'network' });
      },
    });
    if (!recognition) return resolve(false);
    const timer = setTimeout(() => finish('limit'), DICTATION_MAX_MS);
    // A cancelled recognition does not call `onEnd`, so the timer is cleared here. After a start,
    // this `resolve` has no effect.
    attempt.addEventListener('abort', () => {
      clearTimeout(timer);
      resolve(false);
    });
    function finish(endReason?: EndReason) {
      reason = endReason;
      isStopped = true;
      session.state.set({ phase: 'transcribing' });
      recognition?.stop();
    }
  });
}
