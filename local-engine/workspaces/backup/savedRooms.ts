import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { collapseText } from '../../../src/engine/migration/text';
import type { Database, Value } from '../../base/database/database';
import { isGeneratedId, isValidId, newId } from '../../base/ids';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { displayNameOf } from '../../people/displayNames';
import { addFileRow, toAttachment } from '../files/files';
import {
  createRoom,
  getRoomWorkspace,
  type RoomSettings,
  roomKinds,
  roomRoutings,
  roomTiers,
} from '../rooms';
import { withoutAttachmentTags } from '../threads/attachments';
import { copyMessages } from '../threads/copyMessages';
import { addMessage } from '../threads/messages';
import { damagedBackup } from './archive';

// A backup holds one account, and each room is an account of its own. So the rooms of a person
// are stored in the `meta` table of the backup: their messages with the names of the authors, and
// nothing else about these people.
const ROOM_PREFIX = 'savedRoom.';
const MESSAGE_PREFIX = 'savedMessage.';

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

/** Returns the names of all authors in the person's rooms as JSON, by their ids. */
function readAuthorNames(w: Workspace): string {
  const bots = w.db.all<{ id: string; name: string }>(
    `SELECT id, record ->> '$.name' AS name FROM bots WHERE accountId IN (${ownRooms})`,
    w.accountId,
  );
  const authors = w.db.all<{ id: string }>(
    `SELECT DISTINCT record ->> '$.authorId' AS id FROM messages
      WHERE accountId IN (${ownRooms}) AND record ->> '$.role' = 'user' AND id IS NOT NULL`,
    w.accountId,
  );
  const people = authors.map(({ id }) => [id, displayNameOf(w, id) ?? translate(w, 'Owner')]);
  return JSON.stringify(Object.fromEntries([...bots.map(({ id, name }) => [id, name]), ...people]));
}

/**
 * SQL statements that copy the person's rooms into `meta`. They must run while the snapshot still
 * contains all accounts.
 */
export const buildSaveRoomsSteps = (w: Workspace): [sql: string, ...Value[]][] => [
  [
    `INSERT INTO meta (key, value) SELECT '${ROOM_PREFIX}' || id, record FROM rooms WHERE ownerId = ?`,
    w.accountId,
  ],
  [
    `INSERT INTO meta (key, value)
      SELECT '${MESSAGE_PREFIX}' || printf('%015d', seq), json_object(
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
        -- Leaves out messages of the engine itself, because they only mattered at that moment.
        AND coalesce(record ->> '$.authorId', record ->> '$.from.name') IS NOT NULL
        AND threadId IN (SELECT threadId FROM rooms WHERE ownerId = ?)`,
    readAuthorNames(w),
    w.accountId,
  ],
];

/** SQL condition for the rows of `meta` that a snapshot keeps. */
export const isSavedRoomRow = `key GLOB '${ROOM_PREFIX}*' OR key GLOB '${MESSAGE_PREFIX}*'`;

export const countRooms = (db: Database, accountId: string): number =>
  db.first<{ count: number }>(
    `SELECT (SELECT COUNT(*) FROM rooms WHERE ownerId = ?)
      + (SELECT COUNT(*) FROM meta WHERE key GLOB '${ROOM_PREFIX}*') AS count`,
    accountId,
  )?.count ?? 0;

function requireOneOf<Item>(items: readonly Item[], value: unknown): Item {
  const found = items.find((item) => item === value);
  if (found === undefined) throw damagedBackup();
  return found;
}

function requireText(value: unknown): string {
  if (typeof value !== 'string') throw damagedBackup();
  return value;
}

function requireCount(value: unknown): number {
  if (!Number.isSafeInteger(value) || Number(value) < 0) throw damagedBackup();
  return Number(value);
}

function requireId(value: unknown): string {
  if (!isValidId(value)) throw damagedBackup();
  return value;
}

/** The id of a room becomes that of an account. */
function requireRoomId(value: unknown): string {
  if (!isGeneratedId(value)) throw damagedBackup();
  return value;
}

const readSettings = (record: Record<string, unknown>): RoomSettings => ({
  title: requireText(record.title),
  kind: requireOneOf(roomKinds, record.kind),
  tier: requireOneOf(roomTiers, record.tier),
  routing: requireOneOf(roomRoutings, record.routing),
  capUsd: typeof record.capUsd === 'number' ? record.capUsd : null,
  isPaused: false,
});

