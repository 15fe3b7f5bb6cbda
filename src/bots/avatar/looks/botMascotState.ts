import type { Bot } from '../../../engine/records/types';
import { isBotBusy } from '../../../shell/engineState/threads/bots';
import type { EyeState } from '../../eye/model/types';

export type BotActivity = Pick<Bot, 'busy' | 'tasks' | 'activity' | 'waitingForTeammates'>;

const delegationPattern = /делег|delegat|specialist|помощник/i;

/** True while the bot waits for other bots. Some engines report that only in the activity text. */
const hasDelegated = (bot: BotActivity) =>
  bot.waitingForTeammates ||
  bot.tasks.some((task) => task.waitingForTeammates) ||
  delegationPattern.test(bot.activity ?? '');

export function botMascotState(bot: BotActivity): Exclude<EyeState, 'done'> {
  // Uses the `waiting` flag of the threads, because the messages in the bot's record may be
  // outdated.
  if (bot.tasks.some((task) => task.waiting && !task.archivedAt)) return 'approval';
  if (hasDelegated(bot)) return 'specialist';
  return isBotBusy(bot) ? 'working' : 'idle';
}
