import { Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { describeData, exportData, readDataPage } from '../workspaces/data/botData';
import type { DataTarget } from '../workspaces/data/botTables';
import { folderPathOf } from '../workspaces/files/files';

const readTarget = (input: Input): DataTarget =>
  input.has('table') ? { table: input.text('table') } : { cardId: input.text('cardId') };

export const botData = new Hono<ApiEnv>()
  .get('/bots/:id/data', async (c) => {
    const { tables, cards } = await describeData(c.var.workspace, c.req.param('id'));
    return c.json({
      tables: tables.map(({ name, rows, columns }) => ({ name, rows, columns: columns.length })),
      sheet: { cards: cards.map((card) => ({ ...card, kind: 'table', status: 'ready' })) },
    });
  })
  .post('/bots/:id/data/page', async (c) => {
    const input = await readInput(c);
    const offset = input.optionalNumber('offset') ?? 0;
    const limit = input.optionalNumber('limit', 1, 1024) ?? 100;
    const page = { offset: Math.floor(offset), limit: Math.floor(limit) };
    return c.json(await readDataPage(c.var.workspace, c.req.param('id'), readTarget(input), page));
  })
  .post('/bots/:id/data/export', async (c) => {
    const input = await readInput(c);
    input.oneOf('format', ['parquet']);
    const { file, rowCount } = await exportData(
      c.var.workspace,
      c.req.param('id'),
      readTarget(input),
    );
    return c.json({ path: folderPathOf(file.name), bytes: file.bytes, rowCount });
  });
