/*
 * Runs whole sign-ins between a real test engine and a local notes service that demands them. Each
 * test gets a fresh pair in `tolva` and `service`, which the helpers read when called, so a test
 * may replace either one midway. Most tests create the server entry, begin a sign-in, follow its
 * redirects and then compare the stored `auth` state with what the service has received.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { loopbackPortFor } from '../../../src/engine/connectors/oauthCallback';
import { isPortFree } from '../../base/http/testPort';
import { workspaceOf } from '../../context';
import { findOrCreateAccount } from '../../people/accounts';
import { LOOPBACK_ACCOUNT, openSession } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { callTool } from './serverRequests';
import { NotesService } from './testing/notesService';

let tolva: TestEngine;
let service: NotesService;
beforeEach(async () => {
  tolva = await TestEngine.start();
  service = await NotesService.start({ lock: 'sign-in' });
  // The callback port is derived from the service's address, and another program may use it.
  while (!(await isPortFree(loopbackPortFor(service.url)))) {
    await service.stop();
    service = await NotesService.start({ lock: 'sign-in' });
  }
});
afterEach(async () => {
  await tolva.remove();
  await service.stop();
});

const path = '/api/mcp/servers';
const create = (more = {}) =>
  tolva.call('POST', path, { name: 'notes', type: 'http', url: service.url, ...more });
const check = async () => (await tolva.call('POST', `${path}/notes/test`, {})).body;
/**
 * Reads the state from the server list, as the client sees it, so a change that was not saved
 * would not show here.
 */
const stateOf = async () =>
  (await tolva.call<{ servers: { auth?: string }[] }>('GET', path)).body.servers[0]?.auth;

async function beginSignIn(): Promise<string> {
  const { body } = await tolva.call<{ auth: { authorizationUrl?: string } }>(
    'POST',
    `${path}/notes/sign-in`,
    {},
    { origin: tolva.url },
  );
  // A server that needs no sign-in yields no address, which becomes an empty string here.
  return body.auth.authorizationUrl ?? '';
}

/** Follows redirects like a browser until the client is reached. */
async function visit(address: string): Promise<string> {
  // The owner's cookie is needed at the return address, because `finishSignIn` compares the
  // browser's account with the one that started.
  const headers = { cookie: tolva.ownerCookie };
  const answer = await fetch(address, { redirect: 'manual', headers });
  const next = new URL(answer.headers.get('location') ?? '', address);
  // The path `/` is the client page that `finishSignIn` names, so the walk ends there. Its query,
  // such as `oauth_done=1`, is the result that the tests compare.
  return next.pathname === '/' ? next.href : visit(next.href);
}

test('a sign-in to a service survives a restart, and its token is renewed once for all calls', async () => {
  await create();
  expect(await check()).toMatchObject({ ok: false, auth: 'required' });
  const page = await beginSignIn();
  // Opening a sign-in does not complete it: the state changes when `exchangeCode` has saved the
  // tokens.
  expect(await stateOf()).toBe('required');
  expect(await visit(page)).toBe(`${tolva.url}/?oauth_done=1&server=notes`);
  expect(await stateOf()).toBe('signed-in');
  expect(await check()).toMatchObject({ ok: true, total: 7 });

  // The restarted engine replaces the old one in `tolva`, so the helpers and the cleanup use the
  // new one. The sign-in must now come from the database.
  tolva = await tolva.restart();
  service.expireToken();
  // All three calls meet the same expired token at once. They have to share one entry in
  // `runningRefreshes`, so the service sees a single renewal.
  const checks = await Promise.all([check(), check(), check()]);
  expect(checks.map(({ ok }) => ok)).toEqual([true, true, true]);
  const renewals = service.tokenRequests.filter((one) => one.grant_type === 'refresh_token');
  expect(renewals).toHaveLength(1);

  // The provider has revoked the sign-in, so only the user can start a new one.
  service.expireToken();
  service.revokeRefreshToken();
  expect(await check()).toMatchObject({ ok: false, auth: 'required' });
  expect(await stateOf()).toBe('required');
});

