/*
 * Tests the storage clean-up against a started `TestEngine` and compares what the database says
 * with what lies in the folders. The usual path adds files for the main bot, advances the engine's
 * clock until they are old enough, and then previews and commits an action with `cleanUp`. Other
 * tests interrupt or damage this path on purpose: they move files behind the engine's back, swap
 * the database or replace packed content. Each test gets its own engine, and those that restart it
 * assign `tolva` again so that the final removal reaches the current one.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newId } from '../../base/ids';
import { deleteBot } from '../../bot/manage/deleteBot';
import { runRoutine } from '../../bot/routineRuns/routineScheduler';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { addFile, findFile } from '../files/files';
import { findRunOfThread } from '../routines/routines';
import { addDeed } from '../threads/deeds';
import { addMessage, listMessages } from '../threads/messages';
import { commitCleanUp, previewCleanUp } from './cleanUp';
import type { CleanUpAction, CleanUpSelection } from './cleanUpCandidates';
import { describeJob } from './storageJobs';

const HOUR = 3600_000;
const DAY = 24 * HOUR;
/**
 * The limit is exclusive: a file of exactly this size is no candidate, which is why `add` makes
 * files one byte larger by default.
 */
const MIN = 100 * 1024;
const all: CleanUpSelection = { minBytesExclusive: MIN, pinnedIds: [] };

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const home = () => workspaceOf(tolva.engine, 'local');
/**
 * The content repeats the name, as in `oneoneone…`, so a test can tell from the bytes which file
 * it has found.
 */
const add = async (name: string, size = MIN + 1, mime = 'image/png') => {
  const { id: botId } = await tolva.mainBot();
  return addFile(home(), { name, mime, content: Buffer.alloc(size, name), botId });
};
const preview = (action: CleanUpAction, selection = all) =>
  previewCleanUp(home(), action, selection);
async function cleanUp(action: CleanUpAction, selection = all) {
  const { previewId } = await preview(action, selection);
  await commitCleanUp(home(), previewId);
  // A commit can return while copies or routine runs are still being moved in the background, so
  // the final state has to be polled.
  await expect.poll(() => describeJob(home(), previewId).state).not.toBe('running');
  return describeJob(home(), previewId);
}
const inFolder = (...names: string[]) => join(tolva.folder, ...names);
const isInUse = ({ id }: { id: string }) =>
  Boolean(findFile(home(), id)) && existsSync(inFolder('files', id));
/**
 * Checks the row and both folders, so a file that was moved only halfway counts neither as in use
 * nor as in the trash.
 */
const isInTrash = ({ id }: { id: string }) =>
  !findFile(home(), id) && existsSync(inFolder('.trash', id)) && !existsSync(inFolder('files', id));

test('moves large old files to the quarantine and restores them unchanged', async () => {
  const [one, pinned, small] = [await add('one'), await add('pinned'), await add('small', MIN)];
  const young = await preview('quarantine');
  expect(young).toMatchObject({ count: 0, bytes: 0, largest: [] });
  // Three files were added, but only two are listed as too young. The small one does not exceed
  // the size limit and is not considered at all.
  expect(young.excluded.map(({ reason }) => reason)).toEqual(Array(2).fill('Less than 7 days old'));
  tolva.engine.clock.advance(8 * DAY);

  const choice = { ...all, pinnedIds: [pinned.id] };
  const shown = await preview('quarantine', choice);
  expect(shown).toMatchObject({ count: 1, bytes: MIN + 1 });
  // A pinned item still appears among the largest ones, marked as pinned, but is left out of the
  // count and the sum above.
  expect(shown.largest.filter((item) => item.pinned).map(({ label }) => label)).toEqual(['pinned']);
  await commitCleanUp(home(), shown.previewId);
  // A repeated commit must neither throw nor move anything again, because the job has already left
  // the `preview` state.
  await commitCleanUp(home(), shown.previewId);
  expect([one, pinned, small].map(isInUse)).toEqual([false, true, true]);
  expect(isInTrash(one)).toBe(true);

  await cleanUp('restore');
  // Equality with the original object shows that the whole row came back, not just the file.
  expect(findFile(home(), one.id)).toEqual(one);
  expect(readFileSync(inFolder('files', one.id)).subarray(0, 6).toString()).toBe('oneone');
});

