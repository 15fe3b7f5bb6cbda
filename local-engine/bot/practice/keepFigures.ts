import { readFileSync } from 'node:fs';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { describeData, keepTable, runSql, saveResult } from '../../homes/data/botData';
import { quote } from '../../homes/data/botTables';
import { type Figures, readFile, readMarkdownTable } from '../../homes/data/readFigures';
import { findFileByPath } from '../../homes/files/files';
import { attachmentsIn, withoutTags } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import type { MessageRecord } from '../../wire';
import { tableOf } from '../tools/dataTools';
import type { Script } from '../turn/turn';

const LARGEST = 5 * 1024 * 1024;

interface Found extends Figures {
  name: string;
}

/** The figures of a message: those of a file that came with it, or a table in its text. */
function findFigures(w: Workspace, { text }: MessageRecord): Found | null {
  for (const { path, name } of attachmentsIn(w, text)) {
    const file = findFileByPath(w, path);
    if (!file || file.bytes > LARGEST || file.mime.startsWith('image/')) continue;
    const figures = readFile(readFileSync(w.files.pathOf(file.id), 'utf8'));
    if (figures) return { ...figures, name: name.replace(/\.\w+$/, '') };
  }
  const figures = readMarkdownTable(withoutTags(text));
  return figures && { ...figures, name: phrase(w, 'figures') };
}

/** Makes a table of the latest figures in the conversation, and adds up what can be added. */
export const keepFigures: Script = async (turn) => {
  const { w, botId, threadId } = turn;
  const found = readBranch(w, threadId)
    .toReversed()
    .map((message) => findFigures(w, message))
    .find((figures) => figures !== null);
  if (!found) {
    return {
      text: phrase(
        w,
        'I see no figures here yet. Send me a CSV file or write **table**, and then **keep these figures as data**.',
      ),
    };
  }
  const { tables } = await describeData(w, botId);
  const taken = new Set(tables.map(({ name }) => name.toLowerCase()));
  let name = found.name;
  for (let next = 2; taken.has(name.toLowerCase()); next++) name = `${found.name} ${next}`;
  const count = found.rows.length;
  await turn.steps.run({
    name: 'data_load',
    detail: name,
    work: async () => {
      await keepTable(w, botId, { ...found, name }, false);
      return phrase(w, 'Rows: {count}.', { count });
    },
  });
  const text = phrase(
    w,
    'These figures are now data of mine: the table **{name}** with {count} rows. You find it beside the chat under **Data**.',
    { name, count },
  );
  const numbers = found.columns.filter((_, index) =>
    found.rows.every((row) => row[index] === null || typeof row[index] === 'number'),
  );
  if (numbers.length === 0) return { text };
  const sums = numbers.map((column) => `ROUND(SUM(${quote(column)}), 2) AS ${quote(column)}`);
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
  return { text: 'rows' in total ? `${text}\n\n${tableOf(total)}` : text };
};
