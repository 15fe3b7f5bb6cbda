/*
 * Runs the QR sign-in against stubbed answers and a fake clock. The start helper renders the
 * component, clicks its only button and lets the ticket arrive; wait then moves the clock on in
 * steps of two seconds, so that polls use up the remaining answers in order. The tests read the
 * outcome from the section's data attribute, the alert text and the list of sent requests, whose
 * first entry is the ticket.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { CloudQrSignIn } from './CloudQrSignIn';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  // Unmounts while the fake clock is still installed, so that the component clears its timers on
  // the same clock that created them.
  cleanup();
  vi.useRealTimers();
});

const ticket = { body: { id: 'abcd', token: 'q'.repeat(16) } };
const pending = { body: { status: 'pending' } };
const down = { status: 500, body: {} };
const approved = { body: { status: 'approved' } };

async function start(answers: Parameters<typeof stubFetch>, isIn = true) {
  const sent = stubFetch(ticket, ...answers);
  const onConnected = vi.fn(async () => isIn);
  const { unmount } = render(inWorkspace(<CloudQrSignIn onConnected={onConnected} />));
  // The idle component has a single button, so no name is needed. The async act lets the ticket's
  // answer be processed before the test goes on.
  await act(async () => fireEvent.click(screen.getByRole('button')));
  return { sent, onConnected, unmount };
}
const wait = (polls: number) => act(() => vi.advanceTimersByTimeAsync(polls * 2000));
const state = () => document.querySelector<HTMLElement>('.cloudqr-r15')?.dataset.cloudqrR15;

it('reads the session after the phone has approved, and stops polling', async () => {
  const { sent, onConnected } = await start([pending, approved]);
  await wait(1);
  expect([state(), onConnected.mock.calls.length]).toEqual(['showing', 0]);
  await wait(5);
  // Three requests are the ticket and two polls. The extra time after the approval would reveal
  // any further poll.
  expect([state(), onConnected.mock.calls.length, sent.length]).toEqual(['approved', 1, 3]);
});

it('the QR code contains the address at which a phone reaches this computer', async () => {
  const origin = 'https://desk.tail1.ts.net';
  stubFetch({ body: { ...ticket.body, origin } });
  render(inWorkspace(<CloudQrSignIn onConnected={async () => true} />));
  await act(async () => fireEvent.click(screen.getByRole('button')));
  expect(screen.getByText(/desk\.tail1\.ts\.net/)).toBeTruthy();
  const picture = document.querySelector<HTMLElement>('[data-cloudqr-link-r15]');
  // The token is in the fragment, which browsers do not send to the server when they open the
  // link.
  expect(picture?.dataset.cloudqrLinkR15).toBe(`${origin}/pair#qr=${ticket.body.token}`);
});

it('shows an error if the approved session cannot be read', async () => {
  await start([approved], false);
  await wait(1);
  expect(screen.getByRole('alert').textContent).toContain('Couldn’t sign in with the QR');
});

it('shows a connection error only after three failures in a row', async () => {
  // The pending answer separates the first two failures from the last three. If it did not reset
  // the count, the error would already appear at the fourth poll.
  const { sent } = await start([down, down, pending, down, down, down]);
  await wait(6);
  expect(state()).toBe('showing');
  await wait(1);
  expect(screen.getByRole('alert').textContent).toContain('Can’t reach the server');
  await wait(5);
  // The ticket and six polls: nothing more is sent during the five steps after the error.
  expect(sent).toHaveLength(7);
});

it('stops polling when the code expires or the page closes', async () => {
  // 400 answers are more than the 150 steps of two seconds below can use up.
  const { unmount, sent } = await start(Array.from({ length: 400 }, () => pending));
  await wait(150);
  expect(state()).toBe('expired');
  const requestCount = sent.length;
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Show a new QR' })));
  unmount();
  await vi.advanceTimersByTimeAsync(20_000);
  // The one extra request allowed is the click's request for a new code. The 20 seconds after
  // unmounting must not add polls.
  expect(sent.length).toBeLessThanOrEqual(requestCount + 1);
});
