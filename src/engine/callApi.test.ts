// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { callApi, cleanErrorText, dedupeInFlight } from './callApi';
import { stubFetch } from './client/testing/stubFetch';
import { readConfigRaw } from './endpoints/rawConfig';

/**
 * A client needs no more than this one method, which resolves for error statuses too instead of
 * rejecting.
 */
const answering = (status: number, body: Record<string, unknown>) => ({
  send590: async () => ({ ok: status === 200, status, body }),
});

// An error that is a string wins even when empty, so the first row ignores its message and falls
// back to the status. An error object is searched for its message before the message of the body
// is used. Statuses 0 and 408 have their own words.
it.each([
  [500, { error: '', message: 'Later' }, 'HTTP 500'],
  [400, { error: { message: 'No name' }, message: 'Other' }, 'No name'],
  [400, { message: 'Other' }, 'Other'],
  [0, {}, 'offline'],
  [408, {}, 'timeout'],
])('formats the failure %i %j as "%s"', async (status, body, error) => {
  const map = vi.fn();
  const result = await callApi(answering(status, body), '/api/a', {}, map);
  expect(result).toEqual({ ok: false, status, error, body });
  expect(map).not.toHaveBeenCalled();
});

it('maps the response of a successful call', async () => {
  const result = await callApi(answering(200, { n: 1 }), '/api/a', {}, ({ n }) => n);
  expect(result).toEqual({ ok: true, value: 1 });
});

it('shares the promise of a running call, and calls again after it failed', async () => {
  // Collects the reject function of each started call, so the test decides when a call fails.
  const ends: ((error: Error) => void)[] = [];
  const start = vi.fn(() => new Promise<string>((_resolve, reject) => ends.push(reject)));
  const first = dedupeInFlight('react:m', start);
  const second = dedupeInFlight('react:m', start);
  void dedupeInFlight('react:other', start).catch(() => {});
  // Three calls start two operations, because the second call with the same key joins the first.
  expect(start).toHaveBeenCalledTimes(2);
  ends[0]?.(new Error('refused'));
  await expect(first).rejects.toThrow('refused');
  await expect(second).rejects.toThrow('refused');
  // The key is removed before the shared promise rejects, so a caller that has seen the failure
  // can retry at once.
  void dedupeInFlight('react:m', start);
  expect(start).toHaveBeenCalledTimes(3);
});

it('returns the raw configuration or throws the error of the engine', async () => {
  stubFetch(
    { body: { browserEngine: 1 } },
    { status: 403, body: { error: 'Not\nallowed' } },
    { status: 502, body: '<html>' },
  );
  expect(await readConfigRaw()).toEqual({ browserEngine: 1 });
  await expect(readConfigRaw()).rejects.toThrow('Not allowed');
  await expect(readConfigRaw()).rejects.toThrow('HTTP 502');
});

it('shortens error texts and replaces old product names', () => {
  expect(cleanErrorText(' Open Kova and OpenKovaBot failed ')).toBe('Tolva and Tolva failed');
  // The ellipsis counts towards the limit: three letters plus the ellipsis make four characters.
  expect(cleanErrorText('abcdef', 4)).toBe('abc…');
  expect(cleanErrorText({})).toBe('');
});
