import { rm, stat } from 'node:fs/promises';
import type { DataTarget } from '../../../src/engine/endpoints/botData';
import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { findBot } from '../bots/bots';
import { findFileByPath, type StoredFile, storageSize, usedBytes } from '../files/files';
import { type Contents, JobFailure, NO_ROOM, runJob, type Step } from './runJob';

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
/** How they were before one answer. */
const earlierPath = (botId: string, turnId: string) => `${tablesPath(botId)}/${turnId}`;
/** So many answers can be taken back; the latest in any case, others as far as there is room. */
const MOST_EARLIER = { answers: 5, bytes: 100 * MB };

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

  get file(): StoredFile | undefined {
    return findFileByPath(this.w, tablesPath(this.botId));
  }

  findEarlier(turnId: string): StoredFile | undefined {
    return findFileByPath(this.w, earlierPath(this.botId, turnId));
  }

  /** Puts the tables aside as they are before an answer loses something of them, once for each. Gives
   * those that must go for it. */
  private setAside(file: StoredFile, turnId: string): StoredFile[] {
    const { w, botId } = this;
    const path = earlierPath(botId, turnId);
    const sql = 'UPDATE files SET path = ?, createdAt = ? WHERE id = ?';
    w.db.run(sql, path, w.clock.now(), file.id);
    let bytes = 0;
    return listEarlier(w, botId).filter((one, place) => {
      bytes += one.bytes;
      return place >= MOST_EARLIER.answers || (place > 0 && bytes > MOST_EARLIER.bytes);
    });
  }

  private get from(): string | undefined {
    return this.file && this.w.files.pathOf(this.file.id);
  }

  read(steps: Step[], time?: number): Promise<unknown[]> {
    return runJob({ from: this.from, steps, time });
  }

  /** `lossOf` names the answer that has lost something by it: before that the tables are put aside. */
  async change(
    steps: Step[],
    lossOf: (results: unknown[]) => string | undefined = () => undefined,
  ): Promise<unknown[]> {
    const { w, botId, file, from } = this;
    const id = newId();
    const to = w.files.pathOf(id);
    let gone: StoredFile[];
    let results: unknown[];
    try {
      const room = storageSize(w) - usedBytes(w) + (file?.bytes ?? 0);
      const most = Math.min(LARGEST, room);
      results = await runJob({ from, to, most, steps, time: 30_000 });
      const { size } = await stat(to);
      if (size > most) throw new JobFailure(NO_ROOM);
      gone = w.db.transaction(() => {
        const turnId = lossOf(results);
        const isKept = file && turnId !== undefined && !this.findEarlier(turnId);
        const old = isKept ? this.setAside(file, turnId) : file ? [file] : [];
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
      await rm(to, { force: true });
      throw error;
    }
    // From now on the new file holds the tables, whatever becomes of the old ones.
    for (const one of gone) await w.files.remove(one.id).catch(console.error);
    return results;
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

/** The tables of a bot as they were before its latest answers, the newest first. */
export const listEarlier = (w: Workspace, botId: string): StoredFile[] =>
  w.db.all<StoredFile>(
    `SELECT id, path, name, mime, bytes, botId, createdAt FROM files
      WHERE accountId = ? AND botId = ? AND substr(path, 1, ?) = ? ORDER BY createdAt DESC`,
    w.accountId,
    botId,
    tablesPath(botId).length + 1,
    earlierPath(botId, ''),
  );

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
