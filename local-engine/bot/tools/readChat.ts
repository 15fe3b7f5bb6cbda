import { textIn } from '../../base/http/input';
import { languageOf } from '../../base/words/language';
import { momentOf } from '../../base/words/timeZone';
import { sayMessage } from '../../homes/seed/sayFirst';
import { isAtGuest } from '../../sharing/loan';
import { shorten } from '../turn/shorten';
import type { Turn } from '../turn/turn';
import type { OwnTool } from './tools';

const BEFORE = 6;
const MOST = 60;
const MAX_CHARACTERS = 16_000;

interface Row {
  id: string;
  seq: number;
  at: number;
  role: string;
  text: string;
  sendId?: string;
  turnId?: string;
}

/** Enough of a message's id to find it again. */
export const chatMark = (messageId: string): string => messageId.slice(0, 10);

/** What was said around a message, and the mark with which the reading goes on. */
function readAround(turn: Turn, mark: string): string {
  const { w, botId } = turn;
  const onlyOf = isAtGuest(turn) ? botId : null;
  const found =
    mark.length >= 6 &&
    w.db.first<{ threadId: string; seq: number; title: string }>(
      `SELECT threadId, seq, title FROM messages JOIN threads ON threads.id = threadId
        WHERE messages.id >= ? AND messages.id < ? AND messages.accountId = ?
          AND (? IS NULL OR threads.botId = ?)`,
      ...[mark, `${mark}~`, w.accountId, onlyOf, onlyOf],
    );
  if (!found) throw new Error('No message has this mark. "session_search" gives the marks.');
  const { threadId, seq, title } = found;
  const first = w.db.first<{ seq: number }>(
    `SELECT MIN(seq) AS seq FROM
      (SELECT seq FROM messages WHERE threadId = ? AND seq <= ? ORDER BY seq DESC LIMIT ${BEFORE})`,
    ...[threadId, seq],
  );
  const rows = w.db.all<Row>(
    `SELECT id, seq, at, sendId, turnId, record ->> '$.role' AS role, record ->> '$.text' AS text
      FROM messages WHERE threadId = ? AND seq >= ? ORDER BY seq LIMIT ${MOST}`,
    ...[threadId, first?.seq ?? seq],
  );
  const lines = [`"${title}"`];
  let size = 0;
  for (const row of rows) {
    const [day] = momentOf(w, row.at);
    const { text } = sayMessage(languageOf(w), row, () => false);
    const line = `${day}, ${row.role === 'user' ? 'user' : 'assistant'}: ${text}`;
    size += line.length;
    // The one that was asked for comes in any case.
    if (size > MAX_CHARACTERS && row.seq > seq) {
      return [...lines, `[It goes on: read_chat with ${chatMark(row.id)}]`].join('\n\n');
    }
    lines.push(shorten(line, MAX_CHARACTERS));
  }
  return lines.join('\n\n');
}

export const readChat: OwnTool = {
  name: 'read_chat',
  description:
    'Reads what was said around a message of an earlier conversation, also of one that the user has brought over from another assistant. Give the mark that session_search shows for it.',
  fields: { mark: { type: 'string' } },
  needed: ['mark'],
  detail: () => '',
  work: (turn, input) => readAround(turn, textIn(input, 'mark')),
};
