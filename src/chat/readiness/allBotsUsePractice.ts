import { PRACTICE_ID } from '../../engine/records/practiceId';
import { isSharedBot } from '../../engine/sharedBots';
import type { EngineValues } from '../../shell/engineState/types';

/**
 * Returns true if all of the user's own bots run in practice mode, because no model is connected
 * yet.
 */
export const allBotsUsePractice = ({
  bots,
  selectedBot,
}: Pick<EngineValues, 'bots' | 'selectedBot'>): boolean =>
  selectedBot !== null &&
  !isSharedBot(selectedBot) &&
  bots.every((bot) => isSharedBot(bot) || bot.modelSelection?.instanceId === PRACTICE_ID);
