import { emitPageEvent } from '../../../engine/pageEvents';
import { asList, asRecord } from '../../../engine/records/coerce';
import { storedValue } from '../../../engine/storedValue';
import { plainSnippet } from '../outline/plainSnippet';

export const BOOKMARKS_KEY = 'tolva.bookmarks69.v1';
export const BOOKMARKS_EVENT = 'tolva:bookmarks-seq69';

const mostBookmarks = 300;
const longestText = 20_000;

/** An answer that the user keeps on this device. */
export interface Bookmark {
  /** The id of the message. */
  id: string;
  botId: string;
  threadId: string;
  botName: string;
  text: string;
  /** When the answer was given, and when it was saved; 0 when nobody knows. */
  at: number;
  savedAt: number;
  /** The room in which it was said. No bot and no thread of the user's own lead there. */
  roomId?: string;
  roomName?: string;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const timeOf = (value: unknown) => (typeof value === 'number' ? value : 0);

/** The bookmarks in a list. What is none is left out. */
const findBookmarks = (list: unknown): Bookmark[] =>
  asList(list).flatMap((entry) => {
    const { id, threadId, text, botId, botName, at, savedAt, roomId, roomName } = asRecord(entry);
    if (typeof id !== 'string' || typeof threadId !== 'string' || typeof text !== 'string') {
      return [];
    }
    return {
      id,
      botId: textOf(botId),
      threadId,
      botName: textOf(botName),
      text,
      at: timeOf(at),
      savedAt: timeOf(savedAt),
      ...(typeof roomId === 'string' && { roomId }),
      ...(typeof roomName === 'string' && { roomName }),
    };
  });

export function parseBookmarks(stored: string | null): Bookmark[] {
  try {
    return findBookmarks(JSON.parse(stored ?? ''));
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
  readDetail: (list) => (list ? findBookmarks(list) : undefined),
});

export const readBookmarks = bookmarks.read;

/** Tells every list on screen; answers whether the device has really kept it. */
export function writeBookmarks(list: Bookmark[]): boolean {
  const isKept = bookmarks.set(list);
  emitPageEvent(BOOKMARKS_EVENT, list);
  return isKept;
}

export const isBookmarked = (list: Bookmark[], id: string): boolean =>
  list.some((bookmark) => bookmark.id === id);

export function toggleBookmark(list: Bookmark[], bookmark: Bookmark): Bookmark[] {
  const others = list.filter(({ id }) => id !== bookmark.id);
  if (others.length < list.length) return others;
  const saved = { ...bookmark, text: bookmark.text.slice(0, longestText) };
  return [saved, ...list].slice(0, mostBookmarks);
}

/** Who said it, and in which room. */
export const sourceOf = ({ botName, roomName }: Pick<Bookmark, 'botName' | 'roomName'>): string =>
  [botName, roomName].filter(Boolean).join(' · ');

/** The bookmarks that contain every word of the query, in any order. */
export function searchBookmarks(list: Bookmark[], query: string): Bookmark[] {
  const words = query.trim().toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return list;
  return list.filter((bookmark) => {
    const content = `${bookmark.text} ${sourceOf(bookmark)}`.toLowerCase();
    return words.every((word) => content.includes(word));
  });
}

export const bookmarkSnippet = (text: string, limit = 160): string => plainSnippet(text, limit);
