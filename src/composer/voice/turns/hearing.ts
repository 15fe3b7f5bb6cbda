import type { EndReason } from '../../speech/micWatch';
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

/** Nobody has spoken until the microphone fell silent. */
export const nothingSaid = (reason: EndReason): CallProblem =>
  new CallProblem(
    reason === 'unplugged'
      ? 'Микрофон отключился. Подключите его и повторите.'
      : 'Две минуты тишины, поэтому микрофон выключен.',
  );
