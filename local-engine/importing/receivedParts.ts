import type { ImportContents } from '../../src/engine/migration/importContents';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';

/** Identifies a part of an export in all later exports. */
export interface PartKey {
  botId: string;
  kind: 'instructions' | 'skill' | 'routine';
  /** The name of the file, skill or routine at the other assistant. */
  name: string;
}

/** The bot that receives the parts of an agent. */
export interface PartReceiver {
  botId: string;
  /** The name of the other assistant, as it appears in the names of notes. */
  maker: string;
  /**
   * The time of the last import if an earlier version of the engine did it. It took no notes, so
   * what the bot lacks may have been deleted.
   */
  earlierImport?: number;
  contents: ImportContents;
}

/** What a part has become in the bot. */
interface StoredItem {
  item: string;
  /** The hash of what was stored. It shows whether the user has changed the item since. */
  content: string;
}

interface PartNote extends StoredItem {
  /** The hash of the part in the export. */
  version: string;
}

interface FoundItem {
  item: string;
  isSame: boolean;
  /** Its text, if it can only be an earlier version that the user has not changed. */
  earlierText?: string;
}

/** The skills or the routines of a bot. */
export interface PartTarget<Piece> {
  /** Returns an item as it is now, or undefined if it was deleted. */
  read(item: string): { content: string; isOff: boolean } | undefined;
  /** Returns the item that bears the name of a piece. */
  find(piece: Piece): FoundItem | undefined;
  /** Returns the id of the new item. */
  add(piece: Piece): string;
  remove(item: string): void;
}

const isPart = 'botId = ? AND kind = ? AND name = ?';

/**
 * Returns the versions of a part that the bot has received. Those that a newer one has followed
 * have no item.
 */
export const readPartNotes = (w: Workspace, { botId, kind, name }: PartKey): PartNote[] =>
  w.db.all<PartNote>(
    `SELECT version, item, content FROM importedParts WHERE ${isPart}`,
    ...[botId, kind, name],
  );

/** Notes what a version has become. It has no items if the bot lacks them. */
export function savePartNotes(
  w: Workspace,
  key: PartKey,
  version: string,
  items: StoredItem[],
): void {
  const { botId, kind, name } = key;
  const nothing = { item: '', content: '' };
  const earlier = readPartNotes(w, key).filter((note) => note.version !== version);
  w.db.run(`DELETE FROM importedParts WHERE ${isPart}`, botId, kind, name);
  for (const note of [
    ...earlier.map((one) => ({ ...one, ...nothing })),
    ...(items.length > 0 ? items : [nothing]).map((item) => ({ ...item, version })),
  ]) {
    w.db.run(
      `INSERT OR IGNORE INTO importedParts (botId, kind, name, version, item, content)
        VALUES (?, ?, ?, ?, ?, ?)`,
      ...[botId, kind, name, note.version, note.item, note.content],
    );
  }
}

/** A version is identified by the texts of all its pieces, one after another. */
export const extendVersion = (version: string, text: string): string => hashOf(version + text);

type Outcome = 'stored' | 'known' | 'kept';

/**
 * Decides what to do with a part of an export. What the user has deleted stays deleted, and what
 * the user has changed or switched on is never replaced: a new version comes beside it.
 */
function judgePart<Piece>(
  notes: PartNote[],
  version: string,
  { read }: PartTarget<Piece>,
): 'known' | 'kept' | 'replace' | 'add' {
  const items = notes.filter(({ item }) => item);
  const present = items.map(({ item }) => read(item));
  if (!present.some(Boolean)) return 'kept';
  const isAsReceived = items.every(({ content }, index) => present[index]?.content === content);
  if (notes.some((note) => note.version === version)) return isAsReceived ? 'known' : 'kept';
  return isAsReceived && present.every((one) => one?.isOff) ? 'replace' : 'add';
}

/**
 * Returns the notes that are missing because an earlier version of the engine took none. What the
 * bot lacks counts as deleted, and what differs as changed by the user.
 */
function recallNotes<Piece>(
  pieces: Piece[],
  version: string,
  { find, read }: PartTarget<Piece>,
): PartNote[] {
  const found = pieces.map(find);
  const isSame = found.every((one) => one?.isSame);
  const earlierTexts = found.flatMap((one) => one?.earlierText ?? []);
  const isAsReceived = isSame || earlierTexts.length === found.length;
  return found.map((one) => ({
    version: isAsReceived && !isSame ? earlierTexts.reduce(extendVersion, '') : version,
    item: one?.item ?? '',
    content: (isAsReceived && one && read(one.item)?.content) || '',
  }));
}

interface Part<Piece> {
  /** A hash of the part in the export. */
  version: string;
  /** When it was added at the other assistant, if the export says so. */
  exportedAt?: number;
  pieces: Iterable<Piece>;
}

/**
 * Adds what is new in a part of an export. Pauses between the pieces while it reads them, and then
 * stores them together.
 */
export function* receivePart<Piece>(
  w: Workspace,
  key: PartKey,
  { version, exportedAt = 0, pieces }: Part<Piece>,
  target: PartTarget<Piece>,
  earlierImport: PartReceiver['earlierImport'],
): Generator<undefined, Outcome> {
  let notes = readPartNotes(w, key);
  let verdict = notes.length > 0 ? judgePart(notes, version, target) : 'add';
  if (verdict === 'known' || verdict === 'kept') return verdict;
  const read: Piece[] = [];
  for (const piece of pieces) {
    if (read.length > 0) yield;
    read.push(piece);
  }
  if (notes.length === 0 && earlierImport !== undefined) {
    notes = recallNotes(read, version, target);
    verdict = judgePart(notes, version, target);
    if (verdict === 'known' || (verdict === 'kept' && exportedAt <= earlierImport)) {
      const items = notes.filter(({ item }) => item);
      savePartNotes(w, key, version, items);
      return verdict;
    }
  }
  if (verdict === 'replace') for (const { item } of notes) if (item) target.remove(item);
  let outcome: Outcome = 'known';
  const items = read.map((piece): StoredItem => {
    const found = target.find(piece);
    if (!found?.isSame) outcome = 'stored';
    const item = found?.isSame ? found.item : target.add(piece);
    return { item, content: target.read(item)?.content ?? '' };
  });
  savePartNotes(w, key, version, items);
  return outcome;
}
