/*
 * Tests the file routes of computers over HTTP, for a server reached by SSH and for a rented
 * computer whose folder lies inside the engine's own. The setup functions for both return an id
 * for the routes and the real folder path, so one test can run against either and also inspect or
 * prepare the disk directly. Each test has its own engine and SSH host.
 */
import { mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { writeServerFile } from './serverFiles';
import { findSshServer } from './sshServers';
import { SshHost } from './testing/sshHost';

let tolva: TestEngine;
let host: SshHost;
beforeEach(async () => {
  [tolva, host] = await Promise.all([TestEngine.start(), SshHost.start()]);
});
afterEach(() => Promise.all([tolva.remove(), host.remove()]));

interface TestComputer {
  id: string;
  folder: string;
}

async function addServer(): Promise<TestComputer> {
  const path = '/api/tolva-vps/servers';
  const { id } = (await tolva.call<{ server: { id: string } }>('POST', path, host.fields)).body
    .server;
  // The server must be trusted before its files can be requested: the first call returns the
  // fingerprint, and the second confirms it.
  const { hostKeyFingerprint } = (await tolva.call('POST', `${path}/${id}/test`, {})).body;
  await tolva.call('POST', `${path}/${id}/test`, { trustHostKey: true, hostKeyFingerprint });
  return { id, folder: join(host.folder, 'Tolva-Shared') };
}

async function rent(): Promise<TestComputer> {
  const body = { requestId: 'a', planId: 'any' };
  const { tenant } = (
    await tolva.call<{ tenant: { computerId: string } }>('POST', '/api/provisioner/provision', body)
  ).body;
  const place = ['computers', LOOPBACK_ACCOUNT, tenant.computerId, 'Tolva-Shared'];
  return { id: tenant.computerId, folder: join(tolva.folder, ...place) };
}

const getFilesPath = ({ id }: TestComputer, query = '') => `/api/computers/${id}/files${query}`;

/**
 * Here `path` is the folder inside the shared folder, not the path of the file. Only the status is
 * returned, so that refusals can be checked in the same way as successes.
 */
async function upload(place: TestComputer, name: string, content: string, path = '') {
  const body = new FormData();
  body.append('path', path);
  body.append('file', new File([content], name));
  return (await tolva.fetch(getFilesPath(place), { method: 'POST', body })).status;
}

const list = async (place: TestComputer, path = '') => {
  // An empty path stays an empty string, so the root is listed without any query.
  const query = path && `?path=${encodeURIComponent(path)}`;
  const { items } = (
    await tolva.call<{ items: { name: string }[] }>('GET', getFilesPath(place, query))
  ).body;
  // Makes the order independent of the disk. Names compare by character code: `May` comes before
  // Cyrillic names, and `счёт (2).txt` before `счёт.txt`, because a space sorts before a dot.
  return items.sort((a, b) => (a.name < b.name ? -1 : 1));
};

const download = (place: TestComputer, path: string) =>
  tolva.call<string>('GET', getFilesPath(place, `?path=${encodeURIComponent(path)}&download=1`));

test.each([
  ['a server', addServer],
  ['a rented computer', rent],
])(
  'the shared folder of %s keeps uploaded files, and gives no access outside it',
  async (_, addComputer) => {
    const place = await addComputer();
    expect(await list(place)).toEqual([]);
    expect(await upload(place, 'счёт.txt', 'first')).toBe(201);
    expect(await upload(place, 'счёт.txt', 'second')).toBe(201);
    // Works only after an upload, because `mkdirSync()` needs the parent folder, which
    // `addSharedFile()` creates if it is missing.
    mkdirSync(join(place.folder, 'May'));
    // More than the 262,144 bytes that `readServerFile()` accepts: downloads must not have that
    // limit.
    const large = 'x'.repeat(300_000);
    await upload(place, 'large.bin', large, 'May');
    expect(await list(place)).toMatchObject([
      { name: 'May', type: 'dir' },
      { name: 'счёт (2).txt', path: 'счёт (2).txt', type: 'file', size: 6 },
      { name: 'счёт.txt', size: 5 },
    ]);
    expect(await list(place, 'May')).toMatchObject([{ path: 'May/large.bin' }]);
    expect((await download(place, 'счёт.txt')).body).toBe('first');
    expect((await download(place, 'May/large.bin')).body).toBe(large);

    writeFileSync(join(place.folder, '..', 'secret'), 'secret');
    // Link targets count from the folder of the link, so `out` leads to the parent of the shared
    // folder and `note` to the file `secret` there.
    symlinkSync('..', join(place.folder, 'out'));
    symlinkSync('../secret', join(place.folder, 'note'));
    // Paths with `..` or an empty part, as at the start of `/etc/passwd`, fail the name check. The
    // two links pass it but resolve to a place outside. `May` is inside, but is not a file.
    for (const path of [
      '../secret',
      'out/secret',
      'note',
      'May/../../secret',
      '/etc/passwd',
      'May',
    ]) {
      // The path is part of both values so that a failed comparison shows which one it was.
      expect([path, (await download(place, path)).status]).toEqual([
        path,
        expect.toSatisfy(isRefused),
      ]);
    }
    expect(await upload(place, 'new.txt', 'x', 'out')).toBe(404);
    expect(await upload(place, 'a/b', 'x')).toBe(400);
    expect(readdirSync(place.folder).sort()).toEqual(
      ['May', 'note', 'out', 'счёт (2).txt', 'счёт.txt'].sort(),
    );
  },
);

const isRefused = (status: number) => status === 400 || status === 404;

test('the user can download a report that a bot has saved on a server', async () => {
  const place = await addServer();
  const server = findSshServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), place.id);
  // The first round creates the file and the second replaces it, so both ways of writing are
  // covered.
  for (const content of ['draft', 'report']) {
    const file = { path: '~/Tolva-Shared/report.txt', content };
    await writeServerFile(server, file, AbortSignal.timeout(5000));
  }
  expect((await download(place, 'report.txt')).body).toBe('report');
});

test('reports a sleeping or unreachable computer when its files are requested', async () => {
  const server = await addServer();
  // Stopped only now, because `addServer()` has to connect to the host.
  await host.stop();
  expect((await tolva.call('GET', getFilesPath(server))).status).toBe(502);
  expect((await download(server, 'any')).status).toBe(502);
  const rented = await rent();
  await tolva.call('POST', `/api/computers/${rented.id}/sleep`, {});
  expect((await tolva.call('GET', getFilesPath(rented))).status).toBe(503);
});
