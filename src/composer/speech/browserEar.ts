import { uiLocale } from '../../i18n/translate';
import { dictationLanguage, dictationLocale } from './languages';
import { getMicStream, stopStream } from './micCapture';

interface Recogniser {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  onaudiostart: (() => void) | null;
  onresult: ((event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  stop(): void;
  abort(): void;
}

function findRecogniser(): (new () => Recogniser) | undefined {
  const page = window as unknown as Record<string, (new () => Recogniser) | undefined>;
  return page.SpeechRecognition ?? page.webkitSpeechRecognition;
}

/** It says so in every pause. */
const harmless = ['no-speech', 'aborted'];

/** Recognisers also say so when the page has the microphone, and only they do not get it. */
const refusals = ['not-allowed', 'audio-capture'];

const isMicRefused = (): Promise<boolean> =>
  getMicStream().then(
    ({ stream }) => {
      stopStream(stream);
      return false;
    },
    () => true,
  );

/** Why the browser hears nothing: it has no microphone, or nobody behind its recogniser. */
export type EarProblem = 'refused' | 'deaf' | null;

async function explain(code: string): Promise<EarProblem> {
  if (!code) return null;
  return refusals.includes(code) && (await isMicRefused()) ? 'refused' : 'deaf';
}

/** Phones give a phrase that grows as one result after the other, each with all of it. */
export function joinHeard(pieces: string[]): string {
  const said = pieces.map((piece) => piece.trim());
  const isPartOfNext = (piece: string, i: number) =>
    said[i + 1]?.toLowerCase().startsWith(piece.toLowerCase());
  return said.filter((piece, i) => piece && !isPartOfNext(piece, i)).join(' ');
}

export interface BrowserHearing {
  /** Ends it without any result. */
  signal: AbortSignal;
  /** From here on nothing is missed. Told again when it begins anew, maybe in another language. */
  onOpen: (locale: string) => void;
  onWords: (text: string) => void;
  onEnd: (problem: EarProblem) => void;
}

/** Lets the browser's own recogniser hear until it is stopped. Null where there is none. */
export function openBrowserEar({
  signal,
  onOpen,
  onWords,
  onEnd,
}: BrowserHearing): { stop: () => void } | null {
  const Recogniser = findRecogniser();
  if (!Recogniser) return null;
  const recogniser = new Recogniser();
  recogniser.continuous = true;
  recogniser.interimResults = true;
  /** What was said before the recogniser last began anew. */
  let kept = '';
  let text = '';
  let failure = '';
  let isOpen = false;
  let isOver = false;

  function begin(): boolean {
    isOpen = false;
    recogniser.lang = dictationLocale(dictationLanguage.get(), uiLocale());
    try {
      recogniser.start();
      return true;
    } catch {
      return false;
    }
  }
  const open = () => {
    if (!isOpen && !isOver) onOpen(recogniser.lang);
    isOpen = true;
  };
  recogniser.onaudiostart = open;
  recogniser.onresult = ({ results }) => {
    open();
    const said = Array.from(results, (result) => result[0]?.transcript ?? '');
    text = [kept, joinHeard(said)].filter(Boolean).join(' ');
    onWords(text);
  };
  recogniser.onerror = ({ error }) => {
    if (!harmless.includes(error)) failure = error;
  };
  // Browsers end it in a long pause, while the user only thinks.
  recogniser.onend = async () => {
    kept = text;
    if (!isOver && !failure && begin()) return;
    release();
    const problem = await explain(failure);
    if (!signal.aborted) onEnd(problem);
  };
  if (!begin()) return null;

  // It takes another language only when it begins anew.
  const unfollow = dictationLanguage.subscribe(() => recogniser.stop());
  const cancel = () => {
    release();
    recogniser.abort();
  };
  signal.addEventListener('abort', cancel);
  function release() {
    unfollow();
    signal.removeEventListener('abort', cancel);
    recogniser.onaudiostart = null;
    recogniser.onend = null;
  }
  return {
    stop() {
      isOver = true;
      recogniser.stop();
    },
  };
}
