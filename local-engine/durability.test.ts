/*
 * Runs the built engine as a process of its own, kills it or takes its disk space at a bad moment,
 * and checks what the next start makes of the data. The bundle is built once for all tests.
 * start() spawns the engine, waits for its printed address and sets the child, the url and the
 * owner's cookie, which kill() and call() then use. So a test starts an engine before it calls
 * anything, and after a kill it starts again before the next request.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { fetchOwnerCookie } from '../scripts/ownerCookie.mjs';
import { Database } from './base/database/database';
import { TestModel } from './integrations/models/testModel';
import type { MessageRecord } from './wire';

const root = join(import.meta.dirname, '..');
const bundle = join(root, 'node_modules', '.cache', 'tolva-engine-test');
const folder = mkdtempSync(join(tmpdir(), 'tolva-killed-'));
let url = '';
let ownerCookie = '';
let child: ChildProcess;

beforeAll(async () => {
  const configFile = join(root, 'vite.engine.config.ts');
  await build({ root, configFile, logLevel: 'error', build: { outDir: bundle } });
});
afterEach(async () => {
  await kill();
  // All tests share this path, so its content must go. The engine is killed first, because it
  // could still write there.
  rmSync(folder, { recursive: true, force: true });
});

const env = { ...process.env, PORT: '0', TOLVA_DATA: folder, TOLVA_TEST: '1' };
const main = join(bundle, 'main.js');

/**
 * Returns the arguments with which a shell starts the engine. It first runs the command `before`,
 * whose limits and redirections then also apply to the engine.
 */
const startAfter = (before: string) => ['-c', `${before}; exec "$0" "$1"`, process.execPath, main];

/** No file may grow any more. */
const onFullDisk = 'ulimit -S -f 0; exec 2>&1';

/** Starts the engine and returns what it has printed by then. */
async function start(before = ':'): Promise<string> {
  // Since the shell replaces itself with the engine, child.pid is the engine's own, and SIGKILL
  // and prlimit reach it directly. The 2 sends its errors to those of the test, unless `before`
  // redirects them into the pipe.
  child = spawn('sh', startAfter(before), { env, stdio: ['ignore', 'pipe', 2] });
  let output = '';
  child.stdout?.on('data', (text) => {
    output += text;
  });
  // The line break in the pattern makes sure that the address has arrived whole, as a pipe may
  // deliver the text in pieces.
  await expect.poll(() => output).toMatch(/http:\S+\n/);
  const [address = ''] = /http:\S+/.exec(output) ?? [];
  url = new URL(address).origin;
  // On a full disk, the address has no code. The owner's browser still has its cookie.
  if (address.includes('#code=')) ownerCookie = await fetchOwnerCookie(address);
  return output;
}

/** Ends the process as abruptly as a power cut. */
async function kill(): Promise<void> {
  // A test may have killed the engine already. Its exit event would never come again, and the wait
  // would not end.
  if (child.exitCode !== null || child.signalCode !== null) return;
  const ended = new Promise((resolve) => child.once('exit', resolve));
  child.kill('SIGKILL');
  await ended;
}

/**
 * With a body it sends a POST, otherwise a GET. The given headers come last, so a guest's cookie
 * replaces that of the owner. The status is not checked: a refusal comes back as its body, whose
 * `code` the tests compare.
 */
async function call<Body>(path: string, body?: object, headers = {}): Promise<Body> {
  const answer = await fetch(url + path, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json', cookie: ownerCookie, ...headers },
    body: body && JSON.stringify(body),
  });
  return (await answer.json()) as Body;
}

async function openMainThread() {
  await start();
  type Bots = { bots: { id: string; threadId: string; busy: boolean }[] };
  const bot = (await call<Bots>('/api/bots')).bots[0];
  const threadId = bot?.threadId;
  // The sendId is made from the text, so sending the same text again repeats the id.
  const send = (text: string, followUp?: 'queue') =>
    call(`/api/bots/${bot?.id}/messages`, { text, threadId, sendId: `id of ${text}`, followUp });
  expect(url).toMatch(/^http:\/\/localhost:\d+$/);
  const messages = async () =>
    (await call<{ messages: MessageRecord[] }>(`/api/threads/${threadId}/messages`)).messages;
  return { send, messages };
}

test('a killed engine keeps every message that it confirmed', async () => {
  const { send, messages } = await openMainThread();
  const count = (all: MessageRecord[], text: string) =>
    all.filter((message) => message.text === text && message.role === 'user').length;

  await send('slow');
  await send('thanks', 'queue');
  const db = new Database(join(folder, 'tolva.db'));
  const begun = "SELECT id FROM turns WHERE partialText LIKE 'Good things take a moment%'";
  // Waits until a part of the answer is stored, so the kill strikes in the middle of it while
  // “thanks” is still queued.
  await vi.waitFor(() => expect(db.first(begun)).toBeDefined());
  db.close();
  await kill();
  await start();

  // Sends both again with the same ids, as a client would that got no confirmation. Each must
  // still exist only once.
  await send('slow');
  await send('thanks', 'queue');
  await expect.poll(async () => (await messages()).at(-1)?.text).toContain('You are welcome');
  const all = await messages();
  expect([count(all, 'slow'), count(all, 'thanks')]).toEqual([1, 1]);
  const [partial, notice] = all.slice(all.findIndex(({ text }) => text === 'slow') + 1);
  expect(partial?.text).toMatch(/^Good things take a moment/);
  expect(notice).toMatchObject({ turnTerminal: true, turnId: partial?.turnId });
  expect(notice?.text).toContain('was cut off');
});

