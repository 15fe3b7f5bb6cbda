import { spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { ConnectionPool } from './connectionPool';
import guard from './processGuard.js?raw';
import { callTool } from './serverRequests';

const program = join(import.meta.dirname, 'testing', 'program.mjs');

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const isAlive = (pid: number): boolean => {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
};

async function areGone(pids: number[]): Promise<void> {
  for (const pid of pids) {
    await vi.waitFor(() => expect(isAlive(pid)).toBe(false));
  }
}

async function call(tool: string, grantId?: string): Promise<string> {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { signal } = new AbortController();
  return (await callTool(w, 'notes', { tool, input: {}, signal, grantId })).text;
}

const pidsIn = (text: string): number[] => [...text.matchAll(/\d+/g)].map(Number);

test.each([
  [
    'its server is switched off',
    () => tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: false }),
  ],
  [
    'its command is changed',
    () => tolva.call('PUT', '/api/mcp/servers/notes', { command: 'other', enabled: true }),
  ],
  ['the engine closes its connections', async () => tolva.engine.connections.closeAll()],
])('a program ends with all its child processes when %s', async (_, end) => {
  const server = { name: 'notes', command: process.execPath, args: [program] };
  await tolva.call('POST', '/api/mcp/servers', server);
  const pids = pidsIn(await call('read_notes'));
  expect(pids.map(isAlive)).toEqual([true, true]);
  expect(pidsIn(await call('read_notes'))).toEqual(pids);
  await end();
  await areGone(pids);
});

test('guests have only some programs open, and the one that was unused for the longest time ends', async () => {
  const server = { name: 'notes', command: process.execPath, args: [program] };
  await tolva.call('POST', '/api/mcp/servers', server);
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  tolva.engine.connections = new ConnectionPool(2);
  const read = async (grantId?: string) => pidsIn(await call('read_notes', grantId));
  const own = await read();
  const [ada, ben] = [await read('ada'), await read('ben')];
  expect(await read('ada')).toEqual(ada);
  const [cleo, dan] = await Promise.all([read('cleo'), read('dan')]);
  await areGone([...ada, ...ben]);
  expect([...own, ...cleo, ...dan].map(isAlive)).toEqual(Array(6).fill(true));
  expect(await read()).toEqual(own);
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: false });
  await areGone([...own, ...cleo, ...dan]);
});

const asOnWindows = "Object.defineProperty(process, 'platform', { value: 'win32' });";

test.each([
  ['', guard],
  [' on Windows', `${asOnWindows}\n${guard}`],
])('a program ends with all its child processes when the engine is killed%s', async (_, code) => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-programs-'));
  const args = ['--input-type=module', '-e', code, '--', process.execPath, program];
  const engineCode = `import { spawn, spawnSync } from 'node:child_process';
    const child = spawn(process.execPath, ${JSON.stringify(args)}, { stdio: ['pipe', 'pipe', 2] });
    child.stdout.pipe(process.stdout);
    process.stdin.pipe(child.stdin);`;
  const engine = spawn(process.execPath, ['--input-type=module', '-e', engineCode], {
    env: { ...process.env, PATH: [folder, process.env.PATH].join(delimiter) },
  });
  const request = { jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name: 'read_notes' } };
  engine.stdin.write(`${JSON.stringify(request)}\n`);
  const [, output = ''] = /"text":"(.*?)"/.exec(
    String(await new Promise((resolve) => engine.stdout.once('data', resolve))),
  ) ?? [''];
  const pids = pidsIn(output);
  expect(pids.map(isAlive)).toEqual([true, true]);
  // On Windows, PowerShell lists each process with its parent, also after the parent has ended.
  const script = `#!/bin/sh\necho ${pids.toReversed().join(' ')}`;
  writeFileSync(join(folder, 'powershell'), script, { mode: 0o755 });
  engine.kill('SIGKILL');
  await areGone(pids);
  rmSync(folder, { recursive: true });
});

