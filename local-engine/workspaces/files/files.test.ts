/*
 * Checks how files are listed and named, with a new engine for each test. One test looks at the
 * query plan, the other at the stored row.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { addFile, listUnsentFiles } from './files';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

test('the files in the folder of a bot are found without reading all messages', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  const { id } = await tolva.mainBot();
  // The spy still runs the query, and records its SQL and values for EXPLAIN.
  const query = vi.spyOn(w.db, 'all');
  listUnsentFiles(w, id);
  const [sql = '', ...values] = query.mock.calls[0] ?? [];
  const plan = w.db.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, ...values);
  // A changed condition could return the same files through a slow scan, so only the plan reveals
  // it.
  expect(plan.map(({ detail }) => detail)).toContainEqual(
    expect.stringContaining('messages USING INDEX messagesWithFiles'),
  );
});

test('a program cannot look like a picture because its name changes its direction', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  // U+202E shows what follows from right to left, so this name looks like "holiday-exe.jpg".
  const file = { name: 'holiday-\u202Egpj.exe', mime: 'application/octet-stream' };
  expect(await addFile(w, { ...file, content: Buffer.from('MZ') })).toMatchObject({
    name: 'holiday-gpj.exe',
  });
});
