// @vitest-environment jsdom

import { renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import { countUnsentMessages, useOutbox } from './useOutbox';

it('saves a copy of a message only once its code is loaded, and says so', async () => {
  // This partial engine has just the two fields that the test supplies.
  const engine = createStore({ session: null, authPhase: 'offline' }) as unknown as EngineState;
  const { result, unmount } = renderHook(() => useOutbox(engine));
  const save = () =>
    result.current.saveInFlight({ sendId: 's1', botId: 'a', threadId: 'a-main', text: 'hello' });
  // Nothing has loaded the lazy part yet, so the synchronous save falls back to false.
  expect(save()).toBe(false);
  // Counting awaits the same lazy part that the mounted hook registered, so the next save finds
  // it.
  await countUnsentMessages();
  expect(save()).toBe(true);
  unmount();
});
