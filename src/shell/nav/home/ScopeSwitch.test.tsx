/*
 * Checks the scope tabs by recording, in one list, what is shown first and what two clicks then
 * cause. Store changes, page events and the `onBeforeOpen` callback all push to that list, so a
 * single comparison covers both the effects and their order.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { onPageEvent } from '../../../engine/pageEvents';
import { normalizeRoom } from '../../../engine/records/room';
import { type RoomsState, roomsStore } from '../../../sharing/rooms/roomsStore';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import { ScopeSwitch } from './ScopeSwitch';

function showRooms(state: Pick<RoomsState, 'available' | 'scope'>, kind: string) {
  const room = normalizeRoom({ id: 'r', kind, unreadCount: 1 });
  roomsStore.set({ ...state, rooms: room ? [room] : [] });
  // The callback uses `seen` before its declaration. That works because it runs on a click, when
  // the list already exists.
  render(inWorkspace(<ScopeSwitch onBeforeOpen={() => seen.push('closed')} />));
  const selected = screen.getByRole('tab', { selected: true }).getAttribute('aria-label');
  const seen: unknown[] = [selected, screen.queryByLabelText('New messages') !== null];
  const stops = [
    roomsStore.subscribe(() => seen.push(roomsStore.get().scope)),
    onPageEvent('tolva:r20a', (detail) => seen.push((detail as { view: string }).view)),
  ];
  fireEvent.click(screen.getByRole('tab', { name: /Team/ }));
  fireEvent.click(screen.getByRole('tab', { name: 'Just me' }));
  // The room store outlives a test, so a listener left behind would react to the next case.
  for (const stop of stops) stop();
  return seen;
}

// In the third case the click on the team changes nothing, as that scope is already set, so only
// `me` is recorded.
it.each([
  [{ available: false, scope: 'team' }, 'project_group', ['Just me', false]],
  [{ available: true, scope: 'me' }, 'project_group', ['Just me', true, 'team', 'me']],
  [{ available: true, scope: 'team' }, 'project_group', ['Team', false, 'me']],
  [{ available: true, scope: 'me' }, 'private', ['Just me', true, 'closed', 'new-group']],
] as const)('switches between own bots and the team: %o with a %s room', (state, kind, result) => {
  expect(showRooms(state, kind)).toEqual(result);
});
