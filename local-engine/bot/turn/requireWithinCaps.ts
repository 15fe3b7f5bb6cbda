/*
 * Ends a turn with an explanation when a spending cap blocks it. The blocking cap decides the
 * sentence by its scope and period, and the state of the turn decides whether it says that work
 * has not started or stops here. The limit and the reset time are filled in after translation into
 * the user's language.
 */
import type { UsageCap } from '../../../src/engine/records/providerTypes';
import { formatTime, localeOf, type TextValues, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { findBlockingCap } from '../../integrations/models/spendCaps';
import { StoppedByCap } from '../../integrations/models/turnErrors';
import type { Turn } from './turn';

/**
 * The keys are the values of `scope` and `period` of a cap, which pick the sentence directly. A
 * new scope or period needs an entry here and in `midTurnTexts`.
 */
const startTexts = {
  server: {
    day: "All of Tolva has used up its {limit} for today, so I haven't started. I can continue from {time}, or as soon as you raise the cap.",
    month:
      "All of Tolva has used up its {limit} for this month, so I haven't started. I can continue from {time}, or as soon as you raise the cap.",
  },
  bot: {
    day: "I have used up my {limit} for today, so I haven't started. I can continue from {time}, or as soon as you raise the cap.",
    month:
      "I have used up my {limit} for this month, so I haven't started. I can continue from {time}, or as soon as you raise the cap.",
  },
};

const midTurnTexts = {
  server: {
    day: "All of Tolva has used up its {limit} for today, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.",
    month:
      "All of Tolva has used up its {limit} for this month, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.",
  },
  bot: {
    day: "I have used up my {limit} for today, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.",
    month:
      "I have used up my {limit} for this month, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.",
  },
};

/** Formats the limit of a cap and the time at which it resets. */
export function formatCap(w: Workspace, { unit, limit, resetsAt }: UsageCap): TextValues {
  const locale = localeOf(w);
  // In American English, 5 dollars become "$5.00" and 1000 tokens become "1,000 tokens".
  const amount =
    unit === 'usd'
      ? limit.toLocaleString(locale, { style: 'currency', currency: 'USD' })
      : translate(w, '{count} tokens', { count: limit.toLocaleString(locale) });
  return { limit: amount, time: formatTime(w, resetsAt) };
}

interface SpendingContext {
  /** No user waits for the answer. */
  isUnattended: boolean;
  /** A model has already been asked in this turn. */
  hasStarted: boolean;
}

/** Throws if a spending cap is reached. */
export function requireWithinCaps(
  { w, botId }: Turn,
  { isUnattended, hasStarted }: SpendingContext,
): void {
  // Whether someone waits matters, because caps can be set to stop automatic work alone.
  const cap = findBlockingCap(w, botId, isUnattended);
  if (!cap) return;
  const texts = hasStarted ? midTurnTexts : startTexts;
  // Throwing ends the turn from wherever the check is made, with the finished text as its reason.
  throw new StoppedByCap(translate(w, texts[cap.scope][cap.period], formatCap(w, cap)));
}
