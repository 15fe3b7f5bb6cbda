import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { runTablesJob } from './runTablesJob';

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
  const edited = `CREATE TABLE a (b); SELECT writefile('${proof}', 'x');--`;
  const original = `CREATE TABLE a (b /*${'-'.repeat(edited.length)}*/)`;
  await run(before, original);
  const bytes = readFileSync(before, 'latin1');
  writeFileSync(before, bytes.replace(original, edited.padEnd(original.length, '-')), 'latin1');
  const steps = [{ do: 'restore', before, keeps: false } as const];
  expect(await runTablesJob({ accountId: 'a', to: after, steps })).toEqual([['a']]);
  expect(existsSync(proof)).toBe(false);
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
