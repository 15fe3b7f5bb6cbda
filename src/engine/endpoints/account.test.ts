// @vitest-environment jsdom

import { afterEach, describe, expect, it, vi } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import {
  createMcpServer,
  getBotMcpServers,
  getMcpServers,
  materializeMintDesktop675,
  materializeStagingMintManifest,
  patchMcpServerEnabled,
  startMcpSignIn,
  testMcpServer,
  updateMcpServer,
} from './connections';
import { setConnectorNamesLoader } from './connectorNames';
import {
  cancelPairing,
  createPairing,
  getDevices,
  pairingCancelRequest,
  sendFeedback,
} from './devices';
import { tolvaSearch } from './search';
import { deleteVaultLogin, deleteVaultSecret, getVault, vaultDeletePath } from './vault';

const api = new EngineClient();

describe('devices', () => {
  it('lists each device once, sessions first, with its trust details', async () => {
    // The first answer is for the sessions and the second for the devices, in the order in which
    // `getDevices` asks. The sessions contain an entry without an id, and `s2` occurs in both
    // lists.
    const sent = stubFetch(
      { body: { current: 's1', sessions: [{ id: 's1' }, { sessionId: 's2', label: 'Mac' }, {}] } },
      {
        body: {
          devices: [
            { id: 's2', label: 'Double' },
            { id: 'd1', requiresTrust: true, code: 'composio', trustedAt: null },
            { id: 'd2', isNew: false, requiresTrust: true, trustedAt: 7 },
          ],
        },
      },
    );
    const devices = await getDevices(api);
    expect(sent.map(({ path }) => path)).toEqual(['/api/auth/sessions', '/api/tolva-devices']);
    // For `s2` the session wins, so its label is "Mac" and not "Double". `d1` counts as new
    // without an `isNew` of its own: it requires trust and has no date of trust.
    expect(devices).toMatchObject([
      { id: 's1', label: 'Tolva device', current: true },
      { id: 's2', label: 'Mac', current: false },
      { id: 'd1', isNew: true, pairingCode: 'composio', trustedAt: null },
      { id: 'd2', trustedAt: 7 },
    ]);
    // Of the six entries sent, the empty session and the second `s2` drop out.
    expect(devices).toHaveLength(4);
    expect(devices[3]?.isNew).toBeUndefined();
    // A missing date stays missing, whereas the explicit null of `d1` is kept. The two must remain
    // distinguishable.
    expect(devices[0]).not.toHaveProperty('trustedAt');
  });

  it.each([404, 501])(
    'lists only the sessions when the device list returns status %i',
    async (status) => {
      // The sessions come as a bare list here, which is accepted like the object with `sessions`
      // above.
      stubFetch({ body: [{ id: 's' }] }, { status });
      expect(await getDevices(api)).toHaveLength(1);
    },
  );

  // Only a missing endpoint means that there are no devices. A failing one must not look like an
  // empty list.
  it('rejects when the device list fails with another status', async () => {
    stubFetch({ body: [{ id: 's' }] }, { status: 500 });
    await expect(getDevices(api)).rejects.toMatchObject({ status: 500 });
  });
});

describe('pairing codes', () => {
  // The lifetime is kept between 1,000 and 180,000 ms: 500 is raised, 600,000 is lowered, and 0 is
  // left out of the body like a missing one. An unknown scope such as "root" falls back to
  // "client", and "admin" is sent together with "client".
  it.each([
    [undefined, { scopes: ['client'] }],
    [
      { scopes: ['admin'], ttlMs: 500 },
      { scopes: ['admin', 'client'], ttlMs: 1000 },
    ],
    [
      { scopes: ['root'], ttlMs: 600_000 },
      { scopes: ['client'], ttlMs: 180_000 },
    ],
    [
      { label: 'TV', ttlMs: 0 },
      { scopes: ['client'], label: 'TV' },
    ],
  ])('requests a code with the options %j', async (options, body) => {
    const sent = stubFetch({ body: { id: 'p', code: '4711' } });
    expect(await createPairing(api, options)).toMatchObject({ id: 'p', code: '4711', url: null });
    expect(sent[0]?.body).toEqual(body);
  });

  it('cancels a code with POST on the cloud host and DELETE elsewhere', async () => {
    // The slash in the id is encoded as %2F, so that the id remains a single segment of the path.
    expect(pairingCancelRequest('a/b', true)).toEqual({
      path: '/api/auth/pairing/a%2Fb/revoke',
      method: 'POST',
      body: '{}',
    });
    const sent = stubFetch({});
    // No host is passed on here, so `onCloudHost` decides, and the test page does not count as the
    // cloud host.
    await cancelPairing(api, 'a/b');
    expect(sent).toMatchObject([{ path: '/api/auth/pairing/a%2Fb', init: { method: 'DELETE' } }]);
  });
});

