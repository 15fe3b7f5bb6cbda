/*
 * Starts engines on data folders and settings that they should refuse, and on folders that look
 * odd but are fine. The tests with a refused folder or a busy port compare what is stored before
 * and after the failed start, because an error message alone would not show that something had
 * been written. The tests share one temporary folder variable, which is filled anew before each
 * test and removed after it. An engine that did start is stopped within its test before the folder
 * goes.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database } from './base/database/database';
import { findFreePort } from './base/http/testPort';
import { StartFailure } from './base/startFailure';
import { readSettings } from './settings';
import { TestEngine } from './testEngine';
import { restoreRelease } from './testing/restoreRelease';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-owner-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The default value is evaluated on each call, so it names the folder of the running test and not
 * the empty string from the beginning.
 */
const start = (dataFolder = folder) => TestEngine.start({ dataFolder });

function put(...paths: string[]): void {
  for (const path of paths) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), 'mine');
  }
}

/** Returns all names in the folder with the rights, times and contents of the files. */
const describeFolder = () =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .sort()
    .map((name) => {
      // Rights are compared for folders too, but times only for files: a folder yields false in
      // their place. Something created and removed again within a folder therefore goes unnoticed,
      // while a file that stays, or is written anew, shows up.
      const { mode, mtimeMs } = statSync(join(folder, name));
      const isFile = statSync(join(folder, name)).isFile();
      return [name, mode, isFile && [mtimeMs, readFileSync(join(folder, name), 'base64')]];
    });

// Each row holds the words for the title, a function that fills the folder, and the sentence to
// expect. The first row makes six names at the top level. In sorted order .trash, address and
// archive are named, and files, key and room become "3 more".
test.each<[string, () => void, RegExp]>([
  [
    'a folder of somebody’s own',
    () => put('archive/2023/taxes.pdf', 'files/letter.txt', '.trash/old', 'address', 'room', 'key'),
    /no database of Tolva, but holds other files: \.trash, address, archive and 3 more\./,
  ],
  [
    'a workspace without its database',
    () => {
      restoreRelease('december-2026', folder);
      rmSync(join(folder, 'tolva.db'));
    },
    /other files: files, key.* If it is your workspace, put its file tolva\.db back/,
  ],
  [
    'a workspace whose database is an empty file',
    () => {
      restoreRelease('december-2026', folder);
      truncateSync(join(folder, 'tolva.db'));
    },
    /other files: files, key/,
  ],
])('a start in %s says so, and changes nothing there', async (_, fill, sentence) => {
  fill();
  const before = describeFolder();
  // The rejection becomes a value here. If the start succeeded, the value would be an engine, and
  // the next line would fail.
  const failure = await start().catch((error) => error);
  expect(failure).toBeInstanceOf(StartFailure);
  expect(failure.message).toMatch(sentence);
  expect(describeFolder()).toEqual(before);
});

test('a copy that lacks the latest part of its database does not begin a new workspace', async () => {
  const first = await start();
  // The copy is taken while the first engine still runs. SQLite normally moves the log into the
  // main file when the last connection closes, so a copy made after the stop would lack nothing.
  const copy = join(folder, 'copy');
  // The first changes are only in the write-ahead log.
  for (const name of ['tolva.db', 'key', 'files'])
    cpSync(join(folder, name), join(copy, name), { recursive: true });
  await expect(start(copy)).rejects.toThrow('If it is your workspace');
  await first.stop();
});

test('begins beside what systems put into a folder, and what an interrupted start left there', async () => {
  put('.DS_Store', 'Thumbs.db', 'System Volume Information/a', 'lost+found/a');
  // Opening and closing the database without an engine plays the start that was interrupted: no
  // workspace has been set up in it.
  new Database(join(folder, 'tolva.db')).close();
  const engine = await start();
  expect(engine.engine.isNew).toBe(true);
  expect((await engine.ask('thanks')).text).toContain('You are welcome');
  await engine.stop();
  // The same folder now holds a workspace, so the second start must find it and not begin another.
  const again = await start();
  expect(again.engine.isNew).toBe(false);
  await again.stop();
});

test('a start without a port leaves waiting messages to the next one', async () => {
  let tolva = await start();
  await tolva.send('slow');
  await tolva.send('thanks', { followUp: 'queue' });
  await tolva.stop();

  const port = await findFreePort();
  const other = createServer().listen(port, '127.0.0.1');
  // Opens its own connection and closes it again, so that it can be called between two starts
  // without keeping the database open.
  const state = () => {
    const db = new Database(join(folder, 'tolva.db'));
    const rows = ['turns', 'queue', 'messages'].map((table) => db.all(`SELECT * FROM ${table}`));
    db.close();
    return rows;
  };
  const before = state();
  // The port is taken by the server above, so this start fails only for that reason, and the rows
  // must be the same as before it.
  await expect(TestEngine.start({ dataFolder: folder, port })).rejects.toThrow('EADDRINUSE');
  expect(state()).toEqual(before);
  other.close();
  tolva = await start();
  const texts = (await tolva.waitUntilIdle()).map(({ text }) => text);
  // Cuts the list at the first "thanks". Exactly one answer may follow, so a message that was lost
  // or handled twice makes the lists differ.
  expect(texts.slice(texts.indexOf('thanks'))).toEqual([
    'thanks',
    expect.stringContaining('You are welcome'),
  ]);
  await tolva.stop();
});

test.each([
  [{ PORT: 'abc' }, /^PORT must be a number/],
  [{ TOLVA_VNC: '5900', TOLVA_VNC_PASSWORD_FILE: 'none' }, /"none" cannot be read \(ENOENT\)/],
  [{ TOLVA_VNC: 'a:b:c' }, /^TOLVA_VNC must be host:port/],
  [{ TOLVA_MAIL_SERVER: 'mail' }, /^TOLVA_MAIL_SERVER must look like/],
  [{ TOLVA_CAP_DAILY_USD: 'x' }, /^TOLVA_CAP_DAILY_USD must be/],
])('a wrong setting is explained in one sentence: %o', (env, sentence) => {
  // The matchers need a function that they can call themselves. Each of the two runs it once, so
  // the settings are read twice.
  const read = () => readSettings(env);
  expect(read).toThrow(StartFailure);
  expect(read).toThrow(sentence);
});

test.each([
  ['a file', 'notes.txt', /is a file or lies in one/],
  ['a folder in a file', 'notes.txt/data', /is a file or lies in one/],
])('a data folder that is %s is explained in one sentence', async (_, name, sentence) => {
  put('notes.txt');
  const failure = await start(join(folder, name)).catch((error) => error);
  expect(failure).toBeInstanceOf(StartFailure);
  expect(failure.message).toMatch(sentence);
  // The failed start must not leave a lock in the folder above the path it was given.
  expect(existsSync(join(folder, 'lock'))).toBe(false);
});
