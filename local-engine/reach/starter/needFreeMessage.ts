/*
 * Takes one free message for a turn, or throws the sentence that tells why there is none. A quiet
 * return means that takeMessage has already counted the message, so a second call for the same
 * turn would use up another.
 */
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { BrokeOff, StoppedByCap } from '../models/brokeOff';
import { type Obstacle, takeMessage } from './allowance';

const usedUp: Record<Exclude<Obstacle, 'missing' | 'paused'>, string> = {
  anonymous:
    'The free messages are used up, so I have not begun. Sign in for more, or choose a model of your own.',
  complete:
    'The free messages are used up, so I have not begun. I can go on with a model of your own.',
  today:
    'The free messages of today are used up, so I have not begun. I can go on tomorrow, or with a model of your own.',
};

const away: Record<'missing' | 'paused', string> = {
  missing: 'Its model is not connected any more. Choose another one.',
  paused: 'The free messages have a pause. Models of your own go on.',
};

/** Ends a turn for which there is no free message left. */
export function needFreeMessage(w: Workspace): void {
  const obstacle = takeMessage(w);
  if (!obstacle) return;
  // These two are found before any counting: there is no allowance, or it is on pause, whatever is
  // left of it.
  if (obstacle === 'missing' || obstacle === 'paused') throw new BrokeOff(away[obstacle]);
  throw new StoppedByCap(phrase(w, usedUp[obstacle]));
}
