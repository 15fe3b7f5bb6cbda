/*
 * Checks how waiting outbox items are sorted against the messages of a thread. The two helpers
 * build the smallest inputs that the comparison reads, and the tests then cover matching by send
 * id, matching by text and the use of one message for one item. Items are created at 10,000, so
 * with the default window of 5000 a message from 5000 onwards can match by text.
 */
import { expect, it } from 'vitest';
import { localRowId } from '../../shell/engineState/messages/messageCache';
import { makeMessage } from '../../shell/engineState/testEngine';
import { reconcileOutbox } from './reconcileOutbox';
import type { OutboxItem } from './types';

/**
 * The cast hides the missing fields, so a comparison that reads further fields needs them added
 * here.
 */
const item = (sendId: string, text: string, hasFile = false) =>
  ({ sendId, text, createdAt: 10_000, attachments: hasFile ? [{}] : [] }) as OutboxItem;
const createSentMessage = (text: string, at: number, sendId?: string) =>
  makeMessage(text, at, { role: 'user', ...(sendId && { sendId }) });

it('separates waiting messages from those that are already in the thread', () => {
  const items = [item('1', 'a'), item('2', 'b'), item('3', 'c')];
  // The local row id makes this message count as still being sent, despite its send id.
  const local = { ...createSentMessage('b', 10_000, '2'), id: localRowId('2') };
  const { visible, acknowledged, matchedLegacy } = reconcileOutbox(items, [
    createSentMessage('other words', 10_000, '1'),
    local,
  ]);
  const ids = [visible, acknowledged, matchedLegacy].map((list) => list.map((one) => one.sendId));
  // The page displays a message while it is still being sent. Such a local message does not prove
  // that the engine has received it.
  expect(ids).toEqual([['3'], ['1'], ['2']]);
});

it.each([
  [
    'the same text with other white space',
    item('1', 'hello\n  there'),
    createSentMessage('hello there', 5000),
    0,
  ],
  ['the same text sent long before', item('1', 'hello'), createSentMessage('hello', 4999), 1],
  [
    'the same text followed by attachment tags',
    item('1', 'look', true),
    createSentMessage('look <attached-file …', 10_000),
    0,
  ],
  [
    'a longer text without attachments',
    item('1', 'look'),
    createSentMessage('look here', 10_000),
    1,
  ],
  ['an attachment without text', item('1', '', true), createSentMessage('anything', 10_000), 1],
])('matches a message without a send id: %s', (_name, waiting, message, visible) => {
  // The last column is the number of items left visible: 0 means matched, 1 means still waiting.
  expect(reconcileOutbox([waiting], [message]).visible).toHaveLength(visible);
});

// A matched message is used up, so the second item finds no candidate and stays visible.
it('hides only one of two equal waiting messages when one was sent', () => {
  const { visible } = reconcileOutbox(
    [item('1', 'yes'), item('2', 'yes')],
    [createSentMessage('yes', 10_000)],
  );
  expect(visible.map(({ sendId }) => sendId)).toEqual(['2']);
});