describe('MCP servers', () => {
  // The loader is shared by the whole module. Without this reset, the one that a test sets would
  // also apply to the tests after it.
  afterEach(() => setConnectorNamesLoader(() => Promise.resolve()));

  it('uses the original name of a server in requests, not the displayed one', async () => {
    stubFetch({
      body: {
        servers: [
          { name: 'zeta', scope: 'org', oauth: { clientId: 'x' }, health: 'degraded' },
          { name: 'composio-gmail', scope: 'person', enabled: true },
          { scope: 'person' },
        ],
      },
    });
    const servers = await getMcpServers(api);
    // The list is not in the order of the answer: "Connections-gmail" now stands before "zeta".
    // The entry without a name is gone, and the scope "org" has become "team".
    expect(servers).toMatchObject([
      { id: 'composio-gmail', name: 'Connections-gmail', enabled: true, scope: 'person' },
      { id: 'zeta', scope: 'team', oauthClientSecretConfigured: false, healthStatus: 'degraded' },
    ]);
    const sent = stubFetch({ body: { enabled: 'yes' } });
    const id = servers[0]?.id ?? '';
    // The answer has the text "yes", yet the result is a boolean.
    expect(await patchMcpServerEnabled(api, id, true)).toEqual({ ok: true, enabled: true });
    await updateMcpServer(api, id, { url: 'https://a.example' });
    await testMcpServer(api, id);
    await startMcpSignIn(api, id);
    expect(sent.map(({ path }) => path)).toEqual([
      '/api/mcp/servers/composio-gmail',
      '/api/mcp/servers/composio-gmail',
      '/api/mcp/servers/composio-gmail/test',
      '/api/mcp/servers/composio-gmail/sign-in',
    ]);
    // The change names only the address, but the request also switches the server off.
    expect(sent[1]?.body).toEqual({ url: 'https://a.example', enabled: false });
  });

  it('keeps the original names as IDs in the server list of a bot', async () => {
    stubFetch({ body: { servers: [{ name: 'composio-gmail', on: true }, { name: '' }] } });
    // The id keeps "composio-gmail" for later requests while the name is the displayed one. The
    // entry with an empty name is dropped.
    expect(await getBotMcpServers(api, 'b')).toEqual([
      { id: 'composio-gmail', name: 'Connections-gmail', on: true },
    ]);
  });

  it('creates a server switched off', async () => {
    const sent = stubFetch({ body: {} });
    // `enabled: true` is overruled in the request and in the result. The answer is empty, so the
    // id and name come from what was asked for.
    const saved = await createMcpServer(api, { name: 'mail', enabled: true });
    expect(sent[0]?.body).toEqual({ name: 'mail', enabled: false });
    expect(saved).toEqual({ ok: true, id: 'mail', name: 'mail', enabled: false });
  });

  it('waits for the connector names before reading the list, even if they fail to load', async () => {
    const sent = stubFetch({ body: {} });
    let finish: (() => void) | undefined;
    setConnectorNamesLoader(
      () =>
        new Promise((_resolve, reject) => {
          finish = () => reject(new Error('gone'));
        }),
    );
    const reading = getMcpServers(api);
    // Once `finish` is set, the loader has been called and its promise is still open. Checking
    // `sent` earlier would prove nothing about the waiting.
    await vi.waitFor(() => expect(finish).toBeDefined());
    expect(sent).toEqual([]);
    // The rejection ends the waiting but must not reach the caller, who gets the list as usual.
    finish?.();
    expect(await reading).toEqual([]);
  });

  // The tools are reduced to their number. An error outweighs `ok: true`, and its message is found
  // both as plain text and inside an object.
  it.each([
    [
      { ok: true, tools: [1, 2] },
      { ok: true, toolsCount: 2 },
    ],
    [{ error: { message: 'Refused' } }, { ok: false, error: 'Refused' }],
    [
      { ok: true, error: 'Refused' },
      { ok: false, error: 'Refused' },
    ],
  ])('reads the test response %j', async (body, result) => {
    stubFetch({ body });
    expect(await testMcpServer(api, 'a')).toEqual(result);
  });

  it('ignores a sign-in address that is not a web address', async () => {
    // An address with the scheme "javascript:" would run as code when opened. Only that field is
    // dropped, so the flow id is still there.
    stubFetch({ body: { flowId: 'f', auth: { authorizationUrl: 'javascript:alert(1)' } } });
    expect(await startMcpSignIn(api, 'a')).toEqual({ flowId: 'f' });
  });
});

