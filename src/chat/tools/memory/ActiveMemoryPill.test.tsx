/*
 * Checks the memory pill in a workspace with a fake engine whose memory request is mocked. The
 * tests follow the number of facts through a change of bot, an update by the bot and a failed or
 * empty answer. They also open the panel and check that its actions write a draft or call the
 * workspace, and then close it.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { BotMemory } from '../../../engine/endpoints/memory';
import { onPageEvent } from '../../../engine/pageEvents';
import { makeMessage } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../../shell/stores/testing/fakes';
import { ActiveMemoryPill } from './ActiveMemoryPill';

// Removes the rendered pill, so that the queries on the whole screen do not find one from an
// earlier test.
afterEach(cleanup);

const memory = (text: string): BotMemory => ({ text, truncated: false, topics: [] });

it('shows only the memory of the current bot, and writes an edit request into the composer', async () => {
  // Each bot has its own open promise, so the test can look at the pill between the request and
  // its answer.
  const answers = { ada: pending<BotMemory>(), max: pending<BotMemory>() };
  const getMemory = vi.fn((id: 'ada' | 'max') => answers[id].promise);
  const engine = {
    ...fakeEngine({ authPhase: 'connected', selectedMessages: [] }).state,
    api: mockEngineCalls(new EngineClient(), { getMemory }),
  } as unknown as EngineState;
  const pill = (botId: string) => inWorkspace(<ActiveMemoryPill botId={botId} />, { engine });
  const { rerender } = render(pill('ada'));
  // Nothing is shown until the answer arrives, not even a zero.
  expect(screen.queryByRole('button')).toBeNull();
  await act(async () => answers.ada.resolve(memory('- Likes tea')));
  fireEvent.click(screen.getByRole('button', { name: 'Active memory' }));

  const written = vi.fn();
  // Must listen before the click, because the draft is sent as a window event and not kept for
  // later listeners.
  window.addEventListener('tolva:composer-insert-seq70', written, { once: true });
  fireEvent.click(await screen.findByText('Edit'));
  // The list mark "- " is gone from the quoted fact, and the text ends after the arrow, where the
  // user adds the new wording.
  expect(written.mock.calls[0]?.[0].detail).toEqual({
    text: 'Please update this in your memory: "Likes tea" → ',
  });
  // The panel has closed, yet the notice remains, since it belongs to the pill and not to the
  // panel.
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(screen.getByRole('status').textContent).toMatch(/^Draft is in the message box/);

  rerender(pill('max'));
  // The answer for the second bot is still open, so the facts of the first one must already be
  // gone.
  expect(screen.queryByRole('button')).toBeNull();
  await act(async () => answers.max.resolve(memory('- Likes coffee\n- Early riser')));
  expect(screen.getByText('Memory (2)')).toBeTruthy();
});

it('updates the number of facts when the bot changes its memory', async () => {
  const getMemory = vi.fn(async () => memory('- Likes tea'));
  const { state, set } = fakeEngine({ authPhase: 'connected', selectedMessages: [] });
  const engine = {
    ...state,
    api: mockEngineCalls(new EngineClient(), { getMemory }),
  } as unknown as EngineState;
  render(inWorkspace(<ActiveMemoryPill botId="ada" />, { engine }));
  expect(await screen.findByText('Memory (1)')).toBeTruthy();
  // The changed answer has no effect by itself; the count can only become 2 if the memory is
  // requested again.
  getMemory.mockResolvedValue(memory('- Likes tea\n- Early riser'));
  const digest = {
    tools: [],
    memory: [{ path: 'MEMORY.md', kind: 'updated' as const }],
    durationMs: 1,
  };
  // The new message carries a digest with a memory change, and its arrival is what makes the pill
  // ask again.
  act(() => set({ selectedMessages: [makeMessage('m', 1, { digest })] }));
  expect(await screen.findByText('Memory (2)')).toBeTruthy();
});

// Text without list entries gives no facts, and a failed request must look the same to the user:
// no pill and no error.
it.each([
  ['the memory has no entries', async () => memory('Plain words')],
  ['the memory cannot be loaded', () => Promise.reject(new Error('cut'))],
])('shows no memory button if %s', async (_, ask) => {
  const getMemory = vi.fn(ask);
  const engine = {
    ...fakeEngine({ authPhase: 'connected', selectedMessages: [] }).state,
    api: mockEngineCalls(new EngineClient(), { getMemory }),
  } as unknown as EngineState;
  const { container } = render(inWorkspace(<ActiveMemoryPill botId="ada" />, { engine }));
  // Waits for the very promise that the component received. The rejection is caught here so that
  // it does not fail the test, and act lets the resulting state settle.
  await act(async () => void (await getMemory.mock.results[0]?.value.catch(() => {})));
  // Without this check, an empty container could also mean that the memory was never requested.
  expect(getMemory).toHaveBeenCalledOnce();
  expect(container.textContent).toBe('');
});

it('offers to ask the bot to remember something, and to open all notes', async () => {
  const engine = {
    ...fakeEngine({ authPhase: 'connected', selectedMessages: [] }).state,
    api: mockEngineCalls(new EngineClient(), {
      getMemory: vi.fn(async () => memory('- Likes tea')),
    }),
  } as unknown as EngineState;
  const onOpenMemory = vi.fn();
  render(inWorkspace(<ActiveMemoryPill botId="ada" />, { engine, callbacks: { onOpenMemory } }));
  // The button toggles the panel, so the second use opens it only because the first action has
  // closed it.
  const show = async () =>
    fireEvent.click(await screen.findByRole('button', { name: 'Active memory' }));
  const written = vi.fn();
  const stop = onPageEvent('tolva:composer-insert-seq70', written);
  await show();
  fireEvent.click(await screen.findByRole('button', { name: 'Ask to remember' }));
  // This helper passes the event's detail directly, unlike the window listener in the first test,
  // which receives the whole event.
  expect(written.mock.calls[0]?.[0]).toEqual({ text: 'Please remember: ' });
  stop();
  await show();
  fireEvent.click(await screen.findByRole('button', { name: 'All notes' }));
  expect(onOpenMemory).toHaveBeenCalledOnce();
  expect(screen.queryByRole('dialog')).toBeNull();
});
