/*
 * Checks how cached messages are combined with newer ones and how memory is freed. The tests build
 * numbered messages with `range` and compare the resulting ids, so order, duplicates and gaps show
 * up directly. Several compare object identity with `toBe`, because unchanged lists and messages
 * have to stay the same objects.
 */
import { describe, expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../testEngine';
import { localRowId, mergeLatestPage, mergeMessagesById, trimThreads } from './messageCache';

/**
 * `range(1, 3)` gives `m1`, `m2` and `m3`, with the number also used as the time.
 */
const range = (from: number, to: number): Message[] =>
  Array.from({ length: to - from + 1 }, (_, step) => makeMessage(`m${from + step}`, from + step));
const ids = (messages: Message[]) => messages.map((message) => message.id).join(' ');

describe('mergeMessagesById', () => {
  const cached = range(1, 3);
  // The local row and the stored message have different ids and are linked by `sendId` alone.
  const row = makeMessage(localRowId('s'), 4, { role: 'user', sendId: 's' });
  const stored = makeMessage('m4', 4, { role: 'user', sendId: 's' });

  it.each([
    ['adds a new message', [makeMessage('m9', 9)], 'm1 m2 m3 m9'],
    ['inserts an older message at the right place', [makeMessage('m0', 0)], 'm0 m1 m2 m3'],
    [
      'replaces a changed message at its place',
      [makeMessage('m2', 2, { text: 'new' })],
      'm1 m2 m3',
    ],
    [
      'keeps the last of two messages with the same ID',
      [makeMessage('m4', 4), makeMessage('m4', 4)],
      'm1 m2 m3 m4',
    ],
  ])('%s', (_, changes, expected) => {
    expect(ids(mergeMessagesById(cached, changes))).toBe(expected);
  });

  it('puts an answer behind its question, whatever their times and pages are', () => {
    const chat = ['q1', 'a1', 'q2', 'a2', 'q3'];
    // Each message answers the one before it, so there is one valid order whatever the times say.
    const create = (times: number[]) =>
      chat.map((id, at) => makeMessage(id, times[at] ?? 0, { parentId: chat[at - 1] ?? null }));
    for (const times of [
      [5, 1, 7, 6, 9],
      [1, 1, 1, 1, 1],
      [5, 4, 3, 2, 1],
    ]) {
      // The later page is merged first and the earlier one second, as when older messages are
      // loaded on demand. Sorting by time alone would fail for the first and last set of times.
      const messages = create(times);
      const latest = mergeMessagesById([], messages.slice(2));
      expect(ids(mergeMessagesById(latest, messages.slice(0, 2)))).toBe('q1 a1 q2 a2 q3');
    }
  });

  it('keeps unchanged message objects, and the list itself if nothing has changed', () => {
    expect(mergeMessagesById(cached, range(1, 3))).toBe(cached);
    expect(mergeMessagesById(cached, range(2, 2))).toBe(cached);
    expect(mergeMessagesById(cached, range(1, 5))[0]).toBe(cached[0]);
  });

  it.each([
    ['received alone', [stored]],
    ['received within a page', [...range(1, 3), stored]],
  ])('replaces the local row of a message with the stored message %s', (_, changes) => {
    // `m5` comes after the local row, so the stored message has to take over the row's place. One
    // message and a whole page go through different merge functions, hence the two cases.
    const later = makeMessage('m5', 5);
    expect(ids(mergeMessagesById([...cached, row, later], changes))).toBe('m1 m2 m3 m4 m5');
  });
});

describe('mergeLatestPage', () => {
  // A page joins the cache if its first message is cached: `m51` is, `m151` is not. After a lost
  // connection even `m51` is no proof, so the 50 messages before it are dropped.
  const cached = { messages: range(1, 100), hasEarlier: false };
  it.each([
    ['overlaps with the cache', cached, range(51, 150), true, false, 'm1', 150, false],
    ['leaves a gap after the cache', cached, range(151, 250), true, false, 'm151', 100, true],
    [
      'may leave a gap after a lost connection',
      cached,
      range(51, 150),
      true,
      true,
      'm51',
      100,
      true,
    ],
    ['contains the whole thread', cached, range(1, 80), false, true, 'm1', 100, false],
    [
      'is the first one',
      { messages: [], hasEarlier: false },
      range(5, 9),
      true,
      false,
      'm5',
      5,
      true,
    ],
  ])('merges a page that %s', (_, cache, messages, hasMore, isTorn, first, count, hasEarlier) => {
    const joined = mergeLatestPage(cache, { messages, hasMore }, isTorn);
    expect(joined.messages[0]?.id).toBe(first);
    expect(joined.messages).toHaveLength(count);
    expect(joined.hasEarlier).toBe(hasEarlier);
  });

  it('keeps a message that is still being sent', () => {
    const row = makeMessage(localRowId('s'), 100, { sendId: 's' });
    const withRow = { messages: [...range(1, 99), row], hasEarlier: false };
    const page = { messages: range(201, 300), hasMore: true };
    // The row's time of 100 lies before the page, where stored messages are dropped because of the
    // gap. A local row is exempt, since the engine cannot return it yet.
    expect(mergeLatestPage(withRow, page).messages[0]).toBe(row);
  });
});

it('drops old threads and shortens recent ones, but not the open thread', () => {
  const threads = {
    open: range(1, 300),
    recent: range(1, 300),
    short: range(1, 9),
    old: range(1, 9),
  };
  const trimmed = trimThreads(threads, 'open', (id) => id === 'recent' || id === 'short');
  expect(Object.keys(trimmed.threads)).toEqual(['open', 'recent', 'short']);
  expect(trimmed.threads.open).toBe(threads.open);
  // The last 100 of 300 messages remain, so the first is `m201`.
  expect(trimmed.threads.recent?.[0]?.id).toBe('m201');
  // `old` is missing here because it was removed entirely, not shortened.
  expect(trimmed.cutIds).toEqual(['recent']);
  expect(trimThreads(threads, 'open', () => true).threads.short).toBe(threads.short);
});
