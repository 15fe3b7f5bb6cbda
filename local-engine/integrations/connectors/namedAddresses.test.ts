/*
 * Checks that addresses named by something on the internet do not lead the engine into the home
 * network, while servers at home may still use home addresses. `beforeEach` replaces name lookup,
 * `https.request` and the global `fetch`, so both ways out of the engine end in `answer()`.
 * Requests through `https.request` pass through the `internet` listener, whereas those through
 * `fetch` are also noted in `homeRequests`. Each sign-in test sets `places` first and then calls
 * `signIn()`, because `answer()` reads the shared `places` and `serverUrl` at the time of each
 * request.
 */
import names from 'node:dns/promises';
import http, { type RequestOptions } from 'node:http';
import https from 'node:https';
import { syncBuiltinESMExports } from 'node:module';
import { isIP } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestListener } from '../../base/http/testListener';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { imageServices } from '../models/imageServices';
import { fetchSkill } from '../skillSource';
import { fetchPublic } from './fetchPublic';
import { readSealed, saveSealed } from './mcpServers';
import { refreshAccessToken, type SignIn } from './oauthTokens';

const ROUTER = 'http://192.168.1.1';
/** The names that do not lead to the internet. */
const homeNames: Record<string, string> = {
  localhost: '127.0.0.1',
  'nas.example.test': '192.168.1.5',
  'router.example.test': '192.168.1.1',
  'sso.example.test': '192.168.1.6',
};
/**
 * Returns a list, like a lookup that asks for all addresses. An IP address leads to itself, a name
 * in `homeNames` to its home address, and any other name to the public 8.8.8.8.
 */
const lookupName = async (name: string) => [
  { address: homeNames[name] ?? (isIP(name) ? name : '8.8.8.8'), family: 4 },
];

const publicPlaces = {
  resource: 'https://mcp.example.test/.well-known/oauth-protected-resource',
  issuer: 'https://login.example.test',
  page: 'https://login.example.test/authorize',
  registration: 'https://login.example.test/register',
  token: 'https://login.example.test/token',
};

/**
 * `signIn()` sets this before the first request, since `answer()` repeats it as the protected
 * `resource`.
 */
let serverUrl: string;
/** The addresses that the server names for its sign-in. */
let places: typeof publicPlaces;
/**
 * Addresses passed to the global `fetch`, apart from calls to the engine itself. Requests through
 * `fetchPublic` do not appear here, so an empty list means that nothing took the unrestricted way.
 */
let homeRequests: string[];
/** Stands for all servers on the internet. */
let internet: TestListener;
let tolva: TestEngine;

/** Answers like an MCP server and its sign-in, whatever the host. */
async function answer(address: string | URL | Request): Promise<Response> {
  const { pathname } = new URL(address instanceof Request ? address.url : address);
  if (pathname === '/mcp') {
    const wanted = `Bearer resource_metadata="${places.resource}"`;
    return new Response(null, { status: 401, headers: { 'www-authenticate': wanted } });
  }
  // Has to come before the check for `/.well-known/`, which matches the usual address of this
  // description as well.
  if (pathname.endsWith('/oauth-protected-resource')) {
    return Response.json({ resource: serverUrl, authorization_servers: [places.issuer] });
  }
  if (pathname.includes('/.well-known/')) {
    return Response.json({
      issuer: places.issuer,
      authorization_endpoint: places.page,
      token_endpoint: places.token,
      registration_endpoint: places.registration,
      response_types_supported: ['code'],
      code_challenge_methods_supported: ['S256'],
    });
  }
  if (pathname === '/moved/SKILL.md') {
    return new Response(null, { status: 302, headers: { location: `${ROUTER}/SKILL.md` } });
  }
  if (pathname === '/SKILL.md') return new Response('Water the beans');
  if (pathname === '/images/generations') {
    return Response.json({ data: [{ url: `${ROUTER}/picture.png` }] });
  }
  if (pathname.endsWith('/register')) {
    return Response.json({ client_id: 'tolva', redirect_uris: [] }, { status: 201 });
  }
  // Any path not handled above gets tokens, so a token request succeeds at whatever host
  // `places.token` names.
  return Response.json({ access_token: 'new', token_type: 'Bearer', refresh_token: 'next' });
}

