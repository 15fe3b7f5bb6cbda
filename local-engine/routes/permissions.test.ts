/*
 * Checks who may call which route, and what an admitted caller can still not see or do. The tests
 * share one engine from Lending, on which the owner has lent a bot to a guest and a second account
 * exists; they run in order and leave their rooms, servers and settings behind. The first tests
 * walk through the permissions map, so a new route is covered as soon as it is listed there. The
 * later ones try chosen requests as a chat-only device and as the second account.
 */
import { existsSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestListener } from '../base/http/testListener';
import { workspaceOf } from '../context';
import { addServer } from '../integrations/connectors/mcpServers';
import { changeConfig } from '../integrations/settings/config';
import type { Permission } from '../people/access';
import { findOrCreateAccount } from '../people/accounts';
import { LOOPBACK_ACCOUNT, openSession } from '../people/sessions';
import { openRoom, RoomClient } from '../rooms/testRoom';
import { Lending } from '../sharing/testSharing';
import type { TestEngine } from '../testEngine';
import { api, permissions, publicApi } from './index';

let tolva: TestEngine;
let second: string;
let lending: Lending;
let redeemed: Record<string, unknown>;
beforeAll(async () => {
  lending = await Lending.start();
  tolva = lending.tolva;
  // The second account lives on the same engine as the owner but is not the owner of the computer.
  second = findOrCreateAccount(tolva.engine, 'bob@example.test');
  redeemed = (await lending.lend({ include_knowledge: true })).taken;
  // Loading the models moves practising bots to the real model. A practice model that is chosen
  // afterwards stays.
  await tolva.call('GET', '/api/instances');
  // Chosen after the models are loaded, because an earlier choice would be replaced by the real
  // model.
  const modelSelection = { instanceId: 'practice', model: 'practice-1' };
  await tolva.call('PATCH', `/api/bots/${lending.botId}`, { modelSelection });
});
// The engine belongs to lending, so it needs no removal of its own here.
afterAll(() => lending.remove());

/**
 * Opens a new session at each call and returns its header. It reads tolva, so it works only after
 * beforeAll has run.
 */
const signIn = (accountId: string, scopes: string[]) => {
  const wanted = { accountId, scopes, label: 'Device', agent: '' };
  return { authorization: `Bearer ${openSession(tolva.engine, wanted).token}` };
};

/**
 * The headers are functions for two reasons: this table is built before the engine exists, and a
 * route under test may end the session that called it.
 */
const callers: Record<string, { headers: () => Record<string, string>; may: Permission[] }> = {
  owner: { headers: () => ({}), may: ['client', 'admin', 'computer'] },
  'admin device': {
    headers: () => signIn(LOOPBACK_ACCOUNT, ['admin', 'client']),
    may: ['client', 'admin', 'computer'],
  },
  'client device': { headers: () => signIn(LOOPBACK_ACCOUNT, ['client']), may: ['client'] },
  'second account': {
    // The scopes equal those of the admin device, yet “computer” is absent: that permission hangs
    // on the account, not on the scopes.
    headers: () => signIn(second, ['admin', 'client']),
    may: ['client', 'admin'],
  },
  guest: { headers: () => lending.guest.headers, may: ['client', 'admin'] },
  nobody: { headers: () => ({ authorization: 'Bearer none' }), may: [] },
};

/**
 * The codes by which the access check itself refuses. A 401 or 403 with another code comes from
 * the route, which means the caller got past the check.
 */
const refusals = ['signed_out', 'not_allowed', 'not_your_computer'];