test('prints codes that let somebody in to pipes, but not into files', async () => {
  const log = `${folder}.log`;
  const toFile = startAfter(`exec > "${log}" 2>&1`);
  const read = () => readFileSync(log, 'utf8');
  const hint = 'Run `npm start` again in a terminal.';
  child = spawn('sh', toFile, { env });
  await expect.poll(() => existsSync(log) && read()).toContain(hint);
  expect(read()).toMatch(/is ready: http:\/\/localhost:\d+\n/);

  const second = spawnSync('sh', startAfter('exec 2>&1'), { env, encoding: 'utf8' });
  expect(second.stdout).toMatch(/already running .*#code=/);
  // `>` empties the log first, so what is read next comes from this third start alone.
  spawnSync('sh', toFile, { env });
  expect(read()).toMatch(/already running .*:\d+\n/);
  expect(read()).toContain(hint);
  rmSync(log);
});

test('a clean-up that is killed is either complete or has changed nothing', async () => {
  await openMainThread();
  await kill();
  const db = new Database(join(folder, 'tolva.db'));
  const ids = Array.from({ length: 400 }, (_, count) => `file-${count}`);
  db.transaction(() => {
    for (const id of ids) {
      writeFileSync(join(folder, 'files', id), id);
      db.run(
        `INSERT INTO files (id, accountId, path, name, mime, bytes, botId, createdAt)
          SELECT ?1, accountId, 'files/' || ?1, ?1, 'text/plain', 10, id, 0 FROM bots LIMIT 1`,
        id,
      );
    }
  });
  db.close();
  const previewCleanUp = (action: string) =>
    call<{ previewId: string; count: number }>('/api/tolva-storage/cleanup/preview', {
      action,
      selection: {},
    });
  // The kill comes after different delays to hit different stages of the clean-up. A finished one
  // flips the direction of the next round: if files are in the trash, it restores them, otherwise
  // it moves them there.
  for (const ms of [0, 5, 10, 20, 40]) {
    await start();
    const isInTrash = (await previewCleanUp('restore')).count > 0;
    const { previewId } = await previewCleanUp(isInTrash ? 'restore' : 'quarantine');
    call('/api/tolva-storage/cleanup/commit', { previewId }).catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, ms));
    await kill();
    await start();
    const [quarantinePreview, restorePreview] = [
      await previewCleanUp('quarantine'),
      await previewCleanUp('restore'),
    ];
    // Either 0 or all 400 files can be moved, the two counts add up to 400, and the files lie on
    // disk where the database says.
    expect([0, ids.length]).toContain(quarantinePreview.count);
    expect(quarantinePreview.count + restorePreview.count).toBe(ids.length);
    const place = join(folder, quarantinePreview.count > 0 ? 'files' : '.trash');
    expect(ids.filter((id) => !existsSync(join(place, id)))).toEqual([]);
    await kill();
  }
});

test('killing the engine during an answer gives a guest no more than the lent budget', async () => {
  type Json = Record<string, string>;
  const model = await TestModel.start();
  await start();
  const server = { displayName: 'Maker', url: model.url };
  const { instanceId } = await call<Json>('/api/instances/openai-compat', server);
  const own = (await call<{ bots: Json[] }>('/api/bots')).bots[0];
  const invite = await call<Json>('/api/bot-invites', {
    sponsor_bot_id: own?.id,
    trust_tier: 'client_scoped',
    sponsor_instance_id: instanceId,
    allowed_model_id: 'large',
    cap_amount: 500,
  });

  const cookieOf = (answer: Response) => answer.headers.get('set-cookie')?.split(';')[0] ?? '';
  const email = 'ada@example.test';
  const link = { cookie: cookieOf(await fetch(String(invite.invite_url))) };
  await call('/api/auth/email/start', { email }, link);
  const letters = readFileSync(join(folder, 'outbox.jsonl'), 'utf8');
  // The last six-digit number in the outbox is the newest code.
  const code = letters.match(/\b\d{6}\b/g)?.at(-1);
  const headers = { 'content-type': 'application/json', ...link };
  const signedIn = await fetch(`${url}/api/auth/email/verify`, {
    method: 'POST',
    headers,
    body: JSON.stringify({ email, code }),
  });
  const [, session = ''] = /=(.*)/.exec(cookieOf(signedIn)) ?? [];
  const guest = { authorization: `Bearer ${session}` };
  const claim = { code: invite.code, claim_id: 'clm_1' };
  const { redeemer_bot_id: botId } = await call<Json>('/api/bot-invites/redeem', claim, guest);
  const write = (sendId: string) =>
    call<Json>(`/api/bots/${botId}/messages`, { text: 'Hello', sendId }, guest);

  model.createReply = () => ({ text: 'Hel', isSilent: true });
  await write('first');
  // The kill must wait until the request has reached the model, because only then may the answer
  // have cost something.
  await expect.poll(() => model.requests.length).toBe(1);
  await kill();
  await start();
  // The cut-off answer still counts against the cap of 500, so the second message is refused
  // before it reaches the model, which has still seen one request.
  expect(await write('second')).toMatchObject({ code: 'ERR_CAP_EXCEEDED' });
  expect(model.requests).toHaveLength(1);
  await model.stop();
});

