/*
 * Tests how outbox messages look in each state and how the time components treat unusable times.
 * Both tests render real components inside a chat whose engine has no messages.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { OutboxItem } from '../../composer';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { DayDivider } from './DayDivider';
import { MessageTime } from './MessageTime';
import { QueuedMessage } from './QueuedMessage';

// Removes the rendered tree after each test, so that queries on the shared screen do not find
// leftovers.
afterEach(cleanup);

/**
 * A failed item with two files, of which only the one at index 0 has an uploaded entry. The first
 * test therefore expects exactly one upload mark.
 */
const item: OutboxItem = {
  id: 7,
  sendId: 's7',
  botId: 'a',
  threadId: 'a-main',
  text: 'On my way',
  createdAt: 1,
  status: 'failed',
  attempts: 3,
  nextAttemptAt: 0,
  lastError: 'The file is too large.',
  attachments: ['plan.pdf', 'photo.png'].map((name, at) => ({
    uploadId: name,
    name,
    type: '',
    size: 1,
    lastModified: 0,
    blob: new Blob(),
    ...(at === 0 && { uploaded: { kind: 'file', name, path: name } }),
  })),
};

it('offers to retry or cancel a failed message, but not one that is being sent', async () => {
  const parts = makeChatParts(await createEngineWithMessages([]));
  const [onRetry, onCancel] = [vi.fn(), vi.fn()];
  // Varies only the status. The error text stays in the item even for "sending".
  const show = (status: OutboxItem['status']) => (
    <QueuedMessage item={{ ...item, status }} onRetry={onRetry} onCancel={onCancel} />
  );
  renderInChat(show('failed'), parts);
  expect(screen.getByRole('alert').textContent).toBe('The file is too large.');
  expect(screen.getAllByRole('img', { name: 'File uploaded' })).toHaveLength(1);
  fireEvent.click(screen.getByRole('button', { name: 'Retry sending message' }));
  fireEvent.click(screen.getByRole('button', { name: 'Cancel queued message' }));
  // Each callback must have been called once, with the id 7 as its only argument.
  expect([onRetry.mock.calls, onCancel.mock.calls]).toEqual([[[7]], [[7]]]);

  // The first tree must go before the second render, or its buttons would still be found by the
  // check that there are none.
  cleanup();
  renderInChat(show('sending'), parts);
  expect(screen.getByRole('status').textContent).toBe('Sending…');
  expect(screen.queryByRole('button')).toBeNull();
});

// Zero is the value MessageTime treats as no time. 9e15 lies beyond 8.64e15 milliseconds, the
// largest time a JavaScript Date can hold, so converting it to an ISO string would throw.
it.each([0, 9e15])('shows messages without a time if it is %s', async (at) => {
  const { container } = renderInChat(
    <>
      <DayDivider at={at} />
      <MessageTime at={at} />
      <MessageTime at={at} workedMs={5} />
      <QueuedMessage item={{ ...item, createdAt: at }} onRetry={vi.fn()} onCancel={vi.fn()} />
    </>,
    makeChatParts(await createEngineWithMessages([])),
  );
  expect(screen.getByText('On my way')).toBeTruthy();
  expect(container.querySelector('time')).toBeNull();
});
