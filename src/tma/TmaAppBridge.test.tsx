/*
 * Checks that a request for a bot survives until the bots have loaded, and that the app state is
 * published. Requests enter as page events and the fake engine supplies the store, while the
 * results are read from the `selectThread` mock and from `readAppState`.
 */
import { act, render } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { emitPageEvent } from '../engine/pageEvents';
import { normalizeLease } from '../engine/records/lease';
import type { Bot } from '../engine/records/types';
import { inWorkspace } from '../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../shell/stores/testing/fakes';
import { readAppState } from './appState';
import { TmaAppBridge } from './TmaAppBridge';

const bot = (id: string, more: Partial<Bot> = {}) =>
  ({ id, name: id, threadId: `${id} own`, busy: false, isDefault: false, ...more }) as Bot;

it('opens the last requested bot once it is available, and publishes the app state', () => {
  const engine = fakeEngine({ authPhase: 'loading', bots: [], selection: null });
  const selectThread = vi.fn();
  Object.assign(engine.state, { selectThread });
  render(inWorkspace(<TmaAppBridge />, { engine: engine.state }));
  act(() => {
    emitPageEvent('tolva:tma73-select-bot', { botId: 'a' });
    // This request replaces the one for `a`, and the next one is ignored because its `botId` is
    // empty. So `b` is the one left waiting.
    emitPageEvent('tolva:tma73-select-bot', { botId: 'b', threadId: '' });
    emitPageEvent('tolva:tma73-select-bot', { botId: '' });
  });
  expect(selectThread).not.toHaveBeenCalled();

  const shared = normalizeLease({ kind: 'rent', sponsor_display_name: 'Anna' });
  const bots = [bot('a', { shared }), bot('b', { mainThreadId: 'b main', busy: true })];
  act(() => engine.set({ authPhase: 'connected', bots }));
  // The empty `threadId` counts as absent, so `b main` is chosen before the bot's own `b own`.
  expect(selectThread.mock.calls).toEqual([['b', 'b main']]);
  expect(readAppState()).toMatchObject({
    authPhase: 'connected',
    bots: [
      { id: 'a', badge: 'Rented · Anna' },
      { id: 'b', busy: true },
    ],
    botId: null,
  });
  // Bot `b` is not shared, so the key itself must be missing, not just undefined.
  expect(readAppState()?.bots[1]).not.toHaveProperty('badge');
  act(() => emitPageEvent('tolva:tma73-select-bot', { botId: 'a', threadId: 't' }));
  expect(selectThread).toHaveBeenLastCalledWith('a', 't');
});