// Only Linux can change the limits of a running process.
test.runIf(process.platform === 'linux')(
  'an engine on a full disk starts and shows messages, and continues once there is space',
  async () => {
    const { send, messages } = await openMainThread();
    await send('slow');
    await kill();
    // SQLite can rebuild this index of its write-ahead log, so no data is lost. The engine then
    // has to start without the file and without room to make it.
    rmSync(join(folder, 'tolva.db-shm'));

    await start(onFullDisk);
    expect((await messages()).at(-1)?.text).toBe('slow');
    expect(await send('thanks')).toMatchObject({ code: 'disk_full' });

    // Only the soft limit was lowered, so it can be raised again while the engine runs. It must
    // then go on without a restart.
    execFileSync('prlimit', ['--pid', String(child.pid), '--fsize=unlimited:unlimited']);
    await expect.poll(async () => (await messages()).at(-1)?.text).toContain('was cut off');
    expect(await send('thanks')).toMatchObject({ ok: true });
  },
);

// Only Linux can change the limits of a running process.
test.runIf(process.platform === 'linux')(
  'on a full disk, two starts say why they print no code, and once there is space the next has one',
  async () => {
    await start();
    await kill();
    const startSecond = (before: string) =>
      spawnSync('sh', startAfter(before), { env, encoding: 'utf8' }).stdout;
    const reason = /^The disk is full.* Run `npm start` again once there is room\.$/m;

    expect(await start(onFullDisk)).toMatch(reason);
    const second = startSecond(onFullDisk);
    expect(second).toMatch(reason);
    expect(second).toContain(`already running with the data folder ${folder}: ${url}\n`);

    execFileSync('prlimit', ['--pid', String(child.pid), '--fsize=unlimited:unlimited']);
    await expect.poll(() => startSecond('exec 2>&1')).toContain(`${url}/pair#code=`);
  },
);

test('a second engine exits and prints an address that lets the owner into the first one', async () => {
  await start();
  const second = spawnSync(process.execPath, [main], { env, encoding: 'utf8' });
  expect(second.status).toBe(1);
  const [, address = ''] = /data folder .*: (http\S+)\n/.exec(second.stderr) ?? [];
  expect(address).toContain(`${url}/pair#code=`);
  // A different cookie shows that the code was redeemed for a new sign-in.
  expect(await fetchOwnerCookie(address)).not.toBe(ownerCookie);
  // Lines of a stack trace begin like this.
  expect(second.stderr).not.toContain('    at ');
});

test('an engine killed while it restores a backup keeps the old workspace', async () => {
  const { messages } = await openMainThread();
  const backup = '/api/workspace-backup';
  const file = join(import.meta.dirname, 'workspaces', 'backup', 'testing', 'backup-2026-12.tolva');
  const upload = await fetch(`${url}${backup}/upload`, {
    method: 'POST',
    headers: { cookie: ownerCookie },
    body: readFileSync(file),
  });
  const { id } = (await upload.json()) as { id: string };
  await call(`${backup}/preview`, { id, password: 'december roses 2026' });
  const before = await messages();

  // This trigger blocks the restore for ever, at the first message from the backup.
  const db = new Database(join(folder, 'tolva.db'));
  db.exec(`
    CREATE VIEW endless AS WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n)
      SELECT i FROM n;
    CREATE TRIGGER holdOn BEFORE INSERT ON messages BEGIN SELECT COUNT(*) FROM endless; END;
    PRAGMA busy_timeout = 500`);
  // BEGIN IMMEDIATE needs the write lock. It fails after the 500 ms of busy_timeout while the
  // restore holds that lock, and otherwise gives it back at once.
  const isWriting = () => {
    try {
      db.exec('BEGIN IMMEDIATE; ROLLBACK');
      return false;
    } catch {
      return true;
    }
  };
  // Not awaited, since the trigger keeps it from ending; the kill breaks the connection, which
  // yields “cut”.
  const restoring = call(`${backup}/restore`, { id, confirmation: 'RESTORE' }).catch(() => 'cut');
  await expect.poll(isWriting, { interval: 20 }).toBe(true);
  await kill();
  expect(await restoring).toBe('cut');
  // The trigger was committed apart from the restore and outlives the kill. Left in place, it
  // would block the next engine at its first new message.
  db.exec('DROP TRIGGER holdOn; DROP VIEW endless');
  db.close();

  await start();
  expect(await messages()).toEqual(before);
});
