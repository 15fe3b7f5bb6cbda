import type { LanguageModelUsage } from 'ai';
import { noteUsage } from '../../reach/models/usage';
import type { ModelSelection } from '../../wire';
import { reportUnpriced } from '../runs/reports';
import { needWithinCaps } from './spending';
import type { Turn } from './turn';

export interface Means {
  /** Nobody waits for the answer. */
  isUnattended?: boolean;
  /** The user has just said yes to something, and hears in any case what became of it. */
  isAgreed?: boolean;
}

/** What one turn may spend on its models. */
export class Purse {
  private hasPaid = false;

  constructor(
    private readonly turn: Turn,
    private readonly means: Means,
  ) {}

  /** To be asked before every request, so that a cap is overrun by one of them at most. */
  needMoney(): void {
    const { isUnattended = false, isAgreed } = this.means;
    if (isAgreed && !this.hasPaid) return;
    needWithinCaps(this.turn, { isUnattended, hasBegun: this.hasPaid });
  }

  /** Writes down what a request has used, by a guess where its server has not counted. */
  pay(
    choice: ModelSelection,
    usage: Partial<LanguageModelUsage>,
    guess: { input: number; output: number },
  ): void {
    this.hasPaid = true;
    const { isUnpriced } = noteUsage(this.turn, choice, usage, guess);
    if (isUnpriced) reportUnpriced(this.turn, choice);
  }
}