/** Returns whether the access check passes. The response of the route itself does not matter. */
async function isAllowed(name: string, headers: Record<string, string>): Promise<boolean> {
  // For example, “/items/:kind{one|two}/:id” turns into “/items/one|two/:id”, then
  // “/items/one/:id” and at last “/items/one/none”. The plain parameters must come last, since
  // their pattern would also match the colon in a “(?:” group.
  const [method = '', path = ''] = name.split(' ');
  // Replaces each pattern by its first alternative, and every other parameter by a name that does
  // not exist.
  const filled = path
    .replace(/:\w+\{(.*?)\}/g, '$1')
    .replace(/\(\?:(\w+)[^)]*\)/g, '$1')
    .replace(/\|[\w|-]+/g, '')
    .replace(/:\w+/g, 'none');
  const answer = await tolva.fetch(`/api${filled}`, { method, headers });
  const isRefused = answer.status === 401 || answer.status === 403;
  if (isRefused) return !refusals.includes((await answer.json()).code);
  // The body is dropped unread, because some routes answer with a stream of events that stays
  // open, and waiting for its end would hang the test.
  await answer.body?.cancel();
  return true;
}

test('every route has a permission and admits only callers with that permission', async () => {
  const nameOf = ({ method, path }: { method: string; path: string }) => `${method} ${path}`;
  // Sets ignore order and repeated entries. The comparison fails both for a route without a
  // permission and for a permission whose route is gone.
  expect(new Set(api.routes.map(nameOf))).toEqual(new Set(permissions.keys()));
  // Public routes have no permission to test, so they are pinned by name. Adding one means adding
  // it here too, in sorted order.
  expect(publicApi.routes.map(nameOf).sort()).toEqual([
    'GET /auth/owner',
    'GET /auth/session',
    'GET /brand',
    'GET /cloud-auth/email',
    'GET /cloud-auth/invite',
    'GET /cloud-auth/qr/status',
    'GET /cloud-auth/session',
    'GET /health',
    'GET /marketplace/listings',
    'GET /marketplace/listings/:slug',
    'GET /mcp/sign-in-return',
    'POST /auth/email/start',
    'POST /auth/email/verify',
    'POST /auth/logout',
    'POST /auth/owner',
    'POST /auth/pair',
    'POST /auth/second-factor',
    'POST /auth/telegram-miniapp',
    'POST /cloud-auth/email/start',
    'POST /cloud-auth/email/verify',
    'POST /cloud-auth/invite/redeem',
    'POST /cloud-auth/logout',
    'POST /cloud-auth/qr/start',
    'POST /demo/sessions',
    'POST /demo/turn',
    'POST /tolva-passkeys/auth/options',
    'POST /tolva-passkeys/auth/verify',
  ]);
  // Collected instead of asserted one by one, so a failing run names all wrong pairs of caller and
  // route at once.
  const faults: string[] = [];
  for (const [name, right] of permissions) {
    // One of the routes signs out the owner's other browsers.
    await tolva.openOwnerBrowser();
    for (const [caller, { headers, may }] of Object.entries(callers)) {
      const hasAccess = await isAllowed(name, headers());
      // Both directions count: a client device admitted to an “admin” route is a fault, and so is
      // an owner who is refused.
      if (hasAccess !== may.includes(right))
        faults.push(`${caller}: ${name} ${hasAccess ? 'is allowed' : 'is refused'}`);
    }
  }
  expect(faults).toEqual([]);
});

