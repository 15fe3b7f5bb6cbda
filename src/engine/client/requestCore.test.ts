/*
 * Runs the three request functions against a stubbed `fetch`, so that their real path checks,
 * headers, time limits and error conversion work without a network. One core serves all the tests.
 * Its `onAuthLost` mock, the offline flag and the timers outlive a single test, so hooks reset
 * them. Tests of time limits record the outcome of a call instead of awaiting it, because they
 * must also see that the call is still open.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EngineError } from '../errors';
import { createRequestCore, setOfflineMode, stepUpHeaders } from './requestCore';
import { stubFetch, stubHangingFetch } from './testing/stubFetch';

const onAuthLost = vi.fn();
const { request, send590, requestBlob } = createRequestCore(onAuthLost);

/**
 * Tracks how a call ends. The value is "open" while the call runs, then its result or its error.
 */
function trackOutcome(call: Promise<unknown>) {
  const outcome: { end: unknown } = { end: 'open' };
  // Handling the rejection here also keeps it from being reported as unhandled while the test
  // advances the timers.
  call.then(
    (value) => {
      outcome.end = value;
    },
    (error) => {
      outcome.end = error;
    },
  );
  return outcome;
}

// Some tests compare the whole list of calls, so calls from an earlier test must not remain.
beforeEach(() => onAuthLost.mockReset());
afterEach(() => {
  // The flag belongs to the module, not to one core. Left on, it would make later calls fail with
  // "offline_mode".
  setOfflineMode(false);
  vi.useRealTimers();
});

describe('the request', () => {
  it.each([
    ['text', '{}', 'application/json'],
    ['binary data', new Uint8Array(2), null],
    ['a file', new Blob(['a']), null],
    ['form data', new FormData(), null],
    ['URL parameters', new URLSearchParams('a=b'), null],
  ])('sets the right content type for %s', async (_kind, body, contentType) => {
    const sent = stubFetch({});
    await request('/api/bots', { method: 'POST', body });
    // Only a string body is labelled as JSON. For null the header is left out, so that fetch can
    // derive it from the body, with the boundary that form data needs.
    expect(sent[0]?.headers.get('content-type')).toBe(contentType);
    expect(sent[0]?.headers.get('accept')).toBe('application/json');
    expect(sent[0]?.init.credentials).toBe('include');
  });

  it('lets the caller override the headers', async () => {
    const sent = stubFetch({});
    await request('/api/bots', {
      method: 'POST',
      body: '{}',
      headers: { 'Content-Type': 'text/csv' },
    });
    // The caller's headers are set after the defaults, and header names ignore case, so this value
    // replaces the JSON type instead of joining it.
    expect(sent[0]?.headers.get('content-type')).toBe('text/csv');
  });

  it('rejects paths outside the engine API, and DELETE calls by send590', async () => {
    const sent = stubFetch({});
    await expect(request('https://example.org/api/')).rejects.toThrow('Only same-origin');
    await expect(send590('/__tolva-staging/mint-manifest')).rejects.toThrow('Only same-origin');
    await expect(requestBlob('/file')).rejects.toMatchObject({ code: 'bad_path', status: 0 });
    // The lower-case method shows that the check does not depend on how the caller writes it.
    await expect(send590('/api/bots/b', { method: 'delete' })).rejects.toThrow('never deletes');
    // All four calls must fail before anything reaches fetch. The staging path is then accepted by
    // `request` alone.
    expect(sent).toEqual([]);
    await expect(request('/__tolva-staging/mint-manifest')).resolves.toEqual({});
  });
});

