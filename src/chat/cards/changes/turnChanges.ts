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

/** The journal's entries that this turn has made. */
export function entriesOfTurn<Entry extends Pick<MemoryJournalEntry, 'path' | 'threadId' | 'at'>>(
  journal: readonly Entry[],
  message: Message,
  threadId: string,
): Entry[] {
  const { digest } = message;
  if (!digest) return [];
  const end = digest.at ?? message.at;
  const paths = digest.memory?.map(({ path }) => path) ?? [];
  return journal.filter(
    (entry) =>
      paths.includes(entry.path) &&
      (!entry.threadId || entry.threadId === threadId) &&
      entry.at >= end - digest.durationMs - TOLERANCE &&
      entry.at <= end + TOLERANCE,
  );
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