describe('connector manifests', () => {
  // The two spaces in the path and the word "composio" must survive unchanged, although server
  // names with this word are displayed differently. A changed path would no longer point to the
  // same file.
  const paths = {
    manifestPath: '/home/KovaBot/a  b.json',
    manifestSha256: 'ab',
    credHost: 'api.composio.dev',
    allowedRoot: '/home/KovaBot',
    runnerPath: '/opt/composio/run',
  };

  it('returns a manifest as sent, but replaces values that are not text', async () => {
    const sent = stubFetch({
      body: { ...paths, ok: true, command: 'composio', args: ['-a', 5], env: { HOME: '/h', N: 1 } },
    });
    // The number among the arguments is replaced and not removed, so the positions of the
    // arguments stay the same. In `env`, the name `N` likewise stays, with an empty value.
    expect(await materializeMintDesktop675(api, 's', '{}', 'ab', 'h')).toEqual({
      ...paths,
      ok: true,
      command: 'composio',
      args: ['-a', '\0'],
      env: { HOME: '/h', N: '' },
    });
    expect(sent[0]?.headers.get('X-Tolva-CSRF')).toBe('1');
  });

  it('requires an explicit "ok" from the desktop, but not from the staging service', async () => {
    // The text "true" is not the boolean, so it does not count as an "ok". A list is no valid
    // `env` and becomes null.
    stubFetch({ body: { ok: 'true', env: ['HOME'] } });
    expect(await materializeMintDesktop675(api, 's', '{}', 'ab', 'h')).toMatchObject({
      ok: false,
      env: null,
    });
    // This answer has no `ok` at all, and the staging service is still taken to have succeeded.
    const sent = stubFetch({ body: paths });
    expect(await materializeStagingMintManifest(api, 's', '{}')).toEqual({ ...paths, ok: true });
    expect(sent[0]?.path).toBe('/__tolva-staging/mint-manifest');
  });
});

