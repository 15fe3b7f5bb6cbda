/*
 * Checks that two mounted copies of the suggestions share one request, that a click hands the
 * reply to onPick, and that a draft of the user's own hides the chips.
 */
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { setDraft } from '../../../composer';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { SuggestedReplies } from './SuggestedReplies';

afterEach(cleanup);

it('requests a suggested reply once, and hides it while there is a draft', async () => {
  const test = await createEngineWithMessages([]);
  const body = { text: 'Tell me more' };
  const send590 = vi.fn(async () => ({ ok: true, status: 200, body }));
  // Has to happen before rendering, because the component requests a suggestion in an effect as
  // soon as it mounts.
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
  renderInChat(shown, parts);
  // The second copy has the same thread, message and account, hence the same cache key: two chips,
  // but one call.
  renderInChat(shown, parts);
  const chips = () => screen.queryAllByRole('button', { name: 'Tell me more' });
  await waitFor(() => expect(chips()).toHaveLength(2));
  expect(send590).toHaveBeenCalledOnce();
  fireEvent.click(chips()[0] as HTMLElement);
  expect(onPick).toHaveBeenCalledWith('Tell me more');
  // onPick is a mock, so the click above left the draft empty; only this text differs from the
  // reply and hides the chips.
  act(() => setDraft(parts.composer, 't', 'My own words'));
  expect(chips()).toHaveLength(0);
});
