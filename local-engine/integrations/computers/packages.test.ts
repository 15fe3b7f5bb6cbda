/*
 * Tests the slower operations on computers through the HTTP API: package setup, the Tailscale
 * exit, snapshots, handovers and restarts. Most tests use a simulated computer and move the
 * engine's clock forward instead of waiting. The last one runs against a local SSH host. Several
 * tests repeat a request id to check that a retry does not repeat the work.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';
import { SshHost } from './testing/sshHost';

const DAY = 24 * 3600_000;

let tolva: TestEngine;
/**
 * The computer that `read` and `post` address. The last test points it to its SSH server.
 */
let id: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  // Simulated computers get a snapshot every night at 3 a.m., so the time of the test must be
  // fixed.
  tolva.awayFromMidnight();
  const { body } = await tolva.call<{ tenant: { computerId: string } }>(
    'POST',
    '/api/provisioner/provision',
    { requestId: 'a' },
  );
  id = body.tenant.computerId;
  tolva.engine.clock.advance(5000);
});
afterEach(() => tolva.remove());

const read = async (path: string) => (await tolva.call('GET', `/api/computers/${id}/${path}`)).body;
const post = (path: string, body: object = {}) =>
  tolva.call('POST', `/api/computers/${id}/${path}`, body);

test('installs a setup layer by layer, once for each request', async () => {
  expect(await read('package/status')).toMatchObject({ status: 'none', packageId: null });
  const installRequest = { packageId: 'concierge-watchdog', timezone: 'UTC', requestId: 'one' };
  expect((await post('package/apply', installRequest)).body.status).toBe('applying');
  // A layer takes 500 ms, so 1600 ms complete three of the six layers, which is 50 percent, and
  // the fourth is being applied.
  tolva.engine.clock.advance(1600);
  const { layers, progressPct } = await read('package/status');
  expect(progressPct).toBe(50);
  expect((layers as { status: string }[]).map(({ status }) => status)).toEqual([
    ...['ready', 'ready', 'ready', 'applying', 'pending', 'pending'],
  ]);
  // After 3600 ms in total, all six layers are done. The repeated request must not start the setup
  // again, or the status would be `applying`.
  tolva.engine.clock.advance(2000);
  expect((await post('package/apply', installRequest)).body.status).toBe('ready');

  await tolva.call('POST', '/__control', { do: 'trouble', trouble: 'spending', computerId: id });
  const { routineId } = (await read('package/status')).pausedRoutine as { routineId: string };
  await post(`package/routines/${routineId}/resume`);
  expect(await read('package/status')).toMatchObject({ pausedRoutine: null });
});

