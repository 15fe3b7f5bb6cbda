import { type BotAppearance, botAppearances } from '../../engine/botAppearance';
import type { Bot } from '../../engine/records/types';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type EyeLook, pickDistinctEyeLooks } from './model/looks';
import { resolveEyeLook } from './model/resolveLook';

type Listed = Pick<Bot, 'id' | 'name'>;

// Every face on the page asks at every change of the engine's state, mostly for the same list.
let lastBots: readonly Listed[] = [];
let lastSeeds = '[]';
let lastLooks: readonly EyeLook[] = [];

/** The eye that tells a bot apart from its neighbours in the list of all bots. */
export function listedEyeLook(bots: readonly Listed[], botId: string): EyeLook | undefined {
  if (bots !== lastBots) {
    lastBots = bots;
    const seeds = bots.map(({ id, name }) => id || name);
    // The list is a new one with every message, and the looks are costly.
    if (JSON.stringify(seeds) !== lastSeeds) {
      lastSeeds = JSON.stringify(seeds);
      lastLooks = pickDistinctEyeLooks(seeds, 1);
    }
  }
  return lastLooks[bots.findIndex(({ id }) => id === botId)];
}

/** The eye that a bot wears in the classic interface, the same wherever it is shown. */
export function useEyeLook(bot: Pick<Bot, 'id' | 'color'>): BotAppearance | null {
  const { engine } = useWorkspace();
  const listed = useStore(engine, ({ bots }) => listedEyeLook(bots, bot.id));
  const look = useStore(botAppearances, () => JSON.stringify(resolveEyeLook(bot, listed)));
  return JSON.parse(look);
}
