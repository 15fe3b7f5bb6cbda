// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { createSecureStorage } from '../server/secureStorage';
import { createTestNative, decodeText, type TestResponse } from '../testNative';
import { createEngineFetch } from './createEngineFetch';

const desk = 'https://desk.example.org';
const credential = 'credential-of-the-phone';

/**
 * Read anew at each request, so a test can set it after `beforeEach` and change it between two
 * calls.
 */
let answer: (url: string) => TestResponse | Promise<TestResponse>;
let phone: ReturnType<typeof createTestNative>;
let storage: ReturnType<typeof createSecureStorage>;
const onPairingChanged = vi.fn();
const pageFetch = vi.fn(async () => new Response('page'));
let engineFetch: typeof fetch;

// Storage is rebuilt for each test, because some tests delete or replace the credential.
beforeEach(async () => {
  vi.clearAllMocks();
  phone = createTestNative(({ url }) => answer(url));
  storage = createSecureStorage(phone.native.plugin);
  await storage.setDeviceCredential(desk, credential, {});
  engineFetch = createEngineFetch({
    native: phone.native,
    storage,
    getPageServer: async () => desk,
    getStreamUrl: async (path) => `${desk}${path}?ticket=1`,
    prepareSocket: async () => {},
    onPairingChanged,
    pageFetch,
  });
});

/**
 * Gives an absolute address on the page's own origin, which the engine fetch exchanges for that of
 * the server.
 */
const own = (path: string) => new URL(path, window.location.href).href;

it('uploads file bytes unchanged, and returns a download with its name', async () => {
  // Decoding these bytes as text would damage them: 255 and 128 are not valid UTF-8 here, and 13,
  // 10 is a line break that a conversion could alter.
  const bytes = new Uint8Array([0, 255, 13, 10, 128]);
  // The length 3 contradicts the five bytes of the body on purpose, and must not reach the page.
  const headers = {
    'content-type': 'application/pdf',
    'content-disposition': 'attachment; filename="a.pdf"',
    'content-length': '3',
  };
  answer = () => ({ headers, body: bytes });
  // The fragment `#x` must not be sent, and the caller's `authorization` must give way to the
  // stored credential.
  const response = await engineFetch(own('/api/files?name=a#x'), {
    method: 'POST',
    body: new Uint8Array(bytes),
    headers: { authorization: 'Bearer other', 'content-type': 'application/pdf' },
  });
  expect(phone.requests[0]).toMatchObject({
    url: `${desk}/api/files?name=a`,
    body: bytes,
    headers: {
      authorization: `Bearer ${credential}`,
      'content-type': 'application/pdf',
      origin: desk,
    },
    disableRedirects: true,
  });
  expect(new Uint8Array(await response.arrayBuffer())).toEqual(bytes);
  expect(response.headers.get('content-disposition')).toContain('a.pdf');
  expect(response.headers.get('content-length')).toBeNull();
});

// `Response` accepts no status outside 200 to 599, so 0 becomes 502. It also throws if 204 or 304
// comes with a body, and the test native sends `{}` with each of them.
it.each([
  [204, 204],
  [304, 304],
  [0, 502],
])('returns a response with the status %i as %i', async (status, expected) => {
  answer = () => ({ status });
  expect((await engineFetch(own('/api/any'))).status).toBe(expected);
});

it('deletes a rejected credential, but not a newer one', async () => {
  // The new pairing happens while the request is under way. The 401 therefore concerns the old
  // credential that was sent, and the new one must survive.
  answer = async () => {
    await storage.setDeviceCredential(desk, 'credential-of-a-new-pairing', {});
    return { status: 401 };
  };
  expect((await engineFetch(own('/api/bots'))).status).toBe(401);
  expect(await storage.getDeviceCredential(desk)).toBe('credential-of-a-new-pairing');
  expect(onPairingChanged).not.toHaveBeenCalled();

  // With the same 401, a sign-in path keeps the credential, as the status refers to the entered
  // code. The ordinary path after it deletes the credential and reports the change.
  answer = () => ({ status: 401 });
  await engineFetch(own('/api/auth/email/verify'), { method: 'POST', body: '{}' });
  expect(await storage.getDeviceCredential(desk)).not.toBeNull();
  await engineFetch(own('/api/bots'));
  expect(await storage.getDeviceCredential(desk)).toBeNull();
  expect(onPairingChanged).toHaveBeenCalledOnce();
});

