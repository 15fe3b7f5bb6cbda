import type { MemoryJournalEntry } from '../../../engine/endpoints/memory';
import type { Message, TurnDigest } from '../../../engine/records/types';

/** The engine writes its journal a little before or after the turn. */
const TOLERANCE = 120_000;

export interface ChangedFile {
  path: string;
  /** The text that says what happened to it. */
  label: string;
}

export const listFiles = ({ files }: TurnDigest): ChangedFile[] => [
  ...(files?.changed ?? []).map((path) => ({ path, label: 'изменён' })),
  ...(files?.added ?? []).map((path) => ({ path, label: 'добавлен' })),
  ...(files?.deleted ?? []).map((path) => ({ path, label: 'удалён ботом' })),
];

export const countFiles = (digest: TurnDigest): number =>
  listFiles(digest).length + (digest.files?.truncated ?? 0);

type Entry = Pick<MemoryJournalEntry, 'path' | 'threadId' | 'at'>;

/** The journal's entries that this turn has made. Another turn may have changed the same note just
 * before or after it: of each note only those count that are nearest to the turn. */
export function entriesOfTurn<Found extends Entry>(
  journal: readonly Found[],
  message: Message,
  threadId: string,
): Found[] {
  const { digest } = message;
  if (!digest) return [];
  const end = digest.at ?? message.at;
  const distanceTo = ({ at }: Entry) => Math.max(end - digest.durationMs - at, at - end, 0);
  return (digest.memory ?? []).flatMap(({ path }) => {
    const entries = journal.filter(
      (entry) =>
        entry.path === path &&
        (!entry.threadId || entry.threadId === threadId) &&
        distanceTo(entry) <= TOLERANCE,
    );
    const nearest = Math.min(...entries.map(distanceTo));
    return entries.filter((entry) => distanceTo(entry) === nearest);
  });
}

/** The lines that a turn has written and struck out, as a reader of the note sees them. */
export function readChangedLines(entries: readonly Pick<MemoryJournalEntry, 'diff'>[]) {
  const lines = new Map<string, { isNew: boolean; text: string }>();
  for (const line of entries.flatMap(({ diff }) => diff.split('\n'))) {
    const [, sign, text = ''] = /^([+-])\s*(?:[-*#]+\s+)?(.*\S)/.exec(line) ?? [];
    if (sign) lines.set(sign + text, { isNew: sign === '+', text });
  }
  return [...lines.values()];
}
