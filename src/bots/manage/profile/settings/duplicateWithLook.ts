/*
 * Copies a bot on the engine, then stores the original's look and appearance under the id of the
 * copy. Errors from the engine go to the caller.
 */
import { getBotAppearance } from '../../../../engine/botAppearance';
import { duplicateBot } from '../../../../engine/endpoints/bots';
import { EngineError } from '../../../../engine/errors';
import type { Bot } from '../../../../engine/records/types';
import { saveBotAppearance } from '../../../../engine/saveBotAppearance';
import type { EngineState } from '../../../../shell/engineState/types';
import { defaultMascotLook } from '../../../avatar/looks/defaultLook';
import { getMascotLook, saveMascotLook } from '../../../avatar/looks/lookStore';

/**
 * Duplicates a bot with its look. The look must be copied here, because only the device stores
 * it.
 */
export async function duplicateWithLook(engine: EngineState, bot: Bot): Promise<void> {
  // Must finish first, because its answer holds the id that both saves below need.
  const copy = await duplicateBot(engine.api, bot.id);
  if (!copy.id) throw new EngineError('The engine named no copy', 502);
  saveMascotLook(
    copy.id,
    getMascotLook(bot.id) ?? defaultMascotLook(bot.id || bot.name, bot.color),
  );
  const appearance = getBotAppearance(bot.id);
  if (appearance) saveBotAppearance(copy.id, appearance);
  // Waits for the refresh, so the caller continues only after it, with the look already stored.
  await engine.refreshAll();
}
