/*
 * Checks the race in ThreadFolderList between loading an older thread and the user's next choice.
 * The engine is a fake whose openSearchResult returns promises that the test resolves by hand, so
 * the selection can change while a load is still under way.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { makeBot, makeThread } from '../../engineState/testEngine';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../stores/testing/fakes';
import { ThreadFolderList } from './ThreadFolderList';

afterEach(cleanup);

it('opens an older thread, unless the user opens another one while it loads', async () => {
  const older = { threads: [makeThread('Old')], nextBefore: null, hasMore: false };
  const engine = fakeEngine({ selection: { botId: 'ada', threadId: 'main' }, session: null });
  // One promise for each of the two clicks below. The mock returns them in this order, and shift()
  // resolves them in the same order.
  const opening = [pending<boolean>(), pending<boolean>()];
  const openSearchResult = vi.fn();
  for (const { promise } of opening) openSearchResult.mockReturnValueOnce(promise);
  Object.assign(engine.state, { api: { request: async () => older }, openSearchResult });
  const threadCounts = { open: 2000, settled: 0, archived: 0, runs: 0, settledMore: 0 };
  const bot = makeBot('ada', { threadCounts });
  const onOpen = vi.fn();
  const list = <ThreadFolderList bot={bot} formatTitle={String} onOpen={onOpen} place="sidebar" />;
  render(inWorkspace(list, { engine: engine.state }));

  // The row appears only after asynchronous work, so the test has to wait for it.
  const row = await screen.findByRole('button', { name: 'Old' });
  const open = async (threadId: string) => {
    fireEvent.click(row);
    // The selection must change before the promise resolves, because the component compares it
    // right after its await.
    engine.set({ selection: { botId: 'ada', threadId } });
    await act(async () => opening.shift()?.resolve(true));
  };
  // The same row is clicked both times. With 'other' selected the load of 'Old' is outdated and
  // onOpen stays silent; with 'Old' selected it runs once.
  await open('other');
  expect(onOpen).not.toHaveBeenCalled();
  await open('Old');
  expect(onOpen).toHaveBeenCalledOnce();
});
