import type { Message, MessagePage } from '../../../engine/records/types';
import { put } from '../maps';
import { mergeLatestPage, mergeMessagesById, trimThreads } from '../messages/messageCache';
import type { EngineCore } from '../types';

type Threads = Pick<EngineCore, 'threadsSeq70' | 'hasEarlierByThread'>;

export function mergeIntoThread(
  { threadsSeq70 }: Pick<EngineCore, 'threadsSeq70'>,
  threadId: string,
  messages: Message[],
): Pick<EngineCore, 'threadsSeq70'> {
  if (messages.length === 0) return { threadsSeq70 };
  const merged = mergeMessagesById(threadsSeq70[threadId] ?? [], messages);
  return { threadsSeq70: put(threadsSeq70, threadId, merged) };
}

/** Merges the latest page of a thread into its cached messages. */
export function cacheLatestPage(
  { threadsSeq70, hasEarlierByThread }: Threads,
  threadId: string,
  page: Pick<MessagePage, 'messages' | 'hasMore'>,
  mayHaveGap = false,
): Threads {
  const cached = {
    messages: threadsSeq70[threadId] ?? [],
    hasEarlier: hasEarlierByThread[threadId] ?? false,
  };
  const { messages, hasEarlier } = mergeLatestPage(cached, page, mayHaveGap);
  return {
    threadsSeq70: put(threadsSeq70, threadId, messages),
    hasEarlierByThread: put(hasEarlierByThread, threadId, hasEarlier),
  };
}

/**
 * Frees the memory of threads that are not open. The bots' own threads are kept. Their messages
 * are in the bot records anyway, so they need no extra memory.
 */
export function trimIdleThreads(
  {
    threadsSeq70,
    hasEarlierByThread,
    allBots,
    selection,
  }: Threads & Pick<EngineCore, 'allBots' | 'selection'>,
  wasOpened: (threadId: string) => boolean,
): Threads {
  const own = new Set(allBots.map((bot) => bot.threadId));
  const { threads, cutIds } = trimThreads(
    threadsSeq70,
    selection?.threadId,
    (threadId) => own.has(threadId) || wasOpened(threadId),
  );
  return {
    threadsSeq70: threads,
    hasEarlierByThread: cutIds.reduce((map, id) => put(map, id, true), hasEarlierByThread),
  };
}
