/** Without any voice some browsers neither speak nor say so. */
const START_WITHIN_MS = 4000;
/** Where no voice is listed there may still be one, but hardly a slow one. */
const UNLISTED_WITHIN_MS = 1500;

interface Reading {
  rate: number;
  signal: AbortSignal;
  onStart: () => void;
}

/** Reads a text with a voice of the platform, and gives whether there was one. */
export function speakWithBrowser(
  text: string,
  { rate, signal, onStart }: Reading,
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
    const timer = setTimeout(stop, isListed ? START_WITHIN_MS : UNLISTED_WITHIN_MS);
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
