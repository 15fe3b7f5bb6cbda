import { repeat } from '../base/repeat';
import type { Engine } from '../context';
import { findLoan, requireActiveLoan } from './loan';
import { createLoanStop } from './loanErrors';
import { SharingError } from './sharingErrors';

const CHECK_INTERVAL = 1000;

export function stopEndedLoans({ turns }: Pick<Engine, 'turns'>): void {
  for (const turn of turns.list()) {
    const loan = findLoan(turn.w, turn.botId);
    try {
      if (loan) requireActiveLoan(loan);
    } catch (error) {
      if (!(error instanceof SharingError)) throw error;
      turn.failNow(createLoanStop(turn.w, error));
    }
  }
}

/**
 * Regularly stops the turns of ended loans, because a guest's time may run out in the middle of
 * an answer.
 */
export const watchLoans = (engine: Engine): NodeJS.Timeout =>
  repeat(CHECK_INTERVAL, () => stopEndedLoans(engine));
