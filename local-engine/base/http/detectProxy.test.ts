/*
 * Checks which requests count as forwarded by a proxy, and what the engine does once it has seen
 * one. The table calls detectProxy directly with bare request heads. The other tests start a real
 * engine and send it raw requests, because HTTP/1.0 and forged browser headers are part of the
 * signs. Until a sign is seen, calls from this computer need no sign-in; afterwards the same calls
 * get 401, and the way back in is the pairing code that the engine logs. The tests therefore read
 * that code from the captured console lines.
 */
import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestEngine } from '../../testEngine';
import { detectProxy } from './detectProxy';

const own = { host: '127.0.0.1:18899' };
/**
 * With same-origin the request cannot come from a foreign website, so a remote host in Origin or
 * Referer counts as a sign of a proxy. With cross-site the same Referer proves nothing.
 */
const samePage = { ...own, 'sec-fetch-site': 'same-origin' };
const publicPage = 'https://tolva.example/';

test.each<[string, string, Record<string, string>, string | null]>([
  ['curl', '1.1', own, null],
  ['the client on this computer', '1.1', { ...samePage, referer: 'http://127.0.0.1:18899/' }, null],
  [
    'the client on the development server',
    '1.1',
    { ...samePage, referer: 'http://app.localhost:5173/' },
    null,
  ],
  ['a page without an origin', '1.1', { ...samePage, origin: 'null' }, null],
  [
    'a link on a website in an old browser',
    '1.1',
    { ...own, referer: publicPage, accept: 'text/html,application/xml;q=0.9' },
    null,
  ],
  [
    'a link on a website',
    '1.1',
    { ...own, referer: publicPage, 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'navigate' },
    null,
  ],
  ['a WebSocket of a website', '1.1', { ...own, origin: publicPage, upgrade: 'websocket' }, null],
  ['a browser extension', '1.1', { ...own, origin: 'chrome-extension://abc' }, null],
  [
    'a request of a website',
    '1.1',
    { ...own, origin: publicPage, 'sec-fetch-site': 'cross-site' },
    null,
  ],
  ['nginx with its default settings', '1.0', own, 'HTTP/1.0'],
  ['Caddy', '1.1', { ...own, 'x-forwarded-for': '192.0.2.7' }, 'the header x-forwarded-for'],
  ['a Cloudflare tunnel', '1.1', { ...own, 'cf-ray': '1' }, 'the header cf-ray'],
  [
    'the client behind a proxy that adds no headers',
    '1.1',
    { ...samePage, referer: publicPage },
    'a page at tolva.example',
  ],
  [
    'a client request through a proxy that adds no headers',
    '1.1',
    { ...samePage, origin: publicPage },
    'a page at tolva.example',
  ],
  [
    'the client without HTTPS behind a proxy that adds no headers',
    '1.1',
    { ...own, referer: 'http://tolva.example/', accept: '*/*' },
    'a page at tolva.example',
  ],
])('detects whether a request came through a proxy: %s', (_, httpVersion, headers, expected) => {
  expect(detectProxy({ httpVersion, headers })?.text ?? null).toBe(expected);
});

/**
 * One test replaces this engine with a restarted one. The helpers and the cleanup read the
 * variable when they run, so they reach the current engine.
 */
let tolva: TestEngine;
const loggedLines: string[] = [];
beforeEach(async () => {
  loggedLines.length = 0;
  // The spy is in place before the engine starts, so that no logged line is missed.
  vi.spyOn(console, 'log').mockImplementation((line) => void loggedLines.push(String(line)));
  tolva = await TestEngine.start({ hosts: ['tolva.example'] });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await tolva.remove();
});

/** Sends each header exactly as given, which `fetch` does not. Returns the status. */
async function ask(call: string, headers: Record<string, string> = {}, port = tolva.port) {
  const socket = connect(port, '127.0.0.1');
  // Headers given by the caller come last and can replace the host. Without "connection: close"
  // the server could keep the socket open, and reading the response to its end would hang.
  const sent = { host: `127.0.0.1:${tolva.port}`, connection: 'close', ...headers };
  const lines = Object.entries(sent).map(([name, value]) => `${name}: ${value}\r\n`);
  socket.write(`${call}\r\n${lines.join('')}\r\n`);
  // The status is the second word of the response, as in "HTTP/1.1 401 Unauthorized".
  return Number((await text(socket)).split(' ')[1]);
}
/**
 * A plain local call without a sign-in. Its status tells whether the engine still lets this
 * computer in freely.
 */
const owner = () => ask('GET /api/bots HTTP/1.1');

