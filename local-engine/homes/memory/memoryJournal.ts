import { diffLines } from 'diff';
import { notFound, Refusal } from '../../base/http/refusal';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { findBot } from '../bots/bots';
import { changeNote, findNote } from './memory';

/** Null: there was no note. */
interface Versions {
  before: string | null;
  after: string | null;
}

interface JournalRow extends Versions {
  id: string;
  path: string;
  at: number;
  actor: string;
  threadId: string | null;
  threadTitle: string | null;
  /** Whether the note is still as this change has left it. */
  isLatest: 0 | 1;
  /** Whether the note is again as it was before this change. */
  isUndone: 0 | 1;
}

const rowsOfBot = `SELECT c.id, c.path, c.at, c.actor, c.threadId, t.title AS threadTitle,
    c.before, c.after, n.text IS c.after AS isLatest,
    n.text IS c.before AS isUndone
  FROM noteChanges c LEFT JOIN threads t ON t.id = c.threadId
    LEFT JOIN notes n ON n.botId = c.botId AND n.path = c.path
  WHERE c.botId = ?`;

/** In milliseconds. Two long notes without a common line would hold everybody else up. */
const LONGEST_SEARCH = 20;

const inLines = (text: string | null) => (text ? text.replace(/\n?$/, '\n') : '');

/** The changed lines with their signs, and a mark where others stand between them. */
function compare({ before, after }: Versions) {
  const [old, now] = [inLines(before), inLines(after)];
  const parts = diffLines(old, now, { timeout: LONGEST_SEARCH }) ?? [
    { removed: true, added: false, value: old, count: old.split('\n').length - 1 },
    { removed: false, added: true, value: now, count: now.split('\n').length - 1 },
  ];
  const count = { added: 0, removed: 0 };
  const lines = parts.flatMap((part, index) => {
    if (!part.added && !part.removed) return index > 0 && index < parts.length - 1 ? ['…'] : [];
    count[part.added ? 'added' : 'removed'] += part.count;
    const sign = part.added ? '+' : '-';
    return part.value
      .replace(/\n$/, '')
      .split('\n')
      .map((line) => sign + line);
  });
  return { ...count, diff: lines.join('\n') };
}

function kindOf({ before, after }: Versions): string {
  if (before === null) return 'created';
  return after === null ? 'deleted' : 'updated';
}

const changedSince = 'The note has changed since.';

/** The newest change first. */
export function readJournal(w: Workspace, botId: string, limit: number) {
  const { id: ownId, threadId: mainThread } = findBot(w, botId);
  const rows = w.db.all<JournalRow>(`${rowsOfBot} ORDER BY c.seq DESC LIMIT ?`, ownId, limit);
  return rows.map((row) => {
    const { id, path, at, actor, threadId, threadTitle } = row;
    const canRevert = row.isLatest === 1;
    return {
      ...{ id, path, at, actor, via: actor === 'user' ? 'editor' : 'chat', kind: kindOf(row) },
      ...compare(row),
      ...(threadId && { threadId }),
      // Nobody has given the main thread its name.
      ...(threadId !== mainThread && threadTitle && { threadTitle }),
      canRevert,
      ...(row.isUndone === 1 && { isUndone: true }),
      ...(!canRevert && { revertUnavailableReason: phrase(w, changedSince) }),
    };
  });
}

interface TurnPlace {
  botId: string;
  threadId: string;
  since: number;
}

/** The notes that a bot has changed in a conversation, each with what became of it. */
export function listTurnChanges(w: Workspace, { botId, threadId, since }: TurnPlace) {
  const rows = w.db.all<Versions & { path: string }>(
    `SELECT path, before, after FROM noteChanges
      WHERE botId = ? AND threadId = ? AND actor = 'bot' AND at >= ? ORDER BY seq`,
    ...[botId, threadId, since],
  );
  const notes = new Map<string, Versions>();
  for (const { path, before, after } of rows) {
    notes.set(path, { before: (notes.get(path) ?? { before }).before, after });
  }
  return [...notes].map(([path, versions]) => ({ path, kind: kindOf(versions) }));
}

/** Brings a note back to what it was before one change. */
export function revertNote(w: Workspace, botId: string, entryId: string): void {
  const row = w.db.first<JournalRow>(`${rowsOfBot} AND c.id = ?`, findBot(w, botId).id, entryId);
  if (!row) throw notFound('change');
  // Whoever presses twice finds it done.
  if ((findNote(w, botId, row.path)?.text ?? null) === row.before) return;
  if (!row.isLatest) throw new Refusal(409, 'note_changed', changedSince);
  changeNote(w, botId, { path: row.path, text: row.before, actor: 'user' });
}
