import { type BotAppearance, botAppearances } from '../../engine/botAppearance';
import type { Bot } from '../../engine/records/types';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type EyeLook, pickDistinctEyeLooks } from './model/eyeLooks';
import { resolveEyeLook } from './model/resolveEyeLook';

type ListedBot = Pick<Bot, 'id' | 'name'>;

// Caches the eyes for the last list of bots, because every avatar requests them after each change
// of the engine's state.
let lastBots: readonly ListedBot[] = [];
let lastSeeds = '[]';
let lastLooks: readonly EyeLook[] = [];

/** Returns the eye that distinguishes a bot from its neighbours in the bot list. */
export function getListedEyeLook(bots: readonly ListedBot[], botId: string): EyeLook | undefined {
  if (bots !== lastBots) {
    lastBots = bots;
    const seeds = bots.map(({ id, name }) => id || name);
    // The list is a new array after every message, but the eyes depend only on the ids. Selecting
    // them is expensive.
    if (JSON.stringify(seeds) !== lastSeeds) {
      lastSeeds = JSON.stringify(seeds);
      lastLooks = pickDistinctEyeLooks(seeds, 1);
    }
  }
  return lastLooks[bots.findIndex(({ id }) => id === botId)];
}

export function useEyeLook(bot: Pick<Bot, 'id' | 'color'>): BotAppearance | null {
  const { engine } = useWorkspace();
  const listedLook = useStore(engine, ({ bots }) => getListedEyeLook(bots, bot.id));
  const look = useStore(botAppearances, () => JSON.stringify(resolveEyeLook(bot, listedLook)));
  return JSON.parse(look);
}
