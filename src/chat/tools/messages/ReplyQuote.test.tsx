/*
 * Checks the text of a quote for a plain message, a permission card and a message that is not in
 * the list. Each case renders from scratch, because the lookup by role expects exactly one button.
 */
import { cleanup, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { ReplyQuote } from './ReplyQuote';

afterEach(cleanup);

it('quotes the message that is replied to, or says that it is not loaded', async () => {
  const parts = makeChatParts(await createEngineWithMessages([]));
  const answer = makeMessage('m2', 2, { role: 'user', replyToId: 'm1' });
  const show = (messages: Message[]) =>
    renderInChat(<ReplyQuote message={answer} messages={messages} botName="Mira" />, parts);
  // The preview drops the Markdown signs, so *noon* becomes noon.
  show([makeMessage('m1', 1, { text: 'At *noon*' }), answer]);
  expect(screen.getByRole('button').textContent).toBe('MiraAt noon');
  cleanup();
  const request = { title: 'May I?', options: [], tool: 'shell', answered: 'Deny' } as object;
  show([makeMessage('m1', 1, { text: 'I could', card: request as Message['card'] }), answer]);
  expect(screen.getByRole('button').textContent).toBe('MiraMay I? · Answer: Deny');
  cleanup();
  // Without m1 in the list its author is unknown too, so a general word takes the place of the
  // name.
  show([answer]);
  expect(screen.getByRole('button').textContent).toBe('MessageThe original message is not loaded');
});
