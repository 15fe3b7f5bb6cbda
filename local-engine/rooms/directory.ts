import { createPacer } from '../base/letOthersPass';
import type { Workspace } from '../context';
import { findGrantOfBot } from '../sharing/grants';
import { listBots } from '../workspaces/bots/bots';
import { getRoomWorkspace } from '../workspaces/rooms';
import { listRoomBots } from './roomBots';
import { listRemovedPeople } from './roomInvites';
import { getPersonName, hasRoomAccess, isAdmin, listMembers, listRooms } from './roomMembers';

export interface DirectoryEntry {
  kind: 'person' | 'bot';
  id: string;
  name: string;
  handle?: string;
  ownerId?: string;
  ownerName?: string;
  ownerIsMe?: boolean;
}

/**
 * Lists the people and bots that a person may find: their own bots, the members and bots of
 * shared rooms, and people who were removed from a room that the person administers, so that they
 * can be added again. Other accounts cannot be found.
 */
export async function listDirectory(w: Workspace): Promise<DirectoryEntry[]> {
  const entries = new Map<string, DirectoryEntry>();
  const ownerName = getPersonName(w, w.person);
  for (const { id, settings } of listBots(w)) {
    if (settings.hidden || findGrantOfBot(w, id)) continue;
    const owner = { ownerId: w.person, ownerName, ownerIsMe: true };
    const handle = `@${settings.name.toLowerCase().replace(/\s/g, '')}`;
    entries.set(id, { kind: 'bot', id, name: settings.name, handle, ...owner });
  }
  const pace = createPacer();
  for (const room of listRooms(w)) {
    await pace();
    // The person may have left the room meanwhile.
    if (!hasRoomAccess(w, room, w.person)) continue;
    for (const { id, name } of listMembers(w, room)) {
      if (id !== w.person) entries.set(id, { kind: 'person', id, name });
    }
    const roomWorkspace = getRoomWorkspace(w, room);
    for (const id of isAdmin(roomWorkspace, room) ? listRemovedPeople(w, room) : []) {
      entries.set(id, { kind: 'person', id, name: getPersonName(roomWorkspace, id) });
    }
    for (const { id, bot, handle, ownerId } of listRoomBots(roomWorkspace)) {
      if (entries.has(id)) continue;
      const owner = { ownerId, ownerName: getPersonName(roomWorkspace, ownerId), ownerIsMe: false };
      entries.set(id, { kind: 'bot', id, name: bot.settings.name, handle, ...owner });
    }
  }
  return [...entries.values()];
}

const MAX_RESULTS = 50;

export async function searchDirectory(w: Workspace, query: string): Promise<DirectoryEntry[]> {
  const searchText = query.trim().toLowerCase();
  const fits = ({ name, handle = '' }: DirectoryEntry) =>
    `${name} ${handle}`.toLowerCase().includes(searchText);
  return (await listDirectory(w)).filter(fits).slice(0, MAX_RESULTS);
}
