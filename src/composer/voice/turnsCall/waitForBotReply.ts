import { getThread } from '../../../engine/endpoints/conversation';
import { getThreadMetadata } from '../../../engine/endpoints/threads';
import type { EngineState, Selection } from '../../../shell/engineState/types';
import { findNewBotMessages, findNewBotReply, type ReplyBaseline } from './botReply';

const MAX_WAIT_MS = 180_000;
/** The last message may arrive shortly after the bot is reported as idle. */
const REPLY_DELAY_MS = 300;
/**
 * The engine is asked for the reply after this time. The bot may have finished without a text,
 * because it was stopped or has shown a card.
 */
const NO_REPLY_DELAY_MS = 2000;

/** Asks the engine directly, because its events may be delayed on a slow device. */
async function fetchReply(
  { api }: EngineState,
  { botId, threadId }: Selection,
  baseline: ReplyBaseline,
): Promise<{ isWorking: boolean; text?: string | undefined }> {
  const thread = await getThreadMetadata(api, botId, threadId);
  const { messages } = await getThread(api, threadId);
  return { isWorking: thread?.busy === true, text: findNewBotReply(messages, baseline)?.text };
}

/**
 * Resolves to the text of the reply, to null if the bot finishes without one, or to "late" if the
 * bot is still working after the timeout.
 */
export function waitForBotReply(
  engine: EngineState,
  target: Selection,
  baseline: ReplyBaseline,
  signal: AbortSignal,
  timeoutMs = MAX_WAIT_MS,
): Promise<{ text: string } | 'late' | null> {
  return new Promise((resolve) => {
    let hasWorked = false;
    let isFinished = false;
    let settleTimer: ReturnType<typeof setTimeout> | undefined;
    const finish = (reply: { text: string } | 'late' | null) => {
      isFinished = true;
      unsubscribe();
      clearTimeout(settleTimer);
      clearTimeout(timer);
      signal.removeEventListener('abort', cancel);
      resolve(reply);
    };
    const cancel = () => finish(null);
    const checkReply = () => {
      clearTimeout(settleTimer);
      const { selection, selectedMessages, busy } = engine.get();
      if (selection?.threadId !== target.threadId) return;
      hasWorked ||= busy || findNewBotMessages(selectedMessages, baseline).length > 0;
      if (busy) return;
      const reply = findNewBotReply(selectedMessages, baseline);
      if (reply) settleTimer = setTimeout(() => finish({ text: reply.text }), REPLY_DELAY_MS);
      else if (hasWorked) settleTimer = setTimeout(finishWithoutReply, NO_REPLY_DELAY_MS);
    };
    /**
     * Asks the engine once more before the call listens again. Otherwise a late reply could be
     * read aloud, recorded by the microphone and sent to the chat.
     */
    const finishWithoutReply = async () => {
      const result = await fetchReply(engine, target, baseline).catch(() => null);
      // The bot has started to work again, so the next event decides whether it has replied.
      if (isFinished || engine.get().busy) return;
      clearTimeout(settleTimer);
      if (!result || result.isWorking)
        settleTimer = setTimeout(finishWithoutReply, NO_REPLY_DELAY_MS);
      else finish(result.text ? { text: result.text } : null);
    };
    const timer = setTimeout(() => finish('late'), timeoutMs);
    signal.addEventListener('abort', cancel);
    const unsubscribe = engine.subscribe(checkReply);
    checkReply();
  });
}
