/*
 * Checks how the database behaves when a write cannot succeed at once, and what migrations do to
 * existing rows. Each test gets a new file with one table, `words`. A page limit acts as the full
 * disk and a second connection as the other program; the callback given to `retryUntilStored()`
 * then removes the obstacle, so that a later try can succeed. The migration tests pass their own
 * short lists of steps, except for the one that examines the query plans of the real schema.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Database } from './database';
import { migrate, readSchemaVersion } from './migrate';

const lockTimeouts = { lockMs: 3000, retryMs: 10 };
const longText = 'x'.repeat(50_000);
let folder = '';
let db: Database;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-database-'));
  db = new Database(join(folder, 'a.db'), lockTimeouts);
  db.exec('CREATE TABLE words (text TEXT)');
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true, force: true });
});

const add = (text: string) => db.run('INSERT INTO words VALUES (?)', text);
const count = () => db.all('SELECT text FROM words').length;
/** Allows no further page, as on a full disk. */
const fillDisk = () => db.exec('PRAGMA max_page_count = 1');
const freeDisk = () => db.exec('PRAGMA max_page_count = 100000');

test('a full disk throws its own error, stores no partial transaction and allows a retry', async () => {
  // SQLite does not set this limit below the present size of the file. So `short` still fits into
  // the page that the table has, while `longText` needs new pages and fails.
  fillDisk();
  const undo = vi.fn();
  const addTwo = () =>
    db.transaction(() => {
      db.afterCommit(() => {}, undo);
      add('short');
      add(longText);
    });
  expect(addTwo).toThrow(expect.objectContaining({ code: 'SQLITE_FULL' }));
  // This is checked before the retries below, because each of them registers `undo` again.
  expect(undo).toHaveBeenCalledOnce();
  expect(count()).toBe(0);

  // The disk is still full. The error must not get out of `attempt()`, and the row must not be
  // stored later either: the final count of 2 comes from `addTwo` alone.
  db.attempt(() => add(longText));
  const onBlocked = vi.fn(freeDisk);
  await db.retryUntilStored(addTwo, onBlocked);
  expect(onBlocked).toHaveBeenCalledWith(expect.objectContaining({ code: 'disk_full' }));
  expect(count()).toBe(2);
});

test('only the first call waits for a lock of another program, and a retry stores the data', async () => {
  const other = new Database(join(folder, 'a.db'));
  // This takes the write lock but still lets others read, so `count()` works while `add()` fails.
  other.exec('BEGIN IMMEDIATE');
  const measureWait = () => {
    const start = performance.now();
    expect(() => add('now')).toThrow(expect.objectContaining({ code: 'SQLITE_BUSY' }));
    return performance.now() - start;
  };
  // The border is 2400 ms: the first call has to wait longer than that, and the second one has to
  // give up sooner.
  expect(measureWait()).toBeGreaterThan(lockTimeouts.lockMs * 0.8);
  expect(measureWait()).toBeLessThan(lockTimeouts.lockMs * 0.8);
  expect(count()).toBe(0);
  await db.retryUntilStored(
    () => db.transaction(() => db.run("INSERT INTO words VALUES ('later')")),
    () => other.exec('ROLLBACK'),
  );
  expect(count()).toBe(1);
  other.close();
});

test('a failing afterCommit callback neither undoes the commit nor stops later callbacks', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const later = vi.fn();
  const broken = new Error('broken');
  // The first callback throws only after the commit, so the row must stay, and `later` must still
  // get its turn.
  db.transaction(() => {
    add('a');
    db.afterCommit(() => {
      throw broken;
    });
    db.afterCommit(later);
  });
  expect([count(), later.mock.calls.length]).toEqual([1, 1]);
  expect(log).toHaveBeenCalledWith(broken);
});

const first = `CREATE TABLE bots (id TEXT PRIMARY KEY);
  CREATE TABLE notes (botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE);
  INSERT INTO bots VALUES ('a'), ('b'); INSERT INTO notes VALUES ('a'), ('b');`;
/**
 * With foreign keys in force, `DROP TABLE bots` first deletes its rows, and `ON DELETE CASCADE`
 * would then empty `notes` as well.
 */
const rebuild = (rows: string) => `CREATE TABLE newBots (id TEXT PRIMARY KEY, name TEXT);
  INSERT INTO newBots (id) SELECT id FROM bots ${rows};
  DROP TABLE bots; ALTER TABLE newBots RENAME TO bots;`;

test('a migration that rebuilds a table keeps the rows that refer to it, or changes nothing', () => {
  const beforeRebuild = vi.fn();
  migrate(db, { steps: [first], beforehand: beforeRebuild });
  expect(beforeRebuild).not.toHaveBeenCalled();
  // Bot `b` is not copied, but a note still refers to it.
  const stepsWithLoss = [first, rebuild("WHERE id = 'a'")];
  expect(() => migrate(db, { steps: stepsWithLoss, beforehand: beforeRebuild })).toThrow(
    'delete rows of bots that notes refers to',
  );
  expect(readSchemaVersion(db)).toBe(1);
  expect(beforeRebuild).toHaveBeenCalledOnce();

  // This would fail at `CREATE TABLE newBots` if the try before had left that table behind.
  migrate(db, { steps: [first, rebuild('')] });
  expect(db.all('SELECT botId FROM notes JOIN bots ON id = botId AND name IS NULL')).toHaveLength(
    2,
  );
  // Foreign keys must be in force again after the rebuild.
  expect(() => db.run("INSERT INTO notes VALUES ('nobody')")).toThrow('FOREIGN KEY');
});

test('a migration reads JSON that an earlier version nested too deeply', () => {
  // SQLite's JSON functions accept 1000 levels by default. These 1100 lists in an object exceed
  // that, so a plain `->>` would call the record malformed.
  const deep = `{"name":"Tea","more":${'['.repeat(1100)}${']'.repeat(1100)}}`;
  const steps = [
    `CREATE TABLE things (record TEXT); INSERT INTO things VALUES ('${deep}')`,
    "CREATE TABLE names AS SELECT record ->> '$.name' AS name FROM things",
  ];
  const old = new Database(join(folder, 'old.db'));
  // Only the first step runs here, so the second one later meets a record that is already stored.
  migrate(old, { steps: steps.slice(0, 1) });
  migrate(old, { steps });
  expect(old.all('SELECT * FROM names')).toEqual([{ name: 'Tea' }]);
  old.close();
});

test.each(['accounts', 'bots'])('deleting one of the %s does not read all messages', (table) => {
  migrate(db);
  const plan = db.all<{ detail: string }>(`EXPLAIN QUERY PLAN DELETE FROM ${table} WHERE id = ?`);
  const steps = plan.map(({ detail }) => detail);
  // The plan includes the work for foreign keys. `SEARCH` uses an index, and `SCAN` goes through
  // the whole table. Without this line, a plan that never mentions `turns` would pass the next
  // check.
  expect(steps).toContainEqual(expect.stringMatching(/^SEARCH turns/));
  expect(steps).not.toContainEqual(expect.stringMatching(/^SCAN (messages|turns)/));
});

test('a boolean from outside makes a query fail, and does not end the process', () => {
  // The cast gets the boolean past the type check, which does not exist at run time.
  expect(() => db.first('SELECT ?', true as unknown as number)).toThrow('no booleans');
});
