/*
 * Wraps the browser's recogniser, which reports through callbacks, in one promise for one phrase.
 * Each report of words replaces the text and restarts a silence timer; when the timer or the user
 * stops the ear, onEnd settles the promise. The end of the call rejects it directly.
 */
import { translate } from '../../../i18n/translate';
import { type EarProblem, openBrowserEar } from '../../speech/browserEar';
import { PHRASE_END_SILENCE_MS } from '../../speech/speechClip';
import { CallProblem, nobodyListens } from './CallProblem';
import type { Hearing } from './hearing';

const problemOf = (problem: EarProblem): Error =>
  problem === 'refused'
    ? new DOMException('No microphone', 'NotAllowedError')
    : new CallProblem('Браузер не смог распознать речь. Подключите сервис речи.', true);

/** Lets the browser's own recogniser hear one phrase; null when the user ends it without a word. */
export function hearWithBrowser({
  signal,
  enough,
  onOpen,
  onWords,
}: Hearing): Promise<string | null> {
  return new Promise((resolve, reject) => {
    let text = '';
    let pause: ReturnType<typeof setTimeout> | undefined;
    const ear = openBrowserEar({
      signal,
      onOpen: () => onOpen(translate('ваш браузер')),
      onWords(words) {
        text = words;
        onWords(words);
        clearTimeout(pause);
        pause = setTimeout(() => ear?.stop(), PHRASE_END_SILENCE_MS);
      },
      onEnd(problem) {
        clearTimeout(pause);
        signal.removeEventListener('abort', cancel);
        // Words win over a problem: what was heard before the recogniser failed still counts as
        // the phrase.
        if (text) resolve(text);
        else if (problem) reject(problemOf(problem));
        else resolve(null);
      },
    });
    if (!ear) return reject(nobodyListens());
    enough.addEventListener('abort', ear.stop);
    signal.addEventListener('abort', cancel);
    function cancel() {
      clearTimeout(pause);
      // A promise settles once, so an onEnd that comes after this changes nothing.
      reject(signal.reason);
    }
  });
}
