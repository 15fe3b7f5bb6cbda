import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import { getDate } from './noteLines';

interface Change {
  path: string;
  at: number;
  before: string | null;
  after: string | null;
  /** The current text of the note. */
  text: string | null;
}

const MAX_FACTS = 15;
const MAX_FACT_LENGTH = 300;
/** A change that adds more lines rewrites the note instead of adding facts. */
const MAX_ADDED_LINES = 5;

/**
 * In characters. Every turn compares the changed texts, so only this much of them is read. It is
 * enough for 30 changes to a main note of the length that conversations contain.
 */
const MAX_COMPARED_LENGTH = 1_500_000;

const linesOf = (text: string | null): string[] =>
  (text ?? '').split('\n').filter((line) => line.trim() && !line.startsWith('#'));

/**
 * Returns the lines that were added or corrected last and are still in the bot's notes, newest
 * first.
 */
export function listLatestFacts(w: Workspace, botId: string): string[] {
  const changes = w.db.all<Change>(
    `SELECT c.path, at, before, after, n.text FROM noteChanges c
        JOIN notes n ON n.botId = c.botId AND n.path = c.path
      WHERE c.botId = ? AND after IS NOT NULL AND c.path NOT LIKE 'memory/log/%'
      ORDER BY c.seq DESC LIMIT 30`,
    botId,
  );
  const facts = new Map<string, string>();
  let compared = 0;
  for (const { path, at, before, after, text } of changes) {
    compared += (before?.length ?? 0) + (after?.length ?? 0);
    if (compared > MAX_COMPARED_LENGTH) break;
    const old = new Set(linesOf(before));
    const added = linesOf(after).filter((line) => !old.has(line));
    if (added.length === 0 || added.length > MAX_ADDED_LINES) continue;
    const now = new Set(linesOf(text));
    for (const line of added.reverse()) {
      // Adds the name of the note, because a line alone does not always say what it is about.
      const source = path === MAIN_NOTE ? '' : ` (${path})`;
      if (!now.has(line) || line.length > MAX_FACT_LENGTH || facts.has(line + source)) continue;
      facts.set(line + source, getDate(line) ?? localDateTimeOf(w, at)[0]);
    }
  }
  // Sorts the facts by their own dates. The order of the changes can differ, because a line may
  // have been moved to another note long after it was written.
  return [...facts]
    .sort(([, one], [, other]) => other.localeCompare(one))
    .slice(0, MAX_FACTS)
    .map(([fact]) => fact);
}