describe('time limits', () => {
  beforeEach(() => {
    // The timers must be fake before a call begins, because startDeadline sets its timer at once.
    vi.useFakeTimers();
    stubHangingFetch();
  });

  it.each([
    ['a GET request', () => request('/api/bots'), 20_000],
    ['a POST request', () => request('/api/bots', { method: 'POST' }), 30_000],
    ['a request with its own limit', () => request('/api/bots', {}, undefined, 90_000), 90_000],
    ['a file download', () => requestBlob('/api/file'), 30_000],
    [
      'a file that the engine creates on demand',
      () => requestBlob('/api/file', { method: 'POST' }),
      120_000,
    ],
  ])('aborts a call at its time limit: %s', async (_kind, call, limit) => {
    const outcome = trackOutcome(call());
    // Stops 1 ms early to pin the exact limit: a GET is still open at 19,999 ms and aborted at
    // 20,000 ms.
    await vi.advanceTimersByTimeAsync(limit - 1);
    expect(outcome.end).toBe('open');
    await vi.advanceTimersByTimeAsync(1);
    expect(outcome.end).toMatchObject({ name: 'AbortError' });
    // A timeout passes on the signal's own reason, so callers can tell it from an unreachable
    // engine.
    expect(outcome.end).not.toBeInstanceOf(EngineError);
  });

  it('resolves send590 with status 408 on a timeout', async () => {
    const outcome = trackOutcome(send590('/api/bots', { method: 'PATCH' }));
    await vi.advanceTimersByTimeAsync(30_000);
    // The body is null after a timeout, and asRecord turns it into an empty record.
    expect(outcome.end).toEqual({ ok: false, status: 408, body: {} });
  });

  it('restarts the timeout of a download with every chunk', async () => {
    let pieces: ReadableStreamDefaultController<Uint8Array> | undefined;
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        pieces = controller;
      },
    });
    vi.stubGlobal('fetch', async (_path: string, { signal }: RequestInit) => {
      // This hand-made body knows nothing of the signal, so the stub has to break it off on abort,
      // as a real fetch would.
      signal?.addEventListener('abort', () => pieces?.error(signal.reason));
      return new Response(body);
    });
    const outcome = trackOutcome(requestBlob('/api/workspace-backup/download/1'));
    // Five chunks at 25,000 ms intervals take 125,000 ms in total, far over the 30,000 ms limit,
    // but no single gap reaches it.
    for (let piece = 0; piece < 5; piece += 1) {
      await vi.advanceTimersByTimeAsync(25_000);
      pieces?.enqueue(new Uint8Array(10));
    }
    // Counted from the last chunk, 29,000 ms is still within the limit, and the next 2,000 ms pass
    // it.
    await vi.advanceTimersByTimeAsync(29_000);
    expect(outcome.end).toBe('open');
    await vi.advanceTimersByTimeAsync(2_000);
    expect(outcome.end).toMatchObject({ name: 'AbortError' });
  });
});

it("aborts with the caller's signal, and sends nothing if it is already aborted", async () => {
  stubHangingFetch();
  const caller = new AbortController();
  const call = request('/api/bots', { signal: caller.signal });
  caller.abort();
  await expect(call).rejects.toMatchObject({ name: 'AbortError' });

  // The signal is still aborted here. `request` checks it before it calls engineFetch, so nothing
  // may be sent.
  const sent = stubFetch({});
  await expect(request('/api/bots', { signal: caller.signal })).rejects.toMatchObject({
    name: 'AbortError',
  });
  expect(sent).toEqual([]);
});

describe('failed requests', () => {
  // An empty `code` falls through to `errorKey`, so the fourth row ends with "k". A quota marker
  // counts even inside a longer code, and its numbers may come from the body or from `error`. They
  // are written in a fixed order, which is why the percentage precedes the retry time although the
  // body lists them the other way round.
  it.each([
    [500, '<html>', 'HTTP 500', undefined],
    [200, '<html>', 'Invalid JSON response', 'bad_json'],
    [400, { error: 'No name', errorKey: 'no_name' }, 'No name', 'no_name'],
    [400, { error: { message: 'Bad  name' }, code: '', errorKey: 'k' }, 'Bad name', 'k'],
    [409, { error: 7, code: 'busy' }, 'HTTP 409', 'busy'],
    [
      409,
      { errorKey: 'X_ERR_SPONSOR_QUOTA_PROTECTED', retry_after_sec: 120, current_quota_pct: 96 },
      'ERR_SPONSOR_QUOTA_PROTECTED {"current_quota_pct":96,"retry_after_sec":120}',
      'ERR_SPONSOR_QUOTA_PROTECTED',
    ],
    [
      503,
      { error: { code: 'ERR_SPONSOR_QUOTA_PROTECTED', sponsor_quota_stop_pct: 90 } },
      'ERR_SPONSOR_QUOTA_PROTECTED {"sponsor_quota_stop_pct":90}',
      'ERR_SPONSOR_QUOTA_PROTECTED',
    ],
  ])('reports status %i with %j as "%s"', async (status, body, message, code) => {
    stubFetch({ status, body });
    const call = request('/api/bots');
    await expect(call).rejects.toBeInstanceOf(EngineError);
    await expect(call).rejects.toMatchObject({ message, status, code });
  });

  it('reports a lost connection as an unreachable engine', async () => {
    stubFetch(new TypeError('fetch failed'));
    const unreachable = { status: 0, unavailable: true, message: 'Engine unreachable' };
    await expect(request('/api/bots')).rejects.toMatchObject(unreachable);
    await expect(requestBlob('/api/bots')).rejects.toMatchObject(unreachable);
    await expect(send590('/api/bots')).resolves.toEqual({ ok: false, status: 0, body: {} });
  });

  it('returns the status and body of a failed send590 call without rejecting', async () => {
    stubFetch({ status: 409, body: { error: 'busy' } }, { body: '[1]' }, { status: 204 });
    expect(await send590('/api/a')).toEqual({ ok: false, status: 409, body: { error: 'busy' } });
    // The array is valid JSON but not a record, so send590 returns an empty one. The 204 below has
    // no text at all, which `request` reads as an empty object.
    expect(await send590('/api/a')).toEqual({ ok: true, status: 200, body: {} });
    expect(await request('/api/a')).toEqual({});
  });
});

