/*
 * Removes a guest through the real menu, restores them with the toast's button, and checks the
 * rooms store after both steps. Only the two RoomsApi calls are mocked; the store, the list and
 * the toast host work together as in the app.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { ToastHost } from '../../../shell/kit/ToastHost';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { findRoom, resetRooms, upsertRoom, useRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { RoomMembers } from './RoomMembers';

// The store lives outside React, so unmounting alone would leave the room for the next case.
afterEach(() => {
  cleanup();
  resetRooms();
  vi.restoreAllMocks();
});

/**
 * Reads the room from the store, so the list renders again after each patch, as a fixed prop would
 * not.
 */
function Members() {
  const room = useRoom('r1');
  return room && <RoomMembers room={room} />;
}

it.each([
  ['without a bot', 'Ann Lee', false],
  ['with their own bot, which stays removed,', 'Guest One', true],
])('a member removed %s can be restored with "Undo"', async (_, ownerName, losesBot) => {
  vi.spyOn(RoomsApi, 'revokeParticipant').mockResolvedValue({});
  const add = vi.spyOn(RoomsApi, 'addParticipant').mockResolvedValue({});
  upsertRoom(makeRoom({ bots: [{ id: 'owl', name: 'Owl', ownerName }] }));
  const element = (
    <>
      <Members />
      <ToastHost />
    </>
  );
  render(inWorkspace(element));
  fireEvent.click(screen.getByRole('button', { name: 'More · Guest One' }));
  fireEvent.click(await screen.findByText('Revoke access'));
  await waitFor(() => expect(findRoom('r1')?.people).toHaveLength(1));
  fireEvent.click(await screen.findByRole('button', { name: 'Undo' }));
  await waitFor(() => expect(findRoom('r1')?.people).toHaveLength(2));
  expect(add).toHaveBeenCalledWith('r1', { kind: 'person', id: 'guest' }, 'room');
  // `queryByText` gives null instead of throwing, so one assertion covers both rows of the table.
  expect(screen.queryByText(/Only Guest One can add their bots/) !== null).toBe(losesBot);
});
