import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { StoppedByCap, TurnAborted } from '../models/turnErrors';
import { type AllowanceObstacle, consumeFreeMessage } from './allowance';

const usedUpTexts: Record<Exclude<AllowanceObstacle, 'missing' | 'paused'>, string> = {
  anonymous:
    'The free messages are used up, so I have not begun. Sign in for more, or choose a model of your own.',
  complete:
    'The free messages are used up, so I have not begun. I can go on with a model of your own.',
  today:
    'The free messages of today are used up, so I have not begun. I can go on tomorrow, or with a model of your own.',
};

const unavailableTexts: Record<'missing' | 'paused', string> = {
  missing: 'Its model is not connected any more. Choose another one.',
  paused: 'The free messages have a pause. Models of your own go on.',
};

/** Uses one free message. Throws if there is none left. */
export function requireFreeMessage(w: Workspace): void {
  const obstacle = consumeFreeMessage(w);
  if (!obstacle) return;
  if (obstacle === 'missing' || obstacle === 'paused')
    throw new TurnAborted(unavailableTexts[obstacle]);
  throw new StoppedByCap(translate(w, usedUpTexts[obstacle]));
}
