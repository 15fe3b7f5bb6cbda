import { diffLines } from 'diff';
import { calculateInSteps } from '../../base/database/runInSteps';
import { ApiError, notFound } from '../../base/http/apiError';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { requireBot } from '../bots/bots';
import { changeNote, findNote } from './memory';

/** Null: the note did not exist. */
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
  /** Whether the note still has the text that this change has given it. */
  isLatest: 0 | 1;
  /** Whether the note has the same text again as before this change. */
  isUndone: 0 | 1;
}

const rowsOfBot = `SELECT c.id, c.path, c.at, c.actor, c.threadId, t.title AS threadTitle,
    c.before, c.after, n.text IS c.after AS isLatest,
    n.text IS c.before AS isUndone
  FROM noteChanges c LEFT JOIN threads t ON t.id = c.threadId
    LEFT JOIN notes n ON n.botId = c.botId AND n.path = c.path
  WHERE c.botId = ?`;

/** In milliseconds. Comparing two long notes without a common line would block the engine. */
const DIFF_TIMEOUT = 20;

const withFinalNewline = (text: string | null) => (text ? text.replace(/\n?$/, '\n') : '');

/** Returns the changed lines with `+` or `-`, and `…` for unchanged lines between them. */
function diffVersions({ before, after }: Versions) {
  const [old, now] = [withFinalNewline(before), withFinalNewline(after)];
  const parts = diffLines(old, now, { timeout: DIFF_TIMEOUT }) ?? [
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

const CHANGED_SINCE = 'The note has changed since.';

/** Returns the changes to a bot's notes, newest first. */
export async function readJournal(w: Workspace, botId: string, limit: number) {
  const { id: ownId, threadId: mainThread } = requireBot(w, botId);
  const rows = w.db.all<JournalRow>(`${rowsOfBot} ORDER BY c.seq DESC LIMIT ?`, ownId, limit);
  const describe = (row: JournalRow) => {
    const { id, path, at, actor, threadId, threadTitle } = row;
    const canRevert = row.isLatest === 1;
    return {
      ...{ id, path, at, actor, via: actor === 'user' ? 'editor' : 'chat', kind: kindOf(row) },
      ...diffVersions(row),
      ...(threadId && { threadId }),
      // Leaves out the title of the main thread, because the user has not chosen it.
      ...(threadId !== mainThread && threadTitle && { threadTitle }),
      canRevert,
      ...(row.isUndone === 1 && { isUndone: true }),
      ...(!canRevert && { revertUnavailableReason: translate(w, CHANGED_SINCE) }),
    };
  };
  const entries: ReturnType<typeof describe>[] = [];
  const describeAll = function* () {
    for (const row of rows) {
      entries.push(describe(row));
      yield;
    }
  };
  await calculateInSteps(describeAll());
  return entries;
}

interface TurnPlace {
  botId: string;
  threadId: string;
  since: number;
}

/** Returns the notes that the bot has changed in a thread since the given time. */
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

/** Restores the text that a note had before one change. */
export function revertNote(w: Workspace, botId: string, entryId: string): void {
  const row = w.db.first<JournalRow>(`${rowsOfBot} AND c.id = ?`, requireBot(w, botId).id, entryId);
  if (!row) throw notFound('change');
  // After a double click, the second request finds the change reverted.
  if ((findNote(w, botId, row.path)?.text ?? null) === row.before) return;
  if (!row.isLatest) throw new ApiError(409, 'note_changed', CHANGED_SINCE);
  changeNote(w, botId, { path: row.path, text: row.before, actor: 'user' });
}
