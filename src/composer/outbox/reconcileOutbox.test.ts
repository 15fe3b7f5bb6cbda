import { expect, it } from 'vitest';
import { localRowId } from '../../shell/engineState/messages/messageCache';
import { makeMessage } from '../../shell/engineState/testEngine';
import { reconcileOutbox } from './reconcileOutbox';
import type { OutboxItem } from './types';

const item = (sendId: string, text: string, hasFile = false) =>
  ({ sendId, text, createdAt: 10_000, attachments: hasFile ? [{}] : [] }) as OutboxItem;
const said = (text: string, at: number, sendId?: string) =>
  makeMessage(text, at, { role: 'user', ...(sendId && { sendId }) });

it('separates waiting messages from those that are already in the thread', () => {
  const items = [item('1', 'a'), item('2', 'b'), item('3', 'c')];
  const local = { ...said('b', 10_000, '2'), id: localRowId('2') };
  const { visible, acknowledged, matchedLegacy } = reconcileOutbox(items, [
    said('other words', 10_000, '1'),
    local,
  ]);
  const ids = [visible, acknowledged, matchedLegacy].map((list) => list.map((one) => one.sendId));
  // A local row that is displayed while its message is being sent does not prove that the engine
  // has the message.
  expect(ids).toEqual([['3'], ['1'], ['2']]);
});

it.each([
  ['the same words in another layout', item('1', 'hello\n  there'), said('hello there', 5000), 0],
  ['the same words said long before', item('1', 'hello'), said('hello', 4999), 1],
  ['references behind the text', item('1', 'look', true), said('look <attached-file …', 10_000), 0],
  ['a longer text without files', item('1', 'look'), said('look here', 10_000), 1],
  ['a file without any words', item('1', '', true), said('anything', 10_000), 1],
])('matches a message without a send id: %s', (_name, waiting, message, visible) => {
  expect(reconcileOutbox([waiting], [message]).visible).toHaveLength(visible);
});

it('hides only one of two equal waiting messages when one was sent', () => {
  const { visible } = reconcileOutbox([item('1', 'yes'), item('2', 'yes')], [said('yes', 10_000)]);
  expect(visible.map(({ sendId }) => sendId)).toEqual(['2']);
});