// Each readable route is asked once with ids that do not exist and once with real ids of the
// owner. Status and text must agree, or the guest could learn which ids exist.
test('a guest cannot distinguish the ids of the owner from unknown ids', async () => {
  // Gives the main bot a message, so that messageId below is a real one.
  await tolva.ask('ask');
  const { botId } = lending;
  const { threadId } = await tolva.mainBot();
  const messageId = (await tolva.messages()).at(-1)?.id ?? '';
  const known: Record<string, string> = { botId, threadId, messageId };
  const { owner } = await openRoom(tolva, []);
  await owner.send('among us');
  // Real ids of different kinds, each tried in turn in every parameter that known does not name.
  const others = [botId, threadId, String(redeemed.invite_id), lending.instanceId, owner.roomId];
  const read = async (path: string) => {
    const answer = await tolva.fetch(`/api${path}`, { headers: lending.guest.headers });
    return `${answer.status} ${await answer.text()}`;
  };
  const differingPaths: string[] = [];
  for (const name of permissions.keys()) {
    const [method, pattern = ''] = name.split(' ');
    // Only GET routes with a parameter matter: they can be read repeatedly, and without an id
    // there is nothing to distinguish.
    if (method !== 'GET' || !pattern.includes('/:')) continue;
    const plain = pattern.replace(/:\w+\{(.*?)\}/g, '$1');
    const unknownResponse = await read(plain.replace(/:\w+/g, 'none'));
    for (const other of others) {
      // Parameters named botId, threadId or messageId get the fitting real id, so that a lookup
      // could succeed. All others get the id that is being tried.
      const path = plain.replace(/:(\w+)/g, (_, param: string) => known[param] ?? other);
      // A route may repeat the id it was asked for. Replacing it by “none” makes such an echo
      // equal to the answer for the unknown id.
      if ((await read(path)).replaceAll(other, 'none') !== unknownResponse)
        differingPaths.push(path);
    }
  }
  expect(differingPaths).toEqual([]);
});

test('room routes admit members, some only admins, and respond “not found” to others', async () => {
  const { owner, guests } = await openRoom(tolva, ['cem@example.test']);
  // Carries the id of the room but the headers of the lending guest, who never joined it.
  const stranger = new RoomClient(owner.roomId, lending.guest, lending.guest.headers, '');
  // Calls each room route as one person and notes the error code, which is undefined where the
  // answer has none.
  const codesFor = async (seat: RoomClient | undefined) => {
    const codes = new Map<string, unknown>();
    for (const name of permissions.keys()) {
      const [method = '', path = ''] = name.split(' ');
      // The event stream is left out because call reads a whole body; it is checked by its status
      // at the end of the test.
      if (!path.startsWith('/rooms/:id') || path.endsWith('/events')) continue;
      const filled = path.slice('/rooms/:id'.length).replace(/:\w+/g, 'none');
      // Routes that need a body all get this one. With false, the call to the pause route does not
      // stop the room for the routes after it.
      const body = method === 'GET' ? undefined : { paused: false };
      codes.set(name, (await seat?.call(method, filled, body))?.body.code);
    }
    return codes;
  };
  const namesWith = (codes: Map<string, unknown>, code: string) =>
    [...codes].flatMap(([name, one]) => (one === code ? name : []));
  // The awaits run one after another, so the three people do not act in the room at the same time.
  const [admin, member, outside] = [
    await codesFor(owner),
    await codesFor(guests[0]),
    await codesFor(stranger),
  ];
  // Compared with all keys, this says that a stranger gets “not found” from every room route, even
  // from those that only admins may use.
  expect(namesWith(outside, 'room_not_found')).toEqual([...outside.keys()]);
  expect([admin, member].flatMap((codes) => namesWith(codes, 'room_not_found'))).toEqual([]);
  expect(namesWith(admin, 'not_room_admin')).toEqual([]);
  // The list follows the order of the permissions map, because codes is filled in that order.
  expect(namesWith(member, 'not_room_admin')).toEqual([
    'POST /rooms/:id/participants/:participantId/revoke',
    'POST /rooms/:id/invites',
    'POST /rooms/:id/invites/:inviteId/revoke',
    'POST /rooms/:id/budget',
    'POST /rooms/:id/pause',
  ]);
  const { headers } = lending.guest;
  const events = await tolva.fetch(`/api/rooms/${owner.roomId}/events`, { headers });
  expect(events.status).toBe(404);
});

