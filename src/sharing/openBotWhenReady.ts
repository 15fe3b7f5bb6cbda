import { getMainThreadId } from '../shell/engineState/threads/bots';
import type { EngineState } from '../shell/engineState/types';

const TIMEOUT_MS = 15_000;
const RETRY_DELAY_MS = 1500;

/** Opens a new bot as soon as the bot list contains it. Resolves to false after a timeout. */
export async function openBotWhenReady(engine: EngineState, botId: string): Promise<boolean> {
  const deadline = Date.now() + TIMEOUT_MS;
  while (Date.now() < deadline) {
    await engine.refreshBots().catch(() => {});
    const bot = engine.get().bots.find(({ id }) => id === botId);
    if (bot) {
      engine.selectThread(bot.id, getMainThreadId(bot));
      return true;
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
  }
  return false;
}
