/*
 * Runs the MCP server against a real HTTP service on this machine and checks the tools it offers,
 * the requests it sends and the texts it returns. A call goes from an MCP client through an
 * in-memory transport to the server, whose `send` swaps the manifest's host for the local port.
 * The local service records requests in `seen` and answers with the current `reply`; both are
 * reset before each test, so a test sets `reply` before its call. Changes to the manifest go in
 * through `connect`. The last table needs no server, because it tests `parseManifest` alone.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { parseManifest } from './manifest';
import { createRunnerServer } from './runnerServer';

const limits = { timeoutMs: 20_000, maxBytes: 2048 };
/**
 * Without a description, the tool gets the id with spaces, "list deals". No input is required, so
 * tests about responses can call it with an empty object.
 */
const deals = {
  id: 'list_deals',
  method: 'GET',
  access: 'read',
  pathTemplate: '/deals',
  inputSchema: {
    type: 'object',
    properties: {
      status: { type: 'string', location: 'query', maxLength: 8 },
      limit: { type: 'integer', location: 'query', minimum: 1, maximum: 100 },
      mine: { type: 'boolean', location: 'query' },
    },
    required: [],
  },
  responseLimits: limits,
};
/**
 * The parameter stands in the middle of the path, so a slash in its value that was not encoded
 * would visibly shift `/notes`.
 */
const deal = {
  id: 'get_deal',
  description: 'One deal',
  method: 'GET',
  access: 'read',
  pathTemplate: '/deals/{id}/notes',
  inputSchema: {
    type: 'object',
    properties: { id: { type: 'string', location: 'path', maxLength: 20 } },
    required: ['id'],
  },
  responseLimits: limits,
};
/**
 * A valid manifest that tests change by spreading over it. The spread is shallow: a new `auth` or
 * `endpoints` replaces the whole old value.
 */
const manifest = {
  serviceId: 'deals',
  version: '1.0.0',
  baseUrl: 'https://api.deals.example/v1',
  allowedHosts: ['api.deals.example'],
  auth: { type: 'apiKeyHeader', envName: 'TOLVA_CM_DEALS', headerName: 'x-token' },
  endpoints: [deals, deal],
};

let service: Server;
let seen: IncomingMessage[];
let reply: (response: ServerResponse) => void;

beforeAll(async () => {
  service = createServer((request, response) => {
    seen.push(request);
    // Keeps `fetch` from reusing a connection, so one test's socket does not carry over to the
    // next.
    response.setHeader('connection', 'close');
    reply(response);
  });
  // Port 0 lets the system pick a free port, which `send` reads from `address()` at each request.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
});
beforeEach(() => {
  seen = [];
  reply = (response) => response.end('{"deals":[]}');
});
afterAll(() => {
  // `close` alone waits for connections that are still open, and some tests leave a response
  // unfinished.
  service.closeAllConnections();
  service.close();
});

/** Sends requests for the manifest's service to the server of this test. */
const send: typeof fetch = (url, init) => {
  const { host, pathname, search } = new URL(String(url));
  expect(host).toBe('api.deals.example');
  const { port } = service.address() as AddressInfo;
  return fetch(`http://127.0.0.1:${port}${pathname}${search}`, init);
};

async function connect(changes: object = {}): Promise<Client> {
  const server = createRunnerServer(parseManifest(JSON.stringify({ ...manifest, ...changes })), {
    credential: 's3cret',
    send,
  });
  const [clientTransport, serverTransport] = InMemoryTransport.createLinkedPair();
  const client = new Client({ name: 'test', version: '1' });
  // Both ends connect together, because the client waits for the server's reply to its first
  // message. Awaiting the client first would hang.
  await Promise.all([server.connect(serverTransport), client.connect(clientTransport)]);
  return client;
}

/**
 * The default client is created anew for each call. A successful result has no `isError`, which is
 * read as false.
 */
const call = async (name: string, input: Record<string, unknown>, client = connect()) => {
  const { content, isError = false } = await (await client).callTool({ name, arguments: input });
  const [{ text }] = content as [{ text: string }];
  return { text, isError };
};

it('offers each endpoint as a read-only tool', async () => {
  const { tools } = await (await connect()).listTools();
  expect(tools).toMatchObject([
    {
      name: 'list_deals',
      annotations: { readOnlyHint: true },
      inputSchema: { properties: { limit: { type: 'integer', minimum: 1, maximum: 100 } } },
    },
    { name: 'get_deal', description: 'One deal', inputSchema: { required: ['id'] } },
  ]);
  // `location` is a manifest field that tells where a value goes in the request, and
  // `toInputSchema` takes it out.
  expect(JSON.stringify(tools)).not.toContain('location');
});

it('sends the key and the encoded inputs to the service', async () => {
  const answer = await call('list_deals', { status: 'a&b=ü', limit: 5, mine: false });
  expect(answer).toEqual({ text: '{"deals":[]}', isError: false });
  await call('get_deal', { id: 'a/b?c' });
  // Encoding keeps a value from adding a parameter or a path segment: `&` becomes `%26` and `/`
  // becomes `%2F`. The value false is sent too, not dropped as if it were missing.
  expect(seen.map(({ url, method }) => [method, url])).toEqual([
    ['GET', '/v1/deals?status=a%26b%3D%C3%BC&limit=5&mine=false'],
    ['GET', '/v1/deals/a%2Fb%3Fc/notes'],
  ]);
  expect(seen[0]?.headers).toMatchObject({ 'x-token': 's3cret', accept: 'application/json' });
});

