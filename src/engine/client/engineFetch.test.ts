// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { applyLanguage } from '../../i18n/translate';
import { fetchEngineJson } from './engineFetch';
import { stubFetch, stubHangingFetch } from './testing/stubFetch';

afterEach(() => {
  // The language lives in module state, so without this reset the Russian of one test would reach
  // the next.
  applyLanguage('en');
  vi.useRealTimers();
});

it("sends the language and time zone along with the caller's headers", async () => {
  const sent = stubFetch({});
  applyLanguage('ru');
  await fetchEngineJson('/api/a', { method: 'POST', body: '{}', headers: { 'X-Own': '1' } });
  const names = ['accept-language', 'x-tolva-time-zone', 'content-type', 'x-own'];
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  expect(names.map((name) => sent[0]?.headers.get(name))).toEqual([
    'ru',
    timeZone,
    'application/json',
    '1',
  ]);
});

// A refusal keeps its JSON body, text that is not JSON becomes null while `ok` stays true, and a
// failed fetch gives status 0.
it.each([
  [
    { status: 409, body: [1] },
    { ok: false, status: 409, body: [1] },
  ],
  [{ body: '<html>' }, { ok: true, status: 200, body: null }],
  [new TypeError('Failed to fetch'), { ok: false, status: 0, body: null }],
])('returns a result and never rejects for %j', async (answer, expected) => {
  stubFetch(answer);
  expect(await fetchEngineJson('/api/a')).toMatchObject(expected);
});

it('returns 408 on a timeout and rejects only when the caller aborts', async () => {
  vi.useFakeTimers();
  stubHangingFetch();
  // The third argument replaces the 20,000 ms that a GET gets by default.
  const late = fetchEngineJson('/api/a', {}, 2000);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await late).toMatchObject({ ok: false, status: 408 });
  const caller = new AbortController();
  const call = fetchEngineJson('/api/a', { signal: caller.signal });
  // fetchEngineJson rethrows only for the caller's signal. A timeout aborts just the inner signal,
  // which is why the first call resolved with 408.
  caller.abort();
  await expect(call).rejects.toMatchObject({ name: 'AbortError' });
});
