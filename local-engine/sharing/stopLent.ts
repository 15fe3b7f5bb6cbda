import { phrase } from '../base/words/language';
import type { Workspace } from '../context';
import { StoppedByCap } from '../reach/models/brokeOff';
import { SharingRefusal, sharingTexts } from './refusals';

/** Says in the chat why a lent bot does not begin or go on. */
export function stopLent(w: Workspace, { code, inChat }: SharingRefusal): StoppedByCap {
  const text = inChat ?? sharingTexts[code][1];
  return new StoppedByCap(phrase(w, text), code, { text });
}

/** Lets a turn do something with what is lent; a refusal ends it with its reason. */
export function withinLoan<Result>(w: Workspace, work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    throw error instanceof SharingRefusal ? stopLent(w, error) : error;
  }
}