test('a refused renewal ends the sign-in, and a disturbance does not', async () => {
  await create();
  // Plays one answer of the token endpoint against an expired token and returns the state
  // afterwards. The first `check` matters after a disturbance: the token is still expired then,
  // and this call renews it normally, so each case starts from a working sign-in.
  const renew = async (status: number, body: string) => {
    if ((await stateOf()) !== 'signed-in') await visit(await beginSignIn());
    await check();
    service.expireToken();
    service.tokenAnswer = { status, body };
    const { error } = await check();
    // Back to normal answers, or the next case could neither renew nor sign in.
    service.tokenAnswer = undefined;
    // The message must be a full sentence that does not break off after a colon or space, as it
    // would if an empty detail were appended.
    expect(error).toMatch(/^[A-Z].*[^: ]$/);
    expect(error).not.toMatch(/JSON|Raw body|<html>/);
    return stateOf();
  };
  // A 503 is outside the 4xx range, so `isRefusal` returns false without reading the body and the
  // saved sign-in stays.
  expect(await renew(503, '<html>Back soon</html>')).toBe('signed-in');
  expect(await renew(429, '{"error":"too_many_requests"}')).toBe('signed-in');
  // The status 400 alone would count as a refusal, but the error code in the body takes
  // precedence.
  expect(await renew(400, '{"error":"temporarily_unavailable"}')).toBe('signed-in');
  expect(await renew(400, '{"error":"invalid_token"}')).toBe('required');
  // A status of 200 does not help here: the body holds an error code that is not temporary, so the
  // sign-in ends.
  expect(await renew(200, '{"error":"bad_refresh_token"}')).toBe('required');
  // The body is not JSON, so there is no code and the 403 itself decides.
  expect(await renew(403, '<html>No</html>')).toBe('required');
});

test('uses the default sign-in addresses if a server announces none', async () => {
  await service.stop();
  service = await NotesService.start({ lock: 'silent sign-in' });
  await create();
  expect(await check()).toMatchObject({ ok: false, auth: 'required' });
  expect(await visit(await beginSignIn())).toBe(`${tolva.url}/?oauth_done=1&server=notes`);
  expect(await check()).toMatchObject({ ok: true, total: 7 });
  // The renewal must find the token endpoint too, although the server has announced no address for
  // it.
  service.expireToken();
  expect(await check()).toMatchObject({ ok: true });
  const [, client] = service.clients;
  expect(client?.redirect_uris).toEqual([`${tolva.url}/api/mcp/sign-in-return`]);
});

test('the older SSE transport also requires a sign-in', async () => {
  await create({ type: 'sse' });
  expect(await check()).toMatchObject({ ok: false, auth: 'required' });
  expect(await beginSignIn()).toContain('/authorize?');
});

test('accepts only the expected return from a sign-in, only once and not too late', async () => {
  await create();
  const page = new URL(await beginSignIn());
  const back = `${tolva.url}/api/mcp/sign-in-return`;
  // No server has a flow with the hash of this state, so the answer names no server and ends right
  // after the 0.
  expect(await visit(`${back}?code=stolen&state=made-up`)).toMatch(/oauth_done=0$/);
  const state = page.searchParams.get('state');
  // This state is known, so the flow is removed before the missing code is noticed. The answer
  // then also carries the server name, which is why the pattern has no end mark.
  expect(await visit(`${back}?error=access_denied&state=${state}`)).toMatch(/oauth_done=0/);
  // The service would grant this one, but the state was used up by the return before.
  expect(await visit(page.href)).toMatch(/oauth_done=0/);
  expect(await stateOf()).not.toBe('signed-in');
  expect(service.tokenRequests).toHaveLength(0);

  const again = await beginSignIn();
  // 31 minutes are 1,860,000 ms, above the 1,800,000 ms that `finishSignIn` allows since
  // `startedAt`.
  await tolva.engine.clock.advance(31 * 60_000);
  expect(await visit(again)).toMatch(/oauth_done=0/);
});

test('a failed sign-in shows its reason beside the server', async () => {
  const server = async () => {
    const { servers } = (await tolva.call<{ servers: object[] }>('GET', path)).body;
    return servers[0];
  };
  await create();
  const state = new URL(await beginSignIn()).searchParams.get('state');
  // A refused return brings no code, so no exchange runs and the reason saved at the start of the
  // sign-in remains.
  await visit(`${tolva.url}/api/mcp/sign-in-return?error=access_denied&state=${state}`);
  const unfinished = { enabled: false, auth: 'required', error: 'Sign in to this service first.' };
  expect(await server()).toMatchObject(unfinished);

  // With the service gone, the next start fails during discovery. The new reason replaces the old
  // one because this server was not connected before.
  await service.stop();
  const failed = await tolva.call('POST', `${path}/notes/sign-in`, {}, { origin: tolva.url });
  expect(failed.status).toBe(502);
  expect(await server()).toMatchObject({
    error: 'Nothing answers at the address of this service.',
  });
});