test('rejects a clean-up whose preview is expired or outdated', async () => {
  const file = await add('one');
  tolva.engine.clock.advance(8 * DAY);
  const refuses = async (previewId: string) => {
    const path = '/api/tolva-storage/cleanup/commit';
    const answer = await tolva.call('POST', path, { previewId });
    expect(answer).toMatchObject({ status: 409, body: { code: 'PREVIEW_STALE' } });
  };
  const outdatedPreview = await preview('quarantine');
  const { id } = await add('two');
  // Makes the second file old without advancing the clock. The preview is still within its
  // lifetime, so only the changed set of items can be the reason for the refusal.
  tolva.engine.db.run('UPDATE files SET createdAt = 0 WHERE id = ?', id);
  await refuses(outdatedPreview.previewId);
  const late = await preview('quarantine');
  // Eleven minutes are one more than a preview lives. The items themselves are unchanged this
  // time.
  tolva.engine.clock.advance(11 * 60_000);
  await refuses(late.previewId);
  await refuses('unknown');
  expect(isInUse(file)).toBe(true);
});

test('after an interrupted clean-up, the database and the folders match again at the next start', async () => {
  const [put, back] = [await add('put'), await add('back')];
  tolva.engine.clock.advance(8 * DAY);
  await cleanUp('quarantine');
  // Simulates two interruptions. The first file has its row in the trash, but was not moved there
  // yet. The second was moved back from the trash, but its row was not.
  for (const { id } of [put, back]) renameSync(inFolder('.trash', id), inFolder('files', id));
  // This file and the archive folder below are named like the engine's own items but have no row,
  // so the next start has to remove them.
  writeFileSync(inFolder('.trash', newId()), 'its row is gone');
  mkdirSync(inFolder('archive', 'local', newId()), { recursive: true });
  // A person has put these there.
  mkdirSync(inFolder('archive', '2023'));
  for (const names of [['.trash'], ['archive', 'local'], ['archive', '2023'], ['backups']])
    writeFileSync(inFolder(...names, 'taxes.pdf'), 'mine');
  tolva = await tolva.restart();
  expect([put, back].map(isInTrash)).toEqual([true, true]);
  // Both real items and the person's document are left, while the file without a row is gone.
  // Cleaning up must not touch names that the engine did not give.
  expect(readdirSync(inFolder('.trash')).sort()).toEqual([put.id, back.id, 'taxes.pdf'].sort());
  expect(readdirSync(inFolder('archive', 'local'))).toEqual(['index.md', 'taxes.pdf']);
  expect(readdirSync(inFolder('archive', '2023'))).toEqual(['taxes.pdf']);
  expect(readdirSync(inFolder('backups'))).toEqual(['taxes.pdf']);
});

test('an older database finds files that were moved to the quarantine later', async () => {
  const file = await add('one');
  tolva.engine.clock.advance(8 * DAY);
  // Writes a consistent snapshot of the database into one file, taken before the file is moved to
  // the quarantine.
  tolva.engine.db.run('VACUUM INTO ?', inFolder('older.db'));
  await cleanUp('quarantine');
  await tolva.stop();
  // The write-ahead log belongs to the newer database. If it stayed beside the older one, SQLite
  // could read pages that do not fit.
  for (const end of ['-wal', '-shm']) rmSync(inFolder(`tolva.db${end}`), { force: true });
  renameSync(inFolder('older.db'), inFolder('tolva.db'));
  tolva = await TestEngine.start({ dataFolder: tolva.folder });
  // The older database still has the file's row and knows nothing of the trash, so the start must
  // have moved the content back.
  expect(isInUse(file)).toBe(true);
});

test('archives one copy of each picture, with an index', async () => {
  // The brackets would end a Markdown link too early, so the name also tests the escaping in the
  // index.
  const picture = await add('a [b].png');
  await add('notes', MIN + 1, 'text/plain');
  expect(await cleanUp('archive')).toMatchObject({ state: 'completed', progress: 1 });
  expect(isInUse(picture)).toBe(true);
  const index = readFileSync(inFolder('archive', 'local', 'index.md'), 'utf8');
  // The link stands in angle brackets and is percent-encoded, so it must be decoded before it can
  // serve as a path.
  const [, link = ''] = /<(.*)>/.exec(index) ?? [];
  expect(index).toContain('[a \\[b\\].png]');
  const copy = readFileSync(inFolder('archive', 'local', decodeURI(link)));
  expect(copy.equals(readFileSync(inFolder('files', picture.id)))).toBe(true);
  // The picture is now protected because it already has a copy. The text file is missing even from
  // the excluded items, as only pictures are considered.
  expect(await preview('archive')).toMatchObject({ count: 0, excluded: [{ protected: true }] });
});

