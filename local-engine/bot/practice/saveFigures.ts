import { localeOf, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import {
  describeData,
  runSql,
  saveFileAsTable,
  saveMarkdownAsTable,
  saveResult,
} from '../../workspaces/data/botData';
import { quoteIdentifier } from '../../workspaces/data/botTables';
import { hasMarkdownTable } from '../../workspaces/data/parseTable';
import { findFileByPath } from '../../workspaces/files/files';
import { parseAttachments, withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { readBranch } from '../../workspaces/threads/threadContext';
import { formatTable } from '../tools/dataTools';
import { formatAnswer } from '../turn/formatAnswer';
import type { Turn, TurnHandler } from '../turn/turn';

const MAX_BYTES = 5 * 1024 * 1024;

/**
 * Saves a file or a Markdown table as a data table. Returns the number of rows, or null if the
 * source holds no table.
 */
type SaveTable = (name: string) => Promise<number | null>;

function findFigures(w: Workspace, botId: string, { text }: MessageRecord): [string, SaveTable][] {
  const files = parseAttachments(w, text).flatMap(({ path, name }): [string, SaveTable][] => {
    const file = findFileByPath(w, path);
    if (!file || file.bytes > MAX_BYTES || file.mime.startsWith('image/')) return [];
    const save: SaveTable = (table) => saveFileAsTable(w, botId, { file, name: table }, false);
    return [[name.replace(/\.\w+$/, ''), save]];
  });
  const markdown = withoutAttachmentTags(text);
  if (!hasMarkdownTable(markdown)) return files;
  const save: SaveTable = (name) => saveMarkdownAsTable(w, botId, { markdown, name });
  return [...files, [translate(w, 'figures'), save]];
}

/**
 * Saves the latest file or table of the conversation that holds figures, under a name that is
 * still free.
 */
async function saveLatestFigures({ w, botId, threadId }: Turn) {
  const { tables } = await describeData(w, botId);
  const taken = new Set(tables.map(({ name }) => name.toLowerCase()));
  for (const message of readBranch(w, threadId).toReversed()) {
    for (const [title, save] of findFigures(w, botId, message)) {
      let name = title;
      for (let next = 2; taken.has(name.toLowerCase()); next++) name = `${title} ${next}`;
      const count = await save(name);
      if (count !== null) return { name, count };
    }
  }
  return null;
}

/**
 * Saves the latest figures of the conversation as a data table and shows the sums of its number
 * columns.
 */
export const saveFigures: TurnHandler = async (turn) => {
  const { w, botId } = turn;
  const saved = await saveLatestFigures(turn);
  if (!saved) {
    return {
      text: translate(
        w,
        "I don't see any figures here yet. Send me a CSV file or write **table**, and then **keep these figures as data**.",
      ),
    };
  }
  const { name, count } = saved;
  const work = () => translate(w, 'Rows: {count}.', { count });
  await turn.steps.run({ name: 'data_load', detail: name, work });
  const text = formatAnswer(
    turn,
    "I've saved these figures as the table **{name}** with {count} rows. You'll find it next to the chat under **Data**.",
    { name, count },
  );
  const { tables } = await describeData(w, botId);
  const columns = tables.find((table) => table.name === name)?.columns ?? [];
  const numbers = columns.filter(({ type }) => type !== 'TEXT');
  if (numbers.length === 0) return { text };
  const sums = numbers.map(
    ({ name: column }) => `ROUND(SUM(${quoteIdentifier(column)}), 2) AS ${quoteIdentifier(column)}`,
  );
  const sql = `SELECT ${sums.join(', ')} FROM ${quoteIdentifier(name)}`;
  const title = translate(w, '{name}: total', { name });
  await turn.steps.run({
    name: 'data_show',
    detail: title,
    work: async () => {
      await saveResult(w, botId, title, sql);
      return sql;
    },
  });
  const total = await runSql(w, botId, sql, 1);
  if (!('rows' in total)) return { text };
  const rows = total.rows.map((row) =>
    row.map((sum) => (typeof sum === 'number' ? sum.toLocaleString(localeOf(w)) : sum)),
  );
  return { text: `${text}\n\n${formatTable({ ...total, rows })}` };
};
