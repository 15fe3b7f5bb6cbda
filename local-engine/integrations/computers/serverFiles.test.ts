/*
 * Checks that a file ends up with either its complete old or its complete new content, both on the
 * local disk and over SFTP. Each test starts from a fresh temporary folder that holds only
 * `run.sh`. The tests compare content, permission bits and folder listings, so a draft that is
 * left behind fails them too. Failures are caused by mocked file system calls, by folder
 * permissions and by switches on the SSH test host.
 */
import {
  chmodSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import files from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { localDisk } from './localDisk';
import { serverDisk } from './serverDisk';
import { readServerFile, withSftp, writeServerFile } from './serverFiles';
import type { Disk } from './sharedFolder';
import { findSshServer } from './sshServers';
import { SshHost } from './testing/sshHost';

/** Makes this file system operation fail from now on. */
function refuse(name: 'link' | 'rename'): void {
  const error = Object.assign(new Error(name), { code: 'EPERM' });
  vi.spyOn(files, name).mockRejectedValue(error);
  // The spy changes only the module object. Modules that import `link` or `rename` by name see it
  // after this sync.
  syncBuiltinESMExports();
}

let folder: string;
let path: string;
const text = (content: string) => new TextEncoder().encode(content);
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-disk-'));
  path = join(folder, 'run.sh');
  writeFileSync(path, 'old');
  // A new file gets no execute bits by default, so 0o754 reveals a replacement that loses the old
  // permissions.
  chmodSync(path, 0o754);
});
afterEach(() => {
  vi.restoreAllMocks();
  // Must follow the restore: synced earlier, the named exports would keep the mocks for the next
  // test.
  syncBuiltinESMExports();
  rmSync(folder, { recursive: true, force: true });
});

// Some disks, for example with exFAT, have no hard links.
test.each([
  ['with hard links', true],
  ['without hard links', false],
])(
  'on a disk %s: replaces a local file, and moves files without overwriting others',
  async (_, hasLinks) => {
    if (!hasLinks) refuse('link');
    const disk = localDisk(folder);
    await disk.replace(path, text('new'));
    expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual(['new', 0o754]);

    await disk.write(join(folder, 'other'), text('other'));
    // With a umask of 0o022, for example, this expects 0o644.
    expect(statSync(join(folder, 'other')).mode & 0o777).toBe(0o666 & ~process.umask());
    await expect(disk.rename(join(folder, 'other'), path)).rejects.toThrow('EEXIST');
    await disk.rename(join(folder, 'other'), join(folder, 'third'));
    expect(readFileSync(path, 'utf8')).toBe('new');
    expect(readFileSync(join(folder, 'third'), 'utf8')).toBe('other');
    expect(readdirSync(folder).sort()).toEqual(['run.sh', 'third']);
  },
);

test('a local file stays unchanged if it cannot be replaced', async () => {
  refuse('rename');
  await expect(localDisk(folder).replace(path, text('new'))).rejects.toThrow('rename');
  expect(readFileSync(path, 'utf8')).toBe('old');
  expect(readdirSync(folder)).toEqual(['run.sh']);
});

test('a file on a server is replaced as a whole, with its permissions, or not at all', async () => {
  const [tolva, host] = await Promise.all([TestEngine.start(), SshHost.start()]);
  const servers = '/api/tolva-vps/servers';
  const { body } = await tolva.call<{ server: { id: string } }>('POST', servers, host.fields);
  const { id } = body.server;
  // The first call only fetches the fingerprint. The second sends it back to trust this host key.
  const { hostKeyFingerprint } = (await tolva.call('POST', `${servers}/${id}/test`, {})).body;
  await tolva.call('POST', `${servers}/${id}/test`, { trustHostKey: true, hostKeyFingerprint });
  const server = findSshServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), id);
  const { signal } = new AbortController();

  const work = async (disk: Disk) => disk.replace(path, text('new'));
  await withSftp(server, signal, (line) => work(serverDisk(line)));
  expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual(['new', 0o754]);
  await writeServerFile(server, { path, content: 'newer' }, signal);
  expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual(['newer', 0o754]);
  // Nothing can be created in the folder now, so the draft fails with a permission error and
  // `writeServerFile()` overwrites the file directly.
  chmodSync(folder, 0o500);
  await writeServerFile(server, { path, content: 'newest' }, signal);
  expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual(['newest', 0o754]);
  // Without this, the disk-full cases below would meet the permission error first, and the folder
  // could not be emptied afterwards.
  chmodSync(folder, 0o700);

  // An error that nobody hears would end the engine.
  host.closingMs = 200;
  expect(await readServerFile(server, path, signal)).toBe('newest');
  // Outlasts the 200 ms set above, so that a late error still falls within this test.
  await wait(300);

  host.isDiskFull = true;
  // The existing file takes the path through `replaceServerFile()`, the new one through
  // `saveAtomically()`. Both write a draft first and have to remove it after the error.
  for (const name of ['run.sh', 'new.txt']) {
    const file = { path: join(folder, name), content: 'much more' };
    await expect(writeServerFile(server, file, signal)).rejects.toThrow('disk may be full');
  }
  expect(readFileSync(path, 'utf8')).toBe('newest');
  expect(readdirSync(folder)).toEqual(['run.sh']);
  await Promise.all([tolva.remove(), host.remove()]);
});
