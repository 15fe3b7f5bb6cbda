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

export interface Phrase {
  /** Returns the text of the phrase. It can be called again after an error. */
  transcribe(signal: AbortSignal): Promise<string>;
  /** Absent if the browser has recognised the phrase itself. */
  recording?: Blob;
}

export const createMicDisconnectedError = (): CallError =>
  new CallError('Микрофон отключился. Подключите его и повторите.');
