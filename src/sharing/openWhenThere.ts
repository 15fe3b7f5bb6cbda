import { getMainThreadId } from '../shell/engineState/threads/bots';
import type { EngineState } from '../shell/engineState/types';

const PATIENCE_MS = 15_000;
const PAUSE_MS = 1500;

/** Opens a bot that has just been added, as soon as the list holds it. Resolves to whether it did. */
export async function openWhenThere(engine: EngineState, botId: string): Promise<boolean> {
  const end = Date.now() + PATIENCE_MS;
  while (Date.now() < end) {
    await engine.refreshBots().catch(() => {});
    const bot = engine.get().bots.find(({ id }) => id === botId);
    if (bot) {
      engine.selectThread(bot.id, getMainThreadId(bot));
      return true;
    }
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
  return false;
}
