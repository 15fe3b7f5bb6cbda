import { withoutFrontMatter } from '../../../src/engine/migration/fields';
import { hashOf } from '../ids';
import type { Database } from './database';

/**
 * "set instructions" are those that an import has given to a bot. A later import may replace them,
 * but never the user's own. A "refused memory" was switched off in the review.
 */
export type TextKind =
  'instructions' | 'set instructions' | 'skill' | 'routine' | 'memory' | 'refused memory' | 'chat';

/**
 * Returns a function for the texts that one bot receives from one export. It gives equal texts
 * different hashes, so that each arrives.
 */
export function createTextHasher() {
  const counts = new Map<string, number>();
  return (kind: TextKind, text: string): string => {
    const hash = hashOf(`${kind}\0${text}`);
    const count = counts.get(hash) ?? 0;
    counts.set(hash, count + 1);
    return count === 0 ? hash : hashOf(`${hash} ${count}`);
  };
}

export const hashText = (kind: TextKind, text: string): string => createTextHasher()(kind, text);

/** Returns the text of a line in the notes of a bot, without its title. */
export const readLineText = (line: string): string =>
  line.replace(/^(?:- )+(?:\*\*.*?\*\* — )?/, '');

/** A routine is its prompt and its time, in whatever time zone. */
export function readRoutineText(prompt: string, schedule: Record<string, unknown>): string {
  const { timeZone: _, anchorAt: __, ...time } = schedule;
  return JSON.stringify([prompt, ...Object.entries(time).sort()]);
}

export function noteReceived(
  db: Database,
  { accountId, botId }: { accountId: string; botId: string },
  hash: string,
): void {
  db.run(
    'INSERT OR IGNORE INTO importedParts (accountId, botId, hash) VALUES (?, ?, ?)',
    ...[accountId, botId, hash],
  );
}

/**
 * Notes everything that a bot has as received, so that the next import does not bring it again. For
 * bots whose texts were imported without a note.
 */
export function notePresentTexts(db: Database, bot: { accountId: string; botId: string }): void {
  const hash = createTextHasher();
  const read = (sql: string) => db.all<{ text: string; more?: string }>(sql, bot.botId);
  const hashes = [
    ...read('SELECT text FROM skills WHERE botId = ?').map(({ text }) =>
      hash('skill', withoutFrontMatter(text)),
    ),
    ...read(`SELECT prompt AS text, schedule AS more FROM routines
      WHERE botId = ? AND json_valid(schedule)`).map(({ text, more = '{}' }) =>
      hash('routine', readRoutineText(text, { ...JSON.parse(more) })),
    ),
    ...read(`SELECT text, path LIKE 'memory/routines-from-%' AS more FROM notes
      WHERE botId = ? AND path NOT LIKE 'memory/log/%'`).flatMap(({ text, more }) =>
      text
        .split('\n')
        .filter((line) => line.startsWith('- '))
        .map((line) => hash(more ? 'routine' : 'memory', readLineText(line))),
    ),
    ...read(`SELECT record ->> '$.instructions' AS text FROM bots
      WHERE id = ? AND json_valid(record) AND text <> ''`).map(({ text }) =>
      hash('instructions', text),
    ),
  ];
  // The bot has had instructions and chats. Which ones is not known.
  if (hashes.length > 0) hashes.push(hash('instructions', ''));
  hashes.push(hash('chat', ''));
  for (const one of hashes) noteReceived(db, bot, one);
}
