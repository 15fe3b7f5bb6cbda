import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { asyncBufferFromFile, parquetReadObjects } from 'hyparquet';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { attachFileTool } from '../bot/tools/folderFiles';
import type { Turn } from '../bot/turn/turn';
import { type Workspace, workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestEngine } from '../testEngine';
import { tablesPath } from '../testReader';
import { runSql, saveMarkdownAsTable, saveResult } from '../workspaces/data/botData';
import { runTablesJob } from '../workspaces/data/runTablesJob';
import { addFile, listUnsentFiles, storageLimit, usedBytes } from '../workspaces/files/files';

let tolva: TestEngine;
let w: Workspace;
let botId: string;
beforeAll(async () => {
  tolva = await TestEngine.start();
  w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  botId = (await tolva.mainBot()).id;
  const rows = Array.from({ length: 120 }, (_, index) => `| ${index + 1} | day ${index + 1} | |`);
  const markdown = ['| n | day | note |', '| --- | --- | --- |', ...rows].join('\n');
  await saveMarkdownAsTable(w, botId, { name: 'sales', markdown });
});
afterAll(() => tolva.remove());

const call = (path: string, body?: object) =>
  tolva.call(body ? 'POST' : 'GET', `/api/bots/${botId}/data${path}`, body);

test('lists tables and saved results, and returns their rows page by page', async () => {
  await saveResult(w, botId, 'Last days', 'SELECT day, n * 1.5 AS x FROM sales WHERE n > 117;');
  await saveResult(w, botId, 'Last days', 'SELECT day FROM sales WHERE n > 118');
  const { body } = await call('');
  expect(body).toMatchObject({
    tables: [{ name: 'sales', rows: 120, columns: 3 }],
    sheet: { cards: [{ id: 'c_2', title: 'Last days', rowCount: 2, status: 'ready' }] },
  });
  expect((await call('/page', { table: 'sales', offset: 118, limit: 50 })).body).toEqual({
    columns: [
      { name: 'n', type: 'INTEGER' },
      { name: 'day', type: 'TEXT' },
      { name: 'note', type: 'INTEGER' },
    ],
    rows: [
      [119, 'day 119', null],
      [120, 'day 120', null],
    ],
    rowCount: 120,
    offset: 118,
  });
  expect((await call('/page', { cardId: 'c_2' })).body).toMatchObject({ rowCount: 2 });
  expect((await call('/page', { cardId: 'c_1' })).status).toBe(404);
  expect((await call('/page', { table: 'tolva_cards' })).status).toBe(404);
});

test('exports a table as a valid Parquet file to the folder of the bot', async () => {
  await runSql(
    w,
    botId,
    'CREATE TABLE "a/b" AS SELECT 9007199254740993 AS big, 0.5 AS half, NULL AS no',
    1,
  );
  for (const _ of [1, 2]) {
    const { body } = await call('/export', { table: 'a/b', format: 'parquet' });
    expect(body).toMatchObject({ path: 'exports/a_b.parquet', rowCount: 1 });
  }
  const files = listUnsentFiles(w, botId);
  expect(files.map(({ name }) => name)).toEqual(['a_b.parquet']);
  const file = await asyncBufferFromFile(w.files.pathOf(files[0]?.id ?? ''));
  expect(await parquetReadObjects({ file })).toEqual([
    { big: 9007199254740993n, half: 0.5, no: null },
  ]);
  for (const path of [`/api/bots/${botId}/library`, '/api/tolva-library/all']) {
    const { body } = await tolva.call('GET', path);
    expect(body.folderFiles).toMatchObject([{ path: 'exports/a_b.parquet', botId }]);
  }

  const attach = (name?: string) => attachFileTool.run?.({ w, botId } as Turn, { name });
  expect(attach()).toBe('In your folder: a_b.parquet.');
  expect(() => attach('b.parquet')).toThrow('only: a_b.parquet');
  expect(attach('exports/a_b.parquet')).toMatchObject({ attachments: [{ name: 'a_b.parquet' }] });

  const answer = await tolva.ask('please send me the file a_b.parquet');
  expect(answer.attachments).toMatchObject([{ name: 'a_b.parquet', kind: 'file' }]);
  const sent = await tolva.call('GET', `/api/bots/${botId}/library`);
  expect(sent.body).toMatchObject({ files: [{ messageId: answer.id }], folderFiles: [] });
});

