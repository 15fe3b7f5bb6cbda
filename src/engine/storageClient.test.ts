// @vitest-environment jsdom
import { describe, expect, it, vi } from 'vitest';
import { stubFetch, stubHangingFetch } from './client/testing/stubFetch';
import { StorageClient } from './storageClient';
import { compactNumberText, formatBytes, formatDateTime, formatPercent } from './storageFormat';
import { normalizeCleanupItem, normalizeStorageJob } from './storageRecords';

const client = new StorageClient();
const job = { jobId: 'j', state: 'running' };

describe('a request to the storage service', () => {
  it('retries once at the alternative path with the same key when the first is not served', async () => {
    // The 404 has no JSON body and so no error code, which is what makes the client take the route
    // for missing.
    const sent = stubFetch({ status: 404, body: '<html>' }, { body: job });
    expect(await client.compact(['b'])).toMatchObject({ jobId: 'j', state: 'running' });
    expect(sent.map(({ path }) => path)).toEqual([
      '/api/tolva-storage/compact',
      '/storage/compact',
    ]);
    // The key is not passed in, so this also shows that it is made once per change and not once
    // per attempt.
    const keys = sent.map(({ headers }) => headers.get('Idempotency-Key'));
    expect(keys[0]).toBeTruthy();
    expect(keys[1]).toBe(keys[0]);
    expect(sent[1]?.body).toEqual({ botIds: ['b'] });
  });

  // None of these may lead to a second request. The 404 carries a code, so it speaks of a missing
  // job and not of a missing route, and the other failures say nothing about the route at all.
  it.each([
    [
      { status: 404, body: { code: 'job_missing' } },
      { code: 'job_missing', unavailable: true },
    ],
    [
      { status: 500, body: { error: 'Disk' } },
      { message: 'Disk', unavailable: false },
    ],
    [{ status: 503 }, { message: 'HTTP 503', unavailable: true }],
    [new Error('cut'), { status: 0, code: 'unavailable', message: 'Storage API unreachable' }],
    [{ body: 'text' }, { status: 200, code: 'bad_json', unavailable: false }],
  ])('rejects without a retry for %j', async (answer, failure) => {
    const sent = stubFetch(answer);
    await expect(client.getJob('a/b')).rejects.toMatchObject({
      name: 'EngineError',
      ...failure,
    });
    // The slash in the id has to arrive as `%2F`, or it would begin a new path segment. The single
    // path also proves that no second attempt followed.
    expect(sent.map(({ path }) => path)).toEqual(['/api/tolva-storage/jobs/a%2Fb']);
  });

  it('reports the error of the second attempt, and rejects when the caller aborts', async () => {
    // The 501 without a code leads to the second prefix, whose own error then replaces the first
    // one.
    const sent = stubFetch({ status: 501, body: {} }, { status: 500, body: { code: 'late' } });
    await expect(client.getBots()).rejects.toMatchObject({ status: 500, code: 'late' });
    expect(sent).toHaveLength(2);
    // From here on no answer arrives, so only the abort can end the request. Its `AbortError` must
    // reach the caller unchanged, not as an `EngineError`.
    stubHangingFetch();
    const user = new AbortController();
    const stopped = client.getUsage(user.signal);
    user.abort();
    await expect(stopped).rejects.toMatchObject({ name: 'AbortError' });
  });

  it('has no time limit for compacting', async () => {
    vi.useFakeTimers();
    stubHangingFetch();
    const ended = vi.fn();
    // `ended` is passed for both outcomes, so neither a result nor a rejection within the
    // simulated hour goes unnoticed.
    client.compact(['b']).then(ended, ended);
    await vi.advanceTimersByTimeAsync(3_600_000);
    expect(ended).not.toHaveBeenCalled();
    vi.useRealTimers();
  });

  it('uses the given idempotency key for a clean-up', async () => {
    const sent = stubFetch({ body: job });
    await client.commitCleanup('p', 'k');
    // No grant is given, so the field must be absent from the body.
    expect(sent[0]?.body).toEqual({ previewId: 'p' });
    expect(sent[0]?.headers.get('Idempotency-Key')).toBe('k');
  });
});

