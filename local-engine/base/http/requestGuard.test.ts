/*
 * Sends requests with hand-made headers to a running engine and judges by the status which of them
 * get through. One engine serves the whole run, so the tests share its state. The tables go from
 * host and origin checks to pages of the phone app, and the last test checks that refused guesses
 * leave the owner's next attempt unaffected. Only the test of `pageOrigin` does without the
 * engine.
 */
import { request } from 'node:http';
import { Hono } from 'hono';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';
import { pageOrigin } from './requestGuard';

let tolva: TestEngine;
beforeAll(async () => {
  // 'null' is listed as a phone page on purpose: a later case expects that origin to be refused
  // even so.
  tolva = await TestEngine.start({
    hosts: ['tolva.test'],
    phonePages: ['https://phone.test', 'null'],
  });
});
afterAll(() => tolva.remove());

/**
 * Sends a request with these headers and returns the status. Node's `fetch` cannot set the host
 * or the origin.
 */
function ask(method: string, path: string, headers: Record<string, string>): Promise<number> {
  // The owner's cookie goes along with every call, so a refusal is never due to a missing cookie.
  // Headers of a case come last and could replace it.
  return new Promise((resolve, reject) => {
    const call = request(
      {
        port: tolva.port,
        host: '127.0.0.1',
        method,
        path,
        headers: { cookie: tolva.ownerCookie, ...headers },
      },
      (answer) => {
        // The body is not needed, but Node frees the connection only once it has been consumed.
        answer.resume();
        resolve(answer.statusCode ?? 0);
      },
    );
    call.on('error', reject);
    call.end();
  });
}

/**
 * A function, because the tables are built before `beforeAll` has started the engine and its port
 * is known. The headers in the table below are functions for the same reason.
 */
const localHost = () => `127.0.0.1:${tolva.port}`;

test.each([
  ['the client at the IP address', 'GET', '/api/bots', () => ({ host: localHost() }), 200],
  ['the client at localhost', 'GET', '/api/bots', () => ({ host: `localhost:${tolva.port}` }), 200],
  [
    'the session check at an allowed host name',
    'GET',
    '/api/auth/session',
    () => ({ host: 'tolva.test' }),
    200,
  ],
  [
    'the owner’s data at an allowed host name',
    'GET',
    '/api/bots',
    () => ({ host: 'tolva.test' }),
    401,
  ],
  [
    'a foreign host name that resolves to the engine',
    'GET',
    '/api/bots',
    () => ({ host: `evil.test:${tolva.port}` }),
    403,
  ],
  ['the client at a foreign host name', 'GET', '/', () => ({ host: 'evil.test' }), 403],
  [
    'a program that sends no origin',
    'POST',
    '/api/inbox/read-all',
    () => ({ host: localHost() }),
    200,
  ],
  [
    'the client with its own origin',
    'POST',
    '/api/inbox/read-all',
    () => ({ host: localHost(), origin: `http://${localHost()}` }),
    200,
  ],
  [
    'a page of another website',
    'POST',
    '/api/inbox/read-all',
    () => ({ host: localHost(), origin: 'https://evil.test' }),
    403,
  ],
  [
    'a page on another port of this computer',
    'POST',
    '/api/inbox/read-all',
    () => ({ host: localHost(), origin: 'http://127.0.0.1:3000' }),
    403,
  ],
  [
    'a frame without an origin',
    'POST',
    '/api/inbox/read-all',
    () => ({ host: localHost(), origin: 'null' }),
    403,
  ],
  [
    'the control route for tests, called by another website',
    'POST',
    '/__control',
    () => ({ host: localHost(), origin: 'https://evil.test' }),
    403,
  ],
  [
    'an image on another website',
    'GET',
    '/api/bots',
    () => ({ host: localHost(), 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'no-cors' }),
    403,
  ],
  // For an address without HTTPS, browsers send nothing else that identifies the page.
  ['a live app', 'GET', '/api/bots', () => ({ host: localHost(), origin: 'null' }), 403],
  [
    'the API at the host name of the sandbox',
    'GET',
    '/api/bots',
    () => ({ host: 'sandbox.localhost' }),
    404,
  ],
  [
    'an encoded path from the sandbox to the API',
    'GET',
    '/v1/..%2fapi/bots',
    () => ({ host: localHost() }),
    404,
  ],
  [
    'a missing library for a live app',
    'GET',
    '/v1/none.js',
    () => ({ host: 'tolva.test', origin: 'null', 'sec-fetch-site': 'cross-site' }),
    404,
  ],
  ['a published page at a foreign host name', 'GET', '/s/any', () => ({ host: 'evil.test' }), 403],
])('checks the host and origin for %s: %s %s', async (_, method, path, headers, status) => {
  expect(await ask(method, path, headers())).toBe(status);
});

