import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { clearPendingInvite, rememberInviteToken } from '../../shell/device/pendingInvites';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { LandingPage } from './LandingPage';

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

it.each([
  ['a computer', 'X11; Linux x86_64', 1],
  ['a phone', 'Linux; Android 16', 0],
])('offers the sign-in from a phone on %s', async (_, system, count) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(`Mozilla/5.0 (${system}) Chrome/145.0`);
  stubFetch({ body: { isOffered: true, sentBy: 'mail' } });
  render(inWorkspace(<LandingPage onConnected={async () => true} />));
  expect(await screen.findByLabelText('Email')).toBeTruthy();
  expect(screen.queryAllByRole('button', { name: 'Sign in from phone (QR)' })).toHaveLength(count);
});

it.each([
  ['nobody was invited', false],
  ['somebody was invited', true],
])('speaks of the app on an iPhone where it stops nobody: %s', async (_, isInvited) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (iPhone) Safari/604.1');
  stubFetch({ body: { isOffered: true, sentBy: 'mail' } });
  if (isInvited) rememberInviteToken('a-token-of-a-bot');
  render(inWorkspace(<LandingPage onConnected={async () => true} />));
  const email = await screen.findByLabelText('Email');
  const hint = screen.getByText(/^Install on iPhone/);
  const comesAfter = email.compareDocumentPosition(hint) & Node.DOCUMENT_POSITION_FOLLOWING;
  expect(Boolean(comesAfter)).toBe(isInvited);
  clearPendingInvite();
});

it.each([
  ['Ida', 'Ida lends you the bot Mira.'],
  [null, 'The bot: Mira.'],
])('names the bot of a link, and who lends it: %s', async (host, words) => {
  stubFetch({ body: { isOffered: true, sentBy: 'mail', bot: { title: 'Mira', host } } });
  rememberInviteToken('a-token-of-a-bot');
  render(inWorkspace(<LandingPage onConnected={async () => true} />));
  expect(await screen.findByText(words)).toBeTruthy();
  clearPendingInvite();
});
