/*
 * Checks what signed-out visitors see on the start page for different devices and invites. Each
 * test saves an invite, or captures one from the address, before rendering, because the page reads
 * it from there. The stubbed replies answer both requests of the page: the status of the e-mail
 * sign-in and the check of the invite.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import {
  capturePendingRoomLink,
  clearPendingInvite,
  rememberInviteToken,
} from '../../shell/device/pendingInvites';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { LandingPage } from './LandingPage';

afterEach(() => {
  cleanup();
  // Restores the real user agent, so that the iPhone of the first test does not affect the others.
  vi.restoreAllMocks();
});

it('on an iPhone, shows the install hint above the sign-in and offers a QR sign-in', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (iPhone) Safari/604.1');
  stubFetch({ body: { isOffered: true, sentBy: 'mail' } });
  rememberInviteToken('a-token-of-a-bot');
  render(inWorkspace(<LandingPage onConnected={async () => true} />));
  const email = await screen.findByLabelText('Email');
  const hint = screen.getByText(/^Install on iPhone/);
  // The result is a bit mask that describes the hint relative to the field. The `PRECEDING` bit is
  // set if the hint comes earlier in the document.
  expect(email.compareDocumentPosition(hint) & Node.DOCUMENT_POSITION_PRECEDING).toBeTruthy();
  expect(screen.getByRole('button', { name: 'Sign in from phone (QR)' })).toBeTruthy();
  clearPendingInvite();
});

it.each([
  ['Ida', 'Ida lends you the bot Mira.'],
  [null, 'The bot: Mira.'],
])('shows the bot of an invite link and its lender: %s', async (host, words) => {
  // One body serves both requests: `sentBy` is for the sign-in status and `bot` is for the invite.
  // With a null host, the text must name the bot without a lender.
  stubFetch({ body: { isOffered: true, sentBy: 'mail', bot: { title: 'Mira', host } } });
  rememberInviteToken('a-token-of-a-bot');
  render(inWorkspace(<LandingPage onConnected={async () => true} />));
  expect(await screen.findByText(words)).toBeTruthy();
  expect(screen.getByText(/is saved in this tab/)).toBeTruthy();
  clearPendingInvite();
});

it('says which address the personal link to a room is for', async () => {
  const room = { title: 'Launch', host: 'Ida', address: 'ev***@example.test' };
  stubFetch({ body: { isOffered: true, sentBy: 'mail', room } });
  // The token is part of the path here, so the address must be set before the link is captured
  // from the window.
  window.history.replaceState(null, '', '/g/a-token-of-a-room');
  capturePendingRoomLink(window);
  render(inWorkspace(<LandingPage onConnected={async () => true} />));
  expect(await screen.findByText(/only for the address ev\*\*\*@example\.test/)).toBeTruthy();
  clearPendingInvite();
});

it('says before the sign-in that a link is not valid, also if it was cut off', async () => {
  // Answers by path and not by order, because the two requests of the page need different replies:
  // the invite is refused while the sign-in status still succeeds.
  vi.stubGlobal('fetch', async (path: string) =>
    path.includes('/invite')
      ? Response.json({ code: 'ERR_INVITE_NOT_FOUND' }, { status: 404 })
      : Response.json({ isOffered: true }),
  );
  rememberInviteToken('a-token-of-a-b');
  render(inWorkspace(<LandingPage onConnected={async () => true} />));
  expect(await screen.findByText(/^Code not found/)).toBeTruthy();
  // The page must not promise that a refused invite is saved for later.
  expect(screen.queryByText(/is saved in this tab/)).toBeNull();
  clearPendingInvite();
});
