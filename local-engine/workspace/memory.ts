/*
 * Keeps the notes of a bot as rows of text and journals each change in the same transaction.
 * Saving and reverting first compare the present text with the one expected, then both go through
 * changeNote, which checks the path and does the writing. The journal holds the full text before
 * and after a change; its kind and its diff are worked out from that pair on reading.
 */
import type { Workspace } from '../context';
import { notFound, Refusal } from '../http/refusal';
import { hashOf, newId } from '../ids';
import { findBot } from './bots';

/** How much of the main file every conversation of the bot carries. */
const BUDGET = { maxLines: 200, maxBytes: 24_576 };
const MAIN_FILE = 'MEMORY.md';
/**
 * Three shapes pass: MEMORY.md, one file directly below memory/, and a log named by digits in the
 * form of a date, such as memory/log/2027-01-04.md. Other subfolders do not, since a name cannot
 * contain a slash.
 */
const notePaths = /^(?:MEMORY|memory\/[A-Za-z0-9][\w. -]{0,80}|memory\/log\/\d{4}-\d\d-\d\d)\.md$/;

interface Note {
  path: string;
  text: string;
  modifiedAt: number;
}

export interface NoteChange {
  path: string;
  /** Null: the note does not exist afterwards. */
  text: string | null;
  actor: 'user' | 'bot';
  threadId?: string;
}

interface JournalRow {
  id: string;
  path: string;
  at: number;
  actor: string;
  threadId: string | null;
  before: string | null;
  after: string | null;
}

const bytesOf = (text: string) => Buffer.byteLength(text);
/**
 * An empty text has no lines here, whereas split alone would make it one empty line.
 */
const linesOf = (text: string | null) => (text ? text.split('\n') : []);

function listNotes(w: Workspace, botId: string): Note[] {
  const sql = 'SELECT path, text, modifiedAt FROM notes WHERE botId = ? ORDER BY path';
  return w.db.all<Note>(sql, findBot(w, botId).id);
}

export const findNote = (w: Workspace, botId: string, path: string): Note | undefined =>
  listNotes(w, botId).find((note) => note.path === path);

export function readMemory(w: Workspace, botId: string) {
  const notes = listNotes(w, botId);
  const text = notes.find(({ path }) => path === MAIN_FILE)?.text ?? '';
  const [lines, bytes] = [linesOf(text).length, bytesOf(text)];
  // Exactly 200 lines still fit, 201 do not. This only sets a flag; the text is returned whole.
  const truncated = lines > BUDGET.maxLines || bytes > BUDGET.maxBytes;
  const describe = ({ path, text, modifiedAt }: Note) => {
    const name = path.slice(path.lastIndexOf('/') + 1, -'.md'.length);
    return { path, name, bytes: bytesOf(text), modifiedAt };
  };
  const isLog = ({ path }: Note) => path.startsWith('memory/log/');
  const others = notes.filter(({ path }) => path !== MAIN_FILE);
  return {
    text,
    index: { lines, bytes, ...BUDGET, truncated },
    topics: others.filter((note) => !isLog(note)).map(describe),
    logs: others.filter(isLog).map(describe),
  };
}

