// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { tell } from '../../engine/pageEvents';
import { readDraft, sendIdOf, writeDraft } from './chat/roomDrafts';
import { keepRoomsOf } from './keepRoomsOf';
import { forgetRooms, openRoom, roomsStore, upsertRoom } from './roomsStore';
import { makeRoom } from './testing/makeRoom';

// The person is set before the room and the draft, because a change of person forgets both.
// Clearing the storage first keeps the person of the previous test from counting as such a change.
beforeEach(() => {
  sessionStorage.clear();
  forgetRooms();
  keepRoomsOf('session-bea@example.org');
  upsertRoom(makeRoom());
  openRoom('r1');
  writeDraft('r1', 'Half a thought');
});

it.each<[string, () => void, boolean]>([
  ['the same person has signed in again', () => keepRoomsOf('session-bea@example.org'), true],
  ['somebody else goes on', () => keepRoomsOf('session-cy@example.org'), false],
  ['another session has taken over', () => signOut('other-session'), true],
  ['the person has signed out', () => signOut('signed-out'), false],
])('when %s', (_, happen, isKept) => {
  // Read before the change, so that the comparison below shows whether the id outlived it.
  const sendId = sendIdOf('r1', 'Half a thought');
  happen();
  expect(readDraft('r1')).toBe(isKept ? 'Half a thought' : '');
  expect(roomsStore.get().openRoomId).toBe(isKept ? 'r1' : null);
  expect(sendIdOf('r1', 'Half a thought') === sendId).toBe(isKept);
  expect(JSON.stringify(sessionStorage).includes('bea@')).toBe(isKept);
});

/**
 * May stand below the table, since the arrow functions there call it only when a test runs.
 */
const signOut = (reason: 'signed-out' | 'other-session') => tell('tolva:signed-out', { reason });
