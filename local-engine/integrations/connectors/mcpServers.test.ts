import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { expectOthersAnswered } from '../../../src/engine/testSpeed';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { mentionsOwnAddress } from './guardedFetch';
import { findServer, updateServerState } from './mcpServers';
import { callTool } from './serverRequests';
import { NotesService } from './testing/notesService';
import { SseService } from './testing/sseService';

let tolva: TestEngine;
let service: NotesService | undefined;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(async () => {
  await tolva.remove();
  await service?.stop();
  service = undefined;
});

const path = '/api/mcp/servers';
const create = (body: object) => tolva.call('POST', path, body);
const change = (body: object) => tolva.call('PUT', `${path}/notes`, body);
const check = async () => (await tolva.call('POST', `${path}/notes/test`, {})).body;
const list = async () => (await tolva.call<{ servers: object[] }>('GET', path)).body.servers;

/** Returns the whole content of the database files, to search for secrets. */
const readDisk = () =>
  ['tolva.db', 'tolva.db-wal'].map((file) => readFileSync(join(tolva.folder, file))).join('');

test('lists the tools of a server with a key, and never exposes the key', async () => {
  service = await NotesService.start({ lock: { key: 'sunflower-77' } });
  const url = `${service.url}?api_key=meadow-1234&region=eu`;
  const headers = { Authorization: 'Bearer sunflower-77' };
  const made = await create({ name: 'notes', type: 'http', url, headers, enabled: false });
  expect(made.body).toMatchObject({ ok: true, name: 'notes', enabled: false });
  expect((await create({ name: 'notes', type: 'http', url })).status).toBe(409);
  expect(await list()).toMatchObject([
    {
      name: 'notes',
      type: 'http',
      url: `${service.url}?api_key=•••&region=eu`,
      headerKeys: ['Authorization'],
      enabled: false,
    },
  ]);
  expect(await check()).toMatchObject({ ok: true, total: 7 });

  // The client never receives stored values. It sends `true` to keep one.
  await change({ type: 'http', headers: { Authorization: true }, enabled: true });
  expect(await check()).toMatchObject({ ok: true });
  expect(service.requests.at(-1)?.path).toBe('/mcp');
  const seen = JSON.stringify([made.body, await list()]) + readDisk();
  expect(seen).not.toMatch(/sunflower-77|meadow-1234/);

  await change({ type: 'http', headers: { Authorization: 'Bearer wrong' }, enabled: true });
  expect(await check()).toMatchObject({ ok: false, error: expect.stringContaining('key') });
});

test('a server without a sign-in asks for its key, and accepts it as it was pasted', async () => {
  const lock = { key: 'sunflower-77' };
  service = await NotesService.start({ lock });
  await create({ name: 'notes', type: 'http', url: service.url });
  const locked = { auth: 'key', error: expect.stringContaining('needs a key') };
  expect(await check()).toMatchObject({ ok: false, ...locked });
  expect(await list()).toMatchObject([locked]);
  const signIn = await tolva.call('POST', `${path}/notes/sign-in`, {});
  expect(signIn).toMatchObject({ status: 409, body: { code: 'key_needed' } });
  // Earlier versions stored `required` for every server that refused access.
  updateServerState(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), 'notes', { auth: 'required' });
  expect(await check()).toMatchObject({ ok: false, ...locked });

  await change({ type: 'http', headers: { Authorization: 'sunflower-77' }, enabled: true });
  expect(await check()).toMatchObject({ ok: true });
  const [open] = await list();
  expect(open).toMatchObject({
    tools: expect.arrayContaining([{ name: 'add_note', description: 'Notes: add note.' }]),
  });
  expect(open).not.toHaveProperty('auth');

  lock.key = 'clover-55';
  const refused = { auth: 'key', error: expect.stringContaining('not accept the key') };
  expect(await check()).toMatchObject({ ok: false, ...refused });
  expect(await list()).toMatchObject([refused]);
  const inRussian = await tolva.call('GET', path, undefined, { 'accept-language': 'ru' });
  expect(inRussian.body.servers).toMatchObject([{ error: 'Сервис не принимает ключ.' }]);
  lock.key = 'sunflower-77';
  await check();
  expect((await list())[0]).not.toHaveProperty('error');
});

