/*
 * Ends a turn by throwing once a spending cap stops it, with a sentence for the user as the
 * error's message. The cap that was found picks the sentence by its scope and period, and its
 * limit and reset time fill the gaps. Nothing is remembered between calls, so a cap reached later
 * in a turn is noticed only when the check runs again.
 */
import type { UsageCap } from '../../../src/engine/records/providerTypes';
import { localeOf, phrase, sayTime, type TextValues } from '../../base/words/language';
import type { Workspace } from '../../context';
import { StoppedByCap } from '../../reach/models/brokeOff';
import { findStoppingCap } from '../../reach/models/spendCaps';
import type { Turn } from './turn';

/**
 * The keys must match the scope and period of a cap, which index this table directly, and {limit}
 * and {time} must match the keys that sayCap returns.
 */
const reasons = {
  server: {
    day: 'All of Tolva has used up its {limit} for today, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
    month:
      'All of Tolva has used up its {limit} for this month, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
  },
  bot: {
    day: 'I have used up my {limit} for today, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
    month:
      'I have used up my {limit} for this month, so I have not begun. I can go on from {time}, or as soon as you raise the cap.',
  },
};

const reasonsOnTheWay = {
  server: {
    day: 'All of Tolva has used up its {limit} for today, so I stop here. I can go on from {time}, or as soon as you raise the cap.',
    month:
      'All of Tolva has used up its {limit} for this month, so I stop here. I can go on from {time}, or as soon as you raise the cap.',
  },
  bot: {
    day: 'I have used up my {limit} for today, so I stop here. I can go on from {time}, or as soon as you raise the cap.',
    month:
      'I have used up my {limit} for this month, so I stop here. I can go on from {time}, or as soon as you raise the cap.',
  },
};

/** What a cap allows, and until when. */
export function sayCap(w: Workspace, { unit, limit, resetsAt }: UsageCap): TextValues {
  const locale = localeOf(w);
  // Any unit but usd is told as tokens: in US English, a limit of 5 usd reads $5.00, and 200000
  // tokens reads 200,000 tokens.
  const amount =
    unit === 'usd'
      ? limit.toLocaleString(locale, { style: 'currency', currency: 'USD' })
      : phrase(w, '{count} tokens', { count: limit.toLocaleString(locale) });
  return { limit: amount, time: sayTime(w, resetsAt) };
}

interface Spending {
  /** Nobody waits for the answer. */
  isUnattended: boolean;
  /** A model was asked already in this turn. */
  hasBegun: boolean;
}

/** Ends a turn that would spend more than its user wants. */
export function needWithinCaps({ w, botId }: Turn, { isUnattended, hasBegun }: Spending): void {
  // Whether the turn is unattended matters only for finding the cap; hasBegun changes only the
  // wording.
  const cap = findStoppingCap(w, botId, isUnattended);
  if (!cap) return;
  const texts = hasBegun ? reasonsOnTheWay : reasons;
  throw new StoppedByCap(phrase(w, texts[cap.scope][cap.period], sayCap(w, cap)));
}
