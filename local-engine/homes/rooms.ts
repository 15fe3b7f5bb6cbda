import { notFound } from '../base/http/refusal';
import { newId } from '../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { createThread } from './threads/threads';

export const roomKinds = ['project_group', 'client_portal'] as const;
export const roomTiers = ['family_full', 'team_office', 'client_scoped'] as const;
export const routings = ['smart_role', 'mention_only'] as const;

export interface RoomSettings {
  title: string;
  kind: (typeof roomKinds)[number];
  tier: (typeof roomTiers)[number];
  /** Whether whoever is alone there with bots wakes one also without its name. */
  routing: (typeof routings)[number];
  /** How many dollars its bots may spend; null: no limit. */
  capUsd: number | null;
  isPaused: boolean;
  /** Who has asked for a larger budget since it was last set. */
  budgetAsked?: { by: string; at: number; readBy?: string[] } | undefined;
}

export interface Room {
  /** Also that of its home. */
  id: string;
  ownerId: string;
  threadId: string;
  /** From then on nobody but its owner gets in. */
  endsAt: number | null;
  settings: RoomSettings;
}

type RoomRow = Omit<Room, 'settings'> & { record: string };

/** Nothing for the home of a person. */
export function lookUpRoom({ db }: Pick<Engine, 'db'>, id: string): Room | undefined {
  const row = db.first<RoomRow>('SELECT * FROM rooms WHERE id = ?', id);
  if (!row) return undefined;
  const { record, ...room } = row;
  return { ...room, settings: JSON.parse(record) };
}

export function findRoom(engine: Pick<Engine, 'db'>, id: string): Room {
  const room = lookUpRoom(engine, id);
  if (!room) throw notFound('room');
  return room;
}

/** The home of the room in the hands of whoever asks. */
export const homeOf = (w: Workspace, { id }: Pick<Room, 'id'>): Workspace => ({
  ...workspaceOf(w, id, w.person),
  language: w.language,
});

export function createRoom(
  w: Workspace,
  settings: RoomSettings,
  endsAt: number | null,
  id = newId(),
): Room {
  return w.db.transaction(() => {
    w.db.run('INSERT INTO accounts (id, createdAt) VALUES (?, ?)', id, w.clock.now());
    const { id: threadId } = createThread(homeOf(w, { id }), { botId: '', title: settings.title });
    w.db.run(
      'INSERT INTO rooms (id, ownerId, threadId, endsAt, record) VALUES (?, ?, ?, ?, ?)',
      id,
      w.person,
      threadId,
      endsAt,
      JSON.stringify(settings),
    );
    w.db.run("INSERT INTO members (home, person, role) VALUES (?, ?, 'owner')", id, w.person);
    return findRoom(w, id);
  });
}

export function changeRoom(w: Workspace, { id }: Room, change: Partial<RoomSettings>): void {
  const settings = { ...findRoom(w, id).settings, ...change };
  w.db.run('UPDATE rooms SET record = ? WHERE id = ?', JSON.stringify(settings), id);
}

/** Tells everybody in the room. */
export const tellRoom = (w: Workspace, id: string, name: string, data: object = {}): void =>
  w.events.publish(id, { kind: 'room', name: `room.${name}`, data: { ...data } });
