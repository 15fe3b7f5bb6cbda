import { collapseText } from '../../src/engine/migration/text';
import { notFound } from '../base/http/apiError';
import { newId } from '../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { createThread } from './threads/threads';

export const roomKinds = ['project_group', 'client_portal'] as const;
export const roomTiers = ['family_full', 'team_office', 'client_scoped'] as const;
export const roomRoutings = ['smart_role', 'mention_only'] as const;

/** A member asks for a larger budget. */
export interface BudgetRequest {
  by: string;
  at: number;
  /** The admins who have read it. */
  readBy?: string[];
}

export interface RoomSettings {
  title: string;
  kind: (typeof roomKinds)[number];
  tier: (typeof roomTiers)[number];
  /**
   * `mention_only`: bots answer only when they are mentioned. `smart_role`: for other messages
   * the engine picks the bot that fits best.
   */
  routing: (typeof roomRoutings)[number];
  /** How many dollars the room's bots may spend; null for no limit. */
  capUsd: number | null;
  isPaused: boolean;
  /**
   * The open requests for a larger budget, one for each person. Rooms of earlier versions have a
   * single one.
   */
  budgetAsked?: BudgetRequest | BudgetRequest[] | undefined;
}

export interface Room {
  /** Also the id of the account that holds the room's data. */
  id: string;
  ownerId: string;
  threadId: string;
  /** After this time only the owner has access. */
  endsAt: number | null;
  settings: RoomSettings;
}

export type RoomRow = Omit<Room, 'settings'> & { record: string };

export const parseRoom = ({ record, ...room }: RoomRow): Room => ({
  ...room,
  settings: JSON.parse(record),
});

/** Returns undefined for the workspace of a person. */
export function findRoom({ db }: Pick<Engine, 'db'>, id: string): Room | undefined {
  const row = db.first<RoomRow>('SELECT * FROM rooms WHERE id = ?', id);
  return row && parseRoom(row);
}

export function requireRoom(engine: Pick<Engine, 'db'>, id: string): Room {
  const room = findRoom(engine, id);
  if (!room) throw notFound('room');
  return room;
}

/** Returns the workspace of the room, opened for the person who uses `w`. */
export const getRoomWorkspace = (w: Workspace, { id }: Pick<Room, 'id'>): Workspace => ({
  ...workspaceOf(w, id, w.person),
  language: w.language,
});

export function createRoom(
  w: Workspace,
  { title: givenTitle, ...others }: RoomSettings,
  endsAt: number | null,
  id = newId(),
): Room {
  const title = collapseText(givenTitle);
  return w.db.transaction(() => {
    w.db.run('INSERT INTO accounts (id, createdAt) VALUES (?, ?)', id, w.clock.now());
    const { id: threadId } = createThread(getRoomWorkspace(w, { id }), {
      botId: '',
      title,
    });
    w.db.run(
      'INSERT INTO rooms (id, ownerId, threadId, endsAt, record) VALUES (?, ?, ?, ?, ?)',
      id,
      w.person,
      threadId,
      endsAt,
      JSON.stringify({ title, ...others }),
    );
    w.db.run("INSERT INTO members (home, person, role) VALUES (?, ?, 'owner')", id, w.person);
    return requireRoom(w, id);
  });
}

export function changeRoom(w: Workspace, { id }: Room, change: Partial<RoomSettings>): void {
  const settings = { ...requireRoom(w, id).settings, ...change };
  w.db.run('UPDATE rooms SET record = ? WHERE id = ?', JSON.stringify(settings), id);
}

export const publishRoomEvent = (w: Workspace, id: string, name: string, data: object = {}): void =>
  w.events.publish(id, { kind: 'room', name: `room.${name}`, data: { ...data } });
