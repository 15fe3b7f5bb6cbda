import type { Bot, ModelSelection } from '../../engine/records/types';

/** What is chosen for one thread alone. */
export const ownModelOf = (bot: Bot | undefined, threadId: string): ModelSelection | undefined =>
  bot?.tasks.find((task) => task.threadId === threadId)?.modelSelection;

/** What answers in a thread: its own choice, else that of its bot. */
export const modelOf = (bot: Bot | undefined, threadId: string): ModelSelection | undefined =>
  ownModelOf(bot, threadId) ?? bot?.modelSelection;
