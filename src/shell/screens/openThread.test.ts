// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { connectedEngine } from '../engineState/testEngine';
import { offerNotice } from '../stores/offerNotice';
import { openThread } from './openThread';

// The offer is in a store that the tests of this file share, so one left over would break the
// check for null in the last test.
beforeEach(() => offerNotice.set({ offer: null }));

it('offers to restore an archived thread, and opens it afterwards', async () => {
  const { engine, calls } = await connectedEngine();
  calls.getThreadMetadata.mockResolvedValue({ title: 'Taxes', archivedAt: 5 });
  await openThread(engine, 'b', 'b-9');
  expect(engine.get()).toMatchObject({ selection: { threadId: 'a-main' }, notice: null });
  expect(calls.activateThread).not.toHaveBeenCalled();

  // Restoring changes what the engine reports: without `archivedAt`, the next look at the thread
  // finds it open.
  calls.activateThread.mockImplementation(async () => {
    calls.getThreadMetadata.mockResolvedValue({ title: 'Taxes' });
  });
  const { offer } = offerNotice.get();
  expect(offer?.text).toBe('The chat “Taxes” is in the archive.');
  // The result of `run` is not awaited, so the selection is polled.
  offer?.run();
  await expect.poll(() => engine.get().selection?.threadId).toBe('b-9');
});

// The first row also has an archived thread, which shows that an unknown bot leads to the notice
// and not to an offer.
it.each([
  ['of an unknown bot', 'x', { title: 'Taxes', archivedAt: 5 }],
  ['that no longer exists', 'b', null],
])('shows a notice that a thread %s cannot be opened', async (_, botId, metadata) => {
  const { engine, calls } = await connectedEngine();
  calls.getThreadMetadata.mockResolvedValue(metadata);
  await openThread(engine, botId, 'b-9');
  expect(engine.get().notice).toBe('This bot or thread is no longer available');
  expect(offerNotice.get().offer).toBeNull();
});
