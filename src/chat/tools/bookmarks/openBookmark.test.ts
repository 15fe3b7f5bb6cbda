// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { EngineState } from '../../../shell/engineState/types';
import { openMessage } from './openBookmark';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('says so if an edited conversation no longer shows the message', async () => {
  const setNotice = vi.fn();
  const selection = { botId: 'a', threadId: 'a-main' };
  const engine = { get: () => ({ selection }), setNotice } as unknown as EngineState;
  const opening = openMessage(engine, { ...selection, id: 'm1' });
  await vi.runAllTimersAsync();
  await opening;
  expect(setNotice).toHaveBeenCalledOnce();
});
