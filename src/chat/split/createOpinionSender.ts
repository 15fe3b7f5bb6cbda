import { newId } from '../../engine/client/requestCore';
import { sendMessage } from '../../engine/endpoints/sendMessage';
import { createThread } from '../../engine/endpoints/threads';
import type { Bot } from '../../engine/records/types';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineState } from '../../shell/engineState/types';
import type { SplitTarget } from './splitTargets';

/**
 * Sends a question to other bots, each in a new thread. A retry after a failure uses the same
 * thread and send id, so that no bot gets the question twice.
 */
export function createOpinionSender({ api, mergeThreadSeq70 }: EngineState, question: string) {
  const threads = new Map<string, string>();
  const sendIds = new Map<string, string>();

  async function openThread(bot: Bot, title: string): Promise<string> {
    const threadId =
      threads.get(bot.id) ?? (await createThread(api, bot.id, title).catch(() => null));
    if (threadId) threads.set(bot.id, threadId);
    return threadId ?? getMainThreadId(bot);
  }

  return async function sendQuestion(bot: Bot, title: string): Promise<SplitTarget> {
    const threadId = await openThread(bot, title);
    const sendId = sendIds.get(threadId) ?? newId();
    sendIds.set(threadId, sendId);
    const { message } = await sendMessage(api, bot.id, threadId, question, sendId);
    if (message) mergeThreadSeq70(threadId, [message]);
    return { botId: bot.id, threadId };
  };
}
