/*
 * Checks the reasoning block against a fake clock, and the block for stopped answers against a
 * test engine that replays turn events. The first test moves the time and the entry's end by hand.
 * The second cancels two turns and follows the single button that continues the last one.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { runtime, textDelta } from '../../../../shell/engineState/testEngine';
import { useStore } from '../../../../shell/kit/useStore';
import { useChat } from '../../../ChatParts';
import {
  createEngineWithMessages,
  inChat,
  makeChatParts,
  renderInChat,
} from '../../../testing/testChat';
import { ReasoningBlock } from '../ReasoningBlock';
import { StoppedTools } from '../StoppedTools';

afterEach(() => {
  // The first test replaces the timers, so the real ones have to come back before the next test
  // waits for anything.
  cleanup();
  vi.useRealTimers();
});

it('shows the elapsed time while the bot thinks, then collapses', async () => {
  // The engine is awaited while the timers are still real.
  const parts = makeChatParts(await createEngineWithMessages([]));
  // The clock starts at 10 000 and the entry at 8 000, which gives the 2 seconds below. Three more
  // seconds make 5.
  vi.useFakeTimers({ now: 10_000 });
  const entry = { text: 'Hm', startedAt: 8_000 };
  const { rerender } = renderInChat(<ReasoningBlock entry={entry} live />, parts);
  const toggle = () => screen.getByRole('button', { name: /Reasoning/ });
  expect(toggle().textContent).toContain('Thinking… 2s');
  expect(toggle().getAttribute('aria-expanded')).toBe('true');
  act(() => vi.advanceTimersByTime(3000));
  expect(toggle().textContent).toContain('Thinking… 5s');
  // An end time finishes the block even though it is still marked live. 18 400 - 8 000 is 10.4
  // seconds, shown as 10s.
  rerender(inChat(<ReasoningBlock entry={{ ...entry, endedAt: 18_400 }} live />, parts));
  expect(toggle().textContent).toContain('Thought for 10s');
  expect(toggle().getAttribute('aria-expanded')).toBe('false');
  fireEvent.click(toggle());
  expect(toggle().getAttribute('aria-expanded')).toBe('true');
  // Reasoning that was loaded from the engine has equal start and end times. It shows the minimum
  // of one second.
  rerender(inChat(<ReasoningBlock entry={{ ...entry, endedAt: 8_000 }} />, parts));
  expect(toggle().textContent).toContain('Thought for 1s');
});

/**
 * Renders each stopped answer in the engine's state, so that both turns are on the page together.
 */
function Stopped() {
  const partials = useStore(useChat().engine, (state) => state.selectedStoppedSeq65);
  return partials.map((partial) => <StoppedTools key={partial.id} partial={partial} />);
}

it('offers only once to continue the answer that was stopped last', async () => {
  const test = await createEngineWithMessages([]);
  const { calls, page } = test;
  calls.sendMessage.mockResolvedValue({ ok: true, threadId: 'a-main' });
  for (const turnId of ['t1', 't2']) {
    page.now += 1;
    page.emit(runtime('turn.started'), textDelta(`Half of ${turnId}`, { turnId, itemId: turnId }));
    page.emit(runtime('turn.completed', { turnId, status: 'cancelled' }));
  }
  renderInChat(<Stopped />, makeChatParts(test));
  expect(screen.getAllByText('Stopped')).toHaveLength(2);
  // getByRole throws if several elements match, so this line also proves that two stopped answers
  // share one button. The async act waits for the updates after the mocked call.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Continue' })));
  expect(calls.sendMessage.mock.lastCall).toContain('Please continue from where you stopped.');
  expect(screen.queryByRole('button', { name: 'Continue' })).toBeNull();
});
