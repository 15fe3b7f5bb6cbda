// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { readThreadJob } from '../../../engine/endpoints/threadJob';
import { connectedEngine, settle } from '../../../shell/engineState/testEngine';
import { useDelegationJobs } from './useDelegationJobs';

/**
 * Checks how the hook behaves when the lazily imported polling module cannot be loaded at first.
 * The mock factory counts the import attempts and throws while `isLost` is set, then hands out the
 * real module. The state has to be hoisted, because `vi.mock` runs before the other statements.
 */
const connection = vi.hoisted(() => ({ isLost: true, attempts: 0 }));
vi.mock('./followThreadJob', async (importOriginal) => {
  connection.attempts += 1;
  if (connection.isLost) throw new Error('The connection was lost.');
  return importOriginal();
});
vi.mock('../../../engine/endpoints/threadJob');

beforeEach(() => {
  vi.useFakeTimers();
  connection.isLost = true;
  connection.attempts = 0;
});
afterEach(() => vi.useRealTimers());

it('stops loading after the chat was closed', async () => {
  const { engine } = await connectedEngine();
  const { unmount } = renderHook(() => useDelegationJobs(engine));
  // With fake timers, `waitFor` also advances the clock, so the retry delays pass. A second
  // attempt proves that a retry took place.
  await vi.waitFor(() => expect(connection.attempts).toBeGreaterThan(1));
  unmount();
  const { attempts } = connection;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(connection.attempts).toBe(attempts);
  // A remaining timer would mean that the retry loop outlived the component.
  expect(vi.getTimerCount()).toBe(0);
});

it('shows the work of other bots once the connection is back', async () => {
  const helper = { botId: 'b', botName: 'Mira', threadId: 'b-main', createdAt: 1 };
  // The parent is not among the nodes, so the task still counts as delegated, with a fallback name
  // for the asker.
  const node = { ...helper, id: 'job', parentId: 'root', status: 'running', reply: 'none' };
  vi.mocked(readThreadJob).mockResolvedValue({
    since: 0,
    version: '1',
    nodes: [node],
    needsInput: [],
  } as never);
  const { engine } = await connectedEngine();
  const { result, unmount } = renderHook(() => useDelegationJobs(engine));
  await vi.waitFor(() => expect(connection.attempts).toBeGreaterThan(1));
  expect(result.current).toEqual([]);
  connection.isLost = false;
  // Gives the pending retry time to run, and `act` applies the state updates that follow.
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  await vi.waitFor(() => expect(result.current).toMatchObject([{ helper: { name: 'Mira' } }]));
  unmount();
  await settle();
});