test('a stored key is not sent to a new address of the server', async () => {
  service = await NotesService.start();
  const other = await NotesService.start();
  const headers = { 'X-Api-Key': 'sunflower-77' };
  await create({ name: 'notes', type: 'http', url: service.url, headers });
  const moved = { type: 'http', url: other.url, enabled: false };
  const refused = await change({ ...moved, headers: { 'X-Api-Key': true } });
  expect(refused).toMatchObject({ status: 400, body: { error: expect.stringContaining('again') } });
  expect((await change({ ...moved, headers: {} })).status).toBe(200);
  await check();
  expect(other.requests.length).toBeGreaterThan(0);
  expect(JSON.stringify(other.requests)).not.toContain('sunflower-77');
  await other.stop();
});

test('uses the current key from the vault for each connection, and reports a deleted one', async () => {
  service = await NotesService.start({ lock: { key: 'sunflower-77' } });
  const item = { name: 'Notes', value: 'sunflower-77', bots: 'all' };
  const { id } = (await tolva.call('POST', '/api/vault/secrets', item)).body;
  const headers = { Authorization: `Bearer vault:${id}` };
  const server = { type: 'http', url: service.url, headers, vaultKeys: [id] };
  await create({ name: 'notes', ...server });
  expect(await check()).toMatchObject({ ok: true });
  // The change must close the open connection, which still uses the old value.
  await tolva.call('PATCH', `/api/vault/secrets/${id}`, { value: 'withered' });
  expect(await check()).toMatchObject({ ok: false });
  await tolva.call('PATCH', `/api/vault/secrets/${id}`, { value: 'sunflower-77' });
  expect(await check()).toMatchObject({ ok: true });
  const gone = await tolva.call('DELETE', `/api/vault/secrets/${id}`);
  expect(gone.body.keysOff).toEqual(['notes']);
  expect(await check()).toMatchObject({ ok: false, error: expect.stringContaining('Vault') });
  expect((await create({ name: 'second', ...server })).status).toBe(400);
});

test('a key with a line break is refused, and neither shown nor logged', async () => {
  const log = vi.spyOn(console, 'error');
  const item = { name: 'Notes', value: 'sun\nflower-77', bots: 'all' };
  const { id } = (await tolva.call('POST', '/api/vault/secrets', item)).body;
  const headers = { Authorization: `Bearer vault:${id}` };
  await create({ name: 'notes', type: 'http', url: 'http://127.0.0.1:9/mcp', headers });
  expect(await check()).toMatchObject({ ok: false, error: 'The service does not accept the key.' });
  expect(log).not.toHaveBeenCalled();
});

test.each([
  [{ url: 'http://192.168.1.5/mcp' }, /https/],
  [{ url: 'https://ann:secret@notes.example/mcp' }, /login/],
  [{ url: 'ftp://notes.example' }, /https/],
  [{ url: 'https://notes.example/?key=•••' }, /hidden/],
  [{ url: 'https://notes.example', headers: { Host: '127.0.0.1' } }, /name/],
  [{ url: 'https://notes.example', headers: { A: 'b\r\nc: d' } }, /one line/],
  [{ url: 'https://notes.example', headers: { A: true } }, /again/],
  [{ command: 'node', args: ['--token=•••'] }, /hidden/],
])('refuses the server settings %j', async (server, reason) => {
  const { status, body } = await create({ name: 'notes', ...server });
  expect([status, body.error]).toEqual([400, expect.stringMatching(reason)]);
  expect(await list()).toEqual([]);
});

