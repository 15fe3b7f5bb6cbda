import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../../shell/stores/testing/fakes';
import { resetRooms, roomsStore } from '../roomsStore';
import { NewGroupDialog } from './NewGroupDialog';
import { RoomInviteDialog } from './RoomInviteDialog';

const noop = () => {};

afterEach(() => {
  cleanup();
  resetRooms();
  vi.unstubAllGlobals();
});

it.each([
  ['Family', null, 'family_full', 'project_group'],
  ['Team', 50, 'team_office', 'project_group'],
  ['Client / contractor', 50, 'client_scoped', 'client_portal'],
])('creates a group for %s', async (preset, cap, trustTier, kind) => {
  const sent = stubFetch({ body: { room: { id: 'new' } } });
  render(inWorkspace(<NewGroupDialog onClose={noop} onCreated={noop} />));
  fireEvent.click(screen.getByRole('radio', { name: new RegExp(`^${preset}`) }));
  expect(screen.queryByRole('slider') !== null).toBe(cap !== null);
  fireEvent.click(screen.getByRole('button', { name: 'Create group' }));
  await waitFor(() => expect(roomsStore.get().openRoomId).toBe('new'));
  expect(sent[0]).toMatchObject({
    path: '/api/rooms',
    body: { title: 'Q1 Launch', trustTier, kind, roomBudgetCapUsd: cap },
  });
  expect(sent[0]?.headers.get('idempotency-key')).toMatch(/^r20a-/);
});

it('asks for a missing user name before creating a group', async () => {
  const sent = stubFetch({ body: { room: { id: 'new' } } });
  const { state: engine, set } = fakeEngine({ session: { kind: 'loopback' } as never });
  const { api } = fakeClient();
  const request = vi.spyOn(api, 'request');
  const checkSession = async () => set({ session: { kind: 'loopback', name: 'Mira' } as never });
  Object.assign(engine, { api, checkSession });
  render(inWorkspace(<NewGroupDialog onClose={noop} onCreated={noop} />, { engine }));
  fireEvent.change(screen.getByLabelText('Your name'), { target: { value: ' Mira ' } });
  fireEvent.click(screen.getByRole('button', { name: 'Create group' }));
  await waitFor(() => expect(roomsStore.get().openRoomId).toBe('new'));
  const named = { body: JSON.stringify({ name: 'Mira' }) };
  expect(request).toHaveBeenCalledWith('/api/auth/name', expect.objectContaining(named));
  expect(sent[0]?.path).toBe('/api/rooms');

  cleanup();
  render(inWorkspace(<RoomInviteDialog roomId="new" onClose={noop} />, { engine }));
  expect(screen.queryByLabelText('Your name')).toBeNull();
});
