import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { limitsOf } from '../../homes/settings/limits';
import type { Turn } from './turn';

interface Waiting {
  turn: Turn;
  begin: () => void;
}

/** Lets only so many turns of an account work at once. The others wait, and nothing is refused. */
export class Places {
  private readonly working = new Set<Turn>();
  private waiting: Waiting[] = [];

  /** Resolves when the turn may work. */
  async take(turn: Turn): Promise<void> {
    if (this.hasRoom(turn.w)) {
      this.working.add(turn);
      return;
    }
    const { maxRunningTurns: count } = limitsOf(turn.w);
    const text = 'Others are at work ({count}). I begin as soon as one of them has finished.';
    turn.draft.think(phrase(turn.w, text, { count }));
    await turn.until(new Promise<void>((begin) => this.waiting.push({ turn, begin })));
  }

  leave(turn: Turn): void {
    this.working.delete(turn);
    this.waiting = this.waiting.filter((one) => one.turn !== turn);
    this.fill(turn.w);
  }

  /** Gives free places to those who have waited longest. */
  fill(w: Workspace): void {
    while (this.hasRoom(w)) {
      const next = this.waiting.find(({ turn }) => turn.w.accountId === w.accountId);
      if (!next) return;
      this.waiting = this.waiting.filter((one) => one !== next);
      this.working.add(next.turn);
      next.begin();
    }
  }

  /** Whoever waits for a teammate leaves the place to that one. */
  private hasRoom(w: Workspace): boolean {
    const working = [...this.working].filter(
      (turn) => turn.w.accountId === w.accountId && !turn.isWaitingForTeammates,
    );
    return working.length < limitsOf(w).maxRunningTurns;
  }
}
