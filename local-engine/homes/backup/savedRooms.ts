import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Database, Value } from '../../base/database/database';
import { isOwnId, newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { knownNameOf } from '../../people/names';
import { attachmentOf, noteFile } from '../files/files';
import { createRoom, homeOf, type RoomSettings, roomKinds, roomTiers, routings } from '../rooms';
import { withoutTags } from '../threads/attachments';
import { copyTalk } from '../threads/copyTalk';
import { addMessage } from '../threads/messages';
import { damagedBackup } from './archive';

// A backup has one account, and a room is another. So its rooms stand among the notes about the backup:
// what was said there, with the names of those who said it and nothing else of them.
const ROOM = 'savedRoom.';
const MESSAGE = 'savedMessage.';

interface SavedFile {
  id: string;
  name: string;
  mime: string;
  bytes: number;
}

interface SavedMessage {
  room: string;
  isPerson: boolean;
  name: string;
  at: number;
  text: string;
  files: SavedFile[];
}

export interface SavedRoom {
  id: string;
  settings: RoomSettings;
  messages: SavedMessage[];
}

const ownRooms = 'SELECT id FROM rooms WHERE ownerId = ?';

/** Who has said something in the rooms of a person, by their ids there. */
function namesInRooms(w: Workspace): string {
  const bots = w.db.all<{ id: string; name: string }>(
    `SELECT id, record ->> '$.name' AS name FROM bots WHERE accountId IN (${ownRooms})`,
    w.accountId,
  );
  const authors = w.db.all<{ id: string }>(
    `SELECT DISTINCT record ->> '$.authorId' AS id FROM messages
      WHERE accountId IN (${ownRooms}) AND record ->> '$.role' = 'user' AND id IS NOT NULL`,
    w.accountId,
  );
  const people = authors.map(({ id }) => [id, knownNameOf(w, id) ?? phrase(w, 'Owner')]);
  return JSON.stringify(Object.fromEntries([...bots.map(({ id, name }) => [id, name]), ...people]));
}

/** The steps that write the rooms of a person into a snapshot that still holds everything. */
export const saveRooms = (w: Workspace): [sql: string, ...Value[]][] => [
  [
    `INSERT INTO meta (key, value) SELECT '${ROOM}' || id, record FROM rooms WHERE ownerId = ?`,
    w.accountId,
  ],
  [
    `INSERT INTO meta (key, value)
      SELECT '${MESSAGE}' || printf('%015d', seq), json_object(
        'room', accountId,
        'isPerson', json(iif(record ->> '$.role' = 'user', 'true', 'false')),
        'name', coalesce(record ->> '$.from.name',
          (SELECT names.value FROM json_each(?) AS names WHERE names.key = record ->> '$.authorId'),
          'Bot'),
        'at', at,
        'text', record ->> '$.text',
        'files', json((SELECT json_group_array(
            json_object('id', files.id, 'name', files.name, 'mime', files.mime, 'bytes', files.bytes))
          FROM json_each(record, '$.attachments') AS part
          JOIN files ON files.accountId = messages.accountId AND files.path = part.value ->> '$.path')))
      FROM messages WHERE record ->> '$.kind' = 'text'
        -- What the engine itself has said there was for that moment.
        AND coalesce(record ->> '$.authorId', record ->> '$.from.name') IS NOT NULL
        AND threadId IN (SELECT threadId FROM rooms WHERE ownerId = ?)`,
    namesInRooms(w),
    w.accountId,
  ],
];

/** What a snapshot keeps of all that is noted about the engine. */
export const isSaved = `key GLOB '${ROOM}*' OR key GLOB '${MESSAGE}*'`;

export const countRooms = (db: Database, accountId: string): number =>
  db.first<{ count: number }>(
    `SELECT (SELECT COUNT(*) FROM rooms WHERE ownerId = ?)
      + (SELECT COUNT(*) FROM meta WHERE key GLOB '${ROOM}*') AS count`,
    accountId,
  )?.count ?? 0;

function pick<Item>(items: readonly Item[], value: unknown): Item {
  const found = items.find((item) => item === value);
  if (found === undefined) throw damagedBackup();
  return found;
}

function needText(value: unknown): string {
  if (typeof value !== 'string') throw damagedBackup();
  return value;
}

function needCount(value: unknown): number {
  if (!Number.isSafeInteger(value) || Number(value) < 0) throw damagedBackup();
  return Number(value);
}

function needId(value: unknown): string {
  if (!isOwnId(value)) throw damagedBackup();
  return value;
}

const readSettings = (record: Record<string, unknown>): RoomSettings => ({
  title: needText(record.title),
  kind: pick(roomKinds, record.kind),
  tier: pick(roomTiers, record.tier),
  routing: pick(routings, record.routing),
  capUsd: typeof record.capUsd === 'number' ? record.capUsd : null,
  isPaused: false,
});

function readMessage(value: string): SavedMessage {
  const { room, isPerson, name, at, text, files } = JSON.parse(value);
  if (!Array.isArray(files)) throw damagedBackup();
  return {
    room: needId(room),
    isPerson: isPerson === true,
    name: needText(name),
    at: needCount(at),
    text: needText(text),
    files: files.map((file) => ({
      id: needId(file?.id),
      name: needText(file.name),
      mime: needText(file.mime),
      bytes: needCount(file.bytes),
    })),
  };
}

/** Whoever made the backup may mean harm: only what a room can hold is taken out of it. */
export function readSavedRooms(copy: Database): SavedRoom[] {
  const read = (start: string) =>
    copy.all<{ key: string; value: string }>(
      'SELECT key, value FROM meta WHERE key GLOB ? ORDER BY key',
      `${start}*`,
    );
  try {
    const rooms = read(ROOM).map(({ key, value }): SavedRoom => {
      const settings = readSettings(JSON.parse(value));
      return { id: needId(key.slice(ROOM.length)), settings, messages: [] };
    });
    const known = new Map(rooms.map((room) => [room.id, room]));
    for (const { value } of read(MESSAGE)) {
      const message = readMessage(value);
      known.get(message.room)?.messages.push(message);
    }
    return rooms;
  } catch {
    throw damagedBackup();
  }
}

export const filesOfRooms = (rooms: SavedRoom[]): SavedFile[] =>
  rooms.flatMap(({ messages }) => messages.flatMap(({ files }) => files));

/** Those that exist nowhere any more. One that does belongs to all who talk there. */
export const lostRooms = ({ db }: Workspace, rooms: SavedRoom[]): SavedRoom[] =>
  rooms.filter(({ id }) => !db.first('SELECT 1 FROM accounts WHERE id = ?', id));

/** Takes in the files of rooms that will come back, each under a new id: the old one may be in use. */
export async function adoptFiles(w: Workspace, rooms: SavedRoom[], folder: string) {
  const adopted = new Map<string, string>();
  for (const { id } of filesOfRooms(rooms)) {
    const path = join(folder, 'files', id);
    if (adopted.has(id) || !existsSync(path)) continue;
    adopted.set(id, newId());
    await w.files.adopt(adopted.get(id) ?? '', path);
  }
  return adopted;
}

/**
 * Opens a lost room again, with its owner alone. Nobody can tell whether a file was changed, so all that
 * was said stands there as from a backup, and nobody who has an account here is its author.
 */
export function bringRoomBack(w: Workspace, saved: SavedRoom, adopted: Map<string, string>): void {
  const room = createRoom(w, saved.settings, null, saved.id);
  const home = homeOf(w, room);
  const files = new Map(
    filesOfRooms([saved]).flatMap((file) => {
      const id = adopted.get(file.id);
      return id ? [[file.id, { ...file, id }] as const] : [];
    }),
  );
  const attachments = new Map(
    [...files].map(([id, file]) => [id, attachmentOf(noteFile(home, file.id, file))]),
  );
  const talk = saved.messages.map(({ isPerson, name, at, text, files }) => ({
    role: isPerson ? ('user' as const) : ('bot' as const),
    at,
    text: withoutTags(text),
    from: { name, isRestored: true as const },
    attachments: files.flatMap(({ id }) => attachments.get(id) ?? []),
  }));
  copyTalk(home, room.threadId, talk);
  const notice = { text: 'This room has come back from a backup. Nobody but you is in it.' };
  addMessage(home, room.threadId, { role: 'bot', text: notice.text, wording: notice });
  w.db.run(
    'UPDATE members SET readTo = (SELECT MAX(seq) FROM messages WHERE threadId = ?) WHERE home = ?',
    room.threadId,
    room.id,
  );
}
