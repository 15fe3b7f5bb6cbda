import type { Bot } from '../../../engine/records/types';
import { isBotBusy } from '../../../shell/engineState/threads/bots';
import type { EyeState } from '../../eye/model/types';

export type BotActivity = Pick<Bot, 'busy' | 'tasks' | 'activity' | 'waitingForTeammates'>;

const delegation = /делег|delegat|specialist|помощник/i;

/** Whether others do the bot's work: the engine says it by a mark, or only in words. */
const hasDelegated = (bot: BotActivity) =>
  bot.waitingForTeammates ||
  bot.tasks.some((task) => task.waitingForTeammates) ||
  delegation.test(bot.activity ?? '');

/** What a bot does right now, as its face shows it. */
export function botMascotState(bot: BotActivity): Exclude<EyeState, 'done'> {
  // The engine says which threads wait; the messages in a bot's record may be older than an answer.
  if (bot.tasks.some((task) => task.waiting && !task.archivedAt)) return 'approval';
  if (hasDelegated(bot)) return 'specialist';
  return isBotBusy(bot) ? 'working' : 'idle';
}
