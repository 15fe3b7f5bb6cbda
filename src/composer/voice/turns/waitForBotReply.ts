import type { EngineState } from '../../../shell/engineState/types';
import { findNewBotReply, findNewOfBot, type ReplyMark } from './botReply';

const LONGEST_WAIT_MS = 180_000;
/** The last message may come just after the news that the bot has finished. */
const SETTLE_MS = 300;
/** It may have finished without a word: it was stopped, or it asks for something with a card. */
const SILENT_END_MS = 2000;

/** The text of the answer, null for an end without one, "late" when the bot is still at work. */
export function waitForBotReply(
  engine: EngineState,
  threadId: string,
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
      if (selection?.threadId !== threadId) return;
      hasWorked ||= busy || findNewOfBot(selectedMessages, mark).length > 0;
      if (busy) return;
      const reply = findNewBotReply(selectedMessages, mark);
      if (reply) settling = setTimeout(() => finish({ text: reply.text }), SETTLE_MS);
      else if (hasWorked) settling = setTimeout(endInSilence, SILENT_END_MS);
    };
    /** On a slow device the answer may still be on its way to the page. */
    const endInSilence = async () => {
      const { selection } = engine.get();
      if (selection?.threadId === threadId) await engine.loadThread(selection.botId, threadId);
      if (isOver) return;
      const { busy, selectedMessages } = engine.get();
      if (busy || findNewBotReply(selectedMessages, mark)) look();
      else finish(null);
    };
    const timer = setTimeout(() => finish('late'), timeoutMs);
    signal.addEventListener('abort', cancel);
    const unsubscribe = engine.subscribe(look);
    look();
  });
}
