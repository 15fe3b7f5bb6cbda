import type { Database } from './database';

/** Matches JSON with an escaped half of a surrogate pair. */
const SURROGATE_PATTERN = '*\\u[dD][89a-fA-F]*';

interface TextColumn {
  table: string;
  name: string;
}

export const listTextColumns = (db: Database): TextColumn[] =>
  db.all<TextColumn>(
    `SELECT tables.name AS "table", columns.name
      FROM pragma_table_list AS tables JOIN pragma_table_info(tables.name) AS columns
      WHERE tables.schema = 'main' AND tables.type = 'table' AND columns.type = 'TEXT'
        AND tables.name NOT LIKE 'sqlite_%'`,
  );

/**
 * Earlier versions stored texts with half a surrogate pair. The process crashes when SQL reads
 * one from a record.
 */
export function repairTexts(db: Database): void {
  for (const { table, name } of listTextColumns(db)) {
    const rows = db.all<{ id: number; text: string }>(
      `SELECT rowid AS id, "${name}" AS text FROM "${table}" WHERE "${name}" GLOB ?`,
      SURROGATE_PATTERN,
    );
    // Storing the same text again is enough, because `db.run()` repairs it.
    for (const { id, text } of rows) {
      db.run(`UPDATE "${table}" SET "${name}" = ? WHERE rowid = ?`, text, id);
    }
  }
}

/** Checks that all text columns hold text and that every record is JSON. */
export const hasOnlyValidTexts = (db: Database): boolean =>
  listTextColumns(db).every(({ table, name }) => {
    const isWrong = `typeof("${name}") = 'blob'${name === 'record' ? ` OR NOT json_valid("${name}")` : ''}`;
    return !db.first(`SELECT 1 FROM "${table}" WHERE ${isWrong}`);
  });
