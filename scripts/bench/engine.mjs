/*
 * Runs the built engine as a child process and returns an object that talks to it over HTTP as the
 * owner. The child reports its address in a process message, and the cookie fetched from there
 * goes with each later call. Callers finish with `stop`.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fetchOwnerCookie } from '../ownerCookie.mjs';
import { root } from '../setup.mjs';

/** Starts an engine with its own port and data folder. `settings` are environment variables. */
export async function startEngine(settings = {}) {
  const data = mkdtempSync(join(tmpdir(), 'tolva-bench-'));
  const child = spawn(process.execPath, [join(root, 'dist', 'engine', 'main.js')], {
    env: { ...process.env, PORT: '0', TOLVA_DATA: data, TOLVA_TEST: '1', ...settings },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const failure = once(child, 'exit').then(() => {
    throw new Error('The engine exited during its start.');
  });
  // Stops waiting if the child exits before it reports. The race also handles the later rejection
  // of `failure`, when `stop` ends the child.
  const [{ address }] = await Promise.race([once(child, 'message'), failure]);
  const ownerCookie = await fetchOwnerCookie(address);
  const url = `http://127.0.0.1:${new URL(address).port}`;

  async function call(path, body) {
    const answer = await fetch(url + path, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json', cookie: ownerCookie },
      body: body && JSON.stringify(body),
    });
    if (!answer.ok) throw new Error(`${path}: ${answer.status} ${await answer.text()}`);
    return answer.json();
  }

  return {
    url,
    data,
    ownerCookie,
    control: (command) => call('/__control', command),
    async findBot(name) {
      const { bots } = await call('/api/bots?messages=1');
      return bots.find((bot) => bot.name === name);
    },
    async stop() {
      // Listens before the kill so that the exit is not missed, and deletes the folder once the
      // process no longer uses it.
      const ended = new Promise((resolve) => child.once('exit', resolve));
      child.kill();
      await ended;
      rmSync(data, { recursive: true, force: true });
    },
  };
}
