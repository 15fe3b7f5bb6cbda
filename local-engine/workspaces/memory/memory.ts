import { StringDecoder } from 'node:string_decoder';
import { isMemoryPath, MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { ApiError } from '../../base/http/apiError';
import { hashOf, newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { requireBot } from '../bots/bots';

/** A text that exceeds the limit is cut after the last whole line that fits. */
export interface TextLimit {
  maxLines: number;
  maxBytes: number;
}

/** How much of the main note each conversation of the bot contains. */
export const MAIN_NOTE_LIMIT: TextLimit = { maxLines: 200, maxBytes: 24_576 };

export const MAX_NOTE_BYTES = 256 * 1024;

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
  /** Null deletes the note. */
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
    requireBot(w, botId).id,
    path,
  );

export const listNotes = (w: Workspace, botId: string): NoteSize[] =>
  w.db.all<NoteSize>(
    `SELECT path, length(CAST(text AS BLOB)) AS bytes, modifiedAt FROM notes
      WHERE botId = ? ORDER BY path`,
    requireBot(w, botId).id,
  );

/** Returns the paths of all notes except the daily logs, without reading their texts. */
export const listTopicPaths = (w: Workspace, botId: string): string[] =>
  w.db
    .all<{ path: string }>(
      'SELECT path FROM notes WHERE botId = ? ORDER BY path',
      requireBot(w, botId).id,
    )
    .flatMap(({ path }) => (isLog(path) ? [] : path));

/**
 * Returns a list of the bot's notes, and the text of the main note as far as conversations
 * contain it.
 */
export function readMemory(w: Workspace, botId: string) {
  const text = findNote(w, botId, MAIN_NOTE)?.text ?? '';
  const [lines, bytes] = [countLines(text), bytesOf(text)];
  const truncated = lines > MAIN_NOTE_LIMIT.maxLines || bytes > MAIN_NOTE_LIMIT.maxBytes;
  const others = listNotes(w, botId)
    .filter(({ path }) => path !== MAIN_NOTE)
    .map((note) => ({ ...note, name: note.path.slice(note.path.lastIndexOf('/') + 1, -3) }));
  return {
    text: truncateText(text, MAIN_NOTE_LIMIT),
    index: { lines, bytes, ...MAIN_NOTE_LIMIT, truncated },
    topics: others.filter(({ path }) => !isLog(path)),
    logs: others.filter(({ path }) => isLog(path)),
  };
}

/** Returns the whole lines that fit. A single line that is too long is cut within the line. */
export function truncateText(text: string, { maxLines, maxBytes }: TextLimit): string {
  const lines = text.split('\n').slice(0, maxLines).join('\n');
  if (bytesOf(lines) <= maxBytes) return lines;
  const bytes = Buffer.from(lines).subarray(0, maxBytes);
  const lineEnd = bytes.lastIndexOf('\n');
  // Drops a character that was cut in the middle.
  return new StringDecoder('utf8').write(lineEnd > 0 ? bytes.subarray(0, lineEnd) : bytes);
}

function requireMemoryPath(path: string): void {
  if (isMemoryPath(path)) return;
  throw new ApiError(400, 'bad_path', 'The memory cannot contain a file with this name.', 'path');
}

/** For each bot. Older changes can no longer be reverted. */
const MAX_JOURNAL_ENTRIES = 500;

interface Change extends NoteEdit {
  before: string | null;
}

/**
 * Bots add to their daily log line by line. These changes are merged into one journal entry, so
 * that they do not fill the journal.
 */
function removeLastLogChange(w: Workspace, botId: string, { path, actor }: Change) {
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

function addToJournal(w: Workspace, botId: string, change: Change): void {
  const { id, before } = removeLastLogChange(w, botId, change) ?? {
    id: newId(),
    before: change.before,
  };
  const { path, text, actor, threadId = null } = change;
  w.db.run(
    `INSERT INTO noteChanges (id, botId, path, at, actor, threadId, before, after)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    ...[id, botId, path, w.clock.now(), actor, threadId, before, text],
  );
  w.db.run(
    `DELETE FROM noteChanges WHERE botId = ? AND seq <=
      (SELECT seq FROM noteChanges WHERE botId = ? ORDER BY seq DESC LIMIT 1 OFFSET ${MAX_JOURNAL_ENTRIES})`,
    botId,
    botId,
  );
}

/** Changes, creates or deletes a note, and adds the change to the journal. */
export function changeNote(w: Workspace, botId: string, edit: NoteEdit): void {
  const { path, text } = edit;
  requireMemoryPath(path);
  if (text !== null && bytesOf(text) > MAX_NOTE_BYTES) {
    throw new ApiError(
      413,
      'note_too_large',
      `A note can have at most ${MAX_NOTE_BYTES / 1024} KB.`,
      'text',
    );
  }
  const { id } = requireBot(w, botId);
  const before = findNote(w, id, path)?.text ?? null;
  if (before === text) return;
  w.db.transaction(() => {
    if (text === null) w.db.run('DELETE FROM notes WHERE botId = ? AND path = ?', id, path);
    else {
      const sql =
        'INSERT OR REPLACE INTO notes (botId, path, text, modifiedAt) VALUES (?, ?, ?, ?)';
      w.db.run(sql, id, path, text, w.clock.now());
    }
    addToJournal(w, id, { ...edit, before });
  });
}

/** The response contains the current text of the note, so that the client can compare. */
class NoteConflict extends ApiError {
  constructor(private readonly current: string | undefined) {
    super(409, 'note_changed', 'This note has changed since it was read.');
  }

  override toBody() {
    const { current } = this;
    const currentHash = current === undefined ? '' : hashOf(current);
    return { ...super.toBody(), current: current ?? '', currentHash };
  }
}

interface SavedNote {
  path: string;
  text: string;
  /** Hash of the text that the client has read; absent if there was no note. */
  expectedHash?: string;
}

/** Throws if the note was changed, created or deleted since the client read it. */
export function saveNote(
  w: Workspace,
  botId: string,
  { path, text, expectedHash }: SavedNote,
): void {
  requireMemoryPath(path);
  const current = findNote(w, botId, path)?.text;
  const isKnown = current === undefined ? !expectedHash : expectedHash === hashOf(current);
  // If the note already has the new text, the client has only repeated a request whose response
  // was lost.
  if (!isKnown && current !== text) throw new NoteConflict(current);
  changeNote(w, botId, { path, text, actor: 'user' });
}
