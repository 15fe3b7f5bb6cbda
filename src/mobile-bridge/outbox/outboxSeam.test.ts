/*
 * Checks the outbox seam against a simulated IndexedDB: what a second seam still finds after a
 * reload, and what the first one keeps while the database cannot be opened.
 */
import 'fake-indexeddb/auto';
import { expect, it, vi } from 'vitest';
import { createOutboxSeam } from './outboxSeam';

it('keeps drafts and messages across a reload, separately for each account scope', async () => {
  const first = createOutboxSeam();
  await first.saveDraft('', '', undefined);
  const message = { botId: 'b', threadId: 't', text: 'one' };
  const { sendId } = await first.enqueueTextMessage({ ...message, sendId: ' own ' });
  // Reuses the trimmed id "own", so the text "two" replaces "one" and the queue still has one
  // entry.
  await first.enqueueTextMessage({ ...message, text: 'two', sendId });
  expect(await first.updateItemStatus('other', sendId, 'sent')).toBeNull();
  await first.updateItemStatus('', sendId, 'failed', 'HTTP_500');

  // A new seam starts with empty maps, so these values can only come from the database.
  const next = createOutboxSeam();
  expect(await next.getDraft('default', 'main')).toMatchObject({ text: '', threadId: 'main' });
  const expected = { sendId: 'own', text: 'two', status: 'failed', lastErrorCode: 'HTTP_500' };
  expect(await next.listVisibleQueue('default')).toEqual([expect.objectContaining(expected)]);
});

it('keeps the newest draft and message when IndexedDB is not available', async () => {
  const seam = createOutboxSeam();
  await seam.saveDraft('a', 't', 'old');
  // The database keeps "old" from here on, while the seam's memory gets "new".
  vi.stubGlobal('indexedDB', undefined);
  await seam.saveDraft('a', 't', 'new');
  await seam.enqueueTextMessage({ accountScope: 'a', botId: 'b', threadId: 't', text: 'kept' });
  vi.unstubAllGlobals();
  expect((await seam.getDraft('a', 't'))?.text).toBe('new');
  expect(await seam.listVisibleQueue('a')).toHaveLength(1);
});
