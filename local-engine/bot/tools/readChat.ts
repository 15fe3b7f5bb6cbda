/*
 * Lets the model read an earlier conversation from a mark, which is the beginning of a message id.
 * The mark is resolved to a thread and a position, a window of rows around it is loaded, and these
 * become dated lines until the text is too long. The result then ends with the mark of the first
 * message left out, which the model can pass to the next call.
 */
import { getText } from '../../base/http/input';
import { languageOf } from '../../base/texts/language';
import { localDateTimeOf } from '../../base/texts/timeZone';
import { isLentToGuest } from '../../sharing/loan';
import { translateSeedMessage } from '../../workspaces/seed/translateSeedTexts';
import { shorten } from '../turn/shorten';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';

const MESSAGES_BEFORE = 6;
const MAX_MESSAGES = 60;
const MAX_CHARACTERS = 16_000;

/**
 * `sendId` and `turnId` are not used here directly, but the whole row is handed to
 * translateSeedMessage.
 */
interface Row {
  id: string;
  seq: number;
  at: number;
  role: string;
  text: string;
  sendId?: string;
  turnId?: string;
}

/**
 * The beginning of a message id. It is short for the model, and long enough to find the message.
 */
export const getMessageMark = (messageId: string): string => messageId.slice(0, 10);

/**
 * Returns the messages around a mark. If there are more, it ends with the mark at which to
 * continue.
 */
function readAround(turn: Turn, mark: string): string {
  const { w, botId } = turn;
  // For a bot lent to a guest the search is confined to the threads of this bot. Otherwise null
  // switches that condition off in the query.
  const onlyOf = isLentToGuest(turn) ? botId : null;
  // Finds ids that begin with the mark through a range, as "~" sorts after ASCII letters and
  // digits. Marks under 6 characters are refused with the same error as unknown ones. `IS NOT 1`
  // also accepts threads whose record has no `forGuests`.
  const found =
    mark.length >= 6 &&
    w.db.first<{ threadId: string; seq: number; title: string }>(
      `SELECT threadId, seq, title FROM messages JOIN threads ON threads.id = threadId
        WHERE messages.id >= ? AND messages.id < ? AND messages.accountId = ?
          AND (? IS NULL OR threads.botId = ?) AND threads.record ->> '$.forGuests' IS NOT 1`,
      ...[mark, `${mark}~`, w.accountId, onlyOf, onlyOf],
    );
  if (!found) throw new Error('No message has this mark. "session_search" gives the marks.');
  const { threadId, seq, title } = found;
  // The marked message is one of the six, so at most five come before it: with unbroken numbers, a
  // mark at 20 starts the window at 15.
  const first = w.db.first<{ seq: number }>(
    `SELECT MIN(seq) AS seq FROM
      (SELECT seq FROM messages WHERE threadId = ? AND seq <= ? ORDER BY seq DESC LIMIT ${MESSAGES_BEFORE})`,
    ...[threadId, seq],
  );
  const rows = w.db.all<Row>(
    `SELECT id, seq, at, sendId, turnId, record ->> '$.role' AS role, record ->> '$.text' AS text
      FROM messages WHERE threadId = ? AND seq >= ? ORDER BY seq LIMIT ${MAX_MESSAGES}`,
    ...[threadId, first?.seq ?? seq],
  );
  const lines = [`"${title}"`];
  let size = 0;
  for (const row of rows) {
    const [day] = localDateTimeOf(w, row.at);
    const { text } = translateSeedMessage(languageOf(w), row, () => false);
    const line = `${day}, ${row.role === 'user' ? 'user' : 'assistant'}: ${text}`;
    // Counts the full length, before shortening. A marked message of 20,000 characters is thus
    // shown cut, and the next row ends the text. As that row comes after the marked one, a further
    // call always moves forward.
    size += line.length;
    // The requested message is always included, however long it is.
    if (size > MAX_CHARACTERS && row.seq > seq) {
      return [...lines, `[It goes on: read_chat with ${getMessageMark(row.id)}]`].join('\n\n');
    }
    lines.push(shorten(line, MAX_CHARACTERS));
  }
  return lines.join('\n\n');
}

export const readChatTool: BuiltInTool = {
  name: 'read_chat',
  description:
    'Reads what was said around a message of an earlier conversation, also of one that the user has brought over from another assistant. Give the mark that session_search shows for it.',
  parameters: { mark: { type: 'string' } },
  required: ['mark'],
  describeStep: () => '',
  run: (turn, input) => readAround(turn, getText(input, 'mark')),
};
