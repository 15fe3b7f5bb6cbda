// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { onPageEvent } from '../../../engine/pageEvents';
import { findRoom, resetRooms, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { toggleMemory } from './messageActions';

afterEach(() => {
  // The rooms live in a store shared by the whole module, so they would otherwise remain for a
  // later test.
  resetRooms();
  vi.restoreAllMocks();
});

it('saves a message to the memory of the room with a notice, and undoes it', async () => {
  const answer = { id: 'turn-1', seqNo: 1, at: 5, authorName: '@owl', text: 'Beans and rice' };
  upsertRoom(makeRoom({ messages: [answer] }));
  // Reads the store anew on each call, because a change replaces the message object and an older
  // reference would keep the old savedToMemory.
  const message = () => findRoom('r1')?.messages[0] ?? expect.fail();
  // This is the id of the memory entry, which the undo must hand to revokeMemory below.
  vi.spyOn(RoomsApi, 'saveMemory').mockResolvedValue('m1');
  const revoke = vi.spyOn(RoomsApi, 'revokeMemory').mockResolvedValue({});
  const toasts: { text: string; undo?: () => void }[] = [];
  const stop = onPageEvent(
    'tolva:r20a-toast',
    (toast) => void toasts.push(toast as (typeof toasts)[0]),
  );

  await toggleMemory('r1', message());
  expect(message().savedToMemory).toBe(true);
  expect(toasts[0]).toMatchObject({ text: 'Saved · everybody in the room sees it' });
  toasts[0]?.undo?.();
  // The undo is started without waiting for its promise, so the result has to be polled.
  await vi.waitFor(() => expect(message().savedToMemory).toBe(false));
  expect(revoke).toHaveBeenCalledWith('r1', 'm1');
  stop();
});
