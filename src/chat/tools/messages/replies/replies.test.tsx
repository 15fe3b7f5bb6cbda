/*
 * Covers replying from end to end: the preview text, the bar above the composer, the quote in a
 * sent message and the suggested replies. The reply target lives outside React, so the tests set
 * it directly and check what the components show. The suggestion tests first check the plain
 * functions, then the component with a mocked request.
 */
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { setDraft } from '../../../../composer';
import type { Message } from '../../../../engine/records/types';
import { setReplyTo } from '../../../../engine/replyTarget';
import { makeMessage } from '../../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../../testing/testChat';
import { ReplyBar } from '../ReplyBar';
import { ReplyQuote } from '../ReplyQuote';
import { SuggestedReplies } from '../SuggestedReplies';
import { messagePreviewText } from './messagePreviewText';
import { findMessageToAnswer, getSuggestedReplies } from './suggestions';

afterEach(cleanup);

// The limit is 140 characters with the ellipsis included: 141 become 139 and the sign, while
// exactly 140 stay as they are. A message that consists only of a file gives an empty preview.
it.each([
  ['two\n\n  lines', 'two lines'],
  ['**Rua do Sol** is [near](https://a.example)', 'Rua do Sol is near'],
  ['Look\n\n<attached-file path="files/1" name="a.txt" />', 'Look'],
  ['⟦📎 a.txt⟧', ''],
  ['x'.repeat(141), `${'x'.repeat(139)}…`],
  ['x'.repeat(140), 'x'.repeat(140)],
])('makes a short plain-text preview of %j', (text, preview) => {
  expect(messagePreviewText(text)).toBe(preview);
});

it('shows the reply bar only in the thread of the quoted message', async () => {
  const parts = makeChatParts(await createEngineWithMessages([]));
  setReplyTo({ threadId: 'other', messageId: 'm', author: 'Mira', text: '' });
  renderInChat(<ReplyBar threadId="here" />, parts);
  expect(screen.queryByRole('status')).toBeNull();
  // The bar is already mounted and hears of the new target through its subscription, so the change
  // has to run inside act.
  act(() => setReplyTo({ threadId: 'here', messageId: 'm', author: 'Mira', text: '' }));
  // textContent joins neighbouring elements without a space. The quoted text is empty, so a fixed
  // phrase takes its place.
  expect(screen.getByRole('status').textContent).toBe('Replying to MiraMessage without text');
  fireEvent.click(screen.getByRole('button', { name: 'Remove quote' }));
  expect(screen.queryByRole('status')).toBeNull();
});

it('quotes the message that is replied to, or says that it is not loaded', async () => {
  const parts = makeChatParts(await createEngineWithMessages([]));
  const answer = makeMessage('m2', 2, { role: 'user', replyToId: 'm1' });
  // Each call mounts another quote. The cleanup between the calls is needed because getByRole
  // accepts just one button.
  const show = (messages: Message[]) =>
    renderInChat(<ReplyQuote message={answer} messages={messages} botName="Mira" />, parts);
  show([makeMessage('m1', 1, { text: 'At *noon*' }), answer]);
  expect(screen.getByRole('button').textContent).toBe('MiraAt noon');
  cleanup();
  const request = { title: 'May I?', options: [], tool: 'shell', answered: 'Deny' } as object;
  show([makeMessage('m1', 1, { text: 'I could', card: request as Message['card'] }), answer]);
  expect(screen.getByRole('button').textContent).toBe('MiraMay I? · Answer: Deny');
  cleanup();
  show([answer]);
  expect(screen.getByRole('button').textContent).toBe('MessageThe original message is not loaded');
});

/**
 * An open card unless the values say otherwise. The cast is needed because only the fields used
 * here are filled in.
 */
const card = (values: object) =>
  ({ title: '', options: ['Yes', 'no'], ...values }) as unknown as Message['card'];

it('finds the latest answer or card that has no reply yet', () => {
  const answer = makeMessage('answer', 1);
  const step = makeMessage('step', 2, { kind: 'activity' });
  const question = makeMessage('ask', 3, { role: 'user' });
  const withCard = makeMessage('card', 4, { text: '', card: card({}) });
  // The activity step is newer but is skipped. A user message at the end means that nothing is
  // waiting for a reply, and a card counts even with empty text.
  expect(findMessageToAnswer([answer, step])).toBe(answer);
  expect(findMessageToAnswer([answer, question])).toBeUndefined();
  expect(findMessageToAnswer([answer, question, withCard])).toBe(withCard);
});

it('suggests the options of an open card, without duplicates', () => {
  const open = makeMessage('m', 1, { card: card({}) });
  // "No" and the option "no" count as the same reply. The suggestion comes first and its spelling
  // is kept.
  expect(getSuggestedReplies(open, 'No')).toEqual(['No', 'Yes']);
  for (const closed of [{ answered: 'Yes' }, { stopped: true }, { expired: true }]) {
    // A closed card loses its options, but the engine's suggestion remains.
    expect(getSuggestedReplies({ ...open, card: card(closed) }, 'No')).toEqual(['No']);
  }
  // A card with a request id gives no options either, so without a suggestion nothing is left.
  expect(getSuggestedReplies({ ...open, card: card({ requestId: 'r' }) }, null)).toEqual([]);
});

it('requests a suggested reply once, and hides it while there is a draft', async () => {
  const test = await createEngineWithMessages([]);
  const body = { text: 'Tell me more' };
  const send590 = vi.fn(async () => ({ ok: true, status: 200, body }));
  Object.assign(test.engine.api, { send590 });
  const parts = makeChatParts(test);
  const onPick = vi.fn();
  const shown = (
    <SuggestedReplies
      botId="a"
      threadId="t"
      messages={[makeMessage('m1', 1)]}
      busy={false}
      onPick={onPick}
    />
  );
  // Mounted twice on purpose: both copies show the reply, yet they share one request.
  renderInChat(shown, parts);
  renderInChat(shown, parts);
  const chips = () => screen.queryAllByRole('button', { name: 'Tell me more' });
  await waitFor(() => expect(chips()).toHaveLength(2));
  expect(send590).toHaveBeenCalledOnce();
  fireEvent.click(chips()[0] as HTMLElement);
  expect(onPick).toHaveBeenCalledWith('Tell me more');
  // The draft belongs to thread "t", the one both copies were rendered for, so both hide their
  // replies.
  act(() => setDraft(parts.composer, 't', 'My own words'));
  expect(chips()).toHaveLength(0);
});
