/*
 * Renders the invite cover over a fake connected engine with a room link still pending, and checks
 * what takes it away. The tests drive it through the invite, the reports store and a page event,
 * each wrapped in act so that React has rendered before the check. The pending invite outlives a
 * render, so it is cleared after each test.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { emitPageEvent } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { capturePendingRoomLink, clearPendingInvite } from '../device/pendingInvites';
import { inWorkspace } from '../screens/testing/inWorkspace';
import type { Reports } from '../screens/useWorkspace';
import { fakeEngine } from '../stores/testing/fakes';
import { RoomEntryScreen } from './RoomEntryScreen';

afterEach(() => {
  cleanup();
  clearPendingInvite();
});

function openPage() {
  // The address has to be set before the capture, and the capture before the render: the cover
  // decides on its first render whether the user is invited.
  window.history.replaceState(null, '', '/g/a-room-link');
  capturePendingRoomLink(window);
  const reports = createStore<Reports>({
    updates: null,
    hasRooms: false,
    hasRoomNews: false,
    openRoomId: null,
  });
  const engine = fakeEngine({ authPhase: 'connected' });
  render(inWorkspace(<RoomEntryScreen />, { engine: engine.state, reports }));
  return reports;
}
const covers = () => screen.queryByText(/invite/) !== null;

it('shows the invite screen until the invited room is open, and not again afterwards', () => {
  const reports = openPage();
  // Using up the link is not enough to end the cover, because openRoomId is still null.
  act(() => clearPendingInvite('room'));
  expect(covers()).toBe(true);
  act(() => reports.set({ hasRooms: true, openRoomId: 'fair' }));
  expect(covers()).toBe(false);
  act(() => reports.set({ openRoomId: null }));
  expect(covers()).toBe(false);
});

it('hides the invite screen when the dialog about a failed room link opens', () => {
  openPage();
  act(() => clearPendingInvite('room'));
  expect(covers()).toBe(true);
  act(() => emitPageEvent('tolva:r20c', { view: 'activate', code: '/g/a-room-link' }));
  expect(covers()).toBe(false);
});
