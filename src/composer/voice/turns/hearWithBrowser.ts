import { translate, uiLocale } from '../../../i18n/translate';
import type { browserSpeechRecognition } from '../../speech/browserSpeech';
import { dictationLanguage, dictationLocale } from '../../speech/languages';
import { LONGEST_SILENCE_MS } from '../../speech/micWatch';
import { PHRASE_END_SILENCE_MS } from '../../speech/speechClip';
import { CallProblem } from './CallProblem';
import { type Hearing, nothingSaid } from './hearing';

type RecogniserClass = NonNullable<ReturnType<typeof browserSpeechRecognition>>;

/** It says so in every pause. */
const harmless = ['no-speech', 'aborted'];

const problemOf = (code: string): CallProblem =>
  new CallProblem(
    ['not-allowed', 'audio-capture'].includes(code)
      ? 'Микрофон недоступен. Разрешите запись в настройках браузера и повторите.'
      : 'Браузер не смог распознать речь. Подключите сервис речи.',
    true,
  );

/** Lets the browser's own recogniser hear one phrase; null when the user ends it without a word. */
export function hearWithBrowser(
  Recogniser: RecogniserClass,
  { signal, enough, onOpen, onWords }: Hearing,
): Promise<string | null> {
  return new Promise((resolve, reject) => {
    const recogniser = new Recogniser();
    recogniser.continuous = true;
    recogniser.interimResults = true;
    recogniser.lang = dictationLocale(dictationLanguage.get(), uiLocale());
    const startedAt = Date.now();
    let text = '';
    let problem = '';
    let pause: ReturnType<typeof setTimeout> | undefined;

    const begin = () => {
      try {
        recogniser.start();
      } catch {
        reject(problemOf(problem));
      }
    };
    const stop = () => recogniser.stop();
    const cancel = () => recogniser.abort();
    signal.addEventListener('abort', cancel);
    enough.addEventListener('abort', stop);

    recogniser.onresult = ({ results }) => {
      text = Array.from(results, (result) => result[0]?.transcript ?? '').join(' ');
      onWords(text);
      clearTimeout(pause);
      pause = setTimeout(stop, PHRASE_END_SILENCE_MS);
    };
    recogniser.onerror = ({ error }) => {
      if (!harmless.includes(error)) problem = error;
    };
    recogniser.onend = () => {
      const isWaiting = !text && !problem && !signal.aborted && !enough.aborted;
      const isSilent = Date.now() - startedAt >= LONGEST_SILENCE_MS;
      // Browsers end it in a long pause, while the user only thinks.
      if (isWaiting && !isSilent) return begin();
      clearTimeout(pause);
      signal.removeEventListener('abort', cancel);
      if (signal.aborted) reject(signal.reason);
      else if (text) resolve(text);
      else if (problem) reject(problemOf(problem));
      else if (isWaiting) reject(nothingSaid('silence'));
      else resolve(null);
    };
    begin();
    onOpen(translate('ваш браузер'));
  });
}
