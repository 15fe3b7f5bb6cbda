import type { LanguageModelUsage } from 'ai';
import { noteUsage } from '../../reach/models/usage';
import type { ModelSelection } from '../../wire';
import { reportUnpriced } from '../runs/reports';
import { needWithinCaps } from './spending';
import { countTokens } from './tokens';
import type { Turn } from './turn';

type Guess = { input: number; output: number };

/** Pays for the requests of a turn. */
export interface Purse {
  /** To be asked before every request, so that a cap is overrun by one of them at most. `input` is how
   * many tokens will be sent. */
  needMoney(choice: ModelSelection, input: number): void | Promise<void>;
  /** Writes down what a request has used, by a guess where its server has not counted. */
  pay(choice: ModelSelection, usage: Partial<LanguageModelUsage>, guess: Guess): void;
  /** The request came to nothing, and nobody counts it. */
  keep(): void;
}

/** One question to a model, and what it says. */
export async function payFor(
  purse: Purse,
  choice: ModelSelection,
  prompt: string,
  ask: () => Promise<{ text: string; usage: LanguageModelUsage }>,
): Promise<string> {
  const input = countTokens(prompt);
  await purse.needMoney(choice, input);
  try {
    const { text, usage } = await ask();
    purse.pay(choice, usage, { input, output: countTokens(text) });
    return text;
  } catch (error) {
    purse.keep();
    throw error;
  }
}

/** What a turn has come of. */
export interface Occasion {
  /** Nobody waits for the answer. */
  isUnattended?: boolean;
  /** The user has just said yes to something, and hears in any case what became of it. */
  isAgreed?: boolean;
  /** The message with the question that the user has just answered. */
  questionId?: string;
}

/** The purse of the home in which the bot speaks. */
export class OwnPurse implements Purse {
  private hasPaid = false;

  constructor(
    private readonly turn: Turn,
    private readonly occasion: Occasion,
  ) {}

  needMoney(): void {
    const { isUnattended = false, isAgreed } = this.occasion;
    if (isAgreed && !this.hasPaid) return;
    needWithinCaps(this.turn, { isUnattended, hasBegun: this.hasPaid });
  }

  pay(choice: ModelSelection, usage: Partial<LanguageModelUsage>, guess: Guess): void {
    this.hasPaid = true;
    const { isUnpriced } = noteUsage(this.turn, choice, usage, guess);
    if (isUnpriced) reportUnpriced(this.turn, choice);
  }

  keep(): void {}
}
