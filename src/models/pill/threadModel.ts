import type { Bot, ModelSelection } from '../../engine/records/types';

/** Returns the model that is set for this thread only. */
export const getThreadModel = (
  bot: Bot | undefined,
  threadId: string,
): ModelSelection | undefined =>
  bot?.tasks.find((task) => task.threadId === threadId)?.modelSelection;

/** Returns the model that answers in a thread: its own, or else the bot's. */
export const getEffectiveModel = (
  bot: Bot | undefined,
  threadId: string,
): ModelSelection | undefined => getThreadModel(bot, threadId) ?? bot?.modelSelection;