function readMessage(value: string): SavedMessage {
  const { room, isPerson, name, at, text, files } = JSON.parse(value);
  if (!Array.isArray(files)) throw damagedBackup();
  return {
    room: requireRoomId(room),
    isPerson: isPerson === true,
    name: requireText(name),
    at: requireCount(at),
    text: requireText(text),
    files: files.map((file) => ({
      id: requireId(file?.id),
      name: requireText(file.name),
      mime: requireText(file.mime),
      bytes: requireCount(file.bytes),
    })),
  };
}

/**
 * Throws if a room or message is malformed. A backup is untrusted input, so only known fields are
 * read.
 */
export function readSavedRooms(copy: Database): SavedRoom[] {
  const readRows = (prefix: string) =>
    copy.all<{ key: string; value: string }>(
      'SELECT key, value FROM meta WHERE key GLOB ? ORDER BY key',
      `${prefix}*`,
    );
  try {
    const rooms = readRows(ROOM_PREFIX).map(({ key, value }): SavedRoom => {
      const settings = readSettings(JSON.parse(value));
      return { id: requireRoomId(key.slice(ROOM_PREFIX.length)), settings, messages: [] };
    });
    const known = new Map(rooms.map((room) => [room.id, room]));
    for (const { value } of readRows(MESSAGE_PREFIX)) {
      const message = readMessage(value);
      known.get(message.room)?.messages.push(message);
    }
    return rooms;
  } catch {
    throw damagedBackup();
  }
}

export const listRoomFiles = (rooms: SavedRoom[]): SavedFile[] =>
  rooms.flatMap(({ messages }) => messages.flatMap(({ files }) => files));

/**
 * The rooms that no longer exist. An existing room belongs to all of its members, so a backup
 * must not change it.
 */
export const findDeletedRooms = ({ db }: Workspace, rooms: SavedRoom[]): SavedRoom[] =>
  rooms.filter(({ id }) => !db.first('SELECT 1 FROM accounts WHERE id = ?', id));

/**
 * Copies the files of the given rooms under new ids, because the old ids may be in use. Returns
 * the new ids by the old ones.
 */
export async function importRoomFiles(w: Workspace, rooms: SavedRoom[], folder: string) {
  const newFileIds = new Map<string, string>();
  for (const { id } of listRoomFiles(rooms)) {
    const path = join(folder, 'files', id);
    if (newFileIds.has(id) || !existsSync(path)) continue;
    newFileIds.set(id, newId());
    await w.files.importFile(newFileIds.get(id) ?? '', path);
  }
  return newFileIds;
}

/**
 * Creates a deleted room again, with its owner as the only member. The backup may have been
 * edited, so all messages are marked as restored and none has an existing account as its author.
 */
export function restoreRoom(w: Workspace, saved: SavedRoom, newFileIds: Map<string, string>): void {
  const room = createRoom(w, saved.settings, null, saved.id);
  const roomWorkspace = getRoomWorkspace(w, room);
  const files = new Map(
    listRoomFiles([saved]).flatMap((file) => {
      const id = newFileIds.get(file.id);
      return id ? [[file.id, { ...file, id }] as const] : [];
    }),
  );
  const attachments = new Map(
    [...files].map(([id, file]) => [id, toAttachment(addFileRow(roomWorkspace, file.id, file))]),
  );
  const messages = saved.messages.map(({ isPerson, name, at, text, files }) => ({
    role: isPerson ? ('user' as const) : ('bot' as const),
    at,
    text: withoutAttachmentTags(text),
    from: { name: collapseText(name), isRestored: true as const },
    attachments: files.flatMap(({ id }) => attachments.get(id) ?? []),
  }));
  copyMessages(roomWorkspace, room.threadId, messages);
  const notice = { text: 'This room was restored from a backup. You are the only one in it.' };
  addMessage(roomWorkspace, room.threadId, { role: 'bot', text: notice.text, wording: notice });
  w.db.run(
    'UPDATE members SET readTo = (SELECT MAX(seq) FROM messages WHERE threadId = ?) WHERE home = ?',
    room.threadId,
    room.id,
  );
}
