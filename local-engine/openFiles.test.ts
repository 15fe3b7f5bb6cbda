/*
 * Runs a whole engine with its data folder on disk to check that leftover files disappear, once
 * for backups and once for a bot's SQL data. On Linux each test runs with a replaced `rm` that
 * fails with EBUSY while this process or a child still has a file open under the path. A database
 * that is deleted before it is closed therefore fails here as it would on Windows.
 */
import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from './context';
import { LOOPBACK_ACCOUNT } from './people/sessions';
import { TestEngine } from './testEngine';
import { runSql } from './workspaces/data/botData';

/** Returns the paths of all files that this process and its child processes have open. */
function listOpenFiles(): string[] {
  // Linux lists child processes per thread, so the lists of all threads are joined. Grandchildren
  // are not included.
  const children = readdirSync('/proc/self/task').flatMap((task) =>
    readFileSync(`/proc/self/task/${task}/children`, 'utf8').split(' ').filter(Boolean),
  );
  return ['self', ...children].flatMap((pid) => {
    const folder = `/proc/${pid}/fd`;
    return readdirSync(folder).flatMap((name) => {
      // A descriptor can close between listing and reading, as the one used for the listing itself
      // does, so it is skipped.
      try {
        return readlinkSync(join(folder, name));
      } catch {
        return [];
      }
    });
  });
}

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
  if (process.platform !== 'linux') return;
  // Like Windows, which refuses to delete a database that is open.
  const { rm } = promises;
  vi.spyOn(promises, 'rm').mockImplementation(async (path, options) => {
    // The added slashes make whole names match: removing `/d/bot` is refused for `/d/bot` and
    // `/d/bot/x`, but not for `/d/bot2`.
    if (listOpenFiles().some((file) => `${file}/`.startsWith(`${path}/`)))
      throw Object.assign(new Error(`EBUSY: ${path}`), { code: 'EBUSY' });
    return rm(path, options);
  });
  // Named imports of built-in modules keep the old function until this call, both here and after
  // the mock is restored.
  syncBuiltinESMExports();
});
afterEach(async () => {
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  await tolva.remove();
});

const listBackupFiles = () => readdirSync(join(tolva.folder, 'backups'));

test('a backup is made and restored, and its unencrypted copies are deleted at once', async () => {
  const password = 'a long enough password';
  const api = '/api/workspace-backup';
  await tolva.send('A walrus sings');
  const texts = (await tolva.waitUntilIdle()).map(({ text }) => text);
  const job = await tolva.call('POST', `${api}/export-jobs/job`, { password });
  const readState = async () => (await tolva.call('GET', `${api}/export-jobs/job`)).body.state;
  await expect.poll(readState).toBe('ready');
  await expect.poll(listBackupFiles).toEqual([job.body.id]);

  const archive = await tolva.fetch(`${api}/download/${job.body.id}`);
  const init = { method: 'POST', body: await archive.arrayBuffer() };
  const { id } = (await (await tolva.fetch(`${api}/upload`, init)).json()) as { id: string };
  await tolva.call('POST', `${api}/preview`, { id, password });
  const restored = await tolva.call('POST', `${api}/restore`, { id, confirmation: 'RESTORE' });
  expect(restored.status).toBe(200);
  expect((await tolva.messages()).map(({ text }) => text)).toEqual(texts);
  // Neither the upload nor the restore may leave a file; only the export itself stays.
  await expect.poll(listBackupFiles).toEqual([job.body.id]);
});

test('a bot sees the mistake in its SQL, and no file of an earlier change remains', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { id } = await tolva.mainBot();
  await runSql(w, id, 'CREATE TABLE plants (name)', 10);
  await runSql(w, id, "INSERT INTO plants VALUES ('rose')", 10);
  // The misspelt table name is intended: the error must repeat it, so that the bot can find its
  // mistake.
  await expect(runSql(w, id, 'INSERT INTO plnts VALUES (1)', 10)).rejects.toThrow('plnts');
  const { rows } = (await runSql(w, id, 'SELECT * FROM plants', 10)) as { rows: unknown };
  expect(rows).toEqual([['rose']]);
  expect(readdirSync(join(tolva.folder, 'files'))).toHaveLength(1);
});
