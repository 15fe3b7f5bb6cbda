/*
 * Turns figures already sent in a chat into a data table of the bot and answers with a
 * confirmation and column totals. The messages of the thread are searched from the newest back,
 * and the first file or Markdown table that can be stored wins. Storing comes before everything
 * else: the work step only reports the row count, and the totals are queried from the stored
 * table. The sum query is also saved as a result of its own, so the bot's data gains two things in
 * one run.
 */
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { describeData, keepFile, keepTable, runSql, saveResult } from '../../homes/data/botData';
import { quote } from '../../homes/data/botTables';
import { readMarkdownTable } from '../../homes/data/readFigures';
import { findFileByPath } from '../../homes/files/files';
import { attachmentsIn, withoutTags } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import type { MessageRecord } from '../../wire';
import { tableOf } from '../tools/dataTools';
import type { Script, Turn } from '../turn/turn';

/**
 * In bytes, 5,242,880. A file of exactly this size is still accepted.
 */
const LARGEST = 5 * 1024 * 1024;

/** Makes a table of what a message brings, a file or a table in its text. Gives the number of rows, or
 * null when it holds no figures. */
type Keep = (name: string) => Promise<number | null>;

/**
 * Only collects candidates. Nothing is read into a table until the returned Keep is called with a
 * free name, so candidates after the first success cost nothing.
 */
function figuresIn(w: Workspace, botId: string, { text }: MessageRecord): [string, Keep][] {
  const files = attachmentsIn(w, text).flatMap(({ path, name }): [string, Keep][] => {
    const file = findFileByPath(w, path);
    if (!file || file.bytes > LARGEST || file.mime.startsWith('image/')) return [];
    const keep: Keep = (table) => keepFile(w, botId, { file, name: table }, false);
    // The title loses its last extension only: costs.2024.csv becomes costs.2024.
    return [[name.replace(/\.\w+$/, ''), keep]];
  });
  const figures = readMarkdownTable(withoutTags(text));
  if (!figures) return files;
  const keep: Keep = async (name) => {
    await keepTable(w, botId, { ...figures, name }, false);
    return figures.rows.length;
  };
  return [...files, [phrase(w, 'figures'), keep]];
}

/** Makes a table of the latest figures in the conversation. */
async function keepLatest({ w, botId, threadId }: Turn) {
  const { tables } = await describeData(w, botId);
  const taken = new Set(tables.map(({ name }) => name.toLowerCase()));
  for (const message of readBranch(w, threadId).toReversed()) {
    for (const [title, keep] of figuresIn(w, botId, message)) {
      let name = title;
      // Compares without regard to case and counts from 2. If Sales and sales 2 exist, a new Sales
      // becomes Sales 3.
      for (let next = 2; taken.has(name.toLowerCase()); next++) name = `${title} ${next}`;
      const count = await keep(name);
      // Null moves on to the next candidate, while a count of 0 is a success and ends the search.
      if (count !== null) return { name, count };
    }
  }
  return null;
}

/** Makes a table of the latest figures in the conversation, and adds up what can be added. */
export const keepFigures: Script = async (turn) => {
  const { w, botId } = turn;
  const kept = await keepLatest(turn);
  if (!kept) {
    return {
      text: phrase(
        w,
        'I see no figures here yet. Send me a CSV file or write **table**, and then **keep these figures as data**.',
      ),
    };
  }
  const { name, count } = kept;
  // The table exists by now, so this step does no loading and just shows the count.
  const work = () => phrase(w, 'Rows: {count}.', { count });
  await turn.steps.run({ name: 'data_load', detail: name, work });
  const text = phrase(
    w,
    'These figures are now data of mine: the table **{name}** with {count} rows. You find it beside the chat under **Data**.',
    { name, count },
  );
  // Read again, because the first description was taken before the table and its column types
  // existed.
  const { tables } = await describeData(w, botId);
  const columns = tables.find((table) => table.name === name)?.columns ?? [];
  const numbers = columns.filter(({ type }) => type !== 'TEXT');
  if (numbers.length === 0) return { text };
  const sums = numbers.map(
    ({ name: column }) => `ROUND(SUM(${quote(column)}), 2) AS ${quote(column)}`,
  );
  // Without GROUP BY the sums come back as a single row, and each alias keeps the heading of its
  // column.
  const sql = `SELECT ${sums.join(', ')} FROM ${quote(name)}`;
  const title = phrase(w, '{name}: in all', { name });
  await turn.steps.run({
    name: 'data_show',
    detail: title,
    work: async () => {
      await saveResult(w, botId, title, sql);
      return sql;
    },
  });
  const total = await runSql(w, botId, sql, 1);
  // A failed sum must not hide that the table was kept, so the text then goes out alone.
  return { text: 'rows' in total ? `${text}\n\n${tableOf(total)}` : text };
};
