import { CallError } from './CallError';

export interface ListenOptions {
  /** Aborted when the call ends. */
  signal: AbortSignal;
  /** Aborted when the user ends the phrase without waiting for silence. */
  phraseEndSignal: AbortSignal;
  /** Called when the recording starts, with the name of the speech service if it is known. */
  onStart: (listener?: string) => void;
  /** Called with the text so far, if the service transcribes during the recording. */
  onTranscript: (text: string) => void;
}

/** Transcribes a recorded phrase. It can be called again after an error. */
export type TranscribePhrase = (signal: AbortSignal) => Promise<string>;

export const createMicDisconnectedError = (): CallError =>
  new CallError('Микрофон отключился. Подключите его и повторите.');
