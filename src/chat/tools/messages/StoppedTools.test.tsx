/*
 * Renders one row for each stopped partial in the engine state. Two turns that are cancelled
 * halfway must leave two badges but only one button to continue, and pressing it must send the
 * fixed request and take the button away.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { runtime, textDelta } from '../../../shell/engineState/testEngine';
import { useStore } from '../../../shell/kit/useStore';
import { useChat } from '../../ChatParts';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { StoppedTools } from './StoppedTools';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

function Stopped() {
  const partials = useStore(useChat().engine, (state) => state.selectedStoppedSeq65);
  return partials.map((partial) => <StoppedTools key={partial.id} partial={partial} />);
}

it('offers only once to continue the answer that was stopped last', async () => {
  const test = await createEngineWithMessages([]);
  const { calls, page } = test;
  calls.sendMessage.mockResolvedValue({ ok: true, threadId: 'a-main' });
  for (const turnId of ['t1', 't2']) {
    // Each turn gets its own clock value, so t1 and t2 do not share a time.
    page.now += 1;
    // Some text has to arrive before the turn is cancelled, because the rows exist for partial
    // answers.
    page.emit(runtime('turn.started'), textDelta(`Half of ${turnId}`, { turnId, itemId: turnId }));
    page.emit(runtime('turn.completed', { turnId, status: 'cancelled' }));
  }
  renderInChat(<Stopped />, makeChatParts(test));
  expect(screen.getAllByText('Stopped')).toHaveLength(2);
  // getByRole throws if several buttons match, so this lookup also proves that the older row
  // offers none.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Continue' })));
  expect(calls.sendMessage.mock.lastCall).toContain('Please continue from where you stopped.');
  expect(screen.queryByRole('button', { name: 'Continue' })).toBeNull();
});
