// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { pending } from '../../stores/testing/fakes';
import { connectedEngine } from '../testEngine';
import { useNewThread } from './useNewThread';

// `openId` is the thread that must be selected at the end: the new one, or the one chosen during
// creation.
it.each([
  ['opens a new thread', false, 'b-new'],
  ['does not leave a chat that was opened meanwhile', true, 'a-2'],
])('%s', async (_, opensOther, openId) => {
  const { engine, calls } = await connectedEngine();
  // Stays unresolved until the test resolves it, which leaves time to select `a-2` while the
  // creation is running.
  const created = pending<string>();
  calls.createThread.mockReturnValue(created.promise);
  const onCreated = vi.fn();
  const { result } = renderHook(() => useNewThread(engine, onCreated));
  await act(async () => {
    const creation = result.current.create('b', 'New chat');
    if (opensOther) engine.selectThread('a', 'a-2');
    created.resolve('b-new');
    await creation;
  });
  expect(engine.get().selection?.threadId).toBe(openId);
  // The callback is skipped together with the selection.
  expect(onCreated).toHaveBeenCalledTimes(opensOther ? 0 : 1);
});
