/*
 * Tests how `collectNews` sums up the inbox for each bot, and that it reuses the objects of an
 * earlier result.
 */
import { expect, it } from 'vitest';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { collectNews } from './botNews';

/**
 * `at` also sets the id, the text and the thread, so an expected value shows which answer was
 * taken.
 */
const answer = (at: number, botId: string, values: Partial<InboxItem> = {}): InboxItem => ({
  id: `${at}`,
  kind: 'answer',
  title: '',
  text: `Words of **${at}**`,
  at,
  read: false,
  done: false,
  origin: { botId, threadId: `t${at}` },
  ...values,
});

it('tells of the newest unread answer of each bot, and how many there are', () => {
  const inbox = [
    answer(1, 'ada'),
    answer(3, 'ada'),
    answer(4, 'ada', { read: true }),
    answer(5, 'ada', { kind: 'message' }),
    answer(2, 'bob'),
  ];
  const news = collectNews(inbox, {});
  expect(news).toEqual({
    ada: { count: 2, text: 'Words of 3', threadId: 't3' },
    bob: { count: 1, text: 'Words of 2', threadId: 't2' },
  });
  const later = collectNews([...inbox, answer(6, 'bob')], news);
  // `toBe` compares identity: Ada's news is equal to before, so the old object must come back.
  expect(later.ada).toBe(news.ada);
  expect(later.bob).toMatchObject({ count: 2, threadId: 't6' });
  expect(collectNews([], later)).toEqual({});
});
