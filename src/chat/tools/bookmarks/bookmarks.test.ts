// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import {
  BOOKMARKS_EVENT,
  type Bookmark,
  isBookmarked,
  parseBookmarks,
  readBookmarks,
  searchBookmarks,
  toggleBookmark,
  writeBookmarks,
} from './bookmarks';

/**
 * The id doubles as the text, so entries differ without further values. `values` is spread last
 * and overrides any default.
 */
const makeBookmark = (id: string, values: Partial<Bookmark> = {}): Bookmark => ({
  id,
  botId: 'b',
  threadId: 't',
  botName: 'Alice',
  text: id,
  at: 1,
  savedAt: 2,
  ...values,
});

/**
 * The empty strings and zeros are what the parser fills in for fields that a stored entry lacks.
 */
const inRoom = { botId: '', threadId: 'r', botName: '', text: 'x', at: 0, savedAt: 0, roomId: 'r' };

// Null is parsed as an empty string, which throws like broken JSON and gives an empty list. In the
// invalid list, "a" survives with its text time "5" turned into 0 and `extra` dropped, while "b"
// is lost because it has no `threadId`.
it.each([
  ['an empty storage', null, []],
  ['invalid JSON', '{oops', []],
  ['JSON that is not a list', '{"id":"a"}', []],
  [
    'a list with invalid entries',
    '[{"id":"a","threadId":"t","text":"x","at":"5","extra":1},{"id":"b","text":"x"},null]',
    [{ id: 'a', threadId: 't', text: 'x', botId: '', botName: '', at: 0, savedAt: 0 }],
  ],
  [
    'a list with answers from a room',
    '[{"id":"a","threadId":"r","text":"x","roomId":"r","roomName":"Fair"},{"id":"b","threadId":"r","text":"x","roomId":"r"}]',
    [
      makeBookmark('a', { ...inRoom, roomName: 'Fair' }),
      // Bookmarks from earlier versions have no room name.
      makeBookmark('b', inRoom),
    ],
  ],
])('reads stored bookmarks from %s', (_, stored, expected) => {
  expect(parseBookmarks(stored)).toEqual(expected);
});

it('adds a bookmark at the top of at most 300, and removes it again', () => {
  // Exactly at the limit, so that one more entry must push out the last one, m299.
  const full = Array.from({ length: 300 }, (_, at) => makeBookmark(`m${at}`));
  const long = makeBookmark('new', { text: 'x'.repeat(25_000) });
  const saved = toggleBookmark(full, long);
  expect([saved.length, saved[0]?.id, saved[0]?.text.length]).toEqual([300, 'new', 20_000]);
  expect(isBookmarked(saved, 'm299')).toBe(false);
  // Removal goes by id alone, so the uncut text of `long` still matches the shortened copy. The
  // entry that was pushed out does not return, which leaves 299.
  expect(toggleBookmark(saved, long)).toEqual(full.slice(0, 299));
});

it('finds bookmarks that contain all words in the text, bot name or room name', () => {
  const list = [
    makeBookmark('1', { text: 'The weekly report' }),
    makeBookmark('2', { text: 'The weekly report', botName: 'Bob' }),
    makeBookmark('3', { text: 'Nothing', roomName: 'Summer fair' }),
  ];
  // The words may match in different fields: "alice" is the bot name and "fair" is in the room
  // name. The first entry has only "alice", the second neither.
  expect(searchBookmarks(list, 'alice fair').map(({ id }) => id)).toEqual(['3']);
  expect(searchBookmarks(list, ' Report alice ').map(({ id }) => id)).toEqual(['1']);
  // A blank query returns the very same array, not a copy, hence `toBe`.
  expect(searchBookmarks(list, '  ')).toBe(list);
});

it('keeps new bookmarks in memory when the device storage is full', () => {
  const listener = vi.fn();
  window.addEventListener(BOOKMARKS_EVENT, (event) => listener((event as CustomEvent).detail), {
    once: true,
  });
  // Makes each write to the storage fail as it does when the quota is used up. The list must still
  // reach the listeners and later reads, with only the return value telling that it was not
  // stored.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const list = [makeBookmark('a')];
  expect(writeBookmarks(list)).toBe(false);
  expect(listener).toHaveBeenCalledWith(list);
  expect(readBookmarks()).toEqual(list);
});