test('requests only the configured scopes', async () => {
  await create({ oauth: { scopes: ['notes.read'] } });
  const page = new URL(await beginSignIn());
  expect(page.searchParams.get('scope')).toBe('notes.read');
  expect(service.clients[0]).toMatchObject({ scope: 'notes.read', client_name: 'Tolva' });
});

test('requests a scope that a tool needs at the next sign-in', async () => {
  await create({ oauth: { scopes: ['notes.read'] } });
  await visit(await beginSignIn());
  service.neededScope = 'notes.write';
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // A function, so that each call gets its own timeout signal.
  const read = () =>
    callTool(w, 'notes', { tool: 'read_notes', input: {}, signal: AbortSignal.timeout(50_000) });
  await expect(read()).rejects.toThrow('more rights');
  expect(await stateOf()).toBe('required');
  const page = await beginSignIn();
  // `joinScopes` puts the configured scopes first and drops duplicates: `notes.read` is followed
  // by the newly needed `notes.write`.
  expect(new URL(page).searchParams.get('scope')).toBe('notes.read notes.write');
  await visit(page);
  expect(await read()).toMatchObject({ text: 'No notes.' });
});

test('an OAuth app of the user returns to its own port, and its secret is kept', async () => {
  const oauth = { clientId: 'my-app', clientSecret: 'sunflower-77' };
  await create({ oauth });
  const page = new URL(await beginSignIn());
  const port = loopbackPortFor(service.url);
  expect(Object.fromEntries(page.searchParams)).toMatchObject({
    client_id: 'my-app',
    redirect_uri: `http://127.0.0.1:${port}/mcp-oauth/callback`,
  });
  // This walk takes one more step than the others: the listener on the loopback port passes the
  // return on to the engine.
  expect(await visit(page.href)).toBe(`${tolva.url}/?oauth_done=1&server=notes`);
  expect(service.tokenRequests[0]).toMatchObject({ client_secret: 'sunflower-77' });
  // The app brings its own client ID, so nothing may be registered at the service.
  expect(service.clients).toHaveLength(0);
  const { body } = await tolva.call<{ servers: object[] }>('GET', path);
  expect(body.servers[0]).toMatchObject({
    oauth: { clientId: 'my-app', clientSecretConfigured: true },
  });
  expect(JSON.stringify(body)).not.toContain('sunflower-77');

  // The client secret is only kept for the same client ID.
  const save = (clientId: string) => {
    // `true` stands for the secret that is already saved, so the client can save the form without
    // knowing it.
    const app = { clientId, clientSecret: true };
    return tolva.call('PUT', `${path}/notes`, { type: 'http', oauth: app, enabled: false });
  };
  expect((await save('my-app')).status).toBe(200);
  expect((await save('other-app')).status).toBe(400);
});

test('a server that is open to everyone needs no sign-in', async () => {
  // The shared `service` demands a sign-in, so this test starts its own and has to stop it itself.
  const open = await NotesService.start();
  await create({ url: open.url });
  expect(await beginSignIn()).toBe('');
  // `startSignIn` marks a server without any sign-in as connected at once, with no page to visit.
  expect(await stateOf()).toBe('signed-in');
  await open.stop();
});

// The port is part of the redirect URI that users register for their own app. If its derivation
// changed, existing registrations would no longer match.
test.each([
  ['https://workspacemcp.googleapis.com/mcp/v1', 35381],
  ['https://mcp.slack.com/mcp', 36284],
  ['https://mcp.hubspot.com', 34684],
  ['https://workiq.svc.cloud.microsoft/mcp', 33871],
  ['', 36261],
])('the return port for %s is the one that the client shows', (address, port) => {
  expect(loopbackPortFor(address)).toBe(port);
});

test('only the account that started a sign-in can complete it', async () => {
  await create();
  const page = await beginSignIn();
  // Stops at the service's redirect, so that the return address can be opened by two accounts in
  // turn.
  const permission = await fetch(page, { redirect: 'manual' });
  const back = permission.headers.get('location') ?? '';
  const { engine } = tolva;
  const accountId = findOrCreateAccount(engine, 'ada@example.test');
  const other = { accountId, label: '', scopes: ['admin'], agent: '' };
  const authorization = `Bearer ${openSession(engine, other).token}`;
  const otherResponse = await fetch(back, { redirect: 'manual', headers: { authorization } });
  // `finishSignIn` turns the other account away before it touches the flow, so the rightful
  // account can still use the same address below.
  expect(otherResponse.headers.get('location')).toBe('/?oauth_done=0');
  expect(await visit(back)).toMatch(/oauth_done=1/);
});