test('a server that refuses its key is shown as refused until the vault has the right key', async () => {
  service = await NotesService.start({ lock: { key: 'sunflower-77' } });
  const item = { name: 'Notes', value: 'withered', bots: 'all' };
  const { id } = (await tolva.call('POST', '/api/vault/secrets', item)).body;
  const headers = { Authorization: `Bearer vault:${id}` };
  await create({ name: 'notes', type: 'http', url: service.url, headers, vaultKeys: [id] });
  const refused = { enabled: true, auth: 'key', error: expect.stringContaining('key') };
  await tolva.call('PATCH', `${path}/notes`, { enabled: true });
  expect(await list()).toMatchObject([refused]);
  const { body } = await tolva.call('GET', '/api/vault');
  expect(body.secrets).toMatchObject([{ lastUsedAt: expect.any(Number) }]);

  const replace = (value: string) => tolva.call('PATCH', `/api/vault/secrets/${id}`, { value });
  await replace('sunflower-77');
  await expect.poll(list).toMatchObject([{ tools: expect.any(Array) }]);
  expect((await list())[0]).not.toHaveProperty('auth');
  await replace('withered');
  await expect.poll(list).toMatchObject([refused]);
  // A server that has never answered counts as failed, one that has worked before as degraded.
  const elsewhere = { type: 'http', url: 'http://127.0.0.1:9/mcp', headers: {}, enabled: true };
  expect((await change(elsewhere)).body.server).toMatchObject({ status: 'failed' });
  // Values that are entered directly in the server's settings are checked at once, too.
  const typed = {
    type: 'http',
    url: service.url,
    enabled: true,
    headers: { Authorization: 'wrong' },
  };
  expect((await change(typed)).body.server).toMatchObject(refused);
});

test.each<[string, (cursor?: string) => string]>([
  ['repeats a page', () => 'again'],
  ['always names another page', (cursor = '0') => String(Number(cursor) + 1)],
])('the list of tools ends if the server %s', async (_, nextPage) => {
  service = await NotesService.start();
  service.notes.nextPage = nextPage;
  await create({ name: 'notes', type: 'http', url: service.url });
  expect(await check()).toMatchObject({ ok: true, total: 7 });
});

test('a huge schema is left out, and its tool stays', async () => {
  service = await NotesService.start();
  const names = Array.from({ length: 30_000 }, (_, index) => `field${index}`);
  service.notes.schema = { type: 'object', required: names };
  await create({ name: 'notes', type: 'http', url: service.url });
  expect(await check()).toMatchObject({ ok: true, total: 7 });
  const { tools } = findServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), 'notes');
  expect(tools?.[0]).toMatchObject({ name: 'read_notes', inputSchema: { type: 'object' } });
  expect(JSON.stringify(tools).length).toBeLessThan(10_000);
});

test('refuses the address of the engine as a server', async () => {
  for (const host of ['127.0.0.1', 'localhost', 'sandbox.localhost']) {
    const url = `http://${host}:${tolva.port}/api/mcp/servers`;
    expect((await create({ name: 'notes', type: 'http', url })).status).toBe(400);
  }
});

test.each([
  ['{"url":"http://127.0.0.1:18899/api/vault"}', true],
  ['{"url":"HTTP://LocalHost:18899"}', true],
  ['{"url":"http://2130706433:18899/"}', true],
  ['{"host":"127.0.0.1:18899"}', true],
  ['{"url":"https://home.example/api"}', true],
  ['{"url":"http://127.0.0.1:3000/"}', false],
  ['{"url":"https://notes.example:18899/?from=127.0.0.1"}', false],
  ['{"text":"At 18:899 localhost, or so. "}', false],
])('checks whether %s contains the address of the engine: %s', (text, isOwn) => {
  const settings = { ...tolva.engine.settings, port: 18899, hosts: ['home.example'] };
  expect(mentionsOwnAddress(settings, text)).toBe(isOwn);
});

test.each([
  [{ port: 80, hosts: [] }, 'http://2130706433/'],
  [{ port: 18899, hosts: ['192.168.1.5'] }, 'http://3232235781/'],
  [{ port: 18899, hosts: ['home.example:8080'] }, 'Home.example:8080'],
])('with %j, %s is the address of the engine', (settings, text) => {
  expect(mentionsOwnAddress({ ...tolva.engine.settings, ...settings }, text)).toBe(true);
});

