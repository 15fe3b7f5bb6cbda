import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runTablesJob } from './runTablesJob';

test('restoring tables runs nothing that somebody has written behind their definitions', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-tables-'));
  const [before, after, proof] = ['before', 'after', 'proof'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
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
  rmSync(folder, { recursive: true });
});
