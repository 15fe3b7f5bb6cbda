/*
 * Appends timed lines to a bot's note for the current local day. logConversation decides whether a
 * message opens a topic and passes its line to addToLog, which stores the whole extended note
 * through changeNote.
 */
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import type { Thread } from '../threads/threads';
import { toSingleLine } from '../threads/toSingleLine';
import { hideVaultValues } from '../vault/secrets';
import { changeNote, findNote } from './memory';
import { addLine } from './noteLines';

/** A message after such a long pause starts a new topic. */
const NEW_TOPIC_AFTER = 3600_000;

export function addToLog(w: Workspace, botId: string, entry: string): void {
  const [day, time] = localDateTimeOf(w, w.clock.now());
  const path = `memory/log/${day}.md`;
  const text = addLine(findNote(w, botId, path)?.text ?? '', `${time} ${entry}`);
  changeNote(w, botId, { path, text, actor: 'bot' });
}

/** Logs the first message of a topic, not each one that follows. */
export function logConversation(w: Workspace, { id, botId }: Thread, message: string): void {
  // Has to run before the new message is stored with a sendId, or the message would count as its
  // own predecessor.
  const last = w.db.first<{ at: number }>(
    'SELECT at FROM messages WHERE threadId = ? AND sendId IS NOT NULL ORDER BY seq DESC LIMIT 1',
    id,
  );
  const now = w.clock.now();
  // A new day also starts a topic: 00:10 after 23:50 is logged again, in the new day's note.
  const isContinued =
    last &&
    now - last.at < NEW_TOPIC_AFTER &&
    localDateTimeOf(w, now)[0] === localDateTimeOf(w, last.at)[0];
  const line = isContinued ? '' : toSingleLine(hideVaultValues(w, message));
  if (line) addToLog(w, botId, line);
}
