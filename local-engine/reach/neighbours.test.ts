/*
 * Drives the guards on outgoing connections against a name server that changes its answer between
 * two lookups. The name lookup is replaced by a fake, while a real local server notes each request
 * that gets through to it. A guest has to be refused before anything reaches that server, and the
 * owner of the computer has to get through by the same name. Which answer a name gets depends on
 * how often it was asked before, so the order of calls within a test matters.
 */
import names from 'node:dns/promises';
import { syncBuiltinESMExports } from 'node:module';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Workspace, workspaceOf } from '../context';
import { accountOfEmail } from '../people/accounts';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestEngine } from '../testEngine';
import { fetchOutside } from './connectors/fetchOutside';
import { outsideFetch } from './connectors/outside';
import { locateServer } from './mail/locateServer';
import { wayTo } from './mail/openImap';
import { addServer } from './models/providerChanges';
import { TestServer } from './models/testServer';
import { reachableAddress } from './neighbours';

const outside = '8.8.8.8';
/** A name server: it says one thing when it is first asked for a name, and leads home from then on. */
let knownNames: Set<string>;
async function answerName(name: string) {
  if (name.startsWith('unknown')) throw new Error('no answer');
  const address = knownNames.has(name) ? '127.0.0.1' : outside;
  knownNames.add(name);
  return [{ address, family: 4 }];
}

let tolva: TestEngine;
let home: TestServer;
beforeEach(async () => {
  tolva = await TestEngine.start();
  home = await TestServer.start(() => ({ data: [] }));
  knownNames = new Set();
  vi.spyOn(names, 'lookup').mockImplementation(answerName as never);
  // The spy changes only the module object. Without this sync, code that imports `lookup` by name
  // would go on calling the real one; the same holds for undoing it after each test.
  syncBuiltinESMExports();
});
afterEach(async () => {
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  await home.stop();
  await tolva.remove();
});

const owner = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
const guest = () => workspaceOf(tolva.engine, accountOfEmail(tolva.engine, 'bob@example.test'));

test.each<[string, (w: Workspace, url: string) => Promise<unknown>]>([
  ['a model server', (w, url) => addServer(w, { name: 'Mine', url })],
  ['a server of tools', (w, url) => outsideFetch(w)(url)],
])('%s whose name changes after the check leads no guest home', async (_, reach) => {
  // A name instead of the number, so that the guest's request depends on a lookup.
  const url = home.url.replace('127.0.0.1', 'localhost');
  await expect(reach(guest(), url)).rejects.toThrow();
  expect(home.asked).toEqual([]);
  await reach(owner(), url);
  expect(home.asked).not.toEqual([]);
});

test('other connections go to the address that was looked at, under the name that was given', async () => {
  const server = { host: 'mail.example.test', port: 993 };
  expect(wayTo(await locateServer(guest(), server))).toMatchObject({
    host: outside,
    servername: server.host,
  });
  await expect(reachableAddress(guest(), server.host)).rejects.toMatchObject({ status: 403 });
  expect(await reachableAddress(guest(), 'unknown.test')).toMatch(/\.invalid$/);
  expect(await reachableAddress(owner(), server.host)).toBe(server.host);
});

test('what is written as an address is no way around', async () => {
  for (const host of ['127.0.0.1', '[::1]', '[::ffff:127.0.0.1]', '0.0.0.0', '2130706433']) {
    const url = home.url.replace('127.0.0.1', host);
    await expect(fetchOutside(url), host).rejects.toThrow('private network');
  }
  expect(home.asked).toEqual([]);
});
