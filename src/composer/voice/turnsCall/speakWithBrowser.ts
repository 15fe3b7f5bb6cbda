/**
 * If speech has not started after this time, the browser has no voice. Some browsers report no
 * error in this case.
 */
const START_TIMEOUT_MS = 4000;
/**
 * The limit for browsers that list no voices. They may still have one, which then starts quickly.
 */
const UNLISTED_START_TIMEOUT_MS = 1500;

interface SpeakOptions {
  rate: number;
  signal: AbortSignal;
  onStart: () => void;
}

/** Reads a text aloud with a voice of the browser. Resolves to false if there is none. */
export function speakWithBrowser(
  text: string,
  { rate, signal, onStart }: SpeakOptions,
): Promise<boolean> {
  if (signal.aborted) return Promise.resolve(true);
  if (typeof speechSynthesis === 'undefined') return Promise.resolve(false);
  return new Promise((resolve) => {
    const utterance = new SpeechSynthesisUtterance(text);
    utterance.lang = /[а-яё]/i.test(text) ? 'ru-RU' : 'en-US';
    utterance.rate = rate;
    const finish = (hasVoice: boolean) => {
      clearTimeout(timer);
      signal.removeEventListener('abort', stop);
      resolve(hasVoice);
    };
    const stop = () => {
      speechSynthesis.cancel();
      finish(signal.aborted);
    };
    const isListed = speechSynthesis.getVoices().length > 0;
    const timer = setTimeout(stop, isListed ? START_TIMEOUT_MS : UNLISTED_START_TIMEOUT_MS);
    signal.addEventListener('abort', stop);
    utterance.onstart = () => {
      clearTimeout(timer);
      onStart();
    };
    utterance.onend = () => finish(true);
    utterance.onerror = () => finish(isListed);
    speechSynthesis.speak(utterance);
  });
}
