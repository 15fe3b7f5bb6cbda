import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterEach, beforeAll, expect, test } from 'vitest';
import type { MessageRecord } from './wire';

const root = join(import.meta.dirname, '..');
const bundle = join(root, 'node_modules', '.cache', 'tolva-engine-test');
const folder = mkdtempSync(join(tmpdir(), 'tolva-killed-'));
let url = '';
let child: ChildProcess;

beforeAll(async () => {
  const configFile = join(root, 'vite.engine.config.ts');
  await build({ root, configFile, logLevel: 'error', build: { outDir: bundle } });
}, 60_000);
afterEach(async () => {
  await kill();
  rmSync(folder, { recursive: true, force: true });
});

async function start(): Promise<void> {
  const env = { ...process.env, PORT: '0', TOLVA_DATA: folder, TOLVA_TEST: '1' };
  child = spawn(process.execPath, [join(bundle, 'main.js')], { env, stdio: ['ignore', 'pipe', 2] });
  const greeting = await new Promise((resolve) => child.stdout?.once('data', resolve));
  url = /http:\S+/.exec(String(greeting))?.[0] ?? '';
}

/** Ends the process as a power cut would. */
async function kill(): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const ended = new Promise((resolve) => child.once('exit', resolve));
  child.kill('SIGKILL');
  await ended;
}

async function call<Body>(path: string, body?: object): Promise<Body> {
  const answer = await fetch(url + path, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  });
  return (await answer.json()) as Body;
}

test('a killed engine has lost nothing that it confirmed', async () => {
  await start();
  type Bots = { bots: { id: string; threadId: string; busy: boolean }[] };
  const bot = (await call<Bots>('/api/bots')).bots[0];
  const threadId = bot?.threadId;
  const send = (text: string, followUp?: 'queue') =>
    call(`/api/bots/${bot?.id}/messages`, { text, threadId, sendId: `id of ${text}`, followUp });
  const messages = async () =>
    (await call<{ messages: MessageRecord[] }>(`/api/threads/${threadId}/messages`)).messages;
  const count = (all: MessageRecord[], text: string) =>
    all.filter((message) => message.text === text && message.role === 'user').length;

  await send('slow');
  await send('thanks', 'queue');
  await new Promise((resolve) => setTimeout(resolve, 2500));
  await kill();
  await start();

  await send('slow');
  await send('thanks', 'queue');
  let all = await messages();
  while (!all.at(-1)?.text.includes('You are welcome')) all = await messages();
  expect([count(all, 'slow'), count(all, 'thanks')]).toEqual([1, 1]);
  const [partial, notice] = all.slice(all.findIndex(({ text }) => text === 'slow') + 1);
  expect(partial?.text).toMatch(/^Good things take a moment/);
  expect(notice).toMatchObject({ turnTerminal: true, turnId: partial?.turnId });
  expect(notice?.text).toContain('broke off');
}, 30_000);
