import type { MemoryJournalEntry } from '../../../engine/endpoints/memory';
import type { Message, TurnDigest } from '../../../engine/records/types';

/** How much the time of a journal entry may differ from the time of its turn. */
const TIME_TOLERANCE_MS = 120_000;

export interface ChangedFile {
  path: string;
  /** The kind of change, as a translation key. */
  label: string;
}

export const listFiles = ({ files }: TurnDigest): ChangedFile[] => [
  ...(files?.changed ?? []).map((path) => ({ path, label: 'изменён' })),
  ...(files?.added ?? []).map((path) => ({ path, label: 'добавлен' })),
  ...(files?.deleted ?? []).map((path) => ({ path, label: 'удалён ботом' })),
];

export const countFiles = (digest: TurnDigest): number =>
  listFiles(digest).length + (digest.files?.truncated ?? 0);

type JournalEntry = Pick<MemoryJournalEntry, 'path' | 'threadId' | 'at'>;

/**
 * Returns the memory journal entries of a turn. Other turns may have changed the same note
 * shortly before or after, so only the entries nearest in time count for each note.
 */
export function findTurnEntries<EntryType extends JournalEntry>(
  journal: readonly EntryType[],
  message: Message,
  threadId: string,
): EntryType[] {
  const { digest } = message;
  if (!digest) return [];
  const end = digest.at ?? message.at;
  const getTimeDistance = ({ at }: JournalEntry) =>
    Math.max(end - digest.durationMs - at, at - end, 0);
  return (digest.memory ?? []).flatMap(({ path }) => {
    const entries = journal.filter(
      (entry) =>
        entry.path === path &&
        (!entry.threadId || entry.threadId === threadId) &&
        getTimeDistance(entry) <= TIME_TOLERANCE_MS,
    );
    const nearest = Math.min(...entries.map(getTimeDistance));
    return entries.filter((entry) => getTimeDistance(entry) === nearest);
  });
}

/**
 * Returns the lines that a turn added and removed, without the marks of Markdown lists and
 * headings.
 */
export function readChangedLines(entries: readonly Pick<MemoryJournalEntry, 'diff'>[]) {
  const lines = new Map<string, { isNew: boolean; text: string }>();
  for (const line of entries.flatMap(({ diff }) => diff.split('\n'))) {
    const [, sign, text = ''] = /^([+-])\s*(?:[-*#]+\s+)?(.*\S)/.exec(line) ?? [];
    if (sign) lines.set(sign + text, { isNew: sign === '+', text });
  }
  return [...lines.values()];
}
