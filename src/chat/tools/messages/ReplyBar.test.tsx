/*
 * Checks that the bar depends on the thread of the reply target and disappears when the quote is
 * removed.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { setReplyTo } from '../../../engine/replyTarget';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { ReplyBar } from './ReplyBar';

afterEach(cleanup);

it('shows the reply bar only in the thread of the quoted message', async () => {
  const parts = makeChatParts(await createEngineWithMessages([]));
  setReplyTo({ threadId: 'other', messageId: 'm', author: 'Mira', text: '' });
  renderInChat(<ReplyBar threadId="here" />, parts);
  expect(screen.queryByRole('status')).toBeNull();
  // The target lives outside React, so act is needed to let the mounted bar render the change
  // before the next check.
  act(() => setReplyTo({ threadId: 'here', messageId: 'm', author: 'Mira', text: '' }));
  // The quoted text is empty, so its replacement follows the author directly.
  expect(screen.getByRole('status').textContent).toBe('Replying to MiraMessage without text');
  fireEvent.click(screen.getByRole('button', { name: 'Remove quote' }));
  expect(screen.queryByRole('status')).toBeNull();
});
