/*
 * Exercises the Vault routes on one engine that all tests here share, so entries left by one test
 * are still there in the next. Changes go through the API, apart from one test that saves
 * directly. Stored values are checked by decrypting them inside the engine's own process, because
 * the listing does not contain them.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { decryptSecret, type SecretKind, saveSecret } from '../workspaces/vault/secrets';

let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start();
});
afterAll(() => engine.remove());

/**
 * The listed fields that the tests read. `site` and `exactHost` are facts of logins, so they are
 * optional.
 */
interface Entry {
  id: string;
  name: string;
  site?: string;
  bots: 'all' | string[];
  exactHost?: boolean;
}
const listed = async () =>
  (await engine.call<{ secrets: Entry[]; logins: Entry[] }>('GET', '/api/vault')).body;
const accountId = () =>
  engine.engine.db.first<{ id: string }>('SELECT id FROM accounts')?.id as string;
const openValue = (kind: SecretKind, id: string) =>
  decryptSecret(workspaceOf(engine.engine, accountId()), kind, id);

it('never returns the value of a secret and stores it encrypted', async () => {
  const { id: bot } = await engine.mainBot();
  // The spaces around the value belong to it and must survive, also when only the name changes.
  const secret = { name: ' Weather key ', value: ' sk-walrus-1 ', bots: [bot] };
  const { status, body } = await engine.call('POST', '/api/vault/secrets', secret);
  expect(status).toBe(201);
  const id = String(body.id);
  expect(openValue('secret', id)).toBe(' sk-walrus-1 ');
  await engine.call('PATCH', `/api/vault/secrets/${id}`, { name: 'Weather' });
  expect(openValue('secret', id)).toBe(' sk-walrus-1 ');
  await engine.call('PATCH', `/api/vault/secrets/${id}`, { value: 'sk-otter-2' });
  expect(openValue('secret', id)).toBe('sk-otter-2');

  const vault = await listed();
  expect(vault.secrets).toMatchObject([{ id, name: 'Weather', label: 'Weather', bots: [bot] }]);
  // The write-ahead log is read too, because recent writes may not have reached the main file yet.
  // latin1 turns each byte into one character, so plain ASCII text would be found between binary
  // data.
  const files = ['tolva.db', 'tolva.db-wal'].map((name) => readFileSync(join(engine.folder, name)));
  const all = JSON.stringify(vault) + Buffer.concat(files).toString('latin1');
  expect(all).not.toMatch(/walrus|otter/);

  expect((await engine.call('DELETE', `/api/vault/secrets/${id}`)).body).toEqual({ keysOff: [] });
  // The list can be empty only because this test runs first on the shared engine.
  expect((await listed()).secrets).toEqual([]);
});

it('changes only the submitted fields of a login', async () => {
  const login = { site: 'shop.test', username: 'ann', password: 'pass', totp: 'SEED', bots: 'all' };
  const id = String((await engine.call('POST', '/api/logins', login)).body.id);
  await engine.call('PATCH', `/api/logins/${id}`, { password: 'new', exactHost: false });
  // Username and totp were not sent, so they must come from the stored login.
  expect(JSON.parse(openValue('login', id))).toEqual({
    username: 'ann',
    password: 'new',
    totp: 'SEED',
  });
  expect((await listed()).logins).toMatchObject([
    { site: 'shop.test', bots: 'all', exactHost: false },
  ]);
});

it('requires the bots that may use a new secret, and rejects an existing name', async () => {
  const add = (fields: object) =>
    engine.call('POST', '/api/vault/secrets', { name: 'Key', value: 'first', ...fields });
  // In order: no field, no bot, an unknown bot and a text other than "all". "stranger" is filtered
  // out, which leaves an empty list.
  for (const bots of [undefined, [], ['stranger'], 'some']) {
    expect((await add({ bots })).status).toBe(400);
  }
  expect((await add({ bots: 'all' })).status).toBe(201);
  expect((await add({ bots: 'all', value: 'second' })).body.code).toBe('name_taken');
});

it('changes which bots can use a secret or login, also to none', async () => {
  const { id: bot } = await engine.mainBot();
  const secret = { name: 'Door', value: 'open', bots: 'all' };
  const login = { site: 'door.test', username: 'ann', password: 'pass', bots: 'all' };
  const ids = [
    `/api/vault/secrets/${(await engine.call('POST', '/api/vault/secrets', secret)).body.id}`,
    `/api/logins/${(await engine.call('POST', '/api/logins', login)).body.id}`,
  ];
  const botsOf = async () => {
    const { secrets, logins } = await listed();
    // Secrets come before logins, so the result is always in the order [secret, login]. The filter
    // skips entries of earlier tests. A login is named after its site, so "door.test" matches as
    // well as "Door".
    return [...secrets, ...logins].filter(({ name }) => /door/i.test(name)).map(({ bots }) => bots);
  };
  for (const bots of [[bot, 'a deleted bot'], [], 'all']) {
    for (const path of ids) expect((await engine.call('PATCH', path, { bots })).status).toBe(200);
    // The route drops ids of unknown bots, so the first case is stored as [bot]. An empty list
    // stays empty, and "all" stays a text.
    const left = Array.isArray(bots) ? bots.slice(0, 1) : bots;
    expect(await botsOf()).toEqual([left, left]);
  }
});

it('a secret saved again by another bot stays available to the first bot', async () => {
  const w = workspaceOf(engine.engine, accountId());
  // Saves without the route, so "a" and "b" need not be real bots. Each bot's name is also the
  // value, which shows whose save came last.
  const saveForBot = (bot: string) =>
    saveSecret(w, { kind: 'secret', name: 'Shared', value: bot, facts: { bots: [bot] } });
  const id = saveForBot('a');
  // The same name leads to the same entry: the bots are joined, but the value is replaced.
  expect(saveForBot('b')).toBe(id);
  const shared = (await listed()).secrets.find(({ name }) => name === 'Shared');
  expect(shared?.bots).toEqual(['a', 'b']);
  expect(openValue('secret', id)).toBe('b');
});

it('a bot answers with a secret of the greatest length, which is hidden in an export', async () => {
  // The phrase has 21 characters, so 1000 copies make 21,000, cut to 20,000. The cut falls inside
  // a word, so trimming takes nothing away.
  const value = 'съешь ещё этих булок '.repeat(1000).slice(0, 20_000).trim();
  await engine.call('POST', '/api/vault/secrets', { name: 'Long', value, bots: 'all' });
  expect(await engine.ask(`Hello! ${value}`)).toMatchObject({ turnTerminal: true });
  const { threadId } = await engine.mainBot();
  const page = await engine.call('GET', `/api/tolva-export/thread/${threadId}?days=all`);
  expect(page.body).toContain('Hello! •••');
});
