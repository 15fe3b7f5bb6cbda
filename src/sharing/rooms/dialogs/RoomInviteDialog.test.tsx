/*
 * Checks the case where the server returns an existing invite without its secret, so that there is
 * no usable link to share.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { findRoom, upsertRoom } from '../roomsStore';
import { makeRoom } from '../testing/makeRoom';
import { RoomInviteDialog } from './RoomInviteDialog';

const noop = () => {};

it('explains that the code of an existing invite is shown only once', async () => {
  stubFetch({ body: { secretNotReissued: true, id: 'i', url: '/g/x' } });
  upsertRoom(makeRoom());
  render(inWorkspace(<RoomInviteDialog roomId="r1" onClose={noop} />));
  fireEvent.click(screen.getByRole('button', { name: 'Open room & copy link' }));
  await screen.findByText(/This code was shown once/);
  // An invite without its code must not be added to the room's list either.
  expect(findRoom('r1')?.invites).toEqual([]);
});
