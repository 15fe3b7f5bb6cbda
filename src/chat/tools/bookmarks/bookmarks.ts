import { emitPageEvent } from '../../../engine/pageEvents';
import { asList, asRecord } from '../../../engine/records/coerce';
import { storedValue } from '../../../engine/storedValue';
import { useStore } from '../../../shell/kit/useStore';
import { plainSnippet } from '../outline/plainSnippet';

export const BOOKMARKS_KEY = 'tolva.bookmarks69.v1';
export const BOOKMARKS_EVENT = 'tolva:bookmarks-seq69';

const MAX_BOOKMARKS = 300;
const MAX_TEXT_LENGTH = 20_000;

/** An answer that the user has saved on this device. */
export interface Bookmark {
  /** The id of the message. */
  id: string;
  botId: string;
  threadId: string;
  botName: string;
  text: string;
  /** The times of the answer and of saving it. 0 if unknown. */
  at: number;
  savedAt: number;
  /** Set for messages from a room. These have no bot, and `threadId` is the room's id. */
  roomId?: string;
  roomName?: string;
}

const asText = (value: unknown) => (typeof value === 'string' ? value : '');
const asTime = (value: unknown) => (typeof value === 'number' ? value : 0);

/** Returns the valid bookmarks of a stored list. */
const normalizeBookmarks = (list: unknown): Bookmark[] =>
  asList(list).flatMap((entry) => {
    const { id, threadId, text, botId, botName, at, savedAt, roomId, roomName } = asRecord(entry);
    if (typeof id !== 'string' || typeof threadId !== 'string' || typeof text !== 'string') {
      return [];
    }
    return {
      id,
      botId: asText(botId),
      threadId,
      botName: asText(botName),
      text,
      at: asTime(at),
      savedAt: asTime(savedAt),
      ...(typeof roomId === 'string' && { roomId }),
      ...(typeof roomName === 'string' && { roomName }),
    };
  });

export function parseBookmarks(stored: string | null): Bookmark[] {
  try {
    return normalizeBookmarks(JSON.parse(stored ?? ''));
  } catch {
    return [];
  }
}

export const bookmarks = storedValue<Bookmark[]>({
  key: BOOKMARKS_KEY,
  initial: [],
  read: parseBookmarks,
  write: JSON.stringify,
  event: BOOKMARKS_EVENT,
  readDetail: (list) => (list ? normalizeBookmarks(list) : undefined),
});

export const readBookmarks = bookmarks.read;

/** Saves the list and updates all open views. Returns false if the device could not store it. */
export function writeBookmarks(list: Bookmark[]): boolean {
  const isSaved = bookmarks.set(list);
  emitPageEvent(BOOKMARKS_EVENT, list);
  return isSaved;
}

export const isBookmarked = (list: Bookmark[], id: string): boolean =>
  list.some((bookmark) => bookmark.id === id);

export function toggleBookmark(list: Bookmark[], bookmark: Bookmark): Bookmark[] {
  const others = list.filter(({ id }) => id !== bookmark.id);
  if (others.length < list.length) return others;
  const saved = { ...bookmark, text: bookmark.text.slice(0, MAX_TEXT_LENGTH) };
  return [saved, ...list].slice(0, MAX_BOOKMARKS);
}

/**
 * Returns the author of a bookmarked message, followed by the room if the message comes from one.
 */
export const formatSource = ({
  botName,
  roomName,
}: Pick<Bookmark, 'botName' | 'roomName'>): string =>
  [botName, roomName].filter(Boolean).join(' · ');

/** Returns the bookmarks that contain all words of the query, in any order. */
export function searchBookmarks(list: Bookmark[], query: string): Bookmark[] {
  const words = query.trim().toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return list;
  return list.filter((bookmark) => {
    const content = `${bookmark.text} ${formatSource(bookmark)}`.toLowerCase();
    return words.every((word) => content.includes(word));
  });
}

export const bookmarkSnippet = (text: string, limit = 160): string => plainSnippet(text, limit);

/** Returns the bookmarks. Also updates when another tab changes them. */
export const useBookmarks = (): Bookmark[] => useStore(bookmarks, (list) => list);

export const useIsBookmarked = (id: string): boolean =>
  useStore(bookmarks, (list) => isBookmarked(list, id));
