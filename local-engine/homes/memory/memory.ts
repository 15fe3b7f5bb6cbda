import { StringDecoder } from 'node:string_decoder';
import { isMemoryPath, MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { Refusal } from '../../base/http/refusal';
import { hashOf, newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { findBot } from '../bots/bots';

/** How much of a text fits: whole lines, as far as there is room for them. */
export interface Budget {
  maxLines: number;
  maxBytes: number;
}

/** How much of the main note every conversation of the bot carries. */
export const BUDGET: Budget = { maxLines: 200, maxBytes: 24_576 };

const LARGEST = 256 * 1024;

export interface Note {
  path: string;
  text: string;
  modifiedAt: number;
}

interface NoteSize {
  path: string;
  bytes: number;
  modifiedAt: number;
}

export interface NoteEdit {
  path: string;
  /** Null: the note does not exist afterwards. */
  text: string | null;
  actor: 'user' | 'bot';
  threadId?: string;
}

const bytesOf = (text: string) => Buffer.byteLength(text);
const countLines = (text: string) => (text ? text.replace(/\n$/, '').split('\n').length : 0);

export const isLog = (path: string): boolean => path.startsWith('memory/log/');

export const findNote = (w: Workspace, botId: string, path: string): Note | undefined =>
  w.db.first<Note>(
    'SELECT path, text, modifiedAt FROM notes WHERE botId = ? AND path = ?',
    findBot(w, botId).id,
    path,
  );

export const listNotes = (w: Workspace, botId: string): NoteSize[] =>
  w.db.all<NoteSize>(
    `SELECT path, length(CAST(text AS BLOB)) AS bytes, modifiedAt FROM notes
      WHERE botId = ? ORDER BY path`,
    findBot(w, botId).id,
  );

/** What the bot has noted, its main note as far as every conversation carries it. */
export function readMemory(w: Workspace, botId: string) {
  const text = findNote(w, botId, MAIN_NOTE)?.text ?? '';
  const [lines, bytes] = [countLines(text), bytesOf(text)];
  const truncated = lines > BUDGET.maxLines || bytes > BUDGET.maxBytes;
  const others = listNotes(w, botId)
    .filter(({ path }) => path !== MAIN_NOTE)
    .map((note) => ({ ...note, name: note.path.slice(note.path.lastIndexOf('/') + 1, -3) }));
  return {
    text: cutToBudget(text, BUDGET),
    index: { lines, bytes, ...BUDGET, truncated },
    topics: others.filter(({ path }) => !isLog(path)),
    logs: others.filter(({ path }) => isLog(path)),
  };
}

/** The beginning of a text that fits. Of a single line that is too long it is the part that does. */
export function cutToBudget(text: string, { maxLines, maxBytes }: Budget): string {
  const lines = text.split('\n').slice(0, maxLines).join('\n');
  if (bytesOf(lines) <= maxBytes) return lines;
  const bytes = Buffer.from(lines).subarray(0, maxBytes);
  const lineEnd = bytes.lastIndexOf('\n');
  // Leaves out a character that was cut in the middle.
  return new StringDecoder('utf8').write(lineEnd > 0 ? bytes.subarray(0, lineEnd) : bytes);
}

function needPath(path: string): void {
  if (isMemoryPath(path)) return;
  throw new Refusal(400, 'bad_path', 'The memory has no place for a file of this name.', 'path');
}

/** How many changes of a bot's notes can be looked up and taken back. */
const KEPT_CHANGES = 500;

interface Change extends NoteEdit {
  before: string | null;
}

/** The last change of a day's log, to which the bot adds: each line alone would fill the journal. */
function takeLogChange(w: Workspace, botId: string, { path, actor }: Change) {
  if (actor !== 'bot' || !isLog(path)) return undefined;
  const last = w.db.first<{ seq: number; id: string; before: string | null; actor: string }>(
    `SELECT seq, id, before, actor FROM noteChanges WHERE botId = ? AND path = ?
      ORDER BY seq DESC LIMIT 1`,
    botId,
    path,
  );
  if (last?.actor !== 'bot') return undefined;
  w.db.run('DELETE FROM noteChanges WHERE seq = ?', last.seq);
  return last;
}

function noteChange(w: Workspace, botId: string, change: Change): void {
  const { id, before } = takeLogChange(w, botId, change) ?? { id: newId(), before: change.before };
  const { path, text, actor, threadId = null } = change;
  w.db.run(
    `INSERT INTO noteChanges (id, botId, path, at, actor, threadId, before, after)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    ...[id, botId, path, w.clock.now(), actor, threadId, before, text],
  );
  w.db.run(
    `DELETE FROM noteChanges WHERE botId = ? AND seq <=
      (SELECT seq FROM noteChanges WHERE botId = ? ORDER BY seq DESC LIMIT 1 OFFSET ${KEPT_CHANGES})`,
    botId,
    botId,
  );
}

/** Changes a note and keeps what it was in the journal. */
export function changeNote(w: Workspace, botId: string, edit: NoteEdit): void {
  const { path, text } = edit;
  needPath(path);
  if (text !== null && bytesOf(text) > LARGEST) {
    throw new Refusal(413, 'note_too_large', `A note holds at most ${LARGEST / 1024} KB.`, 'text');
  }
  const { id } = findBot(w, botId);
  const before = findNote(w, id, path)?.text ?? null;
  if (before === text) return;
  w.db.transaction(() => {
    if (text === null) w.db.run('DELETE FROM notes WHERE botId = ? AND path = ?', id, path);
    else {
      const sql =
        'INSERT OR REPLACE INTO notes (botId, path, text, modifiedAt) VALUES (?, ?, ?, ?)';
      w.db.run(sql, id, path, text, w.clock.now());
    }
    noteChange(w, id, { ...edit, before });
  });
}

/** Brings the note's present text with it, so that the writer can compare. */
class NoteConflict extends Refusal {
  constructor(private readonly current: string | undefined) {
    super(409, 'note_changed', 'This note has changed since it was read.');
  }

  override toBody() {
    const { current } = this;
    const currentHash = current === undefined ? '' : hashOf(current);
    return { ...super.toBody(), current: current ?? '', currentHash };
  }
}

interface Writing {
  path: string;
  text: string;
  /** Names the text that the writer has read; absent when there was no note. */
  expectedHash?: string;
}

/** Writes a note unless somebody has changed, made or deleted it since it was read. */
export function saveNote(w: Workspace, botId: string, { path, text, expectedHash }: Writing): void {
  needPath(path);
  const current = findNote(w, botId, path)?.text;
  const isKnown = current === undefined ? !expectedHash : expectedHash === hashOf(current);
  // The same text may come again, when the answer to the first writing was lost.
  if (!isKnown && current !== text) throw new NoteConflict(current);
  changeNote(w, botId, { path, text, actor: 'user' });
}
