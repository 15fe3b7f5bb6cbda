// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { EngineError } from '../../engine/errors';
import { translateConnectorText } from '../catalog/texts';
import { findConnectorSpec } from '../setup/findConnector';
import { isPendingOAuth, markPendingOAuth } from '../setup/pendingOAuth';
import { fakeServers } from '../testing/fakeServers';
import { createStorefront } from './createStorefront';

const keyId = '123e4567-e89b-12d3-a456-426614174000';
const signInPage = 'https://example.com/allow';

/**
 * Throws for an unknown id, so a changed catalogue fails with a clear message instead of an
 * undefined spec further on.
 */
function getSpec(id: string): ConnectorSpec {
  const spec = findConnectorSpec(id);
  if (!spec) throw new Error(`The catalogue has no ${id}.`);
  return spec;
}

/**
 * Starts as a no-op so that the cleanup also works if a test fails before its storefront is open.
 */
let close = () => {};

/**
 * Opens a storefront on fake servers and returns the fakes together with `cardOf`. The behaviour
 * sets the servers, the Vault items and the answers of the engine.
 */
async function openStorefront(behaviour: Parameters<typeof fakeServers>[0]) {
  const workspace = fakeServers(behaviour);
  // The config and the server list are loaded first, so the storefront already knows the existing
  // servers when it opens.
  await Promise.all([
    workspace.settingsStore.loadConfig(),
    workspace.settingsStore.loadMcpServers(),
  ]);
  const storefront = createStorefront(workspace);
  close = storefront.open();
  // Vault items arrive after opening. The helper waits until as many are present as the behaviour
  // lists, or 0 if it lists none.
  await vi.waitFor(() =>
    expect(storefront.get().vaultItems).toHaveLength(behaviour?.vault?.length ?? 0),
  );
  // Reads the store anew on each call, so a result taken earlier does not follow later changes.
  // The detail is stored in Russian and translated here, which lets the tests compare English
  // text.
  const cardOf = (id: string) => {
    const card = storefront.get().cards[id];
    return { ...card, detail: translateConnectorText(card?.detail ?? '', 'en') };
  };
  return { ...workspace, storefront, cardOf };
}

// The tests share one page, so both storages are emptied to keep stored data of one test out of
// the next.
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
});
// The arrow function reads `close` when the test ends. Passing `close` itself would register the
// initial no-op.
afterEach(() => close());

describe('a service with a key', () => {
  const github = getSpec('github');
  const vault = [{ id: keyId, label: 'GitHub' }];
  // Puts the key reference on the card, ready to be configured. A `vault` in the given behaviour
  // replaces the default one.
  const start = async (behaviour: Parameters<typeof fakeServers>[0] = {}) => {
    const opened = await openStorefront({ vault, ...behaviour });
    opened.storefront.edit(github, { vaultRef: `vault:${keyId}` });
    return opened;
  };

  it('is saved turned off, then tested and turned on', async () => {
    const { storefront, sent, bodies, cardOf } = await start();
    await storefront.configureConnector(github);
    expect(sent).toEqual(['create github', 'test github', 'turn github on']);
    // The card holds `vault:` plus the id, but the request carries the bare id. The body has
    // `enabled: false` because switching on is a separate request after the test.
    expect(bodies).toMatchObject([{ enabled: false, vaultKeys: [keyId] }]);
    expect(cardOf('github')).toMatchObject({
      status: 'verified',
      busy: null,
      detail: 'Done — connected and turned on (2 tools).',
    });
  });

  // The two rows are the two outcomes of `showTestFailure`: `{ ok: true }` without tools counts as
  // `zero`, and an error counts as `failed`.
  it.each([
    [{ ok: true }, 'not_connected', /^Connection saved, but the service returned 0 tools/],
    [
      { ok: false, error: '401' },
      'error',
      /^Connection saved \(off\): the read check failed — 401/,
    ],
  ])('stays off after the test result %j', async (answer, status, detail) => {
    const { storefront, servers, cardOf } = await start({ test: () => answer });
    await storefront.configureConnector(github);
    // Checks the engine's record as well as the card, since the saved connection must remain but
    // stay off.
    expect(servers.get('github')?.enabled).toBe(false);
    expect(cardOf('github')).toMatchObject({ status, detail: expect.stringMatching(detail) });
  });

  it('stays on while its settings are updated, without a new test', async () => {
    const { storefront, sent, bodies, cardOf } = await start({
      servers: [{ id: 'github', enabled: true }],
    });
    await storefront.configureConnector(github);
    // Neither a test nor a switch request follows the update, because a service that was on takes
    // the early return in `testAfterSaving`.
    expect(sent).toEqual(['update github']);
    expect(bodies).toMatchObject([{ enabled: true }]);
    expect(cardOf('github').detail).toBe('Settings updated. The connection stayed on.');
  });

  it('rejects a raw key instead of a vault reference, and clears the field', async () => {
    const { storefront, sent, cardOf } = await start();
    storefront.edit(github, { vaultRef: 'ghp_secret' });
    await storefront.configureConnector(github);
    // The input is refused while the registration is prepared, so nothing reaches the engine. The
    // emptied `vaultRef` shows that the typed key does not stay in the card state.
    expect(sent).toEqual([]);
    expect(cardOf('github')).toMatchObject({ status: 'error', vaultRef: '' });
  });

  // The first error has only a status and gets the general text. The second also has a code, which
  // leads to a more specific text.
  it.each([
    [new EngineError('no', 500), /^Tolva temporarily cannot complete the request/],
    [new EngineError('no', 502, 'sign_in_failed'), /^The sign-in could not begin: the service/],
  ])('shows a readable message for the error %o', async (failure, text) => {
    const { storefront, cardOf } = await start({
      test: () => {
        throw failure;
      },
    });
    // The fake throws inside the action, so this also covers the catch and finally of
    // `runCardAction`: the card shows an error and is no longer busy.
    await storefront.testConnectorRead(github);
    const detail = expect.stringMatching(text);
    expect(cardOf('github')).toMatchObject({ status: 'error', busy: null, detail });
  });

  it('can be turned on by hand only after a successful read test', async () => {
    const { storefront, sent, cardOf } = await start({ servers: [{ id: 'github' }] });
    await storefront.toggleConnector(github, true);
    expect(cardOf('github').detail).toBe('Turning on unlocks after a successful “Test read”.');
    expect(sent).toEqual([]);
    await storefront.testConnectorRead(github);
    // Both calls start in the same tick. The first sets `busy` before it waits for the engine, so
    // the second does nothing and only one switch request is sent.
    await Promise.all([
      storefront.toggleConnector(github, true),
      storefront.toggleConnector(github, true),
    ]);
    expect(sent).toEqual(['test github', 'turn github on']);
    expect(translateConnectorText(storefront.get().statusLine ?? '', 'en')).toBe(
      'Service “GitHub” is on.',
    );
  });
});

