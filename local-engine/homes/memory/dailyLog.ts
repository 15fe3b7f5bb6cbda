/*
 * Keeps a note for each day, to which a timed line is added when a user begins something new. The
 * thread's last stored message decides that, so logTalk has to run before the new one is stored,
 * or it would find that one.
 */
import { momentOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { hideVaultValues } from '../safe/secrets';
import { inOneLine } from '../threads/oneLine';
import type { Thread } from '../threads/threads';
import { changeNote, findNote } from './memory';
import { addLine } from './noteLines';

/** Who takes a conversation up after this long speaks of something new. */
const PAUSE = 3600_000;

export function addToLog(w: Workspace, botId: string, words: string): void {
  const [day, time] = momentOf(w, w.clock.now());
  const path = `memory/log/${day}.md`;
  const text = addLine(findNote(w, botId, path)?.text ?? '', `${time} ${words}`);
  changeNote(w, botId, { path, text, actor: 'bot' });
}

/** Notes what the user comes with, not each word that follows. */
export function logTalk(w: Workspace, { id, botId }: Thread, message: string): void {
  const words = inOneLine(message);
  const last = w.db.first<{ at: number }>(
    'SELECT at FROM messages WHERE threadId = ? AND sendId IS NOT NULL ORDER BY seq DESC LIMIT 1',
    id,
  );
  const now = w.clock.now();
  // After a message at 10:00, one at 10:50 goes on, while one at 11:00 is logged. So is 00:10
  // after 23:50, as the new day has its own log.
  const goesOn = last && now - last.at < PAUSE && momentOf(w, now)[0] === momentOf(w, last.at)[0];
  if (words && !goesOn) addToLog(w, botId, hideVaultValues(w, words));
}
