import type { Message, MessagePage } from '../../../engine/records/types';
import { sameJson } from '../sameJson';

const localPrefix = 'optimistic-';

export const localRowId = (sendId: string) => localPrefix + sendId;

/** A row of this page that the engine has not stored yet. */
export const isLocalRow = (message: Message) => message.id.startsWith(localPrefix);

const isSorted = (messages: Message[]) =>
  messages.every((message, at) => at === 0 || (messages[at - 1]?.at ?? 0) <= message.at);

/** One message, new or changed, costs a look through the list and a copy of it. */
function mergeOne(messages: Message[], message: Message): Message[] {
  const rowId = message.sendId && localRowId(message.sendId);
  const place = messages.findLastIndex(({ id }) => id === message.id);
  const at = place < 0 && rowId ? messages.findLastIndex(({ id }) => id === rowId) : place;
  if (at < 0) return [...messages, message];
  return sameJson(messages[at], message) ? messages : messages.with(at, message);
}

function mergeMany(messages: Message[], changes: Message[]): Message[] {
  const merged = [...messages];
  const places = new Map(messages.map(({ id }, at) => [id, at]));
  let isChanged = false;
  for (const message of changes) {
    const rowId = message.sendId && localRowId(message.sendId);
    const at = places.get(message.id) ?? (rowId ? places.get(rowId) : undefined) ?? merged.length;
    if (sameJson(merged[at], message)) continue;
    merged[at] = message;
    places.set(message.id, at);
    isChanged = true;
  }
  return isChanged ? merged : messages;
}

/**
 * Lays newer lists over one that this function made: a message takes the place of the one with its
 * id, or of the local row that was shown while it was sent. What has not changed stays the same
 * object, and the list too when nothing has.
 */
export function mergeMessagesById(cached: Message[], ...lists: Message[][]): Message[] {
  const merged = lists.reduce((messages, list) => {
    const [first] = list;
    if (!first) return messages;
    return list.length === 1 ? mergeOne(messages, first) : mergeMany(messages, list);
  }, cached);
  if (merged === cached || isSorted(merged)) return merged;
  return merged.toSorted((a, b) => a.at - b.at);
}

export interface CachedThread {
  messages: Message[];
  /** The engine holds messages from before the first one here. */
  hasEarlier: boolean;
}

/**
 * Takes in the latest page. When messages are missing between it and the cache, the older ones go,
 * since a hole would read as if nothing had been said there; they are loaded again on demand.
 */
export function joinLatestPage(
  cached: CachedThread,
  { messages, hasMore }: Pick<MessagePage, 'messages' | 'hasMore'>,
  mayHaveHole = false,
): CachedThread {
  const oldest = messages[0];
  if (!oldest) return cached;
  const isBefore = (message: Message) => message.at < oldest.at && !isLocalRow(message);
  const reachesBack = cached.messages.some(isBefore);
  const isJoined = !mayHaveHole && cached.messages.some((message) => message.id === oldest.id);
  if (!reachesBack || (hasMore && !isJoined)) {
    const newer = reachesBack ? cached.messages.filter((row) => !isBefore(row)) : cached.messages;
    return { messages: mergeMessagesById(newer, messages), hasEarlier: hasMore };
  }
  return { ...cached, messages: mergeMessagesById(cached.messages, messages) };
}

export const MESSAGES_PER_IDLE_THREAD = 100;
export const IDLE_THREADS = 20;

/**
 * Frees the memory of threads that are not open: those opened last, and the bots' own, keep their
 * latest messages, so that coming back shows them at once; opening any other one loads it again.
 */
export function trimThreads(
  threads: Record<string, Message[]>,
  openId: string | undefined,
  isKept: (threadId: string) => boolean,
): { threads: Record<string, Message[]>; cutIds: string[] } {
  const cutIds: string[] = [];
  const kept: Record<string, Message[]> = {};
  let isChanged = false;
  for (const [threadId, messages] of Object.entries(threads)) {
    if (threadId === openId || (isKept(threadId) && messages.length <= MESSAGES_PER_IDLE_THREAD)) {
      kept[threadId] = messages;
      continue;
    }
    isChanged = true;
    if (!isKept(threadId)) continue;
    kept[threadId] = messages.slice(-MESSAGES_PER_IDLE_THREAD);
    cutIds.push(threadId);
  }
  return isChanged ? { threads: kept, cutIds } : { threads, cutIds };
}
