import { PRACTICE_ID } from '../../engine/records/practiceId';
import type { EngineValues } from '../../shell/engineState/types';

/** The user's own bots practise, as they do until the first model of the user's own is there. */
export const onlyPractises = ({
  bots,
  selectedBot,
}: Pick<EngineValues, 'bots' | 'selectedBot'>): boolean =>
  selectedBot !== null &&
  !selectedBot.shared &&
  bots.every((bot) => bot.shared || bot.modelSelection?.instanceId === PRACTICE_ID);
