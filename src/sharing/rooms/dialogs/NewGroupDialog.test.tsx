/*
 * Creates a group once for each preset through the real dialog, with only fetch replaced, and
 * checks the request that goes out.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { resetRooms, roomsStore } from '../roomsStore';
import { NewGroupDialog } from './NewGroupDialog';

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
  // Anchored at the start only, because the accessible name of a radio may go on after the
  // preset's title.
  fireEvent.click(screen.getByRole('radio', { name: new RegExp(`^${preset}`) }));
  // For Family the slider is still in the document, but hidden by visibility, and queries by role
  // skip hidden elements.
  expect(screen.queryByRole('slider') !== null).toBe(cap !== null);
  fireEvent.click(screen.getByRole('button', { name: 'Create group' }));
  // Opening the room is the last step of creating it, so the request has been recorded by then.
  await waitFor(() => expect(roomsStore.get().openRoomId).toBe('new'));
  // No name was typed, so the title is the placeholder text.
  expect(sent[0]).toMatchObject({
    path: '/api/rooms',
    body: { title: 'Q1 Launch', trustTier, kind, roomBudgetCapUsd: cap },
  });
  expect(sent[0]?.headers.get('idempotency-key')).toMatch(/^r20a-/);
});
