import type { LanguageModelUsage } from 'ai';
import { recordUsage } from '../../integrations/models/modelUsage';
import type { ModelSelection } from '../../wire';
import { reportUnpriced } from '../routineRuns/reportModelProblems';
import { requireWithinCaps } from './requireWithinCaps';
import { countTokens } from './tokens';
import type { Turn } from './turn';

type TokenEstimate = { input: number; output: number };

/** Pays for the model requests of a turn. */
export interface TurnBudget {
  /**
   * Throws if a spending cap is reached. Call it before every request, so that a cap is exceeded
   * by one request at most. `input` is the number of tokens to send.
   */
  requireBudget(choice: ModelSelection, input: number): void | Promise<void>;
  /** Records the usage of a request. The estimate counts if the server reports no token count. */
  charge(choice: ModelSelection, usage: Partial<LanguageModelUsage>, guess: TokenEstimate): void;
  /** Releases the amount that was reserved for a request, because it failed and costs nothing. */
  release(): void;
}

/** Sends a single prompt to a model and charges the budget for it. */
export async function generateWithBudget(
  budget: TurnBudget,
  choice: ModelSelection,
  prompt: string,
  generate: () => Promise<{ text: string; usage: LanguageModelUsage }>,
): Promise<string> {
  const input = countTokens(prompt);
  await budget.requireBudget(choice, input);
  try {
    const { text, usage } = await generate();
    budget.charge(choice, usage, { input, output: countTokens(text) });
    return text;
  } catch (error) {
    budget.release();
    throw error;
  }
}

/** What has started a turn. */
export interface TurnCause {
  /** The turn was started by a routine or an event, so no user waits for its answer. */
  isUnattended?: boolean;
  /**
   * The user has just approved an action. The first request is then always allowed, so that the
   * user learns the result.
   */
  isAgreed?: boolean;
  /** The message with the question that the user has just answered. */
  questionId?: string;
}

/** Charges the workspace in which the turn runs. */
export class WorkspaceBudget implements TurnBudget {
  private hasCharged = false;

  constructor(
    private readonly turn: Turn,
    private readonly cause: TurnCause,
  ) {}

  requireBudget(): void {
    const { isUnattended = false, isAgreed } = this.cause;
    if (isAgreed && !this.hasCharged) return;
    requireWithinCaps(this.turn, { isUnattended, hasStarted: this.hasCharged });
  }

  charge(choice: ModelSelection, usage: Partial<LanguageModelUsage>, guess: TokenEstimate): void {
    this.hasCharged = true;
    const { isUnpriced } = recordUsage(this.turn, choice, usage, guess);
    if (isUnpriced) reportUnpriced(this.turn, choice);
  }

  release(): void {}
}
