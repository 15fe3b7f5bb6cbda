import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { runTablesJob, type TablesContents } from './runTablesJob';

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

test('restoring tables runs nothing that somebody has written behind their definitions', async () => {
  const run = (to: string, sql: string) =>
    runTablesJob({ accountId: 'a', to, steps: [{ do: 'run', sql }] });
  const edited = 'CREATE TABLE a (b); CREATE TABLE c (d);--';
  const original = `CREATE TABLE a (b /*${'-'.repeat(edited.length)}*/)`;
  await run(before, original);
  const bytes = readFileSync(before, 'latin1');
  writeFileSync(before, bytes.replace(original, edited.padEnd(original.length, '-')), 'latin1');
  const restore = { do: 'restore', before, keeps: false } as const;
  const steps = [restore, { do: 'describe' } as const];
  const [restored, contents] = await runTablesJob({ accountId: 'a', to: after, steps });
  expect(restored).toEqual(['a']);
  expect((contents as TablesContents).tables.map(({ name }) => name)).toEqual(['a']);
});

const writeProof = () => `writefile('${proof}', 'x')`;

test.each<[what: string, sql: () => string[]]>([
  [
    'a search table',
    () => [
      'CREATE VIRTUAL TABLE a USING fts4(b, compress=trim, uncompress=sha3_query)',
      `INSERT INTO a VALUES ('SELECT ${writeProof().replaceAll("'", "''")}')`,
    ],
  ],
  [
    'a vector index',
    () => ['CREATE TABLE a (b F32_BLOB(1))', 'CREATE INDEX i ON a (libsql_vector_idx(b))'],
  ],
  ['a condition that writes a file', () => [`CREATE TABLE a (b CHECK (${writeProof()}))`]],
])('tables with %s, which no bot can create, are not opened', async (_, list) => {
  const db = new Driver(before);
  for (const sql of list()) db.prepare(sql).run();
  db.close();
  const restore = { do: 'restore', before, keeps: false } as const;
  for (const job of [
    { from: before, steps: [{ do: 'run', sql: 'SELECT b FROM a' } as const] },
    { to: after, steps: [restore] },
  ])
    await expect(runTablesJob({ accountId: 'a', ...job })).rejects.toThrow('changed elsewhere');
  expect(existsSync(proof)).toBe(false);
});

test.each([
  ["SELECT strfilter('abc', 'a')", 'cannot be used'],
  [`SELECT "replicate" /* */ ('abc', 9)`, 'cannot be used'],
  ["SELECT concat_ws(',', 'a', 'b')", 'cannot be used'],
  ['CREATE VIEW a AS SELECT padl(1, 9)', 'cannot be used'],
  ["SELECT $a('), padl('x', 5)", 'cannot be used'],
  [
    "WITH a (b) AS (VALUES ('padl (x)')) SELECT round(sqrt(sum(length(b)))) FROM a -- it's padl(",
    null,
  ],
  ['CREATE TABLE prices (sum DECIMAL(10, 2), CHECK (sum > 0), UNIQUE (sum))', null],
  ['CREATE TABLE "match" ("libsql_version" TEXT)', null],
])('SQL calls only known functions: %s', async (sql, refusal) => {
  const job = { accountId: 'a', to: after, steps: [{ do: 'run', sql } as const] };
  const answer = await runTablesJob(job).catch((error: Error) => error.message);
  expect(answer).toEqual(refusal ? expect.stringContaining(refusal) : [expect.anything()]);
});

test('a view with a function that is not known any more closes nothing else', async () => {
  const db = new Driver(before);
  for (const sql of [
    'CREATE TABLE people (name, title)',
    "INSERT INTO people VALUES ('Ann', 'Dr.')",
    "CREATE VIEW names AS SELECT concat_ws(' ', title, name) AS name FROM people",
    'CREATE VIEW letters AS SELECT name FROM names',
    'CREATE TABLE tasks (names)',
  ])
    db.prepare(sql).run();
  db.close();
  const run = (sql: string) => {
    const files = { from: before, to: after };
    const steps = [{ do: 'run', sql } as const, { do: 'describe' } as const];
    return runTablesJob({ accountId: 'a', ...files, steps }).catch(({ message }) => message);
  };
  const all = ['people', 'names', 'letters', 'tasks'];
  const listNames = (results: unknown[]) =>
    (results[1] as TablesContents).tables.map(({ name }) => name);
  expect(listNames(await run('SELECT * FROM people'))).toEqual(all);
  expect(await run('SELECT * FROM letters')).toContain('cannot be used');
  expect(listNames(await run('DROP VIEW names'))).toEqual(['people', 'letters', 'tasks']);
});