// The first case takes the separate pairing route, despite its query. The other two go through the
// general request, where the token is taken out of the response.
it.each([
  ['POST', '/api/auth/pair?from=page'],
  ['POST', '/api/auth/email/verify'],
  ['GET', '/api/cloud-auth/qr/status?id=1'],
])('stores the token of %s %s and hides it from the page', async (method, path) => {
  const session = { id: 's1', label: 'Phone' };
  answer = () => ({ body: { token: 'token-that-was-just-given', session } });
  const body = JSON.stringify({ code: ' AB12 ', cookie: true, attemptId: 'one' });
  // A GET request with a body would make `Request` throw. Spreading `false` adds no property.
  const response = await engineFetch(own(path), { method, ...(method === 'POST' && { body }) });
  expect(await response.json()).toEqual({ session });
  expect(await storage.getDeviceCredential(desk)).toBe('token-that-was-just-given');
  expect((await storage.getSessionMeta(desk))?.sessionId).toBe('s1');
});

it('pairs without a credential, and rejects responses from another origin', async () => {
  // The token looks usable, but the final URL lies outside the chosen server, so nothing of this
  // answer may be stored.
  answer = () => ({
    url: 'https://evil.example.com/',
    body: { token: 'x'.repeat(20), session: {} },
  });
  const body = JSON.stringify({ code: ' AB12 ', cookie: true, attemptId: 'one' });
  const response = await engineFetch(own('/api/auth/pair'), { method: 'POST', body });
  expect(response.status).toBe(403);
  // A credential is stored in `beforeEach`, so its absence here shows that pairing leaves it out.
  expect(phone.requests[0]?.headers).not.toHaveProperty('authorization');
  // The code is trimmed, a default label is added and `cookie` is forced to false, while
  // `attemptId` passes unchanged.
  expect(JSON.parse(decodeText(phone.requests[0]?.body))).toEqual({
    code: 'AB12',
    label: 'Tolva Mobile · iOS',
    cookie: false,
    attemptId: 'one',
  });
  // A label given by the page is trimmed and takes precedence over the default.
  const named = JSON.stringify({ code: 'AB12', label: " Anna's phone " });
  await engineFetch(own('/api/auth/pair'), { method: 'POST', body: named });
  expect(JSON.parse(decodeText(phone.requests[1]?.body)).label).toBe("Anna's phone");
  // Ordinary requests reject with a `TypeError`, as `fetch` does when the network fails, where
  // pairing answered 403.
  await expect(engineFetch(own('/api/bots'))).rejects.toThrow(TypeError);
  expect(await storage.getDeviceCredential(desk)).toBe(credential);
});

it('passes requests outside the engine API to the fetch of the page', async () => {
  // `/api` lacks the slash that follows it in engine paths, and the last address has the server's
  // origin instead of the page's.
  for (const address of ['/LICENSE', '/api', `${desk}/api/bots`]) await engineFetch(address);
  expect(pageFetch).toHaveBeenCalledTimes(3);
  expect(phone.requests).toEqual([]);
});

it('opens an event stream directly with a ticket, but sends a POST through the phone', async () => {
  // `x-own` must be missing from the stream request below. Only `accept` is passed on, and
  // `include` turns into `omit`.
  const headers = { accept: 'text/event-stream', 'x-own': '1' };
  await engineFetch(own('/api/bots/a/browser/live'), { headers, credentials: 'include' });
  expect(pageFetch).toHaveBeenCalledWith(
    `${desk}/api/bots/a/browser/live?ticket=1`,
    expect.objectContaining({ credentials: 'omit', headers: { accept: 'text/event-stream' } }),
  );

  answer = () => ({ body: 'Good morning' });
  // The same `accept` header does not make a POST a stream, so the count of page fetches stays at
  // one.
  await engineFetch(own('/api/demo/turn'), { method: 'POST', body: '{}', headers });
  expect(pageFetch).toHaveBeenCalledOnce();
  expect(decodeText(phone.requests[0]?.body)).toBe('{}');
});

it('rejects when the caller aborts', async () => {
  // This answer never settles, so only the abort can end the call.
  answer = () => new Promise(() => {});
  const end = new AbortController();
  const call = engineFetch(own('/api/bots'), { signal: end.signal });
  end.abort(new Error('too slow'));
  await expect(call).rejects.toThrow('too slow');
});
