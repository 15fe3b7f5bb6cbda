/*
 * Renders `TmaRoot` around a placeholder workspace and checks the sign-in, the start parameters
 * and the main button. `answerSignIn` replaces `fetch` and must run before `open`. Events for
 * Telegram are collected through a stubbed proxy, and the workspace's state is imitated by
 * emitting the page event that the real one sends.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../engine/pageEvents';
import { I18nProvider } from '../i18n/I18nProvider';
import { TmaRoot } from './TmaRoot';

const receivedEvents: [string, Record<string, unknown>][] = [];
beforeEach(() => {
  receivedEvents.length = 0;
  vi.stubGlobal('TelegramWebviewProxy', {
    postEvent: (name: string, data: string) => receivedEvents.push([name, JSON.parse(data)]),
  });
});

/** Simulates an anonymous session, and returns this response to each sign-in. */
function answerSignIn(status: number, body: object) {
  // The session stays anonymous even after a successful sign-in, so only the emitted state events
  // tell the root how the workspace is doing.
  const ask = vi.fn(async (path: string) =>
    path === '/api/auth/session'
      ? Response.json({ kind: 'anonymous', authenticated: false })
      : Response.json(body, { status }),
  );
  vi.stubGlobal('fetch', ask);
  // Requests for the session are left out, so the count covers sign-ins alone.
  return () => ask.mock.calls.filter(([path]) => path.endsWith('telegram-miniapp')).length;
}

const open = (address: string) =>
  render(
    <I18nProvider>
      <TmaRoot launch={{ href: `https://tolva.test/${address}` }} app={<p>Workspace</p>} />
    </I18nProvider>,
  );
const inTelegram = '#tgWebAppData=a%3D1';
const reportSignedOut = () =>
  act(async () => emitPageEvent('tolva:tma73-state', { authPhase: 'pairing' }));

it('shows an error when the workspace is signed out after a Telegram sign-in', async () => {
  const countSignIns = answerSignIn(200, {});
  open(inTelegram);
  await screen.findByText('Workspace');
  await reportSignedOut();
  expect(screen.queryByText('Workspace')).toBeNull();
  expect(screen.getByText(/didn't confirm the sign-in/)).toBeTruthy();
  // The count stays at one: inside Telegram, being signed out leads to the error and not to
  // another attempt.
  expect(countSignIns()).toBe(1);
});

it('a link that opens a window gives the same haptic feedback as a tap', async () => {
  answerSignIn(200, {});
  const impacts = () =>
    receivedEvents.filter(([, data]) => data?.type === 'impact').map(([, data]) => data);
  // The start parameter belongs to the query, while the version continues the fragment that
  // `inTelegram` opens. Haptic events need at least version 6.1, so both cases state 8.0.
  const { unmount } = open(`?tgWebAppStartParam=tasks${inTelegram}&tgWebAppVersion=8.0`);
  await screen.findByText('Workspace');
  // `tasks` is the comparison case: the workspace opens without an impact, so the one below comes
  // from `connectors`.
  expect(impacts()).toEqual([]);
  unmount();
  open(`?tgWebAppStartParam=connectors${inTelegram}&tgWebAppVersion=8.0`);
  await screen.findByText('Workspace');
  await waitFor(() => expect(impacts()).toEqual([{ type: 'impact', impact_style: 'light' }]));
});

it('signs in at most three times when launched without Telegram', async () => {
  const countSignIns = answerSignIn(200, {});
  open('?tma=1');
  // Opening the page and four reports would lead to five sign-ins without a limit. The count must
  // stop at three, with the workspace still shown.
  for (let report = 0; report < 4; report += 1) {
    await screen.findByText('Workspace');
    await reportSignedOut();
  }
  await screen.findByText('Workspace');
  expect(countSignIns()).toBe(3);
});

it('removes the link buttons when the link code has expired', async () => {
  // The fake clock also moves with real time, because `findByText` and `waitFor` would otherwise
  // wait on timers that never fire.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const linkCode = 'ABCD-EFGH';
  answerSignIn(200, { status: 'link_required', linkCode, expiresAt: Date.now() + 600_000 });
  open(inTelegram);
  await screen.findByText(linkCode);
  // Each setup event replaces the button's earlier state, so the last one describes what Telegram
  // shows.
  const lastButton = () =>
    receivedEvents.findLast(([name]) => name === 'web_app_setup_main_button')?.[1];
  await waitFor(() =>
    expect(lastButton()).toMatchObject({ text: 'Link in Tolva', is_visible: true }),
  );
  // The code expires after 600 seconds, and this moves the clock one second past that.
  await act(() => vi.advanceTimersByTimeAsync(601_000));
  expect(lastButton()).toMatchObject({ text: '', is_visible: false });
  // The link button must disappear from the page as well as from Telegram's own main button.
  expect(screen.queryByRole('button', { name: 'Link in Tolva' })).toBeNull();
  expect(screen.getByRole('button', { name: /reopen the Mini App/ })).toBeTruthy();
});
