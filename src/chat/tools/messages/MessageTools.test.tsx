/*
 * Checks the guard against double clicks in the message toolbar. Only onRegenerate is passed, so
 * the toolbar has a single button.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { MessageTools } from './MessageTools';

afterEach(cleanup);

const message = makeMessage('m1', 1, { text: '**Hello**' });

it('regenerates an answer only once on a double click', async () => {
  const onRegenerate = vi.fn();
  renderInChat(
    <MessageTools message={message} busy={false} onRegenerate={onRegenerate} />,
    makeChatParts(await createEngineWithMessages([])),
  );
  const button = screen.getByRole('button', { name: 'Regenerate' });
  fireEvent.click(button);
  // Follows at once and so falls into the 800 ms during which further clicks are ignored.
  fireEvent.click(button);
  expect(onRegenerate).toHaveBeenCalledOnce();
});
