import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { listUnsentFiles } from './files';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

test('the files in the folder of a bot are found without reading all messages', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  const { id } = await tolva.mainBot();
  const query = vi.spyOn(w.db, 'all');
  listUnsentFiles(w, id);
  const [sql = '', ...values] = query.mock.calls[0] ?? [];
  const plan = w.db.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, ...values);
  expect(plan.map(({ detail }) => detail)).toContainEqual(
    expect.stringContaining('messages USING INDEX messagesWithFiles'),
  );
});