test('a chat-only device can send messages and answer requests, but change no settings', async () => {
  const headers = signIn(LOOPBACK_ACCOUNT, ['client']);
  await tolva.ask('ask');
  const { id, threadId } = await tolva.mainBot();
  const tasks = `/api/bots/${id}/tasks`;
  const thread = `${tasks}/${threadId}`;
  // The second thread is made by the owner, without the device's headers, so the device meets a
  // thread it did not create.
  type Made = { task: { threadId: string } };
  const { body } = await tolva.call<Made>('POST', tasks, { title: 'Letters' });
  const other = `${tasks}/${body.task.threadId}`;
  // Method, path, body and expected status. Neighbouring rows mark the border: the device may set
  // “ask” but not “full”, may rename a thread but not archive it, and may always allow
  // “trigger:create” but not a command on a server.
  const cases: [string, string, object, number][] = [
    ['POST', `/api/bots/${id}/messages`, { threadId, text: 'hello', sendId: 'one' }, 200],
    ['PATCH', thread, { approvalMode: 'ask' }, 200],
    ['PATCH', thread, { approvalMode: 'full' }, 403],
    ['PATCH', thread, { refreshPermissions: true }, 403],
    ['PATCH', other, { title: 'Post' }, 200],
    ['PATCH', other, { archived: true }, 403],
    ['POST', `/api/bots/${id}/access-all`, { enabled: true }, 403],
    ['POST', `/api/bots/${id}/always-allow`, { allowKey: 'trigger:create' }, 200],
    ['POST', `/api/bots/${id}/always-allow`, { allowKey: 'server:one:bash' }, 403],
    ['POST', '/__tolva-staging/mint-manifest', {}, 403],
    ['POST', '/api/mcp/servers', { name: 'notes', command: 'node' }, 403],
    ['POST', '/api/tolva-devices/revoke-others', {}, 403],
    ['POST', '/api/workspace-backup/export-jobs/one', { password: 'long enough a one' }, 403],
    ['GET', '/api/workspace-backup/download/one', {}, 403],
  ];
  for (const [method, path, body, status] of cases) {
    // A GET request cannot carry a body, so the placeholder in the table is left out.
    const sent = method === 'GET' ? undefined : body;
    const answer = await tolva.call(method, path, sent, headers);
    // Method and path are compared along with the status, so a failure names its row.
    expect([method, path, answer.status]).toEqual([method, path, status]);
  }
});

test('a chat-only device reads no links that let people in, and no keys in addresses', async () => {
  const { owner } = await openRoom(tolva, []);
  const { url } = (await owner.call('POST', '/invites', { ttl: '7d' })).body;
  // The word “sunflower-77” stands where a key often hides: in a path of an address and in an
  // argument of a program. The model below gets it in its address too.
  const servers = [
    { name: 'diary', type: 'http', url: 'https://diary.example/sunflower-77/mcp' },
    { name: 'shelf', command: 'shelf-program', args: ['sunflower-77'] },
  ];
  for (const server of servers) await tolva.call('POST', '/api/mcp/servers', server);
  const { url: modelUrl, key } = lending.model;
  const model = { displayName: 'Keyed', url: `${modelUrl}/sunflower-77`, key };
  await tolva.call('POST', '/api/instances/openai-compat', model);
  const readWith = async (scopes: string[]) => {
    const headers = signIn(LOOPBACK_ACCOUNT, scopes);
    const read = async (path: string) =>
      JSON.stringify((await tolva.call('GET', path, undefined, headers)).body);
    // match returns null when the word is absent, so the count is then undefined and not 0.
    return [
      (await read(`/api/rooms/${owner.roomId}`)).includes(String(url)),
      (await read('/api/mcp/servers')).match(/sunflower-77/g)?.length,
      (await read('/api/instances')).match(/sunflower-77/g)?.length,
    ];
  };
  // The same reads with both scopes show the invitation link, the word twice among the servers
  // (once in the address, once in the arguments) and once among the models. Without this second
  // line, empty answers would pass the first one.
  expect(await readWith(['client'])).toEqual([false, undefined, undefined]);
  expect(await readWith(['admin', 'client'])).toEqual([true, 2, 1]);
});

