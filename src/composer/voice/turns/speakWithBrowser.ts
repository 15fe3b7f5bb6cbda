/** Without any voice some browsers neither speak nor say so. */
const START_WITHIN_MS = 4000;

/** Reads a text with a voice of the platform. It ends without a sound where there is none. */
export function speakWithBrowser(text: string, signal: AbortSignal, rate = 1): Promise<void> {
  if (typeof speechSynthesis === 'undefined' || signal.aborted) return Promise.resolve();
  return new Promise((resolve) => {
    const utterance = new SpeechSynthesisUtterance(text);
    utterance.lang = /[а-яё]/i.test(text) ? 'ru-RU' : 'en-US';
    utterance.rate = rate;
    const finish = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', stop);
      resolve();
    };
    const stop = () => {
      speechSynthesis.cancel();
      finish();
    };
    const timer = setTimeout(stop, START_WITHIN_MS);
    signal.addEventListener('abort', stop);
    utterance.onstart = () => clearTimeout(timer);
    utterance.onend = finish;
    utterance.onerror = finish;
    speechSynthesis.speak(utterance);
  });
}