test('a failed copy leaves no file in the archive', async () => {
  await add('there.png');
  const lost = await add('lost.png');
  // The row stays while the content is gone, so copying this file fails.
  renameSync(inFolder('files', lost.id), inFolder('elsewhere'));
  expect(await cleanUp('archive')).toMatchObject({ state: 'failed', errors: [{}] });
  // The copy of the intact file is removed as well. There is no index either, because it is
  // written only after the rows are committed.
  expect(readdirSync(inFolder('archive', 'local'))).toEqual([]);
});

test('deleting files permanently requires a passkey and leaves no trace of them', async () => {
  // The name contains a word that is unlikely to occur elsewhere, so finding it in the raw bytes
  // below would mean a real trace.
  const secret = 'qzxwalrus-report.png';
  const file = await add(secret);
  await cleanUp('archive');
  tolva.engine.clock.advance(8 * DAY);
  await cleanUp('quarantine');
  const { previewId, count } = await preview('purge');
  // One picture counts twice here: as the original in the quarantine and as its copy in the
  // archive.
  expect(count).toBe(2);
  // The passkey is demanded by the route and not by `commitCleanUp`, so the test can continue with
  // a direct call below.
  const refused = await tolva.call('POST', '/api/tolva-storage/cleanup/commit', { previewId });
  expect(refused).toMatchObject({ status: 412, body: { code: 'passkey_needed' } });
  expect(isInTrash(file)).toBe(true);

  await commitCleanUp(home(), previewId);
  await home().eraser.done;
  await expect.poll(() => readdirSync(inFolder('.trash'))).toEqual([]);
  await expect.poll(() => readdirSync(inFolder('archive', 'local'))).toEqual(['index.md']);
  // Reads the raw files instead of querying, because SQLite can keep the content of deleted rows
  // in free pages and in its log.
  const texts = ['tolva.db', 'tolva.db-wal', 'archive/local/index.md'].map((name) =>
    readFileSync(inFolder(name)).includes('qzxwalrus'),
  );
  expect(texts).toEqual([false, false, false]);
  expect(readFileSync(inFolder('archive/local/index.md'), 'utf8')).toContain('Deleted permanently');
});

test('deleting a bot also deletes its files in the quarantine and the archive', async () => {
  await add('one.png');
  await cleanUp('archive');
  tolva.engine.clock.advance(8 * DAY);
  await cleanUp('quarantine');
  await deleteBot(home(), (await tolva.mainBot()).id);
  // The folder is polled because the files may disappear only after `deleteBot` has returned.
  await expect.poll(() => readdirSync(inFolder('.trash'))).toEqual([]);
  expect(await preview('purge')).toMatchObject({ count: 0 });
});

test('moves browser caches to the quarantine, and restores them beside newer ones', async () => {
  const { id } = await tolva.mainBot();
  const cache = inFolder('browsers', id, 'Default', 'Cache');
  const fill = (text: string) => {
    mkdirSync(cache, { recursive: true });
    writeFileSync(join(cache, 'data'), text);
  };
  fill('old');
  writeFileSync(inFolder('browsers', id, 'Default', 'Cookies'), 'sessions');
  const usage = await tolva.call<{ categories: object[] }>('GET', '/api/tolva-storage/usage');
  // The cache holds `old`, 3 bytes, and the cookies hold `sessions`, 8 bytes. The second category
  // must therefore not count the cache again.
  expect(usage.body.categories).toContainEqual({ kind: 'cache', bytes: 3 });
  expect(usage.body.categories).toContainEqual({ kind: 'browsers', bytes: 8 });
  expect(await cleanUp('logs')).toMatchObject({ state: 'completed' });
  expect(readdirSync(join(cache, '..'))).toEqual(['Cookies']);
  // Stands for a browser that has created its cache anew in the meantime. Restoring must then
  // choose a free name, which ends in ` 2`, and leave the new folder alone.
  fill('new');
  await cleanUp('restore');
  expect(readFileSync(join(cache, 'data'), 'utf8')).toBe('new');
  expect(readFileSync(join(`${cache} 2`, 'data'), 'utf8')).toBe('old');
});

