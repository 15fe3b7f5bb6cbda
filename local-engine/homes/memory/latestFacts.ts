import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { momentOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { dayOf } from './noteLines';

interface Change {
  path: string;
  at: number;
  before: string | null;
  after: string | null;
  /** How the note reads now. */
  text: string | null;
}

const MOST = 15;
const LONGEST = 300;
/** Who changes more lines at once rewrites a note and notes no single fact. */
const FEW = 5;

const linesOf = (text: string | null): string[] =>
  (text ?? '').split('\n').filter((line) => line.trim() && !line.startsWith('#'));

/** The lines that were noted or corrected last and still stand in the bot's notes, the newest first. */
export function listLatestFacts(w: Workspace, botId: string): string[] {
  const changes = w.db.all<Change>(
    `SELECT c.path, at, before, after, n.text FROM noteChanges c
        JOIN notes n ON n.botId = c.botId AND n.path = c.path
      WHERE c.botId = ? AND after IS NOT NULL AND c.path NOT LIKE 'memory/log/%'
      ORDER BY c.seq DESC LIMIT 30`,
    botId,
  );
  const facts = new Map<string, string>();
  for (const { path, at, before, after, text } of changes) {
    const [old, now] = [new Set(linesOf(before)), new Set(linesOf(text))];
    const added = linesOf(after).filter((line) => !old.has(line));
    if (added.length > FEW) continue;
    for (const line of added.reverse()) {
      // Of whom it speaks may stand in the name of its note.
      const place = path === MAIN_NOTE ? '' : ` (${path})`;
      if (!now.has(line) || line.length > LONGEST || facts.has(line + place)) continue;
      facts.set(line + place, dayOf(line) ?? momentOf(w, at)[0]);
    }
  }
  // A line may have moved to another note long after it was written.
  return [...facts]
    .sort(([, one], [, other]) => other.localeCompare(one))
    .slice(0, MOST)
    .map(([fact]) => fact);
}
