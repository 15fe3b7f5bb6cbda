// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { applyLanguage } from '../i18n/translate';
import { stubFetch } from './client/testing/stubFetch';
import { langQuery, sharingFetch, sharingPost } from './sharingFetch';

/**
 * A whole second, because toUTCString drops milliseconds and the expected times below would no
 * longer match.
 */
const now = Date.UTC(2030, 0, 1);

beforeEach(() => {
  // Only Date is faked, so real timers keep running during the requests.
  vi.useFakeTimers({ now, toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
  // The first test switches to Russian, which would otherwise reach the tests after it.
  applyLanguage('en');
});

it('sends JSON in the language of the interface', async () => {
  const sent = stubFetch({ body: { ok: true, id: 1 } });
  expect(await sharingFetch('/api/a')).toEqual({ ok: true, id: 1 });
  applyLanguage('ru');
  await sharingPost(`/api/a?${langQuery()}`);
  expect(sent.map(({ headers }) => headers.get('accept-language'))).toEqual(['en', 'ru']);
  expect(sent[0]?.headers.get('content-type')).toBe('application/json');
  expect(sent[1]).toMatchObject({ path: '/api/a?lang=ru', body: {}, init: { method: 'POST' } });
});

describe('failures', () => {
  // Status 200 with `ok: false` is a failure too and keeps its status. Texts in the body come
  // before codes made from the status.
  it.each([
    [401, '', 'ERR_AUTH_REQUIRED'],
    [502, '<html>', 'ERR_UPSTREAM_UNAVAILABLE'],
    [404, '', 'HTTP_404'],
    [200, { ok: false, code: 'ERR_PROVIDER_LOCKED' }, 'ERR_PROVIDER_LOCKED'],
    [400, { error: 'no_seat' }, 'no_seat'],
  ])('reports status %i with %j as the code %s', async (status, body, code) => {
    stubFetch({ status, body });
    await expect(sharingFetch('/api/a')).rejects.toMatchObject({ status, code, retryAt: null });
  });

  it('reports a lost connection as an unavailable service', async () => {
    stubFetch(new TypeError('fetch failed'));
    await expect(sharingFetch('/api/a')).rejects.toMatchObject({
      status: 503,
      code: 'ERR_UPSTREAM_UNAVAILABLE',
    });
  });

  // A reset time of 1,900,000,000 is taken as seconds and multiplied by 1000, while
  // 1,900,000,000,000 is already in milliseconds. The body's 30 seconds win over the header's 120.
  // A header date that has passed gives null, as does any status but 429.
  it.each<[number, object, string | undefined, number | null]>([
    [429, { reset_at: 1_900_000_000 }, undefined, 1_900_000_000_000],
    [429, { resets_at: '1900000000000' }, undefined, 1_900_000_000_000],
    [429, { retry_after: 30 }, '120', now + 30_000],
    [429, {}, '120', now + 120_000],
    [429, {}, new Date(now + 60_000).toUTCString(), now + 60_000],
    [429, {}, new Date(now - 60_000).toUTCString(), null],
    [500, { retry_after: 30 }, undefined, null],
  ])(
    'reads the retry time from status %i, body %j and header %s',
    async (status, body, header, retryAt) => {
      stubFetch({ status, body, headers: header ? { 'retry-after': header } : {} });
      await expect(sharingFetch('/api/a')).rejects.toMatchObject({ retryAt });
    },
  );
});
