import { uiLocale } from '../../i18n/translate';
import { type Desk, NO_MICROPHONE, NOTHING_HEARD } from './desk';
import { dictationLanguage, dictationLocale } from './languages';
import { DICTATION_MAX_MS, type EndReason, LONGEST_SILENCE_MS } from './micWatch';

interface Recogniser {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  onresult: ((event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  stop(): void;
  abort(): void;
}

type RecogniserClass = new () => Recogniser;

/** The browser's own recogniser, where it has one. */
export function browserSpeechRecognition(): RecogniserClass | undefined {
  const page = window as unknown as Record<string, RecogniserClass | undefined>;
  return page.SpeechRecognition ?? page.webkitSpeechRecognition;
}

/** Some browsers have the class, but nobody behind it. After that a recording is the better way. */
let isSilent = false;

/** It says so in every pause. */
const harmless = ['no-speech', 'aborted'];
const refused = ['not-allowed', 'audio-capture'];

/** Lets the browser hear. Answers whether it does. */
export function startBrowserSpeech(desk: Desk, attempt: AbortSignal): boolean {
  const Class = browserSpeechRecognition();
  if (!Class || isSilent) return false;
  const recogniser = new Class();
  recogniser.continuous = true;
  recogniser.interimResults = true;
  /** What was said before the recogniser last began anew. */
  let kept = '';
  let text = '';
  let heardAt = Date.now();
  let problem = '';
  let isOver = false;
  let reason: EndReason | undefined;

  function begin(): boolean {
    const locale = dictationLocale(desk.language, uiLocale());
    recogniser.lang = locale;
    try {
      recogniser.start();
    } catch {
      return false;
    }
    const note = { text: 'Идёт диктовка браузера ({value0}).', values: { value0: locale } };
    desk.state.set({ note });
    return true;
  }
  function finish(why?: EndReason) {
    reason = why;
    isOver = true;
    desk.state.set({ phase: 'transcribing' });
    recogniser.stop();
  }
  function deliver() {
    release();
    if (text) return desk.insert(text, desk.finished(reason));
    if (!problem) return desk.fail({ text: NOTHING_HEARD });
    isSilent = true;
    if (refused.includes(problem)) return desk.fail({ text: NO_MICROPHONE });
    const note = 'Распознавание браузера не отвечает. Настройте голос или прикрепите аудио.';
    desk.fail({ text: note }, { failure: 'network' });
  }
  recogniser.onresult = ({ results }) => {
    heardAt = Date.now();
    const said = Array.from(results, (result) => result[0]?.transcript ?? '');
    text = [kept, ...said].join(' ').trim();
  };
  recogniser.onerror = ({ error }) => {
    if (!harmless.includes(error)) problem = error;
  };
  // Browsers end it in a long pause, while the user only thinks.
  recogniser.onend = () => {
    if (Date.now() - heardAt >= LONGEST_SILENCE_MS) reason = 'silence';
    kept = text;
    if (isOver || problem || reason || !begin()) deliver();
  };
  if (!begin()) return false;

  const timer = setTimeout(() => finish('limit'), DICTATION_MAX_MS);
  // It takes another language only when it begins anew.
  const unfollow = dictationLanguage.subscribe(() => recogniser.stop());
  function release() {
    clearTimeout(timer);
    unfollow();
    recogniser.onend = null;
  }
  attempt.addEventListener('abort', () => {
    release();
    recogniser.abort();
  });
  desk.listen({ finish, hide: finish }, { note: desk.state.get().note });
  return true;
}