test('secret arguments are hidden, and kept when the server is edited', async () => {
  const args = ['serve', '--token', 'sunflower-77', '--api-key=meadow-1234', '/home/ann', 'a b'];
  await create({ name: 'notes', command: 'notes-program', args, env: { NOTES_KEY: 'clover-55' } });
  const [shown] = (await list()) as { args: string[]; envKeys: string[] }[];
  expect(shown).toMatchObject({
    args: ['serve', '--token', '•••', '--api-key=•••', '/home/ann', 'a b'],
    envKeys: ['NOTES_KEY'],
  });
  const [first, ...rest] = shown?.args ?? [];
  const env = { NOTES_KEY: true };
  const sent = { command: 'notes-program', args: [first, '-v', ...rest], env, enabled: false };
  expect((await change(sent)).status).toBe(200);
  const { setup } = findServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), 'notes');
  expect(setup).toMatchObject({
    args: ['serve', '-v', ...args.slice(1)],
    env: { NOTES_KEY: 'clover-55' },
  });
  expect(readDisk()).not.toMatch(/sunflower-77|meadow-1234|clover-55/);
  expect(await check()).toMatchObject({ ok: false, error: expect.stringContaining('no program') });
});

test('the test of a ready-made web API reads something there with the key', async () => {
  const runnerPath = join(import.meta.dirname, 'testing', 'webApi.mjs');
  Object.assign(tolva.engine.settings, { isTest: false, runnerPath });
  const args = [runnerPath, '--cred-host=api.deals.example'];
  const setup = { name: 'notes', command: process.execPath, args };
  await create({ ...setup, env: { DEALS_KEY: 'wrong' } });
  const error = 'The service does not accept the key.';
  expect(await check()).toMatchObject({ ok: false, auth: 'key', error });
  expect(await list()).toMatchObject([{ status: 'failed', error }]);
  await change({ ...setup, env: { DEALS_KEY: 'right' }, enabled: false });
  expect(await check()).toMatchObject({ ok: true, total: 2 });
  expect(await list()).toMatchObject([{ status: 'ok' }]);
});

test('calls work again after a service with the older SSE transport has restarted', async () => {
  const sse = await SseService.start();
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  await create({ name: 'notes', type: 'sse', url: sse.url });
  // Connections to other servers close after each call.
  updateServerState(w, 'notes', { enabled: true });
  const { signal } = new AbortController();
  const read = () =>
    callTool(w, 'notes', { tool: 'read_notes', input: {}, signal }).then(
      ({ text }) => text,
      (error: Error) => error.message,
    );
  expect(await read()).toBe('No notes.');
  sse.restart();
  await expect.poll(read, { timeout: 10_000 }).toBe('No notes.');
  w.connections.closeAll();
  await sse.stop();
});

test('aborts a response that is too large, and reports the reason', async () => {
  service = await NotesService.start();
  service.notes.push('All of it. '.repeat(1_200_000));
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  await create({ name: 'notes', type: 'http', url: service.url });
  const read = () => callTool(w, 'notes', { tool: 'read_notes', input: {}, signal });
  const { signal } = new AbortController();
  await expect(read()).rejects.toThrow('more at once than Tolva can handle');
  service.notes.splice(0, 1, 'Roses');
  expect((await read()).text).toBe('Roses');
});

test('answers others while it lists several servers with megabytes of tools', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const tool = { name: 'read', description: 'word '.repeat(800), inputSchema: {}, isReading: true };
  for (let index = 0; index < 12; index += 1) {
    const name = `notes${index}`;
    await create({ name, type: 'http', url: 'http://127.0.0.1:1', enabled: false });
    updateServerState(w, name, { tools: Array.from({ length: 900 }, () => tool) });
  }
  await expectOthersAnswered(async () => expect(await list()).toHaveLength(12));
});
