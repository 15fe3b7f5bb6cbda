import { PRACTICE_ID } from '../../engine/records/practiceId';
import { isSharedBot } from '../../engine/sharedBots';
import type { EngineValues } from '../../shell/engineState/types';

/** The user's own bots practise, as they do until the first model of the user's own is there. */
export const onlyPractises = ({
  bots,
  selectedBot,
}: Pick<EngineValues, 'bots' | 'selectedBot'>): boolean =>
  selectedBot !== null &&
  !isSharedBot(selectedBot) &&
  bots.every((bot) => isSharedBot(bot) || bot.modelSelection?.instanceId === PRACTICE_ID);