describe('the vault', () => {
  it('lists secrets, logins and password managers without any secret value', async () => {
    // "TOP" stands in each place where a secret could slip through: the value, the password and
    // the token.
    stubFetch({
      body: {
        secrets: [
          { id: '1', name: 'COMPOSIO_KEY', bots: 'all', value: 'TOP', createdAt: 5 },
          { id: '2', bots: ['a', { id: 'b' }, {}, 3] },
          { name: 'without id' },
        ],
        logins: [{ id: '3', host: 'app.composio.dev', botIds: ['a'], password: 'TOP' }],
        bitwarden: { connected: true, token: 'TOP' },
      },
    });
    const vault = await getVault(api);
    // A secret without a name is called "Secret", and one without an id is left out. Bots are
    // given as ids or as objects with an id; `{}` and 3 are neither. All three managers are
    // listed, although the answer mentions one.
    expect(vault).toMatchObject({
      secrets: [
        { id: '1', name: 'COMPOSIO_KEY', bots: 'all', createdAt: 5 },
        { id: '2', name: 'Secret', bots: ['a', 'b'] },
      ],
      logins: [{ id: '3', site: 'app.composio.dev', bots: ['a'] }],
      managers: [
        { id: 'onePassword', connected: false },
        { id: 'bitwarden', connected: true },
        { id: 'bitwardenSecrets', connected: false },
      ],
    });
    // `toMatchObject` ignores additional fields, so the whole result is searched for the secret
    // text.
    expect(JSON.stringify(vault)).not.toContain('TOP');
  });

  it('rejects IDs that would change the path of a delete request', async () => {
    // Contains each kind of character that an id may have, at the greatest length of 128. One more
    // "x" is already refused below.
    const id = 'aZ_9-'.padEnd(128, 'x');
    expect(vaultDeletePath('secret', id)).toBe(`/api/vault/secrets/${id}`);
    const sent = stubFetch({ body: { keysOff: ['openai', '', 4] } });
    expect(await deleteVaultSecret(api, 's-1')).toEqual({ keysOff: ['openai'] });
    expect(await deleteVaultLogin(api, 'l-1')).toEqual({ keysOff: [] });
    for (const bad of ['', '..', 'a/b', `${id}x`, 'a\n']) {
      await expect(deleteVaultLogin(api, bad)).rejects.toThrow('Not a deletable Vault item');
    }
    // The refused ids are missing here: they were rejected before a request was sent.
    expect(sent.map(({ path }) => path)).toEqual(['/api/vault/secrets/s-1', '/api/logins/l-1']);
  });
});

describe('search', () => {
  // The text is cut to 300 characters before it is encoded. The limit stays between 1 and 100, so
  // 0 becomes 1 and 900 becomes 100. Without options, the search covers everything except cron and
  // asks for 30 results.
  it.each([
    [['é&a'], 'q=%C3%A9%26a&scope=all&exclude_cron=1&limit=30'],
    [
      ['a', { scope: 'memory', excludeCron: false, limit: 0, botId: 'b', threadId: 't' }],
      'q=a&scope=memory&exclude_cron=0&limit=1&bot_id=b&thread_id=t',
    ],
    [['a'.repeat(500), { limit: 900 }], `q=${'a'.repeat(300)}&scope=all&exclude_cron=1&limit=100`],
  ] as const)('builds the query with its limits, case %#', async ([text, options], query) => {
    const sent = stubFetch({});
    await tolvaSearch(api, text, options);
    expect(sent[0]?.path).toBe(`/api/tolva-search?${query}`);
  });

  it('keeps only results that can be opened', async () => {
    const hit = { id: 'r', botId: 'b', type: 'memory', memoryPath: 'memory/a  composio.md' };
    // Three of the four are dropped: one of type "file" with nothing but a memory path, one
    // without a bot, and null. `totalReturned` counts what is left.
    const results = [hit, { ...hit, type: 'file' }, { ...hit, botId: '' }, null];
    stubFetch({ body: { results } });
    const page = await tolvaSearch(api, 'a');
    expect(page).toMatchObject({
      results: [{ memoryPath: 'memory/a  composio.md', botName: 'Bot', title: 'Result' }],
      totalReturned: 1,
      tookMs: 0,
    });
  });

  it('rejects with an AbortError when its signal is aborted', async () => {
    const sent = stubFetch({});
    const typing = new AbortController();
    // Aborted before the search starts, so no request may go out at all.
    typing.abort();
    await expect(tolvaSearch(api, 'a', {}, typing.signal)).rejects.toHaveProperty(
      'name',
      'AbortError',
    );
    expect(sent).toEqual([]);
  });
});

it('sends "tolva-web" as the source of feedback', async () => {
  const sent = stubFetch({});
  await sendFeedback(api, 'Hi');
  expect(sent[0]?.body).toEqual({ text: 'Hi', source: 'tolva-web' });
});
