import { type EyeLook, pickDistinctEyeLooks } from '../../../bots';
import type { Bot } from '../../../engine/records/types';

export type BotLooks = ReadonlyMap<string, EyeLook>;

const seedOf = ({ id, name }: Pick<Bot, 'id' | 'name'>) => id || name;

let lastSeeds = '[]';
let lastLooks: BotLooks = new Map();

/** The eyes of all bots, each told apart from its neighbour. Costly, so kept until the list changes. */
export function lookAtBots(bots: Pick<Bot, 'id' | 'name'>[]): BotLooks {
  const seeds = bots.map(seedOf);
  const text = JSON.stringify(seeds);
  if (text !== lastSeeds) {
    const looks = pickDistinctEyeLooks(seeds, 1);
    lastSeeds = text;
    lastLooks = new Map(
      bots.flatMap(({ id }, place) => (looks[place] ? [[id, looks[place]]] : [])),
    );
  }
  return lastLooks;
}