test('a second account cannot access this computer or its local network', async () => {
  const headers = signIn(second, ['admin', 'client']);
  const neighbourUrl = tolva.url.replace(/\d+$/, '9');
  const egress = { localNetwork: true };
  const cases: [string, string, object][] = [
    ['POST', '/api/mcp/servers', { name: 'notes', command: 'node', args: ['-v'] }],
    ['POST', '/api/instances/openai-compat', { displayName: 'Near', url: `${neighbourUrl}/v1` }],
    ['POST', '/api/keys/test', { provider: 'openaiCompat', key: 'x', url: 'http://localhost:9' }],
    ['PATCH', '/api/config', { tts: { provider: 'chatterbox', baseUrl: neighbourUrl } }],
    // URL parsers remove line breaks, so this address must be refused too.
    ['PATCH', '/api/config', { tts: { baseUrl: neighbourUrl.replace('tt', 't\nt') } }],
    ['PATCH', '/api/config', { browserEngine: { egress } }],
    ['PUT', '/api/live-screen/primary/desktop', { address: '127.0.0.1:5900' }],
  ];
  for (const [method, path, body] of cases) {
    const answer = await tolva.call(method, path, body, headers);
    // Both admin and client are in the scopes, so the refusal is about what the request would
    // reach and not about missing rights.
    expect([path, answer.body.code]).toEqual([path, 'not_your_computer']);
  }

  // Such a setting may come from a backup, or from a time when the account had more permissions.
  const requestedPaths: string[] = [];
  // Stands for a service in the local network. It notes each request, so the test can tell a
  // refusal from a call that was made and then failed.
  const listener = createServer((request, answer) => {
    requestedPaths.push(String(request.url));
    answer.end('{}');
  });
  const neighbour = await new TestListener(listener).listen();
  const { url } = neighbour;
  // Written straight into the settings, since the route refuses these addresses. The engine
  // therefore has to check again when it uses them.
  changeConfig(workspaceOf(tolva.engine, second), {
    tts: { provider: 'chatterbox', baseUrl: url },
    imageGen: { customUrl: url, customModel: 'own' },
    live: { provider: 'custom', customEndpoint: url },
  });
  const [bot] = (
    await tolva.call<{ bots: { id: string }[] }>('GET', '/api/bots', undefined, headers)
  ).body.bots;
  // Each request uses one of the three settings above: speech, image and live conversation.
  for (const [path, body] of [
    ['/api/tts/speak', { text: 'Hello' }],
    ['/api/images/test', {}],
    ['/api/live/session', { botId: bot?.id, sdp: 'v=0' }],
  ] as const) {
    const answer = await tolva.call('POST', path, body, headers);
    expect([path, JSON.stringify(answer.body)]).toEqual([
      path,
      expect.stringMatching(/only its owner/i),
    ]);
  }
  await neighbour.stop();
  // The messages alone would not show that no connection was made; the empty list does.
  expect(requestedPaths).toEqual([]);

  const trace = join(tolva.folder, 'trace');
  // The program leaves an empty file as a trace if it is ever started. JSON.stringify turns the
  // path into a valid string literal, backslashes included.
  const args = ['-e', `require('fs').writeFileSync(${JSON.stringify(trace)}, '')`];
  const program = { type: 'stdio' as const, command: process.execPath, args, env: {} };
  // Added past the route, which refuses programs from this account. The command is the running
  // Node itself, so a missing program cannot be the reason for the failure.
  addServer(workspaceOf(tolva.engine, second), 'old', program);
  const testResult = await tolva.call('POST', '/api/mcp/servers/old/test', {}, headers);
  expect(testResult.body).toMatchObject({ ok: false });
  // This is the deciding check: ok would also be false if the program had started and then not
  // answered as an MCP server.
  expect(existsSync(trace)).toBe(false);
});
