import { hasOwnReaction } from '../../../../engine/endpoints/reactions';
import type { Reaction } from '../../../../engine/records/types';

const isOwn = (reaction: Reaction) => hasOwnReaction([reaction], reaction.emoji);

/**
 * Returns the reactions with the user's own one added or removed. Each user has one reaction at
 * most.
 */
export function withOwnReaction(reactions: Reaction[], emoji: string, isOn: boolean): Reaction[] {
  const rest = reactions.filter((one) => !isOwn(one) || (!isOn && one.emoji !== emoji));
  return isOn ? [...rest, { emoji, by: 'user' }] : rest;
}
