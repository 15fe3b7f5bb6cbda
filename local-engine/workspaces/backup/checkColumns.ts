import { statSync } from 'node:fs';
import { join } from 'node:path';
import { MAX_TIME } from '../../../src/i18n/isUsableTime';
import type { Database } from '../../base/database/database';
import { MAX_COST, MAX_TOKENS } from '../settings/spendRules';
import { damagedBackup } from './archive';
import type { Corrections } from './corrections';
import { type Column, listColumns, listWorkspaceTables } from './snapshot';

const isTime = (column: string): boolean => /(^at|At|Until|scheduledFor)$/.test(column);

const maxOf = (column: string): number => {
  if (isTime(column)) return MAX_TIME;
  return column === 'costUsd' ? MAX_COST : MAX_TOKENS;
};

/** The SQL value that takes the place of an impossible number. */
const unknownValues: Record<string, string> = {
  // 0 marks a thread that is not complete yet, and is deleted at the next start.
  archivedAt: '1',
  costUsd: 'NULL',
};

function checkNumbers(copy: Database, table: string, { name, type }: Column, report: Corrections) {
  const column = `"${name}"`;
  const isWrongType = `typeof(${column}) NOT IN ('integer', 'real', 'null')`;
  if (copy.first(`SELECT 1 FROM "${table}" WHERE ${isWrongType}`)) throw damagedBackup();
  const isPossible = `${column} BETWEEN 0 AND ${maxOf(name)}`;
  const isFraction = type === 'INTEGER' ? `typeof(${column}) = 'real'` : 'FALSE';
  const isWrong = `NOT (${isPossible}) OR ${isFraction}`;
  const rows = copy.all<{ id: number }>(`SELECT rowid AS id FROM "${table}" WHERE ${isWrong}`);
  for (const { id } of rows) report.add(table, id);
  const corrected = `iif(${isPossible}, CAST(${column} AS INTEGER), ${unknownValues[name] ?? 0})`;
  if (rows.length > 0) copy.run(`UPDATE "${table}" SET ${column} = ${corrected} WHERE ${isWrong}`);
}

/** The size of a file counts towards the storage, so only the file itself can tell it. */
function measureFiles(copy: Database, folder: string): void {
  for (const { id, bytes } of copy.all<{ id: string; bytes: number }>(
    'SELECT id, bytes FROM files',
  )) {
    const size = statSync(join(folder, 'files', id), { throwIfNoEntry: false })?.size ?? bytes;
    if (size !== bytes) copy.run('UPDATE files SET bytes = ? WHERE id = ?', size, id);
  }
}

/**
 * Returns the messages whose parent does not exist, or is one of their own answers. The engine
 * follows the parents up to the beginning of a thread.
 */
function findLostMessages(parents: Map<string, string | null>): string[] {
  const checked = new Set<string>();
  const lost: string[] = [];
  for (const start of parents.keys()) {
    const path = new Set<string>();
    for (let id: string | null = start; id !== null && !checked.has(id); ) {
      path.add(id);
      const parent: string | null = parents.get(id) ?? null;
      if (parent === null || (parents.has(parent) && !path.has(parent))) id = parent;
      else {
        // Of a circle, the first message loses its parent.
        lost.push(path.has(parent) ? parent : id);
        break;
      }
    }
    for (const id of path) checked.add(id);
  }
  return lost;
}

function checkParents(copy: Database, report: Corrections): void {
  for (const { id: threadId } of copy.all<{ id: string }>('SELECT id FROM threads')) {
    const rows = copy.all<{ rowId: number; id: string; parentId: string | null }>(
      'SELECT seq AS rowId, id, parentId FROM messages WHERE threadId = ? ORDER BY seq',
      threadId,
    );
    const rowIds = new Map(rows.map(({ rowId, id }) => [id, rowId]));
    for (const id of findLostMessages(new Map(rows.map((row) => [row.id, row.parentId])))) {
      copy.run('UPDATE messages SET parentId = NULL WHERE id = ?', id);
      report.add('messages', rowIds.get(id) ?? 0);
    }
  }
}

/** Checks the references that the database does not check itself. */
function checkReferences(copy: Database, report: Corrections): void {
  checkParents(copy, report);
  copy.exec(`
    DELETE FROM branchesRead WHERE NOT EXISTS
      (SELECT 1 FROM messages WHERE id = leafId AND messages.threadId = branchesRead.threadId);
    DELETE FROM requests WHERE NOT EXISTS
      (SELECT 1 FROM messages WHERE id = messageId AND messages.threadId = requests.threadId);
    DELETE FROM inbox WHERE NOT EXISTS
      (SELECT 1 FROM messages WHERE id = messageId AND messages.threadId = inbox.threadId);
    DELETE FROM deeds WHERE NOT EXISTS
      (SELECT 1 FROM messages WHERE id = messageId AND messages.threadId = deeds.threadId);
  `);
  const lost = copy.all<{ rowId: number; id: string }>(
    `SELECT rowid AS rowId, id FROM bots WHERE NOT EXISTS
      (SELECT 1 FROM threads WHERE threads.id = bots.threadId AND botId = bots.id)`,
  );
  for (const { rowId, id } of lost) {
    const sql = 'SELECT id FROM threads WHERE botId = ? ORDER BY rowid LIMIT 1';
    const first = copy.first<{ id: string }>(sql, id);
    if (!first) throw damagedBackup();
    copy.run('UPDATE bots SET threadId = ? WHERE id = ?', first.id, id);
    report.add('bots', rowId);
  }
}

/** Checks the columns of all tables, and corrects numbers and references that are not possible. */
export function checkColumns(copy: Database, folder: string, report: Corrections): void {
  for (const table of listWorkspaceTables(copy)) {
    for (const column of listColumns(copy, table)) {
      const isNumber = column.type === 'INTEGER' || column.type === 'REAL';
      if (isNumber && column.pk === 0) checkNumbers(copy, table, column, report);
    }
  }
  measureFiles(copy, folder);
  checkReferences(copy, report);
}