test('after requests from outside the owner can still use this computer without a sign-in', async () => {
  const website = { origin: 'https://evil.test', referer: 'https://evil.test/' };
  const crossSite = { ...website, 'sec-fetch-site': 'cross-site' };
  const link = {
    referer: website.referer,
    'sec-fetch-site': 'cross-site',
    'sec-fetch-mode': 'navigate',
  };
  // The engine also listens on a second port for callers from outside.
  const remotePort = Number(new URL(tolva.remoteUrl).port);
  // The requests run one after another against the same engine. The last four carry a sign that
  // detectProxy knows, a via header or HTTP/1.0, but they go to the sandbox host, a hook, the
  // outside host name or the outside port. None of them may lock out the owner.
  const results: [number, number][] = [
    [await ask('GET /api/bots HTTP/1.1', crossSite), 403],
    [await ask('POST /api/inbox/read-all HTTP/1.1', website), 403],
    [await ask('GET / HTTP/1.1', link), 404],
    [await ask('OPTIONS /api/bots HTTP/1.1', crossSite), 403],
    // A foreign host name that leads to this computer, and a request to the host of live apps.
    [await ask('GET /api/bots HTTP/1.1', { ...website, host: 'evil.test' }), 403],
    [await ask('GET / HTTP/1.1', { host: 'sandbox.localhost', via: 'page' }), 404],
    [await ask('POST /hooks/none HTTP/1.0'), 401],
    [await ask('GET /api/bots HTTP/1.0', { host: 'tolva.example' }), 401],
    [await ask('GET /api/bots HTTP/1.0', {}, remotePort), 401],
  ];
  for (const [status, expected] of results) expect(status).toBe(expected);
  expect(await owner()).toBe(200);
  // No pairing code was printed either, so the engine did not switch to requiring a sign-in.
  expect(loggedLines).toEqual([]);
});

test('behind a proxy that hides the caller, all devices must sign in with the terminal code', async () => {
  // The code and the ticket are both made before the proxy shows itself, and both must be
  // worthless afterwards.
  const early = await tolva.call('POST', '/api/auth/pairing', {});
  const { ticket } = (await tolva.call('POST', '/api/auth/stream-ticket', {})).body;
  // HTTP/1.0 to the loopback host is the sign. This request is refused itself, and so is the
  // ordinary one after it.
  expect(await ask('GET /api/bots HTTP/1.0')).toBe(401);
  expect(await owner()).toBe(401);
  expect(await ask(`GET /api/events?ticket=${ticket} HTTP/1.1`)).toBe(401);
  // The code may be logged after the response has arrived, so the test waits for it.
  await vi.waitFor(() => expect(loggedLines.at(-1)).toContain('Pairing code'));
  expect(loggedLines[0]).toContain('(detected by HTTP/1.0)');

  const pair = (code: unknown) => tolva.call('POST', '/api/auth/pair', { code });
  // A code from before the proxy was detected no longer works: a stranger may have requested it.
  expect((await pair(early.body.code)).status).toBe(401);
  // The code is what follows the first colon and blank in the logged line.
  const paired = await pair(loggedLines.at(-1)?.split(': ')[1]);
  const cookie = paired.headers.get('set-cookie') ?? '';
  const { body } = await tolva.call('GET', '/api/auth/session', undefined, { cookie });
  expect(body).toMatchObject({ scopes: ['admin', 'client'], trustedAt: expect.any(Number) });
});

test('a detected hidden proxy signs out all devices except those paired by the terminal code', async () => {
  const pairDevice = async () => {
    const { code } = (await tolva.call('POST', '/api/auth/pairing', {})).body;
    return pairedBy(code);
  };
  // With "cookie: false" the token comes in the body, so the test can act as several devices by
  // choosing the header for each call.
  const pairedBy = async (code: unknown) => {
    const { body } = await tolva.call('POST', '/api/auth/pair', { code, cookie: false });
    return { authorization: `Bearer ${body.token}` };
  };
  const status = async (headers: object) =>
    (await tolva.call('GET', '/api/bots', undefined, { ...headers })).status;
  const stranger = await pairDevice();
  // A remote Referer without Accept or Sec-Fetch-Site is the intermittent sign: earlier requests
  // through the same proxy may have looked local, so devices paired until then are in doubt.
  const page = { referer: 'http://tolva.example/' };
  expect(await status(stranger)).toBe(200);
  expect(await ask('GET /api/bots HTTP/1.1', page)).toBe(401);
  await vi.waitFor(() => expect(loggedLines.at(-1)).toContain('Pairing code'));
  expect(await status(stranger)).toBe(401);
  // This device used the code from the log, which a caller through the proxy cannot read.
  const owners = await pairedBy(loggedLines.at(-1)?.split(': ')[1]);

  // A device with a proven sign-in stays signed in when the engine restarts behind the proxy.
  tolva = await tolva.restart();
  // Pairing works without a sign-in again after the restart, until the next sign is seen.
  const next = await pairDevice();
  expect(await ask('GET /api/bots HTTP/1.1', page)).toBe(401);
  // Repeated until it holds, because the sign-out may finish after the 401 above was sent.
  await vi.waitFor(async () => expect(await status(next)).toBe(401));
  expect(await status(owners)).toBe(200);
});