beforeEach(async () => {
  tolva = await TestEngine.start();
  const server = http.createServer(async ({ url = '' }, response) => {
    // The listener only receives a path. The host added here merely completes the URL, because
    // `answer()` looks at nothing but the pathname.
    const { status, headers, body } = await answer(`https://example.test${url}`);
    response.writeHead(status, Object.fromEntries(headers));
    // The 401 and 302 answers have no body, so `text()` must not be called for them.
    response.end(body && (await text(body)));
  });
  internet = await new TestListener(server).listen();
  homeRequests = [];
  places = publicPlaces;
  vi.spyOn(names, 'lookup').mockImplementation(lookupName as never);
  // `fetchPublic` connects with this function, and only to addresses on the internet.
  vi.spyOn(https, 'request').mockImplementation(((url: URL, options: RequestOptions, receive) =>
    http.request(
      internet.url + url.pathname,
      { ...options, lookup: undefined },
      receive,
    )) as typeof http.request);
  // Named imports of built-in modules keep the real functions until this call copies the replaced
  // ones to them.
  syncBuiltinESMExports();
  // Kept before `fetch` is replaced. Otherwise calls to the engine would come back to the
  // replacement without end.
  const realFetch = fetch;
  vi.spyOn(globalThis, 'fetch').mockImplementation((address, init) => {
    if (String(address).startsWith(tolva.url)) return realFetch(address, init);
    homeRequests.push(String(address));
    return answer(address);
  });
});
afterEach(async () => {
  vi.restoreAllMocks();
  // Has to follow the restoring, so that named imports get the real functions back too.
  syncBuiltinESMExports();
  await Promise.all([tolva.remove(), internet.stop()]);
});

/** Signs in to a server, and returns whether that has worked. */
async function signIn(url: string): Promise<boolean> {
  serverUrl = url;
  await tolva.call('POST', '/api/mcp/servers', { name: 'notes', type: 'http', url });
  const path = '/api/mcp/servers/notes/sign-in';
  const started = await tolva.call<{ auth?: { authorizationUrl: string } }>('POST', path, {});
  // A refused address can already end the sign-in here, before there is a page to open.
  if (started.status !== 200) return false;
  // The sign-in page itself is not requested. Its `state` is enough to play the user's return with
  // a code.
  const state = new URL(started.body.auth?.authorizationUrl ?? '').searchParams.get('state');
  const back = `/api/mcp/sign-in-return?code=one&state=${state}`;
  // The redirect is not followed, because its target tells whether the sign-in has worked.
  const { headers } = await tolva.fetch(back, { redirect: 'manual' });
  return headers.get('location')?.includes('oauth_done=1') ?? false;
}

test.each([
  { resource: `${ROUTER}/oauth-protected-resource` },
  { issuer: 'https://router.example.test' },
  { page: `${ROUTER}/reboot` },
  { page: 'file:///etc/passwd' },
  { registration: 'http://router.example.test/register' },
  { registration: 'http://localhost:631/register' },
  { token: `${ROUTER}/token` },
  { token: 'https://[fd00::1]/token' },
])('a server on the internet cannot lead its sign-in away from there: %o', async (named) => {
  places = { ...publicPlaces, ...named };
  // Without its own description, a server is asked at its usual addresses.
  expect(await signIn('https://mcp.example.test/mcp')).toBe('resource' in named);
  expect(homeRequests).toEqual([]);
});

test.each([
  ['https://nas.example.test/mcp', 'https://sso.example.test', true],
  ['http://localhost:8080/mcp', ROUTER, true],
  // The name may belong to somebody on the internet who has it lead here for a moment.
  ['https://nas.example.test/mcp', ROUTER, false],
])('a server at home, %s, can name %s for its sign-in: %s', async (url, origin, isAllowed) => {
  places = { ...publicPlaces, token: `${origin}/token` };
  expect(await signIn(url)).toBe(isAllowed);
  expect(homeRequests.includes(places.token)).toBe(isAllowed);
});

test('a sign-in is not renewed at an address in the home network that was saved before', async () => {
  expect(await signIn('https://mcp.example.test/mcp')).toBe(true);
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const saved = readSealed<SignIn>(w, 'notes', 'signIn') as SignIn;
  const metadata = saved.discovery.authorizationServerMetadata;
  // Changes `saved` in place, so the next line stores the router's address as if it had been
  // accepted earlier. This shows that the address is checked again at renewal, not just during
  // sign-in.
  Object.assign(metadata ?? {}, { token_endpoint: `${ROUTER}/token` });
  saveSealed(w, 'notes', 'signIn', saved);
  await expect(refreshAccessToken(w, 'notes', 'new')).rejects.toThrow('your own network');
  expect(homeRequests).toEqual([]);
});

test('skills and pictures on the internet do not lead into the home network either', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // The first address is public, but its redirect leads to the router. If it were followed,
  // `answer()` would deliver the skill and nothing would be thrown.
  await expect(fetchSkill(w, 'https://skills.example.test/moved/SKILL.md')).rejects.toThrow();
  const access = { url: 'https://pictures.example.test', key: '', fetch: fetchPublic };
  const request = { w, prompt: 'A bean', quality: 'low' };
  // The service answers normally, but the picture's address in its answer is on the router.
  await expect(imageServices.custom?.generate(access, 'one', request)).rejects.toThrow();
  // Checked before the next request, which goes to a home address on purpose: the user named it
  // directly, so it is allowed.
  expect(homeRequests).toEqual([]);
  const own = await fetchSkill(w, 'http://nas.example.test/SKILL.md');
  expect(own.text).toBe('Water the beans');
});
