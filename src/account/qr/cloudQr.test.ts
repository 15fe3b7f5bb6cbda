// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import {
  approveCloudQr,
  cloudQrDeadline,
  cloudQrPollStep,
  pollCloudQr,
  startCloudQr,
} from './cloudQr';

// Undoes global stubs after every test, so that an answer set up for one case does not reach the
// next.
afterEach(() => vi.unstubAllGlobals());

/**
 * Sixteen characters are accepted here, while the approval test below shows that fifteen are
 * refused.
 */
const token = 'q'.repeat(16);

// The ISO time is one second after the epoch and becomes 1000, while the unreadable `soon` becomes
// null without spoiling the ticket. An id of three characters is below the minimum of four.
// `toEqual` ignores undefined properties, so the expected tickets leave out `origin`.
it.each([
  [{ body: { id: 'abcd', token, expiresAt: 5 } }, { id: 'abcd', token, expiresAt: 5 }],
  [
    { body: { requestId: 'abcd', token, expiresAt: '1970-01-01T00:00:01Z' } },
    { id: 'abcd', token, expiresAt: 1000 },
  ],
  [{ body: { id: 'abcd', token, expiresAt: 'soon' } }, { id: 'abcd', token, expiresAt: null }],
  [{ body: { id: 'abc', token } }, 'error'],
  [{ body: { id: 'abcd', token: 'short' } }, 'error'],
  [{ status: 500, body: { id: 'abcd', token } }, 'error'],
  [{ status: 405, body: {} }, 'not_available'],
  [new Error('cut'), 'error'],
])('reads the id and token of a QR sign-in from %j', async (answer, ticket) => {
  stubFetch(answer);
  expect(await startCloudQr()).toEqual(ticket);
});

// A body without a state counts as pending, and upper or lower case does not matter. Status 500
// wins over a body that says `approved`.
it.each([
  [{ body: { status: 'pending' } }, 'pending'],
  [{ body: {} }, 'pending'],
  [{ body: { status: 'Approved' } }, 'approved'],
  [{ body: { state: 'REJECTED' } }, 'expired'],
  [{ status: 410, body: {} }, 'expired'],
  [{ status: 404, body: {} }, 'not_available'],
  [{ status: 500, body: { status: 'approved' } }, 'error'],
  [new Error('cut'), 'error'],
])('reads the state of a QR sign-in from %j', async (answer, state) => {
  stubFetch(answer);
  expect(await pollCloudQr('abcd')).toBe(state);
});

it.each([
  [200, 'approved'],
  [401, 'signed_out'],
  [403, 'signed_out'],
  [409, 'expired'],
  [410, 'expired'],
  [501, 'not_available'],
  [500, 'error'],
])('approving a QR sign-in with the response status %i returns %s', async (status, result) => {
  const sent = stubFetch({ status, body: {} });
  expect(await approveCloudQr(token)).toBe(result);
  expect(sent[0]?.body).toEqual({ token });
});

it('sends no approval for a token that is too short', async () => {
  const sent = stubFetch({ body: {} });
  // A malformed token gets the same result as an outdated one, without a request.
  expect(await approveCloudQr('q'.repeat(15))).toBe('expired');
  expect(sent).toHaveLength(0);
});

describe('waiting for the phone', () => {
  const now = 1_000_000;
  // With a tolerance of 60,000 ms, an expiry time 60,001 ms ago is replaced by now plus five
  // minutes, while one 30,000 ms ago is kept.
  it.each([
    [null, now + 300_000],
    [now - 60_001, now + 300_000],
    [now - 30_000, now - 30_000],
    [now + 1, now + 1],
  ])('with the expiry time %s, ends at %i', (expiresAt, deadline) => {
    expect(cloudQrDeadline(expiresAt, now)).toBe(deadline);
  });
  // The deadline itself already counts as expired, and the third failure is the one that ends
  // polling.
  it.each([
    [now, 0, 'expired'],
    [now + 1, 3, 'failed'],
    [now + 1, 2, 'continue'],
  ])('with the deadline %i and %i failures, the next step is: %s', (deadline, failures, step) => {
    expect(cloudQrPollStep(now, deadline, failures)).toBe(step);
  });
});
