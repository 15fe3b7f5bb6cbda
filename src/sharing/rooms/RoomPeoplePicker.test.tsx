/*
 * Drives the picker through its visible controls with `fetch` stubbed, then compares the request
 * that was sent with what the rooms store holds afterwards. Tests that read the room back with
 * `findRoom` put it into the store first, because the picker patches the stored room and not its
 * prop.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { RoomPeoplePicker } from './RoomPeoplePicker';
import { findRoom, resetRooms, upsertRoom } from './roomsStore';
import { makeRoom } from './testing/makeRoom';

// The rooms store and the stubbed globals outlive a rendered component, so without this one test
// would leak into the next.
afterEach(() => {
  cleanup();
  resetRooms();
  vi.unstubAllGlobals();
});

it('asks the owner of a bot to agree before charging them in the room', async () => {
  // `ownerIsMe` is left out, so the payer step treats the bot as Bea's and names her in its
  // labels.
  const owl = { kind: 'bot', id: 'b2', name: 'Fox', handle: '@fox', ownerName: 'Bea' };
  const sent = stubFetch({ body: { items: [owl] } });
  const room = makeRoom();
  upsertRoom(room);
  render(inWorkspace(<RoomPeoplePicker room={room} />));
  // Has to wait, because the directory search starts only after a delay.
  fireEvent.click(await screen.findByRole('button', { name: /@fox/ }));
  fireEvent.click(screen.getByRole('radio', { name: /Bea's wallet/ }));
  fireEvent.click(screen.getByRole('button', { name: 'Ask Bea to agree' }));
  await waitFor(() => expect(findRoom('r1')?.bots).toHaveLength(2));
  expect(sent.find(({ init }) => init.method === 'POST')).toMatchObject({
    path: '/api/rooms/r1/participants',
    body: { kind: 'bot', id: 'b2', payer: 'bot_owner' },
  });
  // The request asks for `bot_owner`, but the room is recorded as payer until Bea agrees.
  expect(findRoom('r1')?.bots[1]).toMatchObject({ handle: '@fox', payer: 'room' });
});

it('explains to a member without admin rights that only admins invite people', async () => {
  stubFetch({ body: { items: [] } });
  render(inWorkspace(<RoomPeoplePicker room={makeRoom({ isAdmin: false })} />));
  const field = screen.getByLabelText('Find a bot of yours');
  fireEvent.change(field, { target: { value: 'eve@example.test' } });
  await screen.findByText(/Only admins invite people/);
  // `queryByText` gives null for a missing text, where `getByText` would throw.
  expect(screen.queryByText(/Paste an email/)).toBeNull();
});

it('invites by email, and copies the link when the engine sends no mail', async () => {
  const link = 'https://tolva.test/g/abc';
  // One body serves both calls: the search reads `items` and the invite reads `inviteUrl`.
  const sent = stubFetch({ body: { items: [], inviteUrl: link } });
  const writeText = vi.fn(async () => {});
  // This replaces the whole navigator, so `userAgent` has to be supplied along with the clipboard.
  vi.stubGlobal('navigator', { clipboard: { writeText }, userAgent: '' });
  const room = makeRoom();
  upsertRoom(room);
  render(inWorkspace(<RoomPeoplePicker room={room} />));
  const field = screen.getByLabelText('Find a person or bot, or paste an email');
  fireEvent.change(field, { target: { value: 'eve@example.test' } });
  fireEvent.click(screen.getByRole('button', { name: /Invite eve@example.test/ }));
  const shown = await screen.findByText('tolva.test/g/abc');
  expect(writeText).toHaveBeenCalledExactlyOnceWith(link);
  // The shown link is already selected, ready to be copied by hand.
  expect(window.getSelection()?.toString()).toBe('tolva.test/g/abc');
  // Copying by hand adds the protocol that the shown link omits.
  const setData = vi.fn();
  fireEvent.copy(shown, { clipboardData: { setData } });
  expect(setData).toHaveBeenCalledWith('text/plain', link);
  expect(sent.find(({ init }) => init.method === 'POST')).toMatchObject({
    path: '/api/rooms/r1/participants',
    body: { kind: 'person', email: 'eve@example.test' },
  });
  // Invited people are not members before they have joined.
  expect(findRoom('r1')?.people).toEqual(room.people);
});