// Only the first case has both a listed origin and a ticket. The others lack the ticket, the
// listing, or a usable origin, and their answers must not name an allowed origin either.
test.each([
  ['https://phone.test', '/api/events', true, [200, 'https://phone.test']],
  ['https://phone.test', '/api/bots', false, [403, undefined]],
  ['https://evil.test', '/api/events', true, [403, undefined]],
  ['null', '/api/events', true, [403, undefined]],
])(
  'checks whether a page at %s may call %s, with a ticket: %s',
  async (origin, path, hasTicket, expected) => {
    const { ticket } = (await tolva.call('POST', '/api/auth/stream-ticket', {})).body;
    // No cookie here, unlike in `ask`: the ticket alone has to identify the caller.
    const headers = {
      host: localHost(),
      origin,
      'sec-fetch-site': 'cross-site',
      'sec-fetch-mode': 'cors',
    };
    const address = { port: tolva.port, path: hasTicket ? `${path}?ticket=${ticket}` : path };
    const received = await new Promise((resolve, reject) => {
      const call = request({ ...address, host: '127.0.0.1', headers }, (answer) => {
        resolve([answer.statusCode, answer.headers['access-control-allow-origin']]);
        // The status and headers are enough. A stream of events would otherwise stay open.
        answer.destroy();
      });
      call.on('error', reject).end();
    });
    expect(received).toEqual(expected);
  },
);

// The cases follow the order of precedence: an origin is taken as it is, then `x-forwarded-proto`
// decides the scheme in front of the host, and without either it is http.
test.each([
  [{ origin: 'https://tolva.test' }, 'https://tolva.test'],
  [{ 'x-forwarded-proto': 'https' }, 'https://tolva.test'],
  [{}, 'http://tolva.test'],
])('takes the address for links to the engine from the headers %j', async (headers, expected) => {
  const app = new Hono().get('/', (c) => c.text(pageOrigin(c)));
  const answer = await app.request('/', { headers: { host: 'tolva.test', ...headers } });
  expect(await answer.text()).toBe(expected);
});

test('answers unknown calls and invalid input with a JSON error that names the field', async () => {
  const { id, threadId } = await tolva.mainBot();
  const path = `/api/bots/${id}/messages`;
  // Each object at the end lists only the keys that matter, since `toMatchObject` ignores the
  // others. The text of 2,000,000 characters exceeds the 1,048,576 bytes that `readInput` accepts
  // by default, and the list is valid JSON but not an object, so the field is `body`.
  const cases: [string, string, unknown, number, object][] = [
    ['GET', '/api/nothing/here', undefined, 404, { code: 'no_such_call' }],
    ['POST', path, { threadId, sendId: 's' }, 400, { code: 'bad_request', field: 'text' }],
    ['POST', path, { text: 5, threadId, sendId: 's' }, 400, { field: 'text' }],
    ['POST', path, { text: 'x', threadId: 'none', sendId: 's' }, 404, { code: 'thread_not_found' }],
    ['POST', path, [], 400, { field: 'body' }],
    ['POST', path, { text: 'x'.repeat(2e6), threadId, sendId: 's' }, 413, { code: 'too_large' }],
    ['GET', `/api/threads/' OR 1=1 --/messages`, undefined, 404, { code: 'thread_not_found' }],
  ];
  for (const [method, url, body, status, part] of cases) {
    const answer = await tolva.call(method, url, body);
    expect(answer).toMatchObject({ status, body: part });
    // Only its presence is checked, because `error` is an object with a message for invalid input
    // and a plain text for other refusals.
    expect(answer.body.error).toBeTruthy();
  }
});

// Neither case counts as cross-origin for `isCrossOriginRequest`: the first is a reading
// navigation, the second has no header that tells. The 403 therefore has to come from a check like
// `requireOwnScript`.
test.each([
  ['a frame of another website', { 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'navigate' }],
  ['a frame or picture at an address without HTTPS', {}],
])('codes that %s opens do not count as wrong attempts of the person', async (_, headers) => {
  const browser = { host: localHost(), 'user-agent': 'Mozilla/5.0 Firefox/150.0' };
  // Any header that starts with `x-tolva-` marks a script of the client, since a link, frame or
  // picture cannot add one.
  const client = { ...browser, 'x-tolva-time-zone': 'Europe/Berlin' };
  for (const path of ['/api/cloud-auth/invite', '/api/bot-invites/preview']) {
    // Makes 25 different guesses for each path, from 10 to 34.
    for (let guess = 10; guess < 35; guess += 1)
      expect(await ask('GET', `${path}?code=TLV-AAAA-${guess}`, { ...browser, ...headers })).toBe(
        403,
      );
    // 404 means that the code was really looked up. If the refused guesses had counted, the client
    // would be held back here instead.
    expect(await ask('GET', `${path}?code=TLV-AAAA-10`, client)).toBe(404);
  }
});
