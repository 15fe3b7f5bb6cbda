import { repeat } from '../base/repeat';
import type { Turn } from '../bot/turn/turn';
import type { Engine } from '../context';
import { guardRow } from '../workspaces/threads/guardRow';
import { findLoan, requireActiveLoan } from './loan';
import { createLoanStop } from './loanErrors';
import { SharingError } from './sharingErrors';

const CHECK_INTERVAL = 1000;

function stopIfEnded(turn: Turn): void {
  const loan = findLoan(turn.w, turn.botId);
  try {
    if (loan) requireActiveLoan(loan);
  } catch (error) {
    if (!(error instanceof SharingError)) throw error;
    turn.failNow(createLoanStop(turn.w, error));
  }
}

export function stopEndedLoans(engine: Engine): void {
  for (const turn of engine.turns.list()) {
    guardRow(
      engine,
      turn.w,
      () => stopIfEnded(turn),
      () => turn.stop(),
    );
  }
}

/**
 * Regularly stops the turns of ended loans, because a guest's time may run out in the middle of
 * an answer.
 */
export const watchLoans = (engine: Engine): NodeJS.Timeout =>
  repeat(CHECK_INTERVAL, () => stopEndedLoans(engine));
