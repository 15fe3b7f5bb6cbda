/*
 * Renders a failed tool step whose name holds a sign-in error, and checks that its button calls
 * the handler passed in as a prop. The message goes directly to the component, so the engine needs
 * no messages.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { makeMessage } from '../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { ActivityMessage } from './ActivityMessage';

afterEach(cleanup);

/**
 * Builds a step message in which the error text stands in the activity's name, not in the message
 * text.
 */
const step = (name: string, failed = false) =>
  makeMessage('m', 1, { kind: 'activity', activity: { name, failed } });

it('shows the button "Connect AI" for a step that failed because of a missing sign-in', async () => {
  const onConnectAI = vi.fn();
  const message = step('Error: you are not logged in. Please sign in again.', true);
  const parts = makeChatParts(await createEngineWithMessages([]));
  renderInChat(<ActivityMessage message={message} onConnectAI={onConnectAI} />, parts);
  fireEvent.click(screen.getByRole('button', { name: 'Connect AI →' }));
  expect(onConnectAI).toHaveBeenCalledOnce();
});
