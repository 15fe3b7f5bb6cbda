import { openBrowserEar } from './browserEar';
import { type Desk, NO_MICROPHONE, NOTHING_HEARD } from './desk';
import { DICTATION_MAX_MS, type EndReason } from './micWatch';

/** Some browsers have a recogniser, but nobody behind it. After that a recording is the better way. */
let isDeaf = false;

/**
 * Lets the browser hear, and answers whether it does. Where it finds out only later that it cannot,
 * another way is tried at once.
 */
export function startBrowserSpeech(
  desk: Desk,
  attempt: AbortSignal,
  tryOther?: () => void,
): Promise<boolean> {
  if (isDeaf) return Promise.resolve(false);
  return new Promise((resolve, reject) => {
    let text = '';
    let isOpen = false;
    let isOver = false;
    let reason: EndReason | undefined;
    const ear = openBrowserEar({
      signal: attempt,
      onOpen(locale) {
        const note = { text: 'Идёт диктовка браузера ({value0}).', values: { value0: locale } };
        if (isOpen) return desk.state.set({ note });
        isOpen = true;
        desk.listen({ finish, hide: finish, keepsNoSound: true }, { note });
        resolve(true);
      },
      onWords(words) {
        text = words;
      },
      onEnd(problem) {
        clearTimeout(timer);
        if (text) return desk.insert(text, desk.finished(reason));
        isDeaf = problem === 'deaf';
        if (!isOpen) return problem === 'refused' ? reject(new Error(problem)) : resolve(false);
        if (problem === 'refused') return desk.fail({ text: NO_MICROPHONE });
        if (!problem) return desk.fail({ text: NOTHING_HEARD });
        if (tryOther && !isOver) {
          desk.clear();
          return tryOther();
        }
        const note = 'Распознавание браузера не отвечает. Настройте голос или прикрепите аудио.';
        desk.fail({ text: note }, { failure: 'network' });
      },
    });
    if (!ear) return resolve(false);
    const timer = setTimeout(() => finish('limit'), DICTATION_MAX_MS);
    attempt.addEventListener('abort', () => {
      clearTimeout(timer);
      resolve(false);
    });
    function finish(why?: EndReason) {
      reason = why;
      isOver = true;
      desk.state.set({ phase: 'transcribing' });
      ear?.stop();
    }
  });
}