describe('responses', () => {
  const preview = { previewId: 'p', count: 1, bytes: 2 };

  // Each response lacks one required value: the categories, a valid size (a negative one counts as
  // missing), the id of a bot, the total of bytes, the id of a job. The status stays 200, since
  // the exchange itself succeeded.
  it.each([
    [client.getUsage, {}],
    [client.getUsage, { categories: [{ bytes: 1 }, { bytes: -1 }] }],
    [client.getBots, { bots: [{ tokens: 1 }] }],
    [() => client.previewCleanup('logs', {}), { ...preview, bytes: null }],
    [() => client.compact([]), { state: 'completed' }],
  ])('rejects the incomplete response %#', async (call, body) => {
    stubFetch({ body });
    await expect(call()).rejects.toMatchObject({ code: 'bad_response', status: 200 });
  });

  it('lists the largest, retained and excluded items of a clean-up preview', async () => {
    // Eight items are sent, and the preview keeps five of them.
    const largest = Array.from({ length: 8 }, (_, n) => ({ id: `i${n}`, bytes: n }));
    const retained = { media: true, logs: true, cache: false };
    stubFetch({ body: { ...preview, largest, retained, excluded: ['Pinned', { name: 'A' }] } });
    const result = await client.previewCleanup('archive', { scope: 'media' });
    expect(result.largest).toHaveLength(5);
    // Only names with the value `true` are listed, so `cache` drops out.
    expect(result.retained).toEqual(['media', 'logs']);
    // A bare name counts as protected, while a record is protected only if it says so. Neither has
    // an id, so both get one from their position.
    expect(result.excluded).toMatchObject([
      { id: 'item-1', label: 'Pinned', protected: true },
      { id: 'item-2', label: 'A', protected: false },
    ]);
    expect(normalizeCleanupItem('Bare', 2)).toMatchObject({ id: 'item-3', protected: true });
  });

  // Numbers up to 1 are read as fractions, so 1 means finished and not one percent. Results
  // outside 0 to 100 are cut to the nearest limit, and a text is not converted.
  it.each([
    [0.42, 42],
    [42, 42],
    [1, 100],
    [250, 100],
    [-5, 0],
    ['9', null],
  ])('reads the progress %j as the percentage %j', (progress, shown) => {
    expect(normalizeStorageJob({ id: 'j', progress })).toMatchObject({
      jobId: 'j',
      state: 'unknown',
      progress: shown,
    });
  });

  it('lists the errors of a job and skips those without a code', () => {
    // A bare text is itself the code. Its entry has an undefined `id`, which `toEqual` ignores.
    const errors = ['busy', { code: 'gone', resourceId: 'r' }, { id: 'x' }];
    expect(normalizeStorageJob({ ...job, errors }).errors).toEqual([
      { code: 'busy' },
      { code: 'gone', id: 'r' },
    ]);
  });
});

it('formats sizes, counts, percentages and dates', () => {
  // 1023 is still below the first step of 1024, and 1536 / 1024 gives 1.5. From 100 of a unit on,
  // the decimals go. Terabytes are the last unit, so 3 × 1024 of them stay as they are.
  const sizes = [1023, 1536, 150 * 1024 ** 2, 3 * 1024 ** 5, Number.NaN, undefined];
  expect(sizes.map((size) => formatBytes(size, 'en-US'))).toEqual([
    '1,023 B',
    '1.5 KB',
    '150 MB',
    '3,072 TB',
    '—',
    '—',
  ]);
  // The locale argument changes only the number, here its decimal comma. The unit comes from the
  // translation of the interface.
  expect(formatBytes(1536, 'ru-RU')).toBe('1,5 KB');
  expect(compactNumberText(12_345, 'en-US')).toBe('12.3K');
  expect(formatPercent(41.26, 'ru-RU')).toBe('41,3%');
  expect([formatDateTime(''), formatDateTime('soon'), formatDateTime(null)]).toEqual([
    null,
    null,
    null,
  ]);
  // A date and time without an offset is read as local time, so the expected hour does not depend
  // on the time zone of the machine.
  expect(formatDateTime('2026-03-04T05:06:00', 'en-US')).toMatch(/^Mar 4, 2026.*05:06/);
});
