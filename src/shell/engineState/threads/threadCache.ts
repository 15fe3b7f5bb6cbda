import type { Message, MessagePage } from '../../../engine/records/types';
import { put } from '../maps';
import { joinLatestPage, mergeMessagesById, trimThreads } from '../messages/messageCache';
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

/** Lays the latest messages of a thread over what is known of it. */
export function takeLatestPage(
  { threadsSeq70, hasEarlierByThread }: Threads,
  threadId: string,
  page: Pick<MessagePage, 'messages' | 'hasMore'>,
  mayHaveHole = false,
): Threads {
  const cached = {
    messages: threadsSeq70[threadId] ?? [],
    hasEarlier: hasEarlierByThread[threadId] ?? false,
  };
  const { messages, hasEarlier } = joinLatestPage(cached, page, mayHaveHole);
  return {
    threadsSeq70: put(threadsSeq70, threadId, messages),
    hasEarlierByThread: put(hasEarlierByThread, threadId, hasEarlier),
  };
}

/** Bots keep the messages of their own thread anyway, so those cost nothing here. */
export function freeIdleThreads(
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
