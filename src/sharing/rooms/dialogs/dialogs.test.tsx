/*
 * Tests the room dialogs and the people picker through their visible labels, with fetch stubbed
 * and the rooms kept in the real roomsStore. A typical test puts a room in the store or fakes an
 * engine, renders inside a workspace, clicks, and then compares the recorded requests with the
 * state of the store. That store is shared by the tests, so it is reset after each of them.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Message } from '../../../engine/records/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../../shell/stores/testing/fakes';
import { RoomPeoplePicker } from '../RoomPeoplePicker';
import { findRoom, resetRooms, roomsStore, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { NewGroupDialog } from './NewGroupDialog';
import { RoomInviteDialog } from './RoomInviteDialog';
import { ShareChatToRoomDialog } from './ShareChatToRoomDialog';

const noop = () => {};

// Components are unmounted before the store is reset, so none of them reacts to the emptied store.
// Unstubbing the globals restores the navigator that the e-mail test replaces.
afterEach(() => {
  cleanup();
  resetRooms();
  vi.unstubAllGlobals();
});

// The columns are the preset's label, the expected budget cap, the trust tier and the kind of
// room. A null cap also means that no budget slider is shown.
it.each([
  ['Family', null, 'family_full', 'project_group'],
  ['Team', 50, 'team_office', 'project_group'],
  ['Client / contractor', 50, 'client_scoped', 'client_portal'],
])('creates a group for %s', async (preset, cap, trustTier, kind) => {
  const sent = stubFetch({ body: { room: { id: 'new' } } });
  render(inWorkspace(<NewGroupDialog onClose={noop} onCreated={noop} />));
  // The radio's accessible name also contains the preset's note, so only its beginning is matched.
  fireEvent.click(screen.getByRole('radio', { name: new RegExp(`^${preset}`) }));
  expect(screen.queryByRole('slider') !== null).toBe(cap !== null);
  fireEvent.click(screen.getByRole('button', { name: 'Create group' }));
  // Opening the new room is the last visible effect, so by then the create request has been
  // recorded.
  await waitFor(() => expect(roomsStore.get().openRoomId).toBe('new'));
  // No title is typed in this test, so the expected one has to be supplied by the dialog.
  expect(sent[0]).toMatchObject({
    path: '/api/rooms',
    body: { title: 'Q1 Launch', trustTier, kind, roomBudgetCapUsd: cap },
  });
  expect(sent[0]?.headers.get('idempotency-key')).toMatch(/^r20a-/);
});

it('asks for a missing user name before creating a group', async () => {
  const sent = stubFetch({ body: { room: { id: 'new' } } });
  // A session without a name is what makes the name field appear.
  const { state: engine, set } = fakeEngine({ session: { kind: 'loopback' } as never });
  const { api } = fakeClient();
  const request = vi.spyOn(api, 'request');
  // Stands in for the session check after saving. It puts the name into the session, and that is
  // what removes the field later.
  const checkSession = async () => set({ session: { kind: 'loopback', name: 'Mira' } as never });
  // Saving the name goes through engine.api, so the spied client has to replace the fake engine's
  // own.
  Object.assign(engine, { api, checkSession });
  render(inWorkspace(<NewGroupDialog onClose={noop} onCreated={noop} />, { engine }));
  fireEvent.change(screen.getByLabelText('Your name'), { target: { value: ' Mira ' } });
  fireEvent.click(screen.getByRole('button', { name: 'Create group' }));
  await waitFor(() => expect(roomsStore.get().openRoomId).toBe('new'));
  // The name is typed with spaces around it and must be sent trimmed.
  const named = { body: JSON.stringify({ name: 'Mira' }) };
  expect(request).toHaveBeenCalledWith('/api/auth/name', expect.objectContaining(named));
  // The name request is seen by the spy on api, and the first request recorded by the fetch stub
  // is the one that creates the room.
  expect(sent[0]?.path).toBe('/api/rooms');

  // Mounts another dialog with the same engine. Its session has a name by now, so the question
  // must not come back.
  cleanup();
  render(inWorkspace(<RoomInviteDialog roomId="new" onClose={noop} />, { engine }));
  expect(screen.queryByLabelText('Your name')).toBeNull();
});

const createMessage = (id: string, text: string) =>
  ({ id, role: 'user', kind: 'text', text, at: 1 }) as Message;

it('previews what is hidden in a shared chat, and leaves the redaction to the engine', async () => {
  const sent = stubFetch({ body: { roomId: 'new', inviteUrl: '/g/abc' } });
  // A failing list of rooms must not keep the dialog from finishing. The new room is then known
  // only from what the dialog stored itself.
  vi.spyOn(RoomsApi, 'list').mockRejectedValueOnce(new Error('offline'));
  // Five messages, so that the default start, the fourth from the end, differs from the first
  // message. Both secrets are in the last one and stay in the shared part in either mode.
  const selectedMessages = [
    createMessage('a', 'Old'),
    ...['b', 'c', 'd'].map((id) => createMessage(id, id)),
    createMessage('e', 'password = hunter2, ann@example.org'),
  ];
  const { state: engine } = fakeEngine({
    bots: [],
    selectedBot: null,
    selectedTask: { threadId: 't', title: 'Fair' } as never,
    selectedMessages,
    selectedHasEarlier: true,
  });
  render(inWorkspace(<ShareChatToRoomDialog onClose={noop} />, { engine }));
  const counts = () => document.querySelector('[data-r20a-preview-counts]')?.textContent;
  expect(counts()).toBe('5+ messages · 0 files · 2 hidden');
  // The password must be masked in the drawn lines too, not just counted.
  expect(screen.queryByText(/hunter2/)).toBeNull();
  fireEvent.click(screen.getByRole('radio', { name: 'From this message' }));
  expect(counts()).toBe('4 messages · 0 files · 2 hidden');
  fireEvent.click(screen.getByRole('button', { name: 'Open room & copy link' }));
  await screen.findByRole('button', { name: 'Go to room' });
  // The start is "b" without any line being clicked: switching the mode selects it.
  expect(sent[0]).toMatchObject({
    path: '/api/collab/chats/share',
    body: { sourceThreadId: 't', startMessageId: 'b', redactMode: 'auto_pii_secrets' },
  });
  expect(JSON.stringify(sent[0]?.body)).not.toContain('hidden]');
  // The title comes from the thread, and the kind from the team preset that is selected at first.
  expect(findRoom('new')).toMatchObject({ title: 'Fair', kind: 'project_group' });
});

it('explains that the code of an existing invite is shown only once', async () => {
  // The reply has an id and a url but marks the secret as not issued again, so the dialog has to
  // explain this instead of offering the link as new.
  stubFetch({ body: { secretNotReissued: true, id: 'i', url: '/g/x' } });
  upsertRoom(makeRoom());
  render(inWorkspace(<RoomInviteDialog roomId="r1" onClose={noop} />));
  fireEvent.click(screen.getByRole('button', { name: 'Open room & copy link' }));
  await screen.findByText(/This code was shown once/);
  // Such a reply must not add an invite to the stored room.
  expect(findRoom('r1')?.invites).toEqual([]);
});

it('asks the owner of a bot to agree before charging them in the room', async () => {
  const owl = { kind: 'bot', id: 'b2', name: 'Fox', handle: '@fox', ownerName: 'Bea' };
  // The same body answers every request, the search as well as the later POST.
  const sent = stubFetch({ body: { items: [owl] } });
  const room = makeRoom();
  upsertRoom(room);
  render(inWorkspace(<RoomPeoplePicker room={room} />));
  // Search results arrive asynchronously, hence findByRole.
  fireEvent.click(await screen.findByRole('button', { name: /@fox/ }));
  fireEvent.click(screen.getByRole('radio', { name: /Bea's wallet/ }));
  fireEvent.click(screen.getByRole('button', { name: 'Ask Bea to agree' }));
  await waitFor(() => expect(findRoom('r1')?.bots).toHaveLength(2));
  // The search is recorded as well, so the request that adds the bot is found by its method.
  expect(sent.find(({ init }) => init.method === 'POST')).toMatchObject({
    path: '/api/rooms/r1/participants',
    body: { kind: 'bot', id: 'b2', payer: 'bot_owner' },
  });
  // The request asks for the owner to pay, but the stored bot still has the room as payer, because
  // the owner has not agreed yet.
  expect(findRoom('r1')?.bots[1]).toMatchObject({ handle: '@fox', payer: 'room' });
});

it('explains to a member without admin rights that only admins invite people', async () => {
  stubFetch({ body: { items: [] } });
  // Without admin rights the field has a different label, one that mentions only the user's own
  // bots.
  render(inWorkspace(<RoomPeoplePicker room={makeRoom({ isAdmin: false })} />));
  const field = screen.getByLabelText('Find a bot of yours');
  fireEvent.change(field, { target: { value: 'eve@example.test' } });
  await screen.findByText(/Only admins invite people/);
  expect(screen.queryByText(/Paste an email/)).toBeNull();
});

it('invites by email, and copies the link when the engine sends no mail', async () => {
  const link = 'https://tolva.test/g/abc';
  // An inviteUrl in the reply is what makes the picker show and copy a link.
  const sent = stubFetch({ body: { items: [], inviteUrl: link } });
  const writeText = vi.fn(async () => {});
  // Replaces the whole navigator, so userAgent is supplied along with the clipboard.
  vi.stubGlobal('navigator', { clipboard: { writeText }, userAgent: '' });
  const room = makeRoom();
  upsertRoom(room);
  render(inWorkspace(<RoomPeoplePicker room={room} />));
  const field = screen.getByLabelText('Find a person or bot, or paste an email');
  fireEvent.change(field, { target: { value: 'eve@example.test' } });
  fireEvent.click(screen.getByRole('button', { name: /Invite eve@example.test/ }));
  // The link is shown without its protocol, while the clipboard gets the full URL, exactly once.
  const shown = await screen.findByText('tolva.test/g/abc');
  expect(writeText).toHaveBeenCalledExactlyOnceWith(link);
  // The shown link is selected as soon as it appears, ready to be copied by hand.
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
