// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { EngineState } from '../../../shell/engineState/types';
import { openMessage } from './openBookmark';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('says so if the conversation no longer contains the message', async () => {
  const setNotice = vi.fn();
  const selection = { botId: 'a', threadId: 'a-main' };
  const state = { selection, selectedMessages: [], selectedMessagesAllSeq65: [] };
  const engine = { get: () => state, setNotice } as unknown as EngineState;
  const opening = openMessage(engine, { ...selection, id: 'm1' });
  await vi.runAllTimersAsync();
  await opening;
  expect(setNotice).toHaveBeenCalledOnce();
});
