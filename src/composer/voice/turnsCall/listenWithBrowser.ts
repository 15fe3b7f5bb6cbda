/*
 * Turns the callbacks of the browser's recognition into one promise for a phrase. Each transcript
 * replaces the stored text and restarts a silence timer; when the timer stops the recognition, the
 * end callback settles the promise from the stored text.
 */
import { translate } from '../../../i18n/translate';
import { type RecognitionProblem, startBrowserRecognition } from '../../speech/browserRecognition';
import { PHRASE_END_SILENCE_MS } from '../../speech/speechClip';
import { CallError, createNoSpeechServiceError } from './CallError';
import type { ListenOptions } from './listenOptions';

const createError = (problem: RecognitionProblem): Error =>
  problem === 'refused'
    ? new DOMException('No microphone', 'NotAllowedError')
    : new CallError('Браузер не смог распознать речь. Подключите сервис речи.', true);

/**
 * Recognises one phrase with the browser's speech recognition. Resolves to null if the user ends
 * it without speaking.
 */
export function listenWithBrowser({
  signal,
  phraseEndSignal,
  onStart,
  onTranscript,
}: ListenOptions): Promise<string | null> {
  return new Promise((resolve, reject) => {
    let text = '';
    let silenceTimer: ReturnType<typeof setTimeout> | undefined;
    const recognition = startBrowserRecognition({
      signal,
      onStart: () => onStart(translate('ваш браузер')),
      onTranscript(words) {
        text = words;
        onTranscript(words);
        clearTimeout(silenceTimer);
        // The timer first starts with the first words, so a pause before the user speaks does not
        // end the phrase here.
        silenceTimer = setTimeout(() => recognition?.stop(), PHRASE_END_SILENCE_MS);
      },
      onEnd(problem) {
        clearTimeout(silenceTimer);
        signal.removeEventListener('abort', cancel);
        // Text wins over a problem: if recognition fails after some words have arrived, those
        // words are still returned.
        if (text) resolve(text);
        else if (problem) reject(createError(problem));
        else resolve(null);
      },
    });
    if (!recognition) return reject(createNoSpeechServiceError());
    phraseEndSignal.addEventListener('abort', recognition.stop);
    signal.addEventListener('abort', cancel);
    // Rejects at once, without waiting for the recognition to end. A later onEnd has no effect,
    // because the promise is already settled.
    function cancel() {
      clearTimeout(silenceTimer);
      reject(signal.reason);
    }
  });
}
