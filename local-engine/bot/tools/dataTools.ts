import { textIn } from '../../base/http/input';
import type { Workspace } from '../../context';
import { describeData, exportData, keepFile, runSql, saveResult } from '../../homes/data/botData';
import { isQuestion } from '../../homes/data/checkSql';
import type { Cell, Rows } from '../../homes/data/runJob';
import { attachmentOf, findFileByPath, type StoredFile } from '../../homes/files/files';
import { filesOfThread } from '../../homes/threads/attachments';
import type { Turn } from '../turn/turn';
import { offerUndo } from './dataChanges';
import type { OwnTool } from './tools';

const MOST_ROWS = 100;
const LARGEST = 50 * 1024 * 1024;

const text = { type: 'string' as const };

const inCell = (value: Cell | undefined): string =>
  value === null || value === undefined
    ? ''
    : String(value).replace(/\s+/g, ' ').replaceAll('|', '\\|').slice(0, 500);

/** Rows as a Markdown table. */
export function tableOf({ columns, rows }: Pick<Rows, 'columns' | 'rows'>): string {
  const line = (cells: string[]) => `| ${cells.join(' | ')} |`;
  return [
    line(columns.map(({ name }) => inCell(name))),
    line(columns.map(() => '---')),
    ...rows.map((row) => line(columns.map((_, index) => inCell(row[index])))),
  ].join('\n');
}

/** The latest file of this conversation with that name. */
function findSent(w: Workspace, threadId: string, name: string): StoredFile {
  const found = filesOfThread(w, threadId).findLast(
    (file) => file.name.toLowerCase() === name.toLowerCase(),
  );
  const file = found && findFileByPath(w, found.path);
  if (!file) throw new Error(`There is no file ${name} in this conversation.`);
  return file;
}

/** Fills a table from a file with figures, and says how many rows it has. */
async function loadFile(
  { w, botId, id }: Turn,
  file: StoredFile,
  name: string,
  isReplacing: boolean,
): Promise<number> {
  const count =
    file.bytes <= LARGEST ? await keepFile(w, botId, { file, name }, isReplacing, id) : null;
  if (count === null) {
    throw new Error(`${file.name} holds no table: CSV, TSV or a JSON list is needed.`);
  }
  return count;
}

export const dataTools: OwnTool[] = [
  {
    name: 'data_describe',
    description:
      'Lists your tables with their columns, and the saved results. You keep data for the user in tables of your own, which stay between conversations.',
    fields: {},
    needed: [],
    detail: () => '',
    async work({ w, botId }) {
      const { tables, cards } = await describeData(w, botId);
      const lines = [
        ...tables.map(({ name, rows, columns }) => {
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
    description:
      'Makes a table from a file of this conversation: CSV, TSV or a list of JSON records. With "replace" an older table of that name goes.',
    fields: { file: text, table: text, replace: { type: 'boolean' } },
    needed: ['file', 'table'],
    detail: (input) => textIn(input, 'file'),
    async work(turn, input) {
      const file = findSent(turn.w, turn.threadId, textIn(input, 'file'));
      const table = textIn(input, 'table');
      const count = await loadFile(turn, file, table, input.replace === true);
      offerUndo(turn);
      return `The table "${table}" has ${count} rows.`;
    },
  },
  {
    name: 'data_sql',
    description: `Runs one SQLite statement on your tables: creates, fills, changes or asks them. An answer has at most ${MOST_ROWS} rows, so count and sum in SQL.`,
    fields: { sql: text },
    needed: ['sql'],
    detail: (input) => textIn(input, 'sql'),
    stepName: (input) => (isQuestion(textIn(input, 'sql')) ? 'data_sql' : 'data_change'),
    async work(turn, input) {
      const { w, botId, id } = turn;
      const result = await runSql(w, botId, textIn(input, 'sql'), MOST_ROWS, id);
      offerUndo(turn);
      if ('changes' in result) return `Done. Rows changed: ${result.changes}.`;
      if (result.rows.length === 0) return 'No rows.';
      return result.hasMore ? `${tableOf(result)}\nThere are more rows.` : tableOf(result);
    },
  },
  {
    name: 'data_show',
    description:
      'Saves what a question in SQL finds under a title. The user sees it beside the chat under "Data".',
    fields: { title: text, sql: text },
    needed: ['title', 'sql'],
    detail: (input) => textIn(input, 'title'),
    async work(turn, input) {
      const title = textIn(input, 'title').slice(0, 120) || 'Result';
      const count = await saveResult(turn.w, turn.botId, title, textIn(input, 'sql'));
      offerUndo(turn);
      return `Saved with ${count} rows.`;
    },
  },
  {
    name: 'data_export',
    description: 'Gives the user one of your tables as a Parquet file.',
    fields: { table: text },
    needed: ['table'],
    detail: (input) => textIn(input, 'table'),
    async work(turn, input) {
      const table = textIn(input, 'table');
      const { file, rowCount } = await exportData(turn.w, turn.botId, { table });
      turn.post({ text: '', attachments: [attachmentOf(file)] });
      return `The user has the file ${file.name} with ${rowCount} rows.`;
    },
  },
];
