/*
 * Starts an engine in each test and drives it through the switches under `/api/outside`, with a
 * loopback address as the home network and fake command-line programs in a temporary folder. That
 * folder is put on the PATH before a test calls `start`, so the programs the engine launches are
 * the fakes. `start` keeps the engine in the shared `tolva`, which the helpers and the cleanup
 * use. Restart tests stop it and start another on the same data folder, so the switches must come
 * back from storage.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findFreePort } from '../../base/http/testPort';
import type { Settings } from '../../settings';
import { TestEngine } from '../../testEngine';
import { LAPTOP, PHONE, simulateTailscale, TAILNET_NAME } from './testing/simulateTailscale';

const HOME = '127.0.0.2';
let tolva: TestEngine;
let programs: string;
const start = async (changes: Partial<Settings> = {}) => {
  tolva = await TestEngine.start({ homeAddresses: [HOME], ...changes });
};
const turn = (name: string, on: boolean) => tolva.call('PUT', `/api/outside/${name}`, { on });

beforeEach(() => {
  programs = mkdtempSync(join(tmpdir(), 'tolva-programs-'));
  // The folder comes first so that a fake wins over an installed program of the same name. The
  // rest stays, because the fakes need `sh` and the certificate needs `openssl`.
  vi.stubEnv('PATH', [programs, process.env.PATH].join(delimiter));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await tolva.remove();
  rmSync(programs, { recursive: true, force: true });
});

/** Sends a request from the home network. Returns the status, or 0 if there is no response. */
const requestFromHomeNetwork = (
  path: string,
  headers: Record<string, string> = {},
): Promise<number> =>
  new Promise((resolve) => {
    // Without an agent each call opens a new connection, so the result shows whether the address
    // is listening now.
    const place = { host: HOME, port: tolva.port, path, headers, agent: false };
    const call = request(place, (answer) => {
      answer.resume();
      resolve(answer.statusCode ?? 0);
    });
    call.once('error', () => resolve(0));
    call.end();
  });

test('is reachable from the home network only while switched on, and requires a sign-in there', async () => {
  await start();
  expect(await requestFromHomeNetwork('/api/auth/session')).toBe(0);
  const { body } = await turn('wifi', true);
  const origin = `http://${HOME}:${tolva.port}`;
  expect(body).toMatchObject({ routes: { wifi: { on: true, origin } } });
  const offer = await tolva.call('POST', '/api/auth/pairing', {});
  expect(offer.body.url).toBe(`${origin}/pair#code=${offer.body.code}`);
  expect(await requestFromHomeNetwork('/api/auth/session')).toBe(200);
  // Shared links are opened on other computers, so they must not lead to `localhost`.
  const { body: shared } = await tolva.call('POST', '/api/collab/chats/share', {});
  expect(new URL(String(shared.inviteUrl)).origin).toBe(origin);
  // A forged `Host` header gives no owner rights.
  expect(await requestFromHomeNetwork('/api/bots', { host: `127.0.0.1:${tolva.port}` })).toBe(401);
  expect(await requestFromHomeNetwork('/api/bots', { host: 'evil.test' })).toBe(403);

  await tolva.stop();
  await start({ dataFolder: tolva.folder });
  // The engine applies stored switches without waiting for them at startup, so the listener may
  // open a little later.
  await vi.waitFor(async () => expect(await requestFromHomeNetwork('/api/auth/session')).toBe(200));
  await turn('wifi', false);
  expect(await requestFromHomeNetwork('/api/auth/session')).toBe(0);
});

test('reports why access by home network or Tailscale cannot be switched on', async () => {
  // Leaves only the empty folder, so looking up `tailscale` on the PATH ends with ENOENT.
  vi.stubEnv('PATH', programs);
  await start({ homeAddresses: [] });
  const refused = (code: string) => ({ status: 409, body: { code } });
  expect(await turn('wifi', true)).toMatchObject(refused('no_home_network'));
  expect(await turn('tailscale', true)).toMatchObject(refused('not-installed'));
  // A refused switch gets its old value back, so both read as off.
  const { body } = await tolva.call('GET', '/api/outside');
  expect(body).toMatchObject({
    routes: { wifi: { on: false, origin: null }, tailscale: { on: false } },
  });
});

test('a pairing link contains an address that other devices can reach', async () => {
  // `publicAddress` drops the `localhost` name, and the remaining IP address gets `http` and keeps
  // port 8080.
  await start({ hosts: ['friend.localhost', '192.168.1.5:8080'] });
  const { body } = await tolva.call('POST', '/api/auth/pairing', {});
  expect(body.url).toContain('http://192.168.1.5:8080/pair#code=');
});

