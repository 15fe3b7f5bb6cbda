/*
 * Checks that guests cannot connect to the engine's computer or its private network, even if a
 * host name changes its target after the check. A simulated DNS changes its answers, while a real
 * server on this computer records the requests that arrive. Most connections are tried as a guest,
 * and some also as the owner, who may reach local services.
 */
import names from 'node:dns/promises';
import { syncBuiltinESMExports } from 'node:module';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { expectOthersAnswered } from '../../src/engine/testSpeed';
import { type Workspace, workspaceOf } from '../context';
import { findOrCreateAccount } from '../people/accounts';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestEngine } from '../testEngine';
import { fetchPublic } from './connectors/fetchPublic';
import { guardedFetch } from './connectors/guardedFetch';
import { getConnectionOptions } from './mail/openImap';
import { resolveMailServer } from './mail/resolveMailServer';
import { addServer } from './models/providerChanges';
import { TestServer } from './models/testServer';
import { requireUrlAccess, resolveAllowedAddress } from './networkAccess';

const outside = '8.8.8.8';
/**
 * Names that the simulated DNS has resolved. The first lookup of a name returns a public address,
 * every later one this computer.
 */
let knownNames: Set<string>;
async function lookupName(name: string) {
  // Lets a test ask for a host that cannot be resolved.
  if (name.startsWith('unknown')) throw new Error('no answer');
  const address = knownNames.has(name) ? '127.0.0.1' : outside;
  knownNames.add(name);
  return [{ address, family: 4 }];
}

let tolva: TestEngine;
let localServer: TestServer;
beforeEach(async () => {
  tolva = await TestEngine.start();
  localServer = await TestServer.start(() => ({ data: [] }));
  knownNames = new Set();
  vi.spyOn(names, 'lookup').mockImplementation(lookupName as never);
  // Modules that import `lookup` by name, such as `networkAccess.ts`, see the replacement only
  // after this call. The same call after each test gives them the original back.
  syncBuiltinESMExports();
});
afterEach(async () => {
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  await localServer.stop();
  await tolva.remove();
});

const owner = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
const guest = () =>
  workspaceOf(tolva.engine, findOrCreateAccount(tolva.engine, 'bob@example.test'));

test.each<[string, (w: Workspace, url: string) => Promise<unknown>]>([
  ['a model server', (w, url) => addServer(w, { name: 'Mine', url })],
  ['an MCP server', (w, url) => guardedFetch(w)(url)],
])(
  'keeps guests out of the local network if the DNS record of %s changes after the check',
  async (_, connect) => {
    // An IP address could not change its target between the check and the connection, so the URL
    // needs a name.
    const url = localServer.url.replace('127.0.0.1', 'localhost');
    await expect(connect(guest(), url)).rejects.toThrow();
    expect(localServer.requests).toEqual([]);
    // The same URL works for the owner, so the guest did not fail merely because the server was
    // down.
    await connect(owner(), url);
    expect(localServer.requests).not.toEqual([]);
  },
);

test('connects to the checked IP address and keeps the host name for TLS', async () => {
  const server = { host: 'mail.example.test', port: 993 };
  expect(getConnectionOptions(await resolveMailServer(guest(), server))).toMatchObject({
    host: outside,
    servername: server.host,
  });
  // The name was resolved in the step before, so it now leads to this computer. These steps must
  // keep their order.
  await expect(resolveAllowedAddress(guest(), server.host)).rejects.toMatchObject({ status: 403 });
  // A failed lookup does not throw here. The guest gets a name under `.invalid`, which is reserved
  // and never resolves.
  expect(await resolveAllowedAddress(guest(), 'unknown.test')).toMatch(/\.invalid$/);
  // The owner gets the host name back without any lookup.
  expect(await resolveAllowedAddress(owner(), server.host)).toBe(server.host);
});

test('blocks private IP addresses in every notation', async () => {
  // The last entry is the first one written as a single number: 127 × 16,777,216 + 1.
  for (const host of ['127.0.0.1', '[::1]', '[::ffff:127.0.0.1]', '0.0.0.0', '2130706433']) {
    const url = localServer.url.replace('127.0.0.1', host);
    await expect(fetchPublic(url), host).rejects.toThrow('private network');
  }
  expect(localServer.requests).toEqual([]);
});

test('others are answered while thousands of addresses are checked', async () => {
  // Each name is different and resolves to a public address, so no check ends the loop early. For
  // the owner no lookup would take place.
  const urls = Array.from({ length: 20_000 }, (_, index) => `https://shop${index}.example`);
  await expectOthersAnswered(() => requireUrlAccess(guest(), urls));
});