it('sends a bearer key in its header, and no key to a service that needs none', async () => {
  const bearer = { type: 'bearer', envName: 'TOLVA_CM_DEALS' };
  await call('list_deals', {}, connect({ auth: bearer }));
  await call('list_deals', {}, connect({ auth: { type: 'none' } }));
  expect(seen.map(({ headers }) => headers.authorization)).toEqual(['Bearer s3cret', undefined]);
  // `rawHeaders` lists names and values in one array, so joining it finds the key under whatever
  // header it might be sent.
  expect(seen[1]?.rawHeaders.join()).not.toContain('s3cret');
});

// The empty id fails through the `minLength` of 1 that `toInputSchema` adds to texts in the path.
// The value `..` satisfies that schema and is refused in a later step. The text '5' is not
// converted to a number, and 'far too long' has 12 characters where 8 are allowed.
it.each([
  ['get_deal', {}, /required property 'id'/],
  ['get_deal', { id: '' }, /fewer than 1 char/],
  ['get_deal', { id: '..' }, /cannot stand in the path/],
  ['list_deals', { limit: 101 }, /limit must be <= 100/],
  ['list_deals', { limit: '5' }, /limit must be integer/],
  ['list_deals', { status: 'far too long' }, /more than 8 char/],
  ['list_deals', { url: 'https://evil.example' }, /additional properties/],
])('refuses the call %s with %o before anything is sent', async (name, input, message) => {
  const { text, isError } = await call(name, input);
  expect(text).toMatch(message);
  expect(isError).toBe(true);
  expect(seen).toHaveLength(0);
});

// The first pattern ends with `$`, so the text of the service, which repeats the key, must not
// follow the message. The long response has 2049 bytes, one more than `maxBytes`.
it.each<[string, typeof reply, RegExp]>([
  ['a refused key', (r) => r.writeHead(401).end('bad key s3cret'), /did not accept the key\.$/],
  ['nothing found', (r) => r.writeHead(404).end(), /has nothing for these values/],
  [
    'too many requests',
    (r) => r.writeHead(429, { 'retry-after': '7' }).end(),
    /again in 7 seconds/,
  ],
  ['a server error', (r) => r.writeHead(503).end(), /the error 503/],
  ['a redirect', (r) => r.writeHead(302, { location: '/v1/deals?x' }).end(), /does not follow/],
  ['a response that is too long', (r) => r.end('x'.repeat(2049)), /larger than 2 KB/],
  ['a dropped connection', (r) => r.destroy(), /cannot be reached/],
])('explains the failed request: %s', async (_, behave, message) => {
  reply = behave;
  const { text, isError } = await call('list_deals', {});
  expect(text).toMatch(message);
  expect(isError).toBe(true);
  // One request means that the server neither tries again nor follows the redirect.
  expect(seen).toHaveLength(1);
});

// The second case sends headers and the start of a body, so the time limit must also cover reading
// the body.
it.each<[string, typeof reply]>([
  ['no response', () => {}],
  ['an incomplete response', (r) => r.write('{')],
])('stops waiting after the time limit: %s', async (_, behave) => {
  reply = behave;
  // Limits belong to an endpoint, so the whole endpoint is replaced. The 300 ms appear in the
  // message as 0.3 seconds.
  const withShortTimeout = { ...deals, responseLimits: { ...limits, timeoutMs: 300 } };
  const { text, isError } = await call(
    'list_deals',
    {},
    connect({ endpoints: [withShortTimeout] }),
  );
  expect(text).toMatch(/did not answer within 0\.3 seconds/);
  expect(isError).toBe(true);
});

it('hides the key in a response that repeats it', async () => {
  reply = (response) => response.end('{"token":"s3cret"}');
  expect(await call('list_deals', {})).toMatchObject({ text: '{"token":"•••"}', isError: false });
});

// Where a change would also break the rule about matching hosts, `allowedHosts` changes with it,
// so that the check for a public host is the one that fails. The undefined `headerName` disappears
// in `JSON.stringify`, as if it had been left out.
it.each([
  ['an address on another host', { baseUrl: 'https://evil.example/v1' }, /different host/],
  ['an address without HTTPS', { baseUrl: 'http://api.deals.example' }, /baseUrl/],
  ['two allowed hosts', { allowedHosts: ['api.deals.example', 'evil.example'] }, /allowedHosts/],
  [
    'an IP address',
    { baseUrl: 'https://127.0.0.1', allowedHosts: ['127.0.0.1'] },
    /not a public host/,
  ],
  [
    'a host in the home network',
    { baseUrl: 'https://nas.local', allowedHosts: ['nas.local'] },
    /not a public host/,
  ],
  [
    'an environment variable of the engine',
    { auth: { type: 'bearer', envName: 'PATH' } },
    /envName/,
  ],
  [
    'an API key without a header name',
    { auth: { ...manifest.auth, headerName: undefined } },
    /how its key/,
  ],
  ['an endpoint that writes', { endpoints: [{ ...deals, method: 'POST' }] }, /method/],
  [
    'a path to the parent folder',
    { endpoints: [{ ...deals, pathTemplate: '/../admin' }] },
    /pathTemplate/,
  ],
  [
    'an undefined path parameter',
    { endpoints: [{ ...deals, pathTemplate: '/deals/{id}' }] },
    /“list_deals”/,
  ],
  ['an unknown property', { command: 'rm' }, /additional properties/],
])('refuses a manifest with %s', (_, change, message) => {
  expect(() => parseManifest(JSON.stringify({ ...manifest, ...change }))).toThrow(message);
});