test('QR sign-in on a localhost name sends phones to the home network address', async () => {
  await start({ hosts: ['friend.localhost'] });
  await turn('wifi', true);
  const asked = await new Promise<string>((resolve, reject) => {
    const place = { port: tolva.port, path: '/api/cloud-auth/qr/start', method: 'POST' };
    const headers = { host: `friend.localhost:${tolva.port}`, 'x-tolva-csrf': '1' };
    const call = request({ host: '127.0.0.1', ...place, headers }, async (answer) => {
      let text = '';
      for await (const piece of answer) text += piece;
      resolve(text);
    });
    call.once('error', reject);
    call.end('{}');
  });
  expect(JSON.parse(asked).origin).toBe(`http://${HOME}:${tolva.port}`);
});

test('share links use the public address, pairing links the home network address', async () => {
  await start({ hosts: ['tolva.example.org'] });
  // Now a configured and a home address both exist, so the links show which one each kind prefers.
  await turn('wifi', true);
  const { body: shared } = await tolva.call('POST', '/api/collab/chats/share', {});
  expect(new URL(String(shared.inviteUrl)).origin).toBe('https://tolva.example.org');
  const { body: offer } = await tolva.call('POST', '/api/auth/pairing', {});
  expect(new URL(String(offer.url)).origin).toBe(`http://${HOME}:${tolva.port}`);
});

test('Tailscale access returns a checked address or the setup problem', async () => {
  const play = simulateTailscale(programs);
  const tailnetPort = await findFreePort();
  await start({ tailnetPort });
  const check = async () => (await tolva.call('POST', '/api/outside/check')).body;
  // Each object replaces top-level keys of the running status. `Stopped` has no entry in the
  // problem table and so becomes `not-running`, while `denied` makes the fake exit with an error
  // whose text is matched.
  const cases: [object, string][] = [
    [{ BackendState: 'Stopped' }, 'not-running'],
    [{ BackendState: 'NeedsLogin' }, 'signed-out'],
    [{ BackendState: 'NeedsMachineAuth' }, 'needs-approval'],
    [{ CurrentTailnet: { MagicDNSEnabled: false } }, 'magicdns'],
    [{ denied: 'Access denied: status' }, 'needs-permission'],
  ];
  // Serving starts here with the running status. The problems below then stop it without an error,
  // so the switch stays on and the origin becomes null.
  await turn('tailscale', true);
  for (const [state, tailscaleProblem] of cases) {
    play(state);
    const tailnetShare = { on: true, https: false, origin: null };
    expect(await check()).toMatchObject({ tailscaleProblem, tailnetShare });
  }

  // Restores the running status, so the next check serves again. `https` turns true only once a
  // request through the fake program has returned 200.
  play();
  const origin = `https://${TAILNET_NAME}:${tailnetPort}`;
  const ready = { tailscaleProblem: null, tailnetShare: { on: true, https: true, origin } };
  expect(await check()).toMatchObject(ready);
  const { remoteAccess } = tolva.engine;
  const readTailnetAccess = () =>
    Promise.all([PHONE, LAPTOP].map((one) => remoteAccess.canEnterTailnet(one)));
  // The fake status lists the first address with `iOS` and the second with `macOS`, so only the
  // first counts as a phone.
  expect(await readTailnetAccess()).toEqual([true, false]);
  await turn('computers', true);
  expect(await readTailnetAccess()).toEqual([true, true]);

  const { body } = await turn('tailscale', false);
  expect(body).toMatchObject({ tailnetShare: { on: false, https: false, origin: null } });
});

test('keeps the computer awake while the switch is on and the engine runs', async () => {
  const mark = join(programs, 'awake');
  // Skips the leading options, then runs the remaining command, which lasts until its input ends.
  // The mark file therefore exists just as long as the engine holds the program.
  const script = `#!/bin/sh
    while case "$1" in -*) true;; *) false;; esac; do shift; done
    touch "${mark}"; "$@"; rm "${mark}"`;
  for (const name of ['systemd-inhibit', 'caffeinate']) {
    writeFileSync(join(programs, name), script, { mode: 0o755 });
  }
  await start();
  // Switching off does not wait for the program to end, so the mark may vanish after the response.
  const isAwake = (expected: boolean) => vi.waitFor(() => expect(existsSync(mark)).toBe(expected));
  expect((await turn('keepAwake', true)).body).toMatchObject({ keepAwake: true });
  await isAwake(true);
  expect((await turn('keepAwake', false)).body).toMatchObject({ keepAwake: false });
  await isAwake(false);
  await turn('keepAwake', true);
  // Stopping the engine must end the program too, although the stored switch stays on for the
  // restart below.
  await tolva.stop();
  await isAwake(false);
  await start({ dataFolder: tolva.folder });
  await isAwake(true);
});