describe('a service with a sign-in', () => {
  const intercom = getSpec('intercom');

  it('waits for the sign-in, and is tested and turned on when the user returns', async () => {
    const { storefront, sent, put, cardOf, servers } = await openStorefront({ signInPage });
    await storefront.configureConnector(intercom);
    expect(sent).toEqual(['create intercom', 'sign in intercom']);
    expect(cardOf('intercom')).toMatchObject({ authUrl: signInPage, busy: null });
    expect(isPendingOAuth('intercom')).toBe(true);

    // Plays the part of the engine after the user has signed in on the provider's page. The loaded
    // server list does not know about it yet.
    put('intercom', { authState: 'signed-in' });
    // Returning to the page can raise several focus events. Two in a row must still lead to one
    // test and one switch request.
    window.dispatchEvent(new Event('focus'));
    window.dispatchEvent(new Event('focus'));
    await vi.waitFor(() => expect(servers.get('intercom')?.enabled).toBe(true));
    // Waited for separately, because the server can be on before the pending mark is gone.
    await vi.waitFor(() => expect(isPendingOAuth('intercom')).toBe(false));
    // The first two entries are the create and sign-in requests checked above.
    expect(sent.slice(2)).toEqual(['test intercom', 'turn intercom on']);
    expect(cardOf('intercom')).toMatchObject({ status: 'verified', authUrl: null });
  });

  it('is turned on at once if it needs no sign-in', async () => {
    // Without `signInPage` the engine returns no address, so the recheck runs as part of
    // configuring and no focus event is needed.
    const { storefront, sent } = await openStorefront({});
    await storefront.configureConnector(intercom);
    expect(sent.slice(2)).toEqual(['test intercom', 'turn intercom on']);
  });

  it('is tested but not turned on if the sign-in was not started here', async () => {
    // The address must be set before the storefront opens, since it imitates the page load after a
    // provider has sent the user back. No pending mark exists in this test.
    window.history.replaceState(null, '', '/?oauth_done=1&server=intercom&x=1#there');
    const { sent, cardOf } = await openStorefront({
      servers: [{ id: 'intercom', authState: 'signed-in' }],
    });
    // The fake service offers 2 tools, and that count waits on the card for the user's
    // confirmation instead of the service being switched on.
    await vi.waitFor(() => expect(cardOf('intercom')).toMatchObject({ oauthConfirm665: 2 }));
    expect(sent).toEqual(['test intercom']);
    // The two sign-in parameters are removed, while the unrelated `x=1` and the fragment survive.
    expect(window.location.href).toMatch(/\/\?x=1#there$/);
    window.history.replaceState(null, '', '/');
  });

  it('keeps a pending sign-in that was started in another tab', async () => {
    const { storefront } = await openStorefront({ signInPage });
    // The mark is added after the storefront has opened, as another tab would do it. Starting the
    // sign-in for `intercom` must add to the stored marks and not overwrite them.
    markPendingOAuth('notion');
    await storefront.configureConnector(intercom);
    expect(isPendingOAuth('notion')).toBe(true);
  });
});

describe('a read-only template', () => {
  const weather = getSpec('open-meteo-weather');
  const root = '/data/mint';
  const runnerPath = '/app/runner.mjs';
  const ready = { ok: true, desktopMintReady: true, runnerReady: true };
  /** The response of a desktop app that has written the manifest. */
  const written = (id: string, _json: string, sha256: string, host: string) => {
    // For `open-meteo-weather` this gives `/data/mint/open-meteo-weather.manifest.json`, the path
    // the test below looks for in the arguments.
    const manifestPath = `${root}/${id}.manifest.json`;
    const args = [
      runnerPath,
      `--allowed-root=${root}`,
      `--manifest=${manifestPath}`,
      `--manifest-sha256=${sha256}`,
      `--cred-host=${host}`,
    ];
    const paths = { runnerPath, allowedRoot: root, manifestPath };
    const command = '/usr/bin/node';
    return { ok: true, ...paths, manifestSha256: sha256, credHost: host, command, args, env: null };
  };

  it('is started with the command that the desktop app returns', async () => {
    const { api, storefront, bodies, servers } = await openStorefront({ mint: ready });
    mockEngineCalls(api, { materializeMintDesktop675: written });
    // The readiness of the desktop app arrives after opening, so the test waits for it before
    // configuring.
    await vi.waitFor(() => expect(storefront.get().mint.runnerReady).toBe(true));
    await storefront.configureConnector(weather);
    const [body] = bodies;
    expect(body).toMatchObject({ command: '/usr/bin/node' });
    expect(body?.args).toContain(`--manifest=${root}/open-meteo-weather.manifest.json`);
    expect(servers.get('open-meteo-weather')?.enabled).toBe(true);
  });

  // Both rows install the same two mocks, and `mint` decides which matters. With a ready app the
  // command `sh` is refused; without one the relative `runner.mjs` is.
  it.each([
    ['another command', ready, /^Tolva could not prepare/],
    ['a relative runner path', undefined, /^Connector Mint writes this template only/],
  ])('is not registered if the response contains %s', async (_, mint, detail) => {
    const { api, storefront, sent, cardOf } = await openStorefront({ mint });
    mockEngineCalls(api, {
      materializeMintDesktop675: (...call: Parameters<typeof written>) => ({
        ...written(...call),
        command: 'sh',
      }),
      materializeStagingMintManifest: async () => ({ runnerPath: 'runner.mjs', allowedRoot: root }),
    });
    // Waits for true in the first row and for false in the second, where no readiness was given.
    await vi.waitFor(() => expect(storefront.get().mint.runnerReady).toBe(Boolean(mint)));
    await storefront.configureConnector(weather);
    expect(sent).toEqual([]);
    expect(cardOf('open-meteo-weather')).toMatchObject({
      status: 'error',
      detail: expect.stringMatching(detail),
    });
  });

  it('shows the hash for the custom domain that was typed last', async () => {
    const n8n = getSpec('n8n-readonly');
    const { storefront, cardOf } = await openStorefront({});
    const domain = 'ada.app.n8n.cloud';
    // The sequence passes through incomplete and invalid text and ends with the valid domain. An
    // error left over from `localhost` would show up in `domainError`.
    for (const text of ['ada.app', 'ada.app.n8n', domain, 'localhost', domain]) {
      storefront.changeCustomDomain(n8n, text);
    }
    expect(cardOf(n8n.id)).toMatchObject({ computedHost: domain, domainError: null });
    const { computedSha256 } = cardOf(n8n.id);
    // Another valid host must change the hash, which shows that the domain is part of the hashed
    // manifest.
    storefront.changeCustomDomain(n8n, 'eve.app.n8n.cloud');
    expect(cardOf(n8n.id).computedSha256).not.toBe(computedSha256);
    // Each change clears the host and hash before validating, so an invalid domain cannot keep the
    // hash of the previous one.
    storefront.changeCustomDomain(n8n, 'localhost');
    expect(cardOf(n8n.id)).toMatchObject({ computedSha256: null, domainError: expect.any(String) });
  });
});

it('sends the secret of a custom OAuth app once, and does not store it', async () => {
  const hubspot = getSpec('hubspot-mcp');
  const { storefront, bodies } = await openStorefront({ signInPage });
  storefront.edit(hubspot, { clientId: 'my-app' });
  storefront.setClientSecret(hubspot, 's3cret');
  // Taken before configuring, because clearing the secret changes the nonce and so empties the
  // input field.
  const { secretNonce } = storefront.get().cards['hubspot-mcp'] ?? {};
  await storefront.configureConnector(hubspot);
  expect(bodies).toMatchObject([{ oauth: { clientId: 'my-app', clientSecret: 's3cret' } }]);
  expect(storefront.get().cards['hubspot-mcp']?.secretNonce).not.toBe(secretNonce);
  // No secret is entered again before this second save. The check below covers both the request
  // and the whole store state.
  await storefront.configureConnector(hubspot);
  // The second request contains `true` instead of the secret, so the engine keeps the stored one.
  expect(JSON.stringify([bodies[1], storefront.get()])).not.toContain('s3cret');
});
