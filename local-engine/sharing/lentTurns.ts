import { repeat } from '../base/repeat';
import type { Engine } from '../context';
import { findLoan, needLent } from './loan';
import { SharingRefusal } from './refusals';
import { stopLent } from './stopLent';

const LOOK_EVERY = 1000;

/** Ends the running answers of bots that are no longer lent. */
export function endLentTurns({ turns }: Pick<Engine, 'turns'>): void {
  for (const turn of turns.all()) {
    const loan = findLoan(turn.w, turn.botId);
    try {
      if (loan) needLent(loan);
    } catch (error) {
      if (!(error instanceof SharingRefusal)) throw error;
      turn.breakNow(stopLent(turn.w, error));
    }
  }
}

/** The time of a guest may run out in the middle of an answer. */
export const watchLentTurns = (engine: Engine): NodeJS.Timeout =>
  repeat(LOOK_EVERY, () => endLentTurns(engine));