test('routes the traffic through the home network after the Tailscale sign-in', async () => {
  const exit = (action: string) => post('network/tailscale-exit', { action });
  expect((await exit('connect')).body).toMatchObject({
    mode: 'server_ip',
    authUrl: expect.stringMatching(/^https:\/\/login\.tailscale\.com\//),
  });
  // The sign-in counts as complete 2000 ms after the first `connect`. Until then, the mode stays
  // `server_ip` and the answer includes the sign-in address.
  tolva.engine.clock.advance(3000);
  expect(await read('package/status')).toMatchObject({ networkMode: 'tailscale_exit' });
  expect((await exit('disconnect')).body).toEqual({ mode: 'server_ip' });
});

interface Snapshot {
  snapshotId: string;
  kind: string;
}
const readSnapshots = async () => (await read('snapshots')).snapshots as Snapshot[];

test('restores a nightly snapshot once, and saves the current state first', async () => {
  expect(await readSnapshots()).toEqual([]);
  // At least ten nights pass, but only seven snapshots are listed: `copy` and six others.
  tolva.engine.clock.advance(10.5 * DAY);
  const [copy, ...others] = await readSnapshots();
  expect(others).toHaveLength(6);
  const restoreRequest = { snapshotId: copy?.snapshotId, requestId: 'one' };

  const session = 'screen/sessions/mine';
  // While someone holds the screen, both the rollback and the restart are refused. The count stays
  // at seven, so a refused rollback saves no snapshot either.
  await post(`${session}/lease`, { requestId: 'b' });
  expect((await post('rollback', restoreRequest)).status).toBe(409);
  expect((await post('reboot-safe', { requestId: 'two' })).status).toBe(409);
  expect(await readSnapshots()).toHaveLength(7);
  await post(`${session}/release`);

  // The refused attempt did not use up its request id. The second call succeeds without another
  // rollback, as the single `pre_rollback` snapshot shows.
  expect((await post('rollback', restoreRequest)).status).toBe(200);
  expect((await post('rollback', restoreRequest)).status).toBe(200);
  expect((await readSnapshots()).filter(({ kind }) => kind === 'pre_rollback')).toHaveLength(1);
  // A request id that was already used does not hide that this snapshot cannot be found.
  expect((await post('rollback', { ...restoreRequest, snapshotId: 'daily-1' })).status).toBe(404);
  const { computers } = (await tolva.call('GET', '/api/computers')).body;
  expect(computers).toMatchObject([{ status: 'booting' }]);
});

test('a bot that waits for its user continues only once', async () => {
  const order = { do: 'trouble', trouble: 'person', computerId: id };
  const ask = async () => (await tolva.call('POST', '/__control', order)).body.handoverId;
  // Returns status and error code together; the code is undefined on success.
  const resume = async (handover: unknown, requestId: string) => {
    const { status, body } = await post(`handover/${handover}/resume`, { requestId });
    return [status, body.code];
  };
  const readMode = async () => {
    const { body } = await tolva.call<{ computers: { screen?: object }[] }>(
      'GET',
      '/api/computers',
    );
    return body.computers[0]?.screen;
  };
  const handover = await ask();
  expect(await readMode()).toEqual({ mode: 'HANDOVER_REQUESTED' });
  expect(await resume(handover, 'one')).toEqual([200, undefined]);
  expect(await readMode()).toBeUndefined();
  // The same request id counts as a retry and succeeds again, whereas a new id finds the handover
  // already over.
  expect(await resume(handover, 'one')).toEqual([200, undefined]);
  expect(await resume(handover, 'two')).toEqual([409, 'HANDOVER_ALREADY_USED']);
  expect(await resume('other', 'three')).toEqual([404, 'handover_not_found']);

  // Taking the screen and releasing it also ends the wait, without a call to `resume`.
  await ask();
  await post('screen/sessions/mine/lease', { requestId: 'a' });
  await post('screen/sessions/mine/release');
  expect(await readMode()).toBeUndefined();

  // Nothing has ended this handover, so after two days the 24-hour limit applies. If it were over,
  // the answer would be 409.
  const late = await ask();
  tolva.engine.clock.advance(2 * DAY);
  expect(await resume(late, 'four')).toEqual([403, 'handover_expired']);
});

test('restarts a real server only if its user may, and offers no unsupported features', async () => {
  const host = await SshHost.start();
  const path = '/api/tolva-vps/servers';
  const added = await tolva.call<{ server: { id: string } }>('POST', path, host.fields);
  id = added.body.server.id;
  // The first test of the server returns its fingerprint, and the second sends it back to trust
  // that key.
  const { hostKeyFingerprint } = (await tolva.call('POST', `${path}/${id}/test`, {})).body;
  await tolva.call('POST', `${path}/${id}/test`, { trustHostKey: true, hostKeyFingerprint });

  // `restartServer` reports a non-zero exit code of the command as 403.
  host.replaceProgram('reboot', 'exit 1');
  const refused = await post('reboot-safe', { requestId: 'one' });
  expect(refused).toMatchObject({ status: 403, body: { code: 'restart_not_allowed' } });
  // The same request id works now, because `restartedBy` is saved only after a successful restart.
  host.replaceProgram('reboot', 'touch restarted');
  expect((await post('reboot-safe', { requestId: 'one' })).status).toBe(200);
  expect(existsSync(join(host.folder, 'restarted'))).toBe(true);
  const { computers } = (await tolva.call<{ computers: object[] }>('GET', '/api/computers')).body;
  // The first entry is the simulated computer from `beforeEach`. The server stays offline here
  // because the first check whether it is back comes 30 seconds after the restart.
  expect(computers[1]).toMatchObject({ status: 'offline', capabilities: { managed: false } });
  expect((await post('network/tailscale-exit', { action: 'connect' })).status).toBe(422);
  expect(await readSnapshots()).toEqual([]);
  await host.remove();
});
