import { hasOwnReaction } from '../../../../engine/endpoints/reactions';
import type { Reaction } from '../../../../engine/records/types';

const isOwn = (reaction: Reaction) => hasOwnReaction([reaction], reaction.emoji);

/** What a message shows while the engine stores the user's reaction: one for each person. */
export function withOwnReaction(reactions: Reaction[], emoji: string, isOn: boolean): Reaction[] {
  const rest = reactions.filter((one) => !isOwn(one) || (!isOn && one.emoji !== emoji));
  return isOn ? [...rest, { emoji, by: 'user' }] : rest;
}
