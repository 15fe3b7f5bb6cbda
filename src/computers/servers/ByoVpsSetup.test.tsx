/*
 * Walks through one enrolment with a fake server and fake timers: a code is shown, expires, fails
 * to renew, is renewed, and then a new server comes online. The computers and codes are variables
 * that the stubbed fetch reads on each call, so the test changes the server's answers between
 * polls.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { ByoVpsSetup } from './ByoVpsSetup';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Wrapped in act so that React applies the updates caused by timers and promises before the next
 * assertion.
 */
const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const server = (computerId: string, status: string) => ({
  ...{ computerId, type: 'byo_vps', label: computerId },
  status,
});

it('replaces an expired code, and reports only a new server as connected', async () => {
  let computers = [server('old', 'offline')];
  let codes = ['first', null, 'second'];
  vi.stubGlobal('fetch', async (path: string) => {
    // Must come before the list check, whose shorter prefix also matches these paths.
    if (path.startsWith('/api/computers/')) return Response.json({}, { status: 404 });
    if (path.startsWith('/api/computers')) return Response.json({ computers });
    // Any other path counts as a request for a code and uses up one entry. The null entry answers
    // with status 503.
    const [code, ...rest] = codes;
    codes = rest;
    return Response.json(code ? { code, ttlSec: 1200 } : {}, { status: code ? 200 : 503 });
  });
  const onDone = vi.fn();
  render(inWorkspace(<ByoVpsSetup onDone={onDone} />));
  await advanceTime(100);
  expect(screen.getByText('first')).toBeTruthy();
  expect(screen.getByText('Code valid for 10:00')).toBeTruthy();

  // 601 seconds is just past the 10:00 shown, although the response offered 1200 seconds.
  await advanceTime(601_000);
  expect(screen.queryByText('first')).toBeNull();
  expect(screen.getByText('Code expired')).toBeTruthy();
  const renew = screen.getByRole('button', { name: 'New code' });
  fireEvent.click(renew);
  await advanceTime(100);
  expect(screen.getByText("Couldn't get a code. Try again.")).toBeTruthy();
  fireEvent.click(renew);
  await advanceTime(100);
  expect(screen.getByText('second')).toBeTruthy();

  // Neither change may count: "old" was already listed before the enrolment, and "shed" is not
  // online yet.
  computers = [server('old', 'online'), server('shed', 'booting')];
  await advanceTime(3100);
  expect(screen.queryByText('Server connected')).toBeNull();
  computers = [server('old', 'online'), server('shed', 'online')];
  await advanceTime(3100);
  expect(screen.getByText(/My server · shed/)).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Done' }));
  expect(onDone).toHaveBeenCalled();
});
