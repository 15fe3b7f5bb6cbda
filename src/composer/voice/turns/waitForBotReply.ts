import { getThread } from '../../../engine/endpoints/conversation';
import { getThreadMetadata } from '../../../engine/endpoints/threads';
import type { EngineState, Selection } from '../../../shell/engineState/types';
import { findNewBotReply, findNewOfBot, type ReplyMark } from './botReply';

const LONGEST_WAIT_MS = 180_000;
/** The last message may come just after the news that the bot has finished. */
const SETTLE_MS = 300;
/** It may have finished without a word: it was stopped, or it asks for something with a card. */
const SILENT_END_MS = 2000;

/** What the engine itself knows: on a slow device the news of it may still be on their way. */
async function askEngine(
  { api }: EngineState,
  { botId, threadId }: Selection,
  mark: ReplyMark,
): Promise<{ isWorking: boolean; text?: string | undefined }> {
  const thread = await getThreadMetadata(api, botId, threadId);
  const { messages } = await getThread(api, threadId);
  return { isWorking: thread?.busy === true, text: findNewBotReply(messages, mark)?.text };
}

/** The text of the answer, null for an end without one, "late" when the bot is still at work. */
export function waitForBotReply(
  engine: EngineState,
  target: Selection,
  mark: ReplyMark,
  signal: AbortSignal,
  timeoutMs = LONGEST_WAIT_MS,
): Promise<{ text: string } | 'late' | null> {
  return new Promise((resolve) => {
    let hasWorked = false;
    let isOver = false;
    let settling: ReturnType<typeof setTimeout> | undefined;
    const finish = (reply: { text: string } | 'late' | null) => {
      isOver = true;
      unsubscribe();
      clearTimeout(settling);
      clearTimeout(timer);
      signal.removeEventListener('abort', cancel);
      resolve(reply);
    };
    const cancel = () => finish(null);
    const look = () => {
      clearTimeout(settling);
      const { selection, selectedMessages, busy } = engine.get();
      if (selection?.threadId !== target.threadId) return;
      hasWorked ||= busy || findNewOfBot(selectedMessages, mark).length > 0;
      if (busy) return;
      const reply = findNewBotReply(selectedMessages, mark);
      if (reply) settling = setTimeout(() => finish({ text: reply.text }), SETTLE_MS);
      else if (hasWorked) settling = setTimeout(endInSilence, SILENT_END_MS);
    };
    /** Who listens again too early hears the answer, and sends it. */
    const endInSilence = async () => {
      const news = await askEngine(engine, target, mark).catch(() => null);
      // At work again, it ends once more.
      if (isOver || engine.get().busy) return;
      clearTimeout(settling);
      if (!news || news.isWorking) settling = setTimeout(endInSilence, SILENT_END_MS);
      else finish(news.text ? { text: news.text } : null);
    };
    const timer = setTimeout(() => finish('late'), timeoutMs);
    signal.addEventListener('abort', cancel);
    const unsubscribe = engine.subscribe(look);
    look();
  });
}
