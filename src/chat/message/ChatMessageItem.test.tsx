/*
 * Renders single feed rows with a test engine and checks what each kind of message turns into:
 * text, a notice, a service card or a step. The row type is passed in by the test, not worked out
 * from the message. Parts of a row load lazily, so the tests wait for the content before they
 * check it.
 */
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { makeMessage } from '../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { ChatMessageItem } from './ChatMessageItem';

afterEach(cleanup);

// The failed answer a1 is followed by q2 and a2, so its question is no longer the last one. Retry
// then sends the text again as a new message through quickSend, instead of regenerating the answer
// in place.
it('sends the question of a failed answer again, also after later messages', async () => {
  const messages = [
    makeMessage('q1', 1, { role: 'user', text: 'First?' }),
    makeMessage('a1', 2, { text: 'It broke off.', hasFailed: true }),
    makeMessage('q2', 3, { role: 'user', text: 'Second?' }),
    makeMessage('a2', 4),
  ];
  const quickSend = vi.fn(async () => true);
  const parts = makeChatParts(await createEngineWithMessages(messages));
  // Only quickSend is replaced; the other sending functions stay as the test parts provide them.
  const sending = { ...parts.sending, quickSend };
  const failed = parts.engine.get().selectedMessages[1];
  renderInChat(<ChatMessageItem as="message" message={failed} isContinued={false} />, {
    ...parts,
    sending,
  });
  fireEvent.click(await screen.findByRole('button', { name: 'Retry' }));
  expect(quickSend).toHaveBeenCalledExactlyOnceWith('First?');
});

it('explains an empty message as a service card', async () => {
  const message = makeMessage('m', 1, { text: '' });
  const parts = makeChatParts(await createEngineWithMessages([message]));
  renderInChat(<ChatMessageItem as="message" message={message} isContinued={false} />, parts);
  expect(await screen.findByText(/sent a service card/)).toBeTruthy();
});

it('shows "No model was connected" in place of a sign-in error', async () => {
  const message = makeMessage('m', 1, { text: 'Error: you are not logged in. Sign in again.' });
  const parts = makeChatParts(await createEngineWithMessages([message]));
  renderInChat(<ChatMessageItem as="message" message={message} isContinued={false} />, parts);
  expect(await screen.findByText('No model was connected')).toBeTruthy();
  // The notice must replace the error text, not stand beside it.
  expect(screen.queryByText(/not logged in/)).toBeNull();
});

// The same text as in the test above stays visible if the message has turnTerminal or an itemId,
// since it is then an answer about the error and not the error itself.
it('shows an answer that speaks of a sign-in error', async () => {
  const text = 'Error: you are not logged in. Sign in again.';
  for (const mark of [{ turnTerminal: true }, { itemId: 'written before a step' }] as const) {
    const message = makeMessage('m', 1, { text, ...mark });
    const parts = makeChatParts(await createEngineWithMessages([message]));
    renderInChat(<ChatMessageItem as="message" message={message} isContinued={false} />, parts);
    expect(await screen.findByText(text)).toBeTruthy();
    // Removes the first row before the second is rendered. Otherwise findByText could match the
    // text of the earlier pass, or fail because it finds two elements.
    cleanup();
  }
});

// Each of these row types is drawn by a different component, and each has to set the id message-m
// itself.
it.each([
  ['quota', { text: 'Error: usage limit reached' }],
  ['screen', { kind: 'screen' }],
  ['step', { kind: 'activity', activity: { name: 'Read a file', failed: false } }],
] as const)('a jump to a message finds its row: %s', async (as, values) => {
  const message = makeMessage('m', 1, values);
  const parts = makeChatParts(await createEngineWithMessages([message]));
  renderInChat(<ChatMessageItem as={as} message={message} isContinued={false} />, parts);
  // The element is missing until the lazy component has loaded, so the check is repeated.
  await waitFor(() => expect(document.getElementById('message-m')).not.toBeNull());
});

// The answer is rendered twice, as a continued row and as one with its own header, to cover both
// layouts.
it('shows the time of an answer once, at its foot', async () => {
  const step = makeMessage('step', 1, {
    kind: 'activity',
    activity: { name: 'grep', failed: false },
  });
  const answer = makeMessage('answer', 2, { text: 'Found it.' });
  const parts = makeChatParts(await createEngineWithMessages([step, answer]));
  const { container } = renderInChat(
    <>
      <ChatMessageItem as="run" message={step} isContinued={false} />
      <ChatMessageItem as="message" message={answer} isContinued />
      <ChatMessageItem as="message" message={answer} isContinued={false} />
    </>,
    parts,
  );
  await screen.findAllByText('Found it.');
  // Two rows of the answer give two times in total, so neither the step's header nor the answer's
  // header may add one.
  expect(container.querySelectorAll('time')).toHaveLength(2);
  expect(container.querySelectorAll('footer > time')).toHaveLength(2);
});
