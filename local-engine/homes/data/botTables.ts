import { rm, stat } from 'node:fs/promises';
import type { DataTarget } from '../../../src/engine/endpoints/botData';
import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { findBot } from '../bots/bots';
import { findFileByPath, type StoredFile, storageSize, usedBytes } from '../files/files';
import { type Contents, JobFailure, runJob, type Step } from './runJob';

export type { DataTarget } from '../../../src/engine/endpoints/botData';

const MB = 1024 * 1024;
const LARGEST = 512 * MB;
export const RESULT = 'tolva_result_';

export interface ResultCard {
  id: string;
  title: string;
  sql: string;
  rowCount: number;
  updatedAt: number;
}

export const quote = (name: string) => `"${name.replaceAll('"', '""')}"`;
export const tablesPath = (botId: string) => `data/${botId}`;

/** Who comes next at the tables of each bot. */
const queues = new Map<string, Promise<unknown>>();

function inTurn<Result>(botId: string, work: () => Promise<Result>): Promise<Result> {
  const mine = (queues.get(botId) ?? Promise.resolve()).then(work);
  const settled = mine.then(
    () => {},
    () => {},
  );
  queues.set(botId, settled);
  settled.then(() => queues.get(botId) === settled && queues.delete(botId));
  return mine;
}

/** All tables of a bot lie in one file of the workspace, so that backups hold them. Like every file
 * it never changes: a change leaves a new one in its place. */
class Tables {
  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
  ) {}

  private get file(): StoredFile | undefined {
    return findFileByPath(this.w, tablesPath(this.botId));
  }

  private get from(): string | undefined {
    return this.file && this.w.files.pathOf(this.file.id);
  }

  read(steps: Step[], time?: number): Promise<unknown[]> {
    return runJob({ from: this.from, steps, time });
  }

  async change(steps: Step[]): Promise<unknown[]> {
    const { w, botId, file, from } = this;
    const id = newId();
    const to = w.files.pathOf(id);
    try {
      const results = await runJob({ from, to, steps, time: 30_000 });
      const { size } = await stat(to);
      const room = storageSize(w) - usedBytes(w) + (file?.bytes ?? 0);
      if (size > Math.min(LARGEST, room))
        throw new JobFailure('There is no room for so much data.');
      w.db.run(
        `INSERT INTO files (id, accountId, path, name, mime, bytes, botId, createdAt)
          VALUES (?, ?, ?, 'tables.db', 'application/vnd.sqlite3', ?, ?, ?)
          ON CONFLICT (accountId, path) DO UPDATE SET id = excluded.id, bytes = excluded.bytes`,
        id,
        w.accountId,
        tablesPath(botId),
        size,
        botId,
        w.clock.now(),
      );
      if (file) await w.files.remove(file.id);
      return results;
    } catch (error) {
      await rm(to, { force: true });
      throw error;
    }
  }

  /** Also does something with the table that the target means, in the same job. */
  async find(target: DataTarget, stepsOn: (table: string) => Step[], time?: number) {
    const table = 'table' in target ? target.table : RESULT + target.cardId.replace(/^c_/, '');
    const [found, ...results] = await this.read(
      [{ do: 'describe' }, ...stepsOn(table)],
      time,
    ).catch((error) => {
      throw /^no such table/.test(error.message) ? notFound('table') : error;
    });
    const { tables, cards } = readContents(found as Contents);
    const known = [
      ...tables.map(({ name, rows }) => ({ table: name, title: name, rowCount: rows })),
      ...cards.map(({ id, title, rowCount }) => ({ table: RESULT + id.slice(2), title, rowCount })),
    ].find((one) => one.table === table);
    if (!known) throw notFound('table');
    return { ...known, results };
  }

  async describe() {
    const [found] = await this.read([{ do: 'describe' }]);
    return readContents(found as Contents);
  }
}

/** Keeps apart what belongs to the bot and what holds its saved results. */
function readContents({ tables: all, cards }: Contents) {
  return {
    tables: all.filter(({ name }) => !/^tolva_/i.test(name)),
    cards: cards.map(
      ([id, title, sql, updatedAt]): ResultCard => ({
        id: `c_${id}`,
        title: String(title),
        sql: String(sql),
        rowCount: all.find(({ name }) => name === RESULT + id)?.rows ?? 0,
        updatedAt: Number(updatedAt),
      }),
    ),
  };
}

export const withTables = <Result>(
  w: Workspace,
  botId: string,
  work: (tables: Tables) => Promise<Result>,
): Promise<Result> => {
  findBot(w, botId);
  return inTurn(botId, () => work(new Tables(w, botId)));
};
