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

const api = new EngineClient();

describe('MCP servers', () => {
  // The loader is shared by the module. Resetting it keeps a pending or failing loader from
  // affecting the next test.
  afterEach(() => setConnectorNamesLoader(() => Promise.resolve()));

  // The displayed name 'Connections-gmail' differs from the stored 'composio-gmail'. A request
  // built from the label would address a server that the engine does not know.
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
    // The result has two servers: the entry without a name is dropped, and the order differs from
    // the response. The scope 'org' is read as 'team'.
    expect(servers).toMatchObject([
      { id: 'composio-gmail', name: 'Connections-gmail', enabled: true, scope: 'person' },
      { id: 'zeta', scope: 'team', oauthClientSecretConfigured: false, healthStatus: 'degraded' },
    ]);
    // 'yes' is not a boolean, so the result falls back to the value that was sent, which is true.
    const sent = stubFetch({ body: { enabled: 'yes' } });
    const id = servers[0]?.id ?? '';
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
    // The update did not mention `enabled`, and the body still contains false: leaving it out
    // switches the server off.
    expect(sent[1]?.body).toEqual({ url: 'https://a.example', enabled: false });
  });

  it('keeps the original names as IDs in the server list of a bot', async () => {
    // The entry with the empty name is dropped, since it would have no usable id.
    stubFetch({ body: { servers: [{ name: 'composio-gmail', on: true }, { name: '' }] } });
    expect(await getBotMcpServers(api, 'b')).toEqual([
      { id: 'composio-gmail', name: 'Connections-gmail', on: true },
    ]);
  });

  it('creates a server switched off', async () => {
    const sent = stubFetch({ body: {} });
    // The caller asks for an enabled server, but the body says false. The empty response also
    // shows the fallbacks: the id is the name that was sent, and a missing `ok` counts as success.
    const saved = await createMcpServer(api, { name: 'mail', enabled: true });
    expect(sent[0]?.body).toEqual({ name: 'mail', enabled: false });
    expect(saved).toEqual({ ok: true, id: 'mail', name: 'mail', enabled: false });
  });

  it('waits for the connector names before reading the list, even if they fail to load', async () => {
    const sent = stubFetch({ body: {} });
    // Holds the function that rejects the loader's promise, so the test decides when loading
    // fails.
    let finish: (() => void) | undefined;
    setConnectorNamesLoader(
      () =>
        new Promise((_resolve, reject) => {
          finish = () => reject(new Error('gone'));
        }),
    );
    const reading = getMcpServers(api);
    // The loader may be called a little later than `getMcpServers`, so the test waits until
    // `finish` is set. Only then does the empty request list prove that reading is blocked by the
    // loader.
    await vi.waitFor(() => expect(finish).toBeDefined());
    expect(sent).toEqual([]);
    // The rejection must not reach the caller: the list is still requested, and a body without
    // servers gives an empty list.
    finish?.();
    expect(await reading).toEqual([]);
  });

  // Tools are reduced to their number, so two entries give `toolsCount: 2`. An error text wins
  // over `ok: true`, as the third row shows.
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
    // A 'javascript:' address would run code if it were opened, so it is left out, while the flow
    // id is kept.
    stubFetch({ body: { flowId: 'f', auth: { authorizationUrl: 'javascript:alert(1)' } } });
    expect(await startMcpSignIn(api, 'a')).toEqual({ flowId: 'f' });
  });
});

describe('connector manifests', () => {
  // The double space in `manifestPath` is deliberate: it shows that paths are not tidied like
  // ordinary text.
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
    // The number 5 becomes '\0' and is not removed, so the later arguments would keep their
    // positions. A number in `env` becomes an empty text under the same key.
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
    // The text 'true' is not accepted as `ok`, and a list is not accepted as `env`, which becomes
    // null.
    stubFetch({ body: { ok: 'true', env: ['HOME'] } });
    expect(await materializeMintDesktop675(api, 's', '{}', 'ab', 'h')).toMatchObject({
      ok: false,
      env: null,
    });
    // The same paths without `ok` count as a success here, so the two readers cannot replace each
    // other.
    const sent = stubFetch({ body: paths });
    expect(await materializeStagingMintManifest(api, 's', '{}')).toEqual({ ...paths, ok: true });
    expect(sent[0]?.path).toBe('/__tolva-staging/mint-manifest');
  });
});
