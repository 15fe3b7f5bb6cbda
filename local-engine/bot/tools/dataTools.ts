/*
 * Gives a bot its tools for tables: it can list, load, query, save and export them. A tool reads
 * its input, passes the workspace and the bot's id to the functions in `botData`, and turns what
 * comes back into a short text for the model. Loading, SQL and saved results go through
 * `withUndo`, so their answer carries an offer to undo, while describing and exporting return a
 * plain text.
 */
import { getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import {
  describeData,
  exportData,
  runSql,
  saveFileAsTable,
  saveResult,
} from '../../workspaces/data/botData';
import { isReadOnly } from '../../workspaces/data/checkSql';
import type { Cell, QueryResult } from '../../workspaces/data/runTablesJob';
import { findFileByPath, type StoredFile, toAttachment } from '../../workspaces/files/files';
import { listThreadFiles } from '../../workspaces/threads/attachments';
import type { StepResult } from '../turn/steps';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';
import { offerDataUndo } from './offerDataUndo';

/**
 * Used both as the limit for `runSql` and in the description of `data_sql`, so the model is told
 * the limit that really applies.
 */
const MAX_ROWS = 100;
/**
 * 50 MiB, or 52,428,800 bytes. A file of exactly this size is still loaded.
 */
const MAX_BYTES = 50 * 1024 * 1024;

const text = { type: 'string' as const };

/**
 * Line breaks become blanks and pipes are escaped, as either would break the Markdown row: `Oat |
 * milk` becomes `Oat \| milk`. The cut comes last, so the 500 characters include the added
 * backslashes.
 */
const formatCell = (value: Cell | undefined): string =>
  value === null || value === undefined
    ? ''
    : String(value).replace(/\s+/g, ' ').replaceAll('|', '\\|').slice(0, 500);

/** Formats rows as a Markdown table. */
export function formatTable({ columns, rows }: Pick<QueryResult, 'columns' | 'rows'>): string {
  const line = (cells: string[]) => `| ${cells.join(' | ')} |`;
  // Cells are picked by the index of the column, so a row that is too short gets empty cells and
  // keeps its width.
  return [
    line(columns.map(({ name }) => formatCell(name))),
    line(columns.map(() => '---')),
    ...rows.map((row) => line(columns.map((_, index) => formatCell(row[index])))),
  ].join('\n');
}

/** Returns the latest file of this conversation with that name. */
function findFileByName(w: Workspace, threadId: string, name: string): StoredFile {
  // Case is ignored, so `Shop.CSV` finds `shop.csv`.
  const found = listThreadFiles(w, threadId).findLast(
    (file) => file.name.toLowerCase() === name.toLowerCase(),
  );
  // The list of the thread gives a path, and the stored file is looked up by it. If either step
  // finds nothing, the same error is thrown.
  const file = found && findFileByPath(w, found.path);
  if (!file) throw new Error(`There is no file ${name} in this conversation.`);
  return file;
}

/** Loads a file into a table and returns the number of rows. */
async function loadFile(
  { w, botId, id }: Turn,
  file: StoredFile,
  name: string,
  isReplacing: boolean,
): Promise<number> {
  // A file above the limit is not read at all and takes the same `null` path as a file without a
  // table.
  const count =
    file.bytes <= MAX_BYTES
      ? await saveFileAsTable(w, botId, { file, name }, isReplacing, id)
      : null;
  // Compared with `null` and not by truthiness, so that a count of 0 rows would pass as a success.
  if (count === null) {
    throw new Error(`${file.name} contains no table: CSV, TSV or a JSON list is needed.`);
  }
  return count;
}

function formatResult(result: Awaited<ReturnType<typeof runSql>>): string {
  // `runSql` returns one of two shapes: a number of changes, or columns with rows. The field tells
  // them apart.
  if ('changes' in result) return `Done. Rows changed: ${result.changes}.`;
  if (result.rows.length === 0) return 'No rows.';
  return result.hasMore ? `${formatTable(result)}\nThere are more rows.` : formatTable(result);
}

/** The step of a stopped turn is not stored any more, but what it has changed can be undone too. */
function withUndo(turn: Turn, text: string): StepResult {
  // Checked after the tool has done its work, so a stop that came in the meantime is noticed.
  // Otherwise the offer waits until `storeBelow` is called.
  if (turn.signal.aborted) offerDataUndo(turn);
  return { text, storeBelow: () => offerDataUndo(turn) };
}

export const dataTools: BuiltInTool[] = [
  {
    name: 'data_describe',
    description:
      'Lists your tables with their columns, and the saved results. You keep data for the user in tables of your own, which stay between conversations.',
    parameters: {},
    required: [],
    describeStep: () => '',
    async run({ w, botId }) {
      const { tables, cards } = await describeData(w, botId);
      const lines = [
        ...tables.map(({ name, rows, columns }) => {
          // `trim` removes the blank that is left when a column has no type.
          const fields = columns.map((column) => `${column.name} ${column.type}`.trim());
          return `- table "${name}" (${fields.join(', ')}), ${rows} rows`;
        }),
        ...cards.map(({ title, sql, rowCount }) => `- result "${title}", ${rowCount} rows: ${sql}`),
      ];
      return lines.join('\n') || 'There are no tables yet.';
    },
  },
  {
    name: 'data_load',
    isLasting: () => true,
    description:
      'Makes a table from a file of this conversation: CSV, TSV or a list of JSON records. With "replace" it takes the place of an older table of that name.',
    parameters: { file: text, table: text, replace: { type: 'boolean' } },
    required: ['file', 'table'],
    describeStep: (input) => getText(input, 'file'),
    async run(turn, input) {
      const file = findFileByName(turn.w, turn.threadId, getText(input, 'file'));
      const table = getText(input, 'table');
      // Nothing but a real `true` replaces a table. A missing value or the text "true" counts as
      // false.
      const count = await loadFile(turn, file, table, input.replace === true);
      return withUndo(turn, `The table "${table}" has ${count} rows.`);
    },
  },
  {
    name: 'data_sql',
    // Depends on the statement: one that `isReadOnly` accepts leaves nothing behind, any other
    // counts as a lasting change. `stepName` below splits them by the same test, so the two must
    // stay in agreement.
    isLasting: (input) => !isReadOnly(getText(input, 'sql')),
    description: `Runs one SQLite statement on your tables: creates, fills, changes or queries them. An answer has at most ${MAX_ROWS} rows, so count and sum in SQL.`,
    parameters: { sql: text },
    required: ['sql'],
    describeStep: (input) => getText(input, 'sql'),
    stepName: (input) => (isReadOnly(getText(input, 'sql')) ? 'data_sql' : 'data_change'),
    async run(turn, input) {
      const { w, botId, id } = turn;
      const result = await runSql(w, botId, getText(input, 'sql'), MAX_ROWS, id);
      return withUndo(turn, formatResult(result));
    },
  },
  {
    name: 'data_show',
    description:
      'Saves the result of an SQL query under a title. The user sees it next to the chat under "Data".',
    parameters: { title: text, sql: text },
    required: ['title', 'sql'],
    describeStep: (input) => getText(input, 'title'),
    async run(turn, input) {
      // The title is cut to 120 characters, and an empty one becomes "Result".
      const title = getText(input, 'title').slice(0, 120) || 'Result';
      const count = await saveResult(turn.w, turn.botId, title, getText(input, 'sql'));
      return withUndo(turn, `Saved with ${count} rows.`);
    },
  },
  {
    name: 'data_export',
    description: 'Gives the user one of your tables as a Parquet file.',
    parameters: { table: text },
    required: ['table'],
    describeStep: (input) => getText(input, 'table'),
    async run(turn, input) {
      const table = getText(input, 'table');
      const { file, rowCount } = await exportData(turn.w, turn.botId, { table });
      // The file itself goes to the conversation as an attachment. The model gets just its name
      // and the number of rows.
      turn.post({ text: '', attachments: [toAttachment(file)] });
      return `The user has received the file ${file.name} with ${rowCount} rows.`;
    },
  },
];