test('an export replaces only an earlier one of the same table', async () => {
  const names = () =>
    listUnsentFiles(w, botId)
      .map(({ name }) => name)
      .toSorted();
  const content = new TextEncoder().encode('downloaded');
  const download = { name: 'Plan_B.parquet', mime: 'application/octet-stream', content, botId };
  const { id } = await addFile(w, download);
  for (const name of ['Plan B', 'Plan/B'])
    await runSql(w, botId, `CREATE TABLE "${name}" AS SELECT 1 AS n`, 1);
  const exportTable = async (target: object) =>
    (await call('/export', { ...target, format: 'parquet' })).body.path;
  for (const _ of [1, 2]) {
    await saveResult(w, botId, 'Plan B', 'SELECT 1 AS n');
    const { cards } = (await call('')).body.sheet as { cards: { id: string; title: string }[] };
    const cardId = cards.find(({ title }) => title === 'Plan B')?.id;
    expect(await exportTable({ table: 'Plan B' })).toBe('exports/Plan_B (2).parquet');
    expect(await exportTable({ table: 'Plan/B' })).toBe('exports/Plan_B (3).parquet');
    expect(await exportTable({ cardId })).toBe('exports/Plan_B (4).parquet');
  }
  expect(names()).toEqual(
    [2, 3, 4].map((copy) => `Plan_B (${copy}).parquet`).concat(download.name),
  );
  expect(readFileSync(w.files.pathOf(id), 'utf8')).toBe('downloaded');
});

test('keeps all concurrent changes to a table, and nothing of a failed one', async () => {
  await runSql(w, botId, 'CREATE TABLE marks (n)', 1);
  const add = (n: number) => runSql(w, botId, `INSERT INTO marks VALUES (${n})`, 1);
  const wrong = saveMarkdownAsTable(w, botId, { name: 'marks', markdown: '| x |\n| - |\n| 1 |' });
  await Promise.all([add(1), add(2), expect(wrong).rejects.toThrow('already exists'), add(3)]);
  expect(await runSql(w, botId, 'SELECT SUM(n) FROM marks', 1)).toMatchObject({ rows: [[6]] });
});

test('stops a query that takes too long', async () => {
  const sql =
    'WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n) SELECT COUNT(*) FROM n';
  await expect(
    runTablesJob(tablesPath, { accountId: 'local', steps: [{ do: 'run', sql }], time: 300 }),
  ).rejects.toThrow('too long');
});

test('aborts a statement that exceeds the storage limit and leaves the data unchanged', async () => {
  const before = readdirSync(dirname(w.files.pathOf('any'))).length;
  const most = 5_000_000;
  const taken = storageLimit(w) - usedBytes(w) - most;
  w.db.run(
    `INSERT INTO files (id, accountId, path, name, mime, bytes, createdAt)
      VALUES ('large', ?, 'files/large/film', 'film', 'video/mp4', ?, 1)`,
    w.accountId,
    taken,
  );
  const sizes: number[] = [];
  const path = vi.spyOn(w.files, 'pathOf');
  const sizeTimer = setInterval(() => {
    const made = path.mock.results.at(-1)?.value;
    if (existsSync(made)) sizes.push(statSync(made).size);
  }, 5);
  const sql = `CREATE TABLE large AS WITH RECURSIVE n (i) AS
    (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 200000) SELECT i, hex(randomblob(500)) FROM n`;
  await expect(runSql(w, botId, sql, 1)).rejects.toThrow('no room');
  clearInterval(sizeTimer);
  vi.restoreAllMocks();
  w.db.run("DELETE FROM files WHERE id = 'large'");
  expect(Math.max(...sizes)).toBeLessThanOrEqual(most);
  expect(readdirSync(dirname(w.files.pathOf('any')))).toHaveLength(before);
  expect(await runSql(w, botId, 'SELECT COUNT(*) FROM sales', 1)).toMatchObject({ rows: [[120]] });
});