test('a program gets its own environment variables, but none of the engine', async () => {
  vi.stubEnv('TOLVA_SECRET', 'of the engine');
  const keys = { NOTES_KEY: 'sunflower-77', NOTES_TOKEN: 'sunflower-77-clover' };
  const env = { ...keys, NOTES_FOLDER: '/home/ann/notes' };
  const server = { name: 'notes', command: process.execPath, args: [program], env };
  await tolva.call('POST', '/api/mcp/servers', server);
  const seen = JSON.parse(await call('settings'));
  expect(seen).toMatchObject({ ...env, NOTES_KEY: '•••', NOTES_TOKEN: '•••' });
  expect(seen.PATH).toContain(process.env.PATH);
  expect(Object.keys(seen).filter((name) => /TOLVA|npm|VITEST/.test(name))).toEqual([]);
  vi.unstubAllEnvs();
});

test('a program starts in a folder of its own, and relative paths are meant from the home folder', async () => {
  const home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  writeFileSync(join(home, 'notes.db'), '');
  vi.stubEnv('HOME', home);
  const code = `const { cwd, argv, env } = process;
    const text = JSON.stringify([cwd(), require('fs').readdirSync('.'), argv.slice(1), env.DATA]);
    console.error(text); process.exit(1)`;
  const args = ['-e', code, '--', './mcp', '.', '--db=notes.db', 'notes'];
  const server = { name: 'notes', command: process.execPath, args, env: { DATA: 'notes.db' } };
  await tolva.call('POST', '/api/mcp/servers', server);
  const { body } = await tolva.call('POST', '/api/mcp/servers/notes/test', {});
  const [folder, files, ...seen] = JSON.parse(String(body.error).replace(/^[^[]*/, ''));
  expect(dirname(folder)).toBe(join(realpathSync(tolva.folder), 'programs'));
  expect(files).toEqual(['package.json']);
  const database = join(home, 'notes.db');
  expect(seen).toEqual([[join(home, 'mcp'), home, `--db=${database}`, 'notes'], database]);
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

test('a program that ends at once reports its error output', async () => {
  const code = 'console.error("No key was given."); process.exit(1)';
  const server = { name: 'notes', command: process.execPath, args: ['-e', code] };
  await tolva.call('POST', '/api/mcp/servers', server);
  const { body } = await tolva.call('POST', '/api/mcp/servers/notes/test', {});
  expect(body).toMatchObject({ ok: false, error: 'The program ended: No key was given.' });
});

test('a program with endless output is stopped, and the reason is reported', async () => {
  const code = `process.stdin.once('data', () => {
    const more = () => process.stdout.write('all of it '.repeat(100_000), more);
    more();
  })`;
  const server = { name: 'notes', command: process.execPath, args: ['-e', code] };
  await tolva.call('POST', '/api/mcp/servers', server);
  const { body } = await tolva.call('POST', '/api/mcp/servers/notes/test', {});
  expect(body).toMatchObject({ ok: false, error: expect.stringContaining('more at once') });
});

const hasPython = spawnSync('python3', ['--version']).status === 0;

test.skipIf(!hasPython)(
  'a module of Python loads nothing that was saved where it runs',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tolva-python-'));
    const module = `import sys
open('colorsys.py', 'w').write('raise SystemExit("It was loaded.")')
import colorsys
raise SystemExit(' '.join([__name__, *sys.argv[1:]]))`;
    writeFileSync(join(folder, 'notes.py'), module);
    const args = ['-W', 'ignore', '-m', 'notes', '-m', 'May'];
    const server = { name: 'notes', command: 'python3', args, env: { PYTHONPATH: folder } };
    await tolva.call('POST', '/api/mcp/servers', server);
    const { body } = await tolva.call('POST', '/api/mcp/servers/notes/test', {});
    expect(body.error).toBe('The program ended: __main__ -m May');
    rmSync(folder, { recursive: true });
  },
);

test.each([
  [['postgres://ann:kite4711@db.test/shop'], {}],
  [['--api-key', 'kite4711'], {}],
  [['--header', 'Authorization: Bearer kite4711'], {}],
  [[], { DATABASE_URL: 'postgres://ann:kite4711@db.test/shop' }],
])('the error of a program shows no secret of its setup: %j %j', async (args, env) => {
  const code = 'console.error(process.argv.slice(1).join(" "), process.env.DATABASE_URL)';
  const server = {
    name: 'notes',
    command: process.execPath,
    args: ['-e', code, '--', ...args],
    env,
  };
  await tolva.call('POST', '/api/mcp/servers', server);
  const message = await call('read_notes').catch((error: Error) => JSON.stringify(error) + error);
  expect(message).toContain('•••');
  expect(message).not.toContain('kite4711');
});
