/*
 * Follows one reasoning block from thinking to finished with a fake clock, checking the time in
 * its heading and whether it is open.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import {
  createEngineWithMessages,
  inChat,
  makeChatParts,
  renderInChat,
} from '../../testing/testChat';
import { ReasoningBlock } from './ReasoningBlock';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('shows the elapsed time while the bot thinks, then collapses', async () => {
  // The engine is created before the fake timers start, so that no real timer it may wait for is
  // frozen.
  const parts = makeChatParts(await createEngineWithMessages([]));
  // The clock starts 2 seconds after startedAt, and advancing it by 3 seconds gives 5.
  vi.useFakeTimers({ now: 10_000 });
  const entry = { text: 'Hm', startedAt: 8_000 };
  const { rerender } = renderInChat(<ReasoningBlock entry={entry} live />, parts);
  const toggle = () => screen.getByRole('button', { name: /Reasoning/ });
  expect(toggle().textContent).toContain('Thinking… 2s');
  expect(toggle().getAttribute('aria-expanded')).toBe('true');
  act(() => vi.advanceTimersByTime(3000));
  expect(toggle().textContent).toContain('Thinking… 5s');
  // The end time counts now, not the clock, which stands at 13 seconds: 18.4 minus 8 is 10.4,
  // shown as 10.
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
