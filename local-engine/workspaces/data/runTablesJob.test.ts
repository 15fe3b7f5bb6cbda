/*
 * Runs table jobs in a temporary folder that is made anew for each test, and checks their results,
 * their errors or the files they leave. Where a test needs earlier tables, it puts them at
 * `before`, and the job under test writes to `after`. `run` turns plain SQL texts into steps, so
 * they can be mixed with steps of other kinds.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { tablesPath } from '../../testReader';
import { runTablesJob, type Step } from './runTablesJob';

const Driver = createRequire(import.meta.url)('libsql');

let folder: string;
let before: string;
let after: string;
let proof: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-tables-'));
  before = join(folder, 'before');
  after = join(folder, 'after');
  proof = join(folder, 'proof');
});
afterEach(() => rmSync(folder, { recursive: true }));

const run = (files: { from?: string; to?: string }, ...steps: (Step | string)[]) =>
  runTablesJob(tablesPath, {
    accountId: 'a',
    ...files,
    steps: steps.map((step) => (typeof step === 'string' ? { do: 'run', sql: step } : step)),
  });

test('restoring tables runs nothing that somebody has written behind their definitions', async () => {
  const edited = 'CREATE TABLE a (b); CREATE TABLE c (d);--';
  // The comment pads this definition to 64 characters, more than the 41 of `edited`, so the edited
  // text can be filled up to exactly the same length. A different length would shift the bytes
  // after it and break the file for another reason.
  const original = `CREATE TABLE a (b /*${'-'.repeat(edited.length)}*/)`;
  await run({ to: before }, original);
  // In latin1 each byte is one character, so the binary file survives being read, edited and
  // written back.
  const bytes = readFileSync(before, 'latin1');
  writeFileSync(before, bytes.replace(original, edited.padEnd(original.length, '-')), 'latin1');
  const restore = { do: 'restore', before, keeps: false } as const;
  await expect(run({ to: after }, restore)).rejects.toThrow('malformed');
});

test.each<[what: string, list: () => string[], sql: string]>([
  ['a function', () => ['CREATE TABLE a (b)'], `SELECT writefile('PROOF', 'x')`],
  ['a copy', () => ['CREATE TABLE a (b)'], `VACUUM INTO 'PROOF'`],
  ['another database', () => ['CREATE TABLE a (b)'], `ATTACH 'PROOF' AS c`],
  [
    'a condition',
    () => [`CREATE TABLE a (b CHECK (writefile('PROOF', b)))`],
    `INSERT INTO a VALUES (1)`,
  ],
  ['a view', () => [`CREATE VIEW a AS SELECT writefile('PROOF', 'x') AS b`], 'SELECT b FROM a'],
])('the tables of others write no file by %s', async (_, list, sql) => {
  // The list of cases is built before `beforeEach` has set `proof`, so the path can only be filled
  // in here.
  const fill = (text: string) => text.replace('PROOF', proof);
  const db = new Driver(before);
  for (const one of list()) db.prepare(fill(one)).run();
  db.close();
  await expect(run({ from: before, to: after }, fill(sql))).rejects.toThrow();
  expect(existsSync(proof)).toBe(false);
});

test('a query with more columns than SQLite once could count stays in its own memory', async () => {
  const list = (length: number, write: (index: number) => string) =>
    Array.from({ length }, (_, index) => write(index));
  const columns = list(1900, (index) => `c${index}`);
  const sums = list(
    4,
    (part) => `${columns.slice(part * 475, part * 475 + 475).join('+')} AS s${part}`,
  );
  // `part >> 2` picks the table and `part % 4` its sum, so part 5 reads `t1.s1`. With 475 columns
  // in each sum, the 72 parts refer to 34,200 columns.
  const parts = list(18 * 4, (part) => `sum(t${part >> 2}.s${part % 4})`);
  const tables = list(18, (index) => `sums t${index}`);
  const steps = [
    `CREATE TABLE wide (${columns})`,
    'INSERT INTO wide (c0) VALUES (1)',
    `CREATE VIEW sums AS SELECT c0 AS k, ${sums} FROM wide`,
    `SELECT count(*), ${parts} FROM ${tables} GROUP BY t0.k`,
  ];
  await expect(run({ to: after }, ...steps)).rejects.toThrow('aggregate terms');
});

test('values and columns arrive as they are', async () => {
  // The first number is 2^53 + 1, which a JavaScript number cannot hold, so it arrives as text.
  // Rows are arrays because an object would merge the two columns named `n` and move `2` to the
  // front.
  const sql = `SELECT 9007199254740993 AS n, 'a' || char(0) || 'ё' AS n, 1.5 AS "2", x'0102', NULL,
    'Tea' REGEXP '^T', NULL REGEXP 'null'`;
  const [result] = await run({}, sql);
  expect(result).toMatchObject({
    columns: [{ name: 'n' }, { name: 'n' }, { name: '2' }, {}, {}, {}, {}],
    rows: [['9007199254740993', 'a\0ё', 1.5, '(2 bytes)', null, 1, null]],
  });
});
