import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { getLimits } from '../../workspaces/settings/limits';
import type { Turn } from './turn';

interface WaitingTurn {
  turn: Turn;
  start: () => void;
}

/** Limits how many turns of an account run at the same time. Further turns wait in a queue. */
export class TurnSlots {
  private readonly working = new Set<Turn>();
  private waiting: WaitingTurn[] = [];

  /** Resolves when the turn may start. */
  async acquire(turn: Turn): Promise<void> {
    if (this.hasFreeSlot(turn.w)) {
      this.working.add(turn);
      return;
    }
    const { maxRunningTurns: count } = getLimits(turn.w);
    const text =
      "Others are working right now ({count}). I'll start as soon as one of them has finished.";
    turn.draft.think(translate(turn.w, text, { count }));
    await turn.until(new Promise<void>((begin) => this.waiting.push({ turn, start: begin })));
  }

  release(turn: Turn): void {
    this.working.delete(turn);
    this.waiting = this.waiting.filter((one) => one.turn !== turn);
    this.assignFree(turn.w);
  }

  /** Assigns free slots to the turns that have waited longest. */
  assignFree(w: Workspace): void {
    while (this.hasFreeSlot(w)) {
      const next = this.waiting.find(({ turn }) => turn.w.accountId === w.accountId);
      if (!next) return;
      this.waiting = this.waiting.filter((one) => one !== next);
      this.working.add(next.turn);
      next.start();
    }
  }

  /**
   * A turn that waits for another bot does not occupy a slot. Otherwise both could wait for each
   * other.
   */
  private hasFreeSlot(w: Workspace): boolean {
    const working = [...this.working].filter(
      (turn) => turn.w.accountId === w.accountId && !turn.isWaitingForTeammates,
    );
    return working.length < getLimits(w).maxRunningTurns;
  }
}
