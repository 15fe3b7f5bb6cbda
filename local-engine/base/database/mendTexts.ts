import type { Database } from './database';

/** A text of JSON that names at least one half of a character. */
const HALF = '*\\u[dD][89a-fA-F]*';
const AT_ONCE = 500;

interface TextColumn {
  table: string;
  name: string;
}

export const textColumns = (db: Database): TextColumn[] =>
  db.all<TextColumn>(
    `SELECT tables.name AS "table", columns.name
      FROM pragma_table_list AS tables JOIN pragma_table_info(tables.name) AS columns
      WHERE tables.schema = 'main' AND tables.type = 'table' AND columns.type = 'TEXT'
        AND tables.name NOT LIKE 'sqlite_%'`,
  );

/** Whoever reads half a character out of a stored record ends the process. No new one is stored, but
 * earlier versions have kept what they were sent. */
export function mendTexts(db: Database): void {
  for (const { table, name } of textColumns(db)) {
    const rows = db.all<{ id: number; text: string }>(
      `SELECT rowid AS id, "${name}" AS text FROM "${table}" WHERE "${name}" GLOB ?`,
      HALF,
    );
    // What is stored is mended on its way.
    for (const { id, text } of rows) {
      db.run(`UPDATE "${table}" SET "${name}" = ? WHERE rowid = ?`, text, id);
    }
  }
}

/** Whether all that should be text is text, and every record is JSON. A text that is none in its bytes
 * ends the process that reads it here. */
export const holdsOnlyTexts = (db: Database): boolean =>
  textColumns(db).every(({ table, name }) => {
    const isWrong = `typeof("${name}") = 'blob'${name === 'record' ? ` OR NOT json_valid("${name}")` : ''}`;
    if (db.first(`SELECT 1 FROM "${table}" WHERE ${isWrong}`)) return false;
    for (let last = 0, isEnd = false; !isEnd; ) {
      const rows = db.all<{ id: number }>(
        `SELECT rowid AS id, "${name}" FROM "${table}" WHERE rowid > ? ORDER BY rowid LIMIT ?`,
        ...[last, AT_ONCE],
      );
      last = rows.at(-1)?.id ?? last;
      isEnd = rows.length < AT_ONCE;
    }
    return true;
  });
