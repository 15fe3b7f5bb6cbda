/*
 * Guards a turn that would run on the free model. It takes one message from the allowance and
 * returns quietly if that worked; otherwise it throws, and the kind of error tells a used-up limit
 * from a model that is unavailable.
 */
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { StoppedByCap, TurnAborted } from '../models/turnErrors';
import { type AllowanceProblem, consumeFreeMessage } from './allowance';

/**
 * The Record type makes the compiler demand a text here when a new AllowanceProblem is added,
 * unless it is excluded by name.
 */
const usedUpTexts: Record<Exclude<AllowanceProblem, 'missing' | 'paused'>, string> = {
  anonymous:
    "The free messages are used up, so I haven't started. Sign in for more, or choose your own model.",
  complete:
    "The free messages are used up, so I haven't started. I can continue with your own model.",
  today:
    "Today's free messages are used up, so I haven't started. I can continue tomorrow, or with your own model.",
};

const unavailableTexts: Record<'missing' | 'paused', string> = {
  missing: 'Its model is no longer connected. Choose another one.',
  paused: 'Free messages are paused. Your own models keep working.',
};

/** Uses one free message. Throws if there is none left. */
export function requireFreeMessage(w: Workspace): void {
  const obstacle = consumeFreeMessage(w);
  if (!obstacle) return;
  if (obstacle === 'missing' || obstacle === 'paused')
    throw new TurnAborted(unavailableTexts[obstacle]);
  throw new StoppedByCap(translate(w, usedUpTexts[obstacle]));
}