describe('lost authorization', () => {
  // A 403 means a lost session only on the session path itself. The pairing path is compared
  // without its query, so a wrong code is not taken for a sign-out there either.
  it.each([
    ['/api/bots', 401, true],
    ['/api/bots', 403, false],
    ['/api/auth/session', 403, true],
    ['/api/auth/pair', 401, false],
    ['/api/auth/pair?x=1', 401, false],
  ])('calls onAuthLost for %s with status %i: %s', async (path, status, isReported) => {
    stubFetch({ status });
    await expect(request(path)).rejects.toBeInstanceOf(EngineError);
    expect(onAuthLost.mock.calls).toEqual(isReported ? [[path]] : []);
  });

  it('sets a specific error code for a wrong pairing code', async () => {
    // The code in the body must lose, because classifyFailure handles a 401 on the pairing path
    // first.
    stubFetch({ status: 401, body: { code: 'other' } });
    await expect(request('/api/auth/pair')).rejects.toMatchObject({
      code: 'pairing_code_rejected_r14',
    });
  });

  it('is reported by send590 and requestBlob as well', async () => {
    stubFetch({ status: 401 });
    await send590('/api/a');
    // Unlike send590, requestBlob still rejects after it has reported the loss.
    await requestBlob('/api/b').catch(() => {});
    expect(onAuthLost.mock.calls).toEqual([['/api/a'], ['/api/b']]);
  });
});

it('blocks all requests except the plain session check in offline mode', async () => {
  const sent = stubFetch({});
  const offline = { code: 'offline_mode', status: 0, unavailable: true };
  setOfflineMode(true);
  // assertOnline compares the whole path, so even a query makes the session check count as
  // blocked.
  await expect(request('/api/auth/session?x=1')).rejects.toMatchObject(offline);
  await expect(send590('/api/bots')).rejects.toMatchObject(offline);
  await expect(requestBlob('/api/bots')).rejects.toMatchObject(offline);
  await request('/api/auth/session');
  expect(sent.map(({ path }) => path)).toEqual(['/api/auth/session']);
});

// The first match in the header wins, and its percent escapes are decoded. In "100%.txt" the
// percent sign starts no valid escape, so decoding throws and the fallback name is used.
it.each([
  [`attachment; filename="report.pdf"`, 'report.pdf'],
  [`attachment; filename*=UTF-8''r%C3%A9sum%C3%A9.pdf; filename="resume.pdf"`, 'résumé.pdf'],
  [`attachment; FILENAME=plain.txt; x=1`, 'plain.txt'],
  [`attachment; filename="100%.txt"`, 'tolva-file'],
  [`attachment`, 'tolva-file'],
])('reads the file name from the header %s', async (header, filename) => {
  stubFetch({
    body: 'bytes',
    headers: { 'content-disposition': header, 'content-type': 'text/plain' },
  });
  const download = await requestBlob('/api/file');
  expect(download.filename).toBe(filename);
  // The body passes through a stream that has no type of its own, so readBlob must hand the
  // content type on.
  expect(download.blob.type).toBe('text/plain');
  expect(await download.blob.text()).toBe('bytes');
});

it('creates step-up headers only for a grant', () => {
  expect(stepUpHeaders(null)).toEqual({});
  expect(stepUpHeaders({ token: 't', digest: 'd' })).toEqual({
    'x-tolva-step-up-token': 't',
    'x-tolva-step-up-digest': 'd',
  });
});
