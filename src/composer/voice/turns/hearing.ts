import { CallProblem } from './CallProblem';

/** What a way to hear one phrase works with. */
export interface Hearing {
  /** Ends with the call. */
  signal: AbortSignal;
  /** The user does not wait for the pause after the phrase. */
  enough: AbortSignal;
  /** From here on nothing is missed. Names who turns it into words, where that is known. */
  onOpen: (listener?: string) => void;
  /** The words so far, where they are known while somebody speaks. */
  onWords: (text: string) => void;
}

/** Finds the words of what was heard. After a failure it can be asked again. */
export type Phrase = (signal: AbortSignal) => Promise<string>;

export const unplugged = (): CallProblem =>
  new CallProblem('Микрофон отключился. Подключите его и повторите.');
