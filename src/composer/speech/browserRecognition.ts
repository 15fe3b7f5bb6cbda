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

/** Browsers report these errors in every pause. */
const ignoredErrors = ['no-speech', 'aborted'];

/**
 * These errors do not always mean that the user has refused the microphone. Browsers also report
 * them if only the speech recognition may not use it.
 */
const microphoneErrors = ['not-allowed', 'audio-capture'];

const isMicRefused = (): Promise<boolean> =>
  getMicStream().then(
    ({ stream }) => {
      stopStream(stream);
      return false;
    },
    () => true,
  );

/**
 * Why the browser recognises nothing: `refused` means no access to the microphone, `deaf` means
 * that its recognition service does not work.
 */
export type RecognitionProblem = 'refused' | 'deaf' | null;

async function findProblem(code: string): Promise<RecognitionProblem> {
  if (!code) return null;
  return microphoneErrors.includes(code) && (await isMicRefused()) ? 'refused' : 'deaf';
}

/**
 * Phones return a growing phrase as several results, each of which contains the previous one.
 * Only the last one is kept.
 */
export function joinTranscripts(pieces: string[]): string {
  const trimmed = pieces.map((piece) => piece.trim());
  const isPartOfNext = (piece: string, i: number) =>
    trimmed[i + 1]?.toLowerCase().startsWith(piece.toLowerCase());
  return trimmed.filter((piece, i) => piece && !isPartOfNext(piece, i)).join(' ');
}

export interface BrowserRecognitionOptions {
  /** Cancels the recognition without a result. */
  signal: AbortSignal;
  /**
   * Called when the recording starts, and again after each restart, possibly with another locale.
   */
  onStart: (locale: string) => void;
  onTranscript: (text: string) => void;
  onEnd: (problem: RecognitionProblem) => void;
}

/**
 * Runs the speech recognition of the browser until `stop` is called. Returns null if the browser
 * has none.
 */
export function startBrowserRecognition({
  signal,
  onStart,
  onTranscript,
  onEnd,
}: BrowserRecognitionOptions): { stop: () => void } | null {
  const Recogniser = findRecogniser();
  if (!Recogniser) return null;
  const recogniser = new Recogniser();
  recogniser.continuous = true;
  recogniser.interimResults = true;
  /** The text from before the last restart. */
  let earlierText = '';
  let text = '';
  let failure = '';
  let isRecording = false;
  let isStopped = false;

  function startRecogniser(): boolean {
    isRecording = false;
    recogniser.lang = dictationLocale(dictationLanguage.get(), uiLocale());
    try {
      recogniser.start();
      return true;
    } catch {
      return false;
    }
  }
  const reportStart = () => {
    if (!isRecording && !isStopped) onStart(recogniser.lang);
    isRecording = true;
  };
  recogniser.onaudiostart = reportStart;
  recogniser.onresult = ({ results }) => {
    reportStart();
    const transcripts = Array.from(results, (result) => result[0]?.transcript ?? '');
    text = [earlierText, joinTranscripts(transcripts)].filter(Boolean).join(' ');
    onTranscript(text);
  };
  recogniser.onerror = ({ error }) => {
    if (!ignoredErrors.includes(error)) failure = error;
  };
  // Browsers end the recognition after a long pause. It restarts until it is stopped.
  recogniser.onend = async () => {
    earlierText = text;
    if (!isStopped && !failure && startRecogniser()) return;
    release();
    const problem = await findProblem(failure);
    if (!signal.aborted) onEnd(problem);
  };
  if (!startRecogniser()) return null;

  // A new language takes effect only after a restart, which `onend` does.
  const unsubscribe = dictationLanguage.subscribe(() => recogniser.stop());
  const cancel = () => {
    release();
    recogniser.abort();
  };
  signal.addEventListener('abort', cancel);
  function release() {
    unsubscribe();
    signal.removeEventListener('abort', cancel);
    recogniser.onaudiostart = null;
    recogniser.onend = null;
  }
  return {
    stop() {
      isStopped = true;
      recogniser.stop();
    },
  };
}
