import { stat } from 'node:fs/promises';
import type { DataTarget } from '../../../src/engine/endpoints/botData';
import { notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { removeWhenFree } from '../../base/removeWhenFree';
import { runInOrder } from '../../base/runInOrder';
import type { Workspace } from '../../context';
import { requireBot } from '../bots/bots';
import { findFileByPath, type StoredFile, storageLimit, usedBytes } from '../files/files';
import {
  JobFailure,
  runTablesJob,
  STORAGE_FULL,
  type Step,
  type TablesContents,
  type TablesRequest,
} from './runTablesJob';

export type { DataTarget } from '../../../src/engine/endpoints/botData';

const MB = 1024 * 1024;
const MAX_TABLES_BYTES = 512 * MB;
export const RESULT_PREFIX = 'tolva_result_';

export interface ResultCard {
  id: string;
  title: string;
  sql: string;
  rowCount: number;
  updatedAt: number;
}

export const quoteIdentifier = (name: string) => `"${name.replaceAll('"', '""')}"`;
export const tablesPath = (botId: string) => `data/${botId}`;
/** The path of a copy of the tables from before one turn. */
const undoPath = (botId: string, turnId: string) => `${tablesPath(botId)}/${turnId}`;
/** The latest copy is always kept, earlier ones only within these limits. */
const MAX_UNDO_COPIES = { answers: 5, bytes: 100 * MB };

/**
 * All tables of a bot are in one SQLite file of the workspace, so that backups contain them.
 * Stored files never change: each change writes a new file.
 */
class BotTables {
  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
  ) {}

  get file(): StoredFile | undefined {
    return findFileByPath(this.w, tablesPath(this.botId));
  }

  findUndoCopy(turnId: string): StoredFile | undefined {
    return findFileByPath(this.w, undoPath(this.botId, turnId));
  }

  /**
   * Keeps the current file, so that the turn can be undone. Returns older copies that exceed the
   * limits.
   */
  private saveUndoCopy(file: StoredFile, turnId: string): StoredFile[] {
    const { w, botId } = this;
    const path = undoPath(botId, turnId);
    const sql = 'UPDATE files SET path = ?, createdAt = ? WHERE id = ?';
    w.db.run(sql, path, w.clock.now(), file.id);
    let bytes = 0;
    return listUndoCopies(w, botId).filter((one, index) => {
      bytes += one.bytes;
      return index >= MAX_UNDO_COPIES.answers || (index > 0 && bytes > MAX_UNDO_COPIES.bytes);
    });
  }

  private get from(): string | undefined {
    return this.file && this.w.files.pathOf(this.file.id);
  }

  private run(job: TablesRequest): Promise<unknown[]> {
    const { settings, accountId } = this.w;
    return runTablesJob(settings.tablesPath, { ...job, accountId });
  }

  read(steps: Step[], time?: number): Promise<unknown[]> {
    return this.run({ from: this.from, steps, time });
  }

  /**
   * `findLossyTurn` gets the results and returns the id of the turn if its statement has removed
   * data. The tables from before the turn are then kept.
   */
  async change(
    steps: Step[],
    findLossyTurn: (results: unknown[]) => string | undefined = () => undefined,
  ): Promise<unknown[]> {
    const { w, botId, file, from } = this;
    const id = newId();
    const to = w.files.pathOf(id);
    let obsoleteFiles: StoredFile[];
    let results: unknown[];
    try {
      const room = storageLimit(w) - usedBytes(w) + (file?.bytes ?? 0);
      const most = Math.min(MAX_TABLES_BYTES, room);
      results = await this.run({ from, to, most, steps, time: 30_000 });
      const { size } = await stat(to);
      if (size > most) throw new JobFailure(STORAGE_FULL);
      obsoleteFiles = w.db.transaction(() => {
        const turnId = findLossyTurn(results);
        const isUndoable = file && turnId !== undefined && !this.findUndoCopy(turnId);
        const old = isUndoable ? this.saveUndoCopy(file, turnId) : file ? [file] : [];
        for (const one of old) w.db.run('DELETE FROM files WHERE id = ?', one.id);
        w.db.run(
          `INSERT INTO files (id, accountId, path, name, mime, bytes, botId, createdAt)
            VALUES (?, ?, ?, 'tables.db', 'application/vnd.sqlite3', ?, ?, ?)`,
          id,
          w.accountId,
          tablesPath(botId),
          size,
          botId,
          w.clock.now(),
        );
        return old;
      });
    } catch (error) {
      await removeWhenFree(to);
      throw error;
    }
    // The new file is in use by now. An old file that cannot be deleted only takes disk space.
    for (const one of obsoleteFiles) await w.files.remove(one.id).catch(console.error);
    return results;
  }

  /**
   * Finds the table or saved result that `target` names, and runs the steps on it in the same
   * job.
   */
  async runOnTable(target: DataTarget, stepsOn: (table: string) => Step[], time?: number) {
    const table =
      'table' in target ? target.table : RESULT_PREFIX + target.cardId.replace(/^c_/, '');
    const [found, ...results] = await this.read(
      [{ do: 'describe' }, ...stepsOn(table)],
      time,
    ).catch((error) => {
      throw /^no such table/.test(error.message) ? notFound('table') : error;
    });
    const { tables, cards } = splitContents(found as TablesContents);
    const known = [
      ...tables.map(({ name, rows }) => ({ table: name, title: name, rowCount: rows })),
      ...cards.map(({ id, title, rowCount }) => ({
        table: RESULT_PREFIX + id.slice(2),
        title,
        rowCount,
      })),
    ].find((one) => one.table === table);
    if (!known) throw notFound('table');
    return { ...known, results };
  }

  async describe() {
    const [found] = await this.read([{ do: 'describe' }]);
    return splitContents(found as TablesContents);
  }
}

/** Returns the copies from which the changes of recent answers can be undone, newest first. */
export const listUndoCopies = (w: Workspace, botId: string): StoredFile[] =>
  w.db.all<StoredFile>(
    `SELECT id, path, name, mime, bytes, botId, createdAt FROM files
      WHERE accountId = ? AND botId = ? AND substr(path, 1, ?) = ? ORDER BY createdAt DESC`,
    w.accountId,
    botId,
    tablesPath(botId).length + 1,
    undoPath(botId, ''),
  );

/** Separates the bot's own tables from those that hold saved results. */
function splitContents({ tables: all, cards }: TablesContents) {
  return {
    tables: all.filter(({ name }) => !/^tolva_/i.test(name)),
    cards: cards.map(
      ([id, title, sql, updatedAt]): ResultCard => ({
        id: `c_${id}`,
        title: String(title),
        sql: String(sql),
        rowCount: all.find(({ name }) => name === RESULT_PREFIX + id)?.rows ?? 0,
        updatedAt: Number(updatedAt),
      }),
    ),
  };
}

export const withTables = <Result>(
  w: Workspace,
  botId: string,
  work: (tables: BotTables) => Promise<Result>,
): Promise<Result> => {
  requireBot(w, botId);
  return runInOrder(botId, () => work(new BotTables(w, botId)));
};
