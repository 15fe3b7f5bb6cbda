/*
 * Checks that RoomsSource closes the open room when the automations are requested, using a real
 * workspace context and the shared rooms store.
 */
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { makeWorkspace } from '../../shell/screens/testing/inWorkspace';
import { WorkspaceContext } from '../../shell/screens/useWorkspace';
import { RoomsSource } from './RoomsSource';
import { openRoom, resetRooms, roomsStore } from './roomsStore';

afterEach(() => {
  cleanup();
  resetRooms();
});

it('closes the room when the user opens the automations, even if they are open behind it', () => {
  const workspace = makeWorkspace();
  // The automations are open from the start, so opening them again changes no navigation state.
  // Only the request itself can close the room.
  workspace.navigation.openAutomations();
  render(
    <WorkspaceContext value={workspace}>
      <RoomsSource onChange={vi.fn()} />
    </WorkspaceContext>,
  );
  act(() => openRoom('r1'));
  act(() => workspace.callbacks.onOpenAutomations());
  expect(roomsStore.get().openRoomId).toBeNull();
});