/** Changes a note and keeps what it was in the journal. */
export function changeNote(w: Workspace, botId: string, change: NoteChange): void {
  const { path, text, actor, threadId = null } = change;
  // The pattern allows dots within a name, so memory/a..b.md would pass it; the second test
  // refuses that.
  if (!notePaths.test(path) || path.includes('..')) {
    throw new Refusal(400, 'bad_path', 'The memory has no place for a file of this name.', 'path');
  }
  const { id } = findBot(w, botId);
  const before = findNote(w, id, path)?.text ?? null;
  // Writing the same text, or deleting a note that does not exist, leaves no journal entry and no
  // new modifiedAt.
  if (before === text) return;
  const now = w.clock.now();
  w.db.transaction(() => {
    // Deleting first lets one path serve for creating, replacing and removing. The transaction
    // keeps a note from changing without its journal entry.
    w.db.run('DELETE FROM notes WHERE botId = ? AND path = ?', id, path);
    if (text !== null) {
      const sql = 'INSERT INTO notes (botId, path, text, modifiedAt) VALUES (?, ?, ?, ?)';
      w.db.run(sql, id, path, text, now);
    }
    w.db.run(
      `INSERT INTO noteChanges (id, botId, path, at, actor, threadId, before, after)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      newId(),
      id,
      path,
      now,
      actor,
      threadId,
      before,
      text,
    );
  });
}

/** Brings the note's present text with it, so that the writer can compare. */
class NoteConflict extends Refusal {
  constructor(private readonly current: string) {
    super(409, 'note_changed', 'This note has changed since it was read.');
  }

  override toBody() {
    return { ...super.toBody(), current: this.current, currentHash: hashOf(this.current) };
  }
}

/** Writes a note that nobody else has changed since it was read. */
export function saveNote(
  w: Workspace,
  botId: string,
  { path, text, expectedHash }: { path: string; text: string; expectedHash?: string },
): void {
  // A missing note is compared as an empty text. Without an expectedHash no comparison takes
  // place.
  const current = findNote(w, botId, path)?.text ?? '';
  if (expectedHash && expectedHash !== hashOf(current)) {
    throw new NoteConflict(current);
  }
  changeNote(w, botId, { path, text, actor: 'user' });
}

/** The lines that differ, without those that both texts begin and end with. */
function compare({ before, after }: JournalRow) {
  const [removed, added] = [linesOf(before), linesOf(after)];
  // The length test ends the loop: two empty lists would otherwise go on matching as undefined.
  // From a, b, c to a, x, c only -b and +x remain. Equal lines between the first and the last
  // difference stay in the diff on both sides.
  while (removed.length > 0 && removed[0] === added[0]) {
    removed.shift();
    added.shift();
  }
  // The ends are compared after the common start is gone, so no line is matched twice: from one
  // line a to two lines a, exactly one counts as added.
  while (removed.length > 0 && removed.at(-1) === added.at(-1)) {
    removed.pop();
    added.pop();
  }
  const diff = [...removed.map((line) => `-${line}`), ...added.map((line) => `+${line}`)];
  return { added: added.length, removed: removed.length, diff: diff.join('\n') };
}

function kindOf({ before, after }: JournalRow): string {
  if (before === null) return 'created';
  return after === null ? 'deleted' : 'updated';
}

const journalColumns = 'id, path, at, actor, threadId, before, after';

export function readJournal(w: Workspace, botId: string, limit: number) {
  const current = new Map(listNotes(w, botId).map(({ path, text }) => [path, text]));
  const rows = w.db.all<JournalRow>(
    `SELECT ${journalColumns} FROM noteChanges WHERE botId = ? ORDER BY seq DESC LIMIT ?`,
    botId,
    limit,
  );
  return rows.map((row) => {
    const { id, path, at, actor, threadId, after } = row;
    // An entry can be reverted while the note still holds the text which that change left. A
    // missing note counts as null and so fits the entry of its deletion.
    const canRevert = (current.get(path) ?? null) === after;
    return {
      ...{ id, path, at, actor, via: 'chat', kind: kindOf(row), ...compare(row), canRevert },
      ...(threadId && { threadId }),
      ...(!canRevert && { revertUnavailableReason: 'The note has changed since.' }),
    };
  });
}

/** Brings a note back to what it was before one change. */
export function revertNote(w: Workspace, botId: string, entryId: string): void {
  const sql = `SELECT ${journalColumns} FROM noteChanges WHERE botId = ? AND id = ?`;
  const entry = w.db.first<JournalRow>(sql, findBot(w, botId).id, entryId);
  if (!entry) throw notFound('change');
  const { path, before, after } = entry;
  // The test of readJournal is made again, because the note may have changed since the journal was
  // read.
  if ((findNote(w, botId, path)?.text ?? null) !== after) {
    throw new Refusal(409, 'note_changed', 'The note has changed since.');
  }
  // Reverting a creation passes null and so deletes the note. The revert gets a journal entry of
  // its own and can be reverted in turn.
  changeNote(w, botId, { path, text: before, actor: 'user' });
}