test('packs old routine runs and restores them unchanged', async () => {
  const w = home();
  const { id: botId } = await tolva.mainBot();
  const routine = { id: 'hourly', botId, name: 'Look at the mail', prompt: 'Any mail?' };
  const run = async () => {
    const { threadId = '' } = runRoutine(w, routine);
    await expect.poll(() => findRunOfThread(w, threadId)?.status).toBe('completed');
    tolva.engine.clock.advance(HOUR);
    return threadId;
  };
  const threads: string[] = [];
  for (let count = 0; count < 26; count += 1) threads.push(await run());
  const [first = '', continuedThread = ''] = threads;
  addMessage(w, continuedThread, { role: 'user', text: 'Tell me more' });
  // Adds a row to one more table, so that packing and restoring are tested for deeds too.
  addDeed(w, first, listMessages(w, first, 1).messages[0]?.id ?? '');
  expect(await preview('logs')).toMatchObject({ count: 0 });
  tolva.engine.clock.advance(9 * DAY);

  const tables = ['threads', 'messages', 'turns', 'runs', 'deeds'];
  const read = () =>
    tables.map((table) => {
      const rows = tolva.engine.db.all<{ id: string; seq?: number }>(`SELECT * FROM ${table}`);
      const sorted = rows.sort((one, other) => one.id.localeCompare(other.id));
      // `seq` is left out and the rows are sorted by id, because restored rows are inserted again
      // and only their content has to match.
      return sorted.map(({ seq: _, ...row }) => row);
    });
  const before = read();
  const shown = await preview('logs');
  expect(shown).toMatchObject({
    count: 1,
    largest: [{ label: expect.stringMatching(/^Look at the mail · /) }],
  });
  expect(await cleanUp('logs')).toMatchObject({ state: 'completed' });
  // The indexes follow `tables`: 3 is `runs` and 4 is `deeds`. Five of the 26 runs were packed,
  // and the single deed went with them.
  expect([read()[3]?.length, before[4]?.length, read()[4]?.length]).toEqual([21, 1, 0]);
  const left = read()[0]?.map(({ id }) => id);
  // The thread in which the user wrote again has to stay, although it is nearly as old as the
  // first one.
  expect([first, continuedThread].map((id) => left?.includes(id))).toEqual([false, true]);
  // From here on `w` belongs to the earlier engine, so new calls need `home()`. `read` uses the
  // variable `tolva` and follows by itself.
  tolva = await tolva.restart();

  const [packedLogs] = (await preview('restore')).largest;
  expect(packedLogs?.bytes).toBeLessThan(shown.bytes / 2);
  const [name = ''] = readdirSync(inFolder('.trash'));
  const packed = readFileSync(inFolder('.trash', name));
  // Puts other content into the packed file, in a valid format. Restoring has to refuse it and
  // keep the file in the trash.
  const replace = async (parts: unknown) => {
    writeFileSync(inFolder('.trash', name), gzipSync(JSON.stringify(parts)));
    await cleanUp('restore');
    expect(readdirSync(inFolder('.trash'))).toEqual([name]);
  };
  await replace([['runs', []]]);
  // Earlier versions stored no hash of the file.
  tolva.engine.db.run("UPDATE setAside SET record = '{}'");
  // Without a hash, the content itself must be checked: first a table that does not belong to
  // routine runs, then a thread of another account.
  await replace([['memories', [{ accountId: 'local' }]]]);
  await replace([['threads', [{ id: newId(), accountId: 'other' }]]]);
  // The original bytes are accepted even though the row has no hash any more.
  writeFileSync(inFolder('.trash', name), packed);
  expect(await cleanUp('restore')).toMatchObject({ state: 'completed' });
  expect(read()).toEqual(before);
  expect(listMessages(home(), first, 9).messages.map(({ role }) => role)).toEqual(['user', 'bot']);
  expect(readdirSync(inFolder('.trash'))).toEqual([]);
});
