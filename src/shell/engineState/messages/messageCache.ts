import { placeAfterParents } from '../../../engine/placeAfterParents';
import type { Message, MessagePage } from '../../../engine/records/types';
import { sameJson } from '../sameJson';

const localPrefix = 'optimistic-';

export const localRowId = (sendId: string) => localPrefix + sendId;

/** Whether the message is shown while it is being sent, and is not stored by the engine yet. */
export const isLocalRow = (message: Message) => message.id.startsWith(localPrefix);

const isSorted = (messages: Message[]) =>
  messages.every((message, at) => at === 0 || (messages[at - 1]?.at ?? 0) <= message.at);

/**
 * Merges a single new or changed message. This is the usual case, so it has a fast function of
 * its own.
 */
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
 * Merges newer lists into the cached one. A message replaces the one with the same id, or the
 * local row that was shown while it was sent. Unchanged messages stay the same objects, and so
 * does the list if nothing has changed.
 */
export function mergeMessagesById(cached: Message[], ...lists: Message[][]): Message[] {
  const merged = lists.reduce((messages, list) => {
    const [first] = list;
    if (!first) return messages;
    return list.length === 1 ? mergeOne(messages, first) : mergeMany(messages, list);
  }, cached);
  // A single message comes after the one that it answers, so its time alone decides.
  const isSingle = lists.every(({ length }) => length < 2);
  if (merged === cached || (isSingle && isSorted(merged))) return merged;
  // In imported chats, an answer can be older than its question.
  return placeAfterParents(merged.toSorted((a, b) => a.at - b.at));
}

export interface CachedThread {
  messages: Message[];
  /** Whether the engine has older messages than the first one here. */
  hasEarlier: boolean;
}

/**
 * Merges the latest page into the cached messages. If messages are missing between them, the
 * older ones are dropped, because a gap would look like a complete conversation. They load again
 * on demand.
 */
export function mergeLatestPage(
  cached: CachedThread,
  { messages, hasMore }: Pick<MessagePage, 'messages' | 'hasMore'>,
  mayHaveGap = false,
): CachedThread {
  const oldest = messages[0];
  if (!oldest) return cached;
  const isBefore = (message: Message) => message.at < oldest.at && !isLocalRow(message);
  const reachesBack = cached.messages.some(isBefore);
  const isJoined = !mayHaveGap && cached.messages.some((message) => message.id === oldest.id);
  if (!reachesBack || (hasMore && !isJoined)) {
    const newer = reachesBack ? cached.messages.filter((row) => !isBefore(row)) : cached.messages;
    return { messages: mergeMessagesById(newer, messages), hasEarlier: hasMore };
  }
  return { ...cached, messages: mergeMessagesById(cached.messages, messages) };
}

export const MESSAGES_PER_IDLE_THREAD = 100;
export const IDLE_THREADS = 20;

/**
 * Frees the memory of threads that are not open. Recently opened threads and the bots' own
 * threads keep their latest messages, so that they reopen at once. All others load again when
 * they are opened.
 */
export function trimThreads(
  threads: Record<string, Message[]>,
  openId: string | undefined,
  isKept: (threadId: string) => boolean,
): { threads: Record<string, Message[]>; cutIds: string[] } {
  const trimmedIds: string[] = [];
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
    trimmedIds.push(threadId);
  }
  return isChanged ? { threads: kept, cutIds: trimmedIds } : { threads, cutIds: trimmedIds };
}
