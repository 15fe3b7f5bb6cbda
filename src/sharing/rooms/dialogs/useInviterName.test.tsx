/*
 * Checks one rule for several ways of inviting: a user without a name is asked for it, and the
 * name is saved before the invitation goes out. The two kinds of request take separate routes, the
 * name through the engine's api and the invitation through the stubbed fetch, which lets the test
 * compare their order.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../../shell/stores/testing/fakes';
import { RoomInvites } from '../access/RoomInvites';
import { RoomPeoplePicker } from '../RoomPeoplePicker';
import { resetRooms, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { RoomInviteDialog } from './RoomInviteDialog';
import { ShareChatToRoomDialog } from './ShareChatToRoomDialog';

const noop = () => {};
const room = makeRoom();

afterEach(() => {
  cleanup();
  resetRooms();
});

// The columns are the test's title, the element to render and the name of the button that invites.
// The keys are there because the elements sit in an array.
it.each([
  ['the link of a room', <RoomInviteDialog key="1" roomId="r1" onClose={noop} />, /copy link/],
  ['a shared chat', <ShareChatToRoomDialog key="2" onClose={noop} />, /copy link/],
  ['a new link on the access page', <RoomInvites key="3" room={room} />, 'New link'],
  ['an e-mail', <RoomPeoplePicker key="4" room={room} />, /^Invite eve@example.test/],
])(
  '%s asks for the missing name of the user, and saves it before inviting',
  async (_, way, invite) => {
    // One reply serves all the cases: id and url for an invite, roomId for a shared chat, items
    // for a search.
    const sent = stubFetch({ body: { items: [], id: 'i', url: '/g/x', roomId: 'new' } });
    const { state: engine, set } = fakeEngine({
      session: { kind: 'loopback' } as never,
      bots: [],
      selectedBot: null,
      selectedMessages: [],
    });
    const { api } = fakeClient();
    // Only a POST counts, since searching also sends requests.
    const isInvited = () => sent.some(({ init }) => init.method === 'POST');
    // The order is checked at the moment the name is sent: no invitation may have been recorded by
    // then.
    const request = vi.spyOn(api, 'request').mockImplementation(async () => {
      expect(isInvited()).toBe(false);
      return {};
    });
    // Names the session as a real check would after saving, which makes the field disappear at the
    // end.
    const checkSession = async () => set({ session: { kind: 'loopback', name: 'Mira' } as never });
    Object.assign(engine, { api, checkSession });
    upsertRoom(room);
    render(inWorkspace(way, { engine }));
    // Only the people picker has this field, and its invite button appears once an address is
    // typed. The other cases skip the step.
    const search = screen.queryByLabelText('Find a person or bot, or paste an email');
    if (search) fireEvent.change(search, { target: { value: 'eve@example.test' } });

    fireEvent.change(screen.getByLabelText('Your name'), { target: { value: ' Mira ' } });
    fireEvent.click(screen.getByRole('button', { name: invite }));
    await waitFor(() => expect(isInvited()).toBe(true));
    const named = { body: JSON.stringify({ name: 'Mira' }) };
    expect(request).toHaveBeenCalledWith('/api/auth/name', expect.objectContaining(named));
    expect(screen.queryByLabelText('Your name')).toBeNull();
  },
);
