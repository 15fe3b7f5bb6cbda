/*
 * Checks how the approval card records the engine's answer to a decision. Each case puts a room in
 * the store, clicks the approve button against a stubbed request, and then reads the decision back
 * from the store.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import type { RoomMessage } from '../../../engine/records/roomTypes';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { findRoom, resetRooms, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { RoomApprovalCard } from './RoomApprovalCard';

afterEach(() => {
  cleanup();
  resetRooms();
  vi.unstubAllGlobals();
});

// An `allowed` outcome is stored as `approved`; `asked_again` must leave `decided` undefined,
// since the card returns before it changes the message.
it.each([
  ['allowed', 'approved'],
  ['asked_again', undefined],
])('after the outcome “%s” the decision is %s', async (outcome, decided) => {
  const sent = stubFetch({ body: { ok: true, outcome } });
  const decision = { approvalId: 'a1', ownerName: 'Ann Lee' };
  const reply = { id: 'm1', seqNo: 1, authorKind: 'bot', text: 'May I?', turnId: 't1', decision };
  const room = makeRoom({ messages: [reply] });
  upsertRoom(room);
  render(inWorkspace(<RoomApprovalCard room={room} message={room.messages[0] as RoomMessage} />));
  const approve = screen.getByRole<HTMLButtonElement>('button', { name: 'Approve' });
  fireEvent.click(approve);
  // Waiting for the button to be enabled again, not just for the request, ensures that the action
  // has ended before the store is read.
  await waitFor(() => expect([sent.length, approve.disabled]).toEqual([1, false]));
  expect(findRoom('r1')?.messages[0]?.decided).toBe(decided);
});
