import type { ImportContents } from '../../src/engine/migration/importContents';
import type { Workspace } from '../context';

/** What a bot has received from exports. Each kind is identified by other texts. */
export type PartKind = 'instructions' | 'skill' | 'document' | 'routine' | 'memory';

/** Identifies a thing in all later exports. */
export interface PartKey {
  /** Its place there: a name, and for memories the hash of the title. */
  name: string;
  /** The hash of its text. */
  version: string;
}

export interface PartNote extends PartKey {
  row: number;
  /**
   * What it became here. If that is gone, the user has deleted it. Empty for a version that a newer
   * one has replaced.
   */
  item: string;
  /** The hash of what was stored. Empty if nobody knows whether the user has changed it. */
  content: string;
}

const PAGE = 1000;

/** Returns the notes about all parts of a kind. Pauses after each page. */
export function* readPartNotes(
  w: Workspace,
  botId: string,
  kind: PartKind,
): Generator<undefined, PartNote[]> {
  const notes: PartNote[] = [];
  for (let [version, row] = ['', Number.MIN_SAFE_INTEGER]; ; ) {
    const page = w.db.all<PartNote>(
      `SELECT rowid AS row, name, version, item, content FROM importedParts
        WHERE botId = ? AND kind = ? AND (version, rowid) > (?, ?)
        ORDER BY version, rowid LIMIT ${PAGE}`,
      ...[botId, kind, version, row],
    );
    for (const note of page) notes.push(note);
    const last = page.at(-1);
    if (!last || page.length < PAGE) break;
    [version, row] = [last.version, last.row];
    yield;
  }
  return notes.sort((one, other) => one.row - other.row);
}

export function addPartNote(
  w: Workspace,
  botId: string,
  kind: PartKind,
  { name, version, item, content }: Omit<PartNote, 'row'>,
): void {
  w.db.run(
    `INSERT INTO importedParts (botId, kind, name, version, item, content)
      VALUES (?, ?, ?, ?, ?, ?)`,
    ...[botId, kind, name, version, item, content],
  );
}

/** Notes that a newer version has replaced this one, so that an older export does not return it. */
export const markReplaced = (w: Workspace, { row }: PartNote): void => {
  w.db.run("UPDATE importedParts SET item = '', content = '' WHERE rowid = ?", row);
};

/**
 * Finds what the bot has received of each part before: the same version, or else the next unused
 * note with the same name. Parts without a note are new.
 */
export function* matchParts<Part extends PartKey>(
  parts: Part[],
  notes: PartNote[],
): Generator<undefined, Map<Part, PartNote>> {
  const found = new Map<Part, PartNote>();
  const unused = new Set(notes);
  function* match(isCandidate: (note: PartNote) => boolean, keyOf: (key: PartKey) => string) {
    const queues = new Map<string, PartNote[]>();
    for (const note of [...unused].reverse()) {
      if (!isCandidate(note)) continue;
      const key = keyOf(note);
      const queue = queues.get(key);
      if (queue) queue.push(note);
      else queues.set(key, [note]);
      yield;
    }
    for (const part of queues.size > 0 ? parts : []) {
      const note = found.has(part) ? undefined : queues.get(keyOf(part))?.pop();
      if (!note) continue;
      found.set(part, note);
      unused.delete(note);
      yield;
    }
  }
  const isCurrent = ({ item }: PartNote) => item !== '';
  // Some exports number skills of one name, and can list them in another order.
  const sameVersion = ({ name, version }: PartKey) => `${name.replace(/-\d+$/, '')}\0${version}`;
  yield* match(isCurrent, sameVersion);
  // The names of some skills that an earlier version of the engine has imported are not known.
  yield* match(
    ({ name }) => name === '',
    ({ version }) => version,
  );
  yield* match((note) => !isCurrent(note), sameVersion);
  yield* match(isCurrent, ({ name }) => name);
  return found;
}

/** The bot that receives the parts of an agent. */
export interface PartReceiver {
  botId: string;
  /** The name of the other assistant, as it appears in the names of notes. */
  maker: string;
  contents: ImportContents;
}

export type PartOutcome = 'stored' | 'known' | 'kept';

/** Everything of one kind that a bot can have. */
export interface PartTarget<Part> {
  /** Returns an item as it is now, or undefined if it was deleted. */
  read(item: string): { content: string; isOff: boolean } | undefined;
  /** Returns the id of the new item. */
  add(part: Part): string;
  remove(item: string): void;
}

/**
 * Adds a part if it is new, and replaces an earlier version that the user has neither changed nor
 * switched on. A changed one stays, and the new version comes beside it. What the user has deleted
 * stays deleted. Call this in one step, so that the note is stored with the part.
 */
export function receivePart<Part extends PartKey>(
  w: Workspace,
  { botId, kind }: { botId: string; kind: PartKind },
  part: Part,
  note: PartNote | undefined,
  target: PartTarget<Part>,
): PartOutcome {
  if (note) {
    const { version, item, content } = note;
    if (version === part.version && !item) return 'known';
    const here = target.read(item);
    const isUntouched = here?.content === content;
    if (!version) {
      w.db.run('UPDATE importedParts SET version = ? WHERE rowid = ?', part.version, note.row);
    }
    if (!version || version === part.version)
      return here && (isUntouched || !content) ? 'known' : 'kept';
    if (!here) return 'kept';
    if (isUntouched && here.isOff) target.remove(item);
    markReplaced(w, note);
  }
  const item = target.add(part);
  const { name, version } = part;
  const content = target.read(item)?.content ?? '';
  addPartNote(w, botId, kind, { name, version, item, content });
  return 'stored';
}
