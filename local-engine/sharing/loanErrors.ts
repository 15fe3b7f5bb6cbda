import { translate } from '../base/texts/language';
import type { Workspace } from '../context';
import { StoppedByCap } from '../integrations/models/turnErrors';
import { SharingError, sharingErrorTexts } from './sharingErrors';

/** Returns the error that ends a turn of a lent bot and shows the reason in the chat. */
export function createLoanStop(w: Workspace, { code, chatText }: SharingError): StoppedByCap {
  const text = chatText ?? sharingErrorTexts[code][1];
  return new StoppedByCap(translate(w, text), code, { text });
}

/** Runs `work` for a turn. If the loan does not allow it, the turn ends with the reason. */
export function withLoanErrors<Result>(w: Workspace, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    throw error instanceof SharingError ? createLoanStop(w, error) : error;
  }
}
