// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { readBookmarks } from '../../../chat/tools/bookmarks/bookmarks';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { hear } from '../../../engine/pageEvents';
import { findRoom, forgetRooms, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { toggleMemory } from './messageActions';

afterEach(() => {
  forgetRooms();
  vi.restoreAllMocks();
});

it('keeps what is saved in a room among the saved answers, until it is taken back', async () => {
  const answer = { id: 'turn-1', seqNo: 1, at: 5, authorName: '@owl', text: 'Beans and rice' };
  upsertRoom(makeRoom({ messages: [answer] }));
  const message = () => findRoom('r1')?.messages[0] ?? expect.fail();
  vi.spyOn(RoomsApi, 'saveMemory').mockResolvedValue('m1');
  vi.spyOn(RoomsApi, 'revokeMemory').mockResolvedValue({});
  const undo = new Promise<() => void>((resolve) => {
    const stop = hear('tolva:r20a-toast', (toast) => {
      stop();
      resolve((toast as { undo: () => void }).undo);
    });
  });
  const saved = { id: 'turn-1', roomId: 'r1', botName: '@owl', text: 'Beans and rice', at: 5 };
  const shelf = (expected: object[]) =>
    vi.waitFor(() => expect(readBookmarks()).toMatchObject(expected));

  await toggleMemory('r1', message());
  await shelf([saved]);
  (await undo)();
  await shelf([]);
  await toggleMemory('r1', message());
  await shelf([saved]);
  await toggleMemory('r1', message());
  await shelf([]);
});
