import type { Workspace } from '../context';
import { findGrantOfBot } from '../sharing/grants';
import { listBots } from '../workspaces/bots/bots';
import { getRoomWorkspace } from '../workspaces/rooms';
import { listRoomBots } from './roomBots';
import { listRemovedPeople } from './roomInvites';
import { getPersonName, isAdmin, listMembers, listRooms } from './roomMembers';

interface DirectoryEntry {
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
export function listDirectory(w: Workspace): DirectoryEntry[] {
  const entries = new Map<string, DirectoryEntry>();
  const ownerName = getPersonName(w, w.person);
  for (const { id, settings } of listBots(w)) {
    if (settings.hidden || findGrantOfBot(w, id)) continue;
    const owner = { ownerId: w.person, ownerName, ownerIsMe: true };
    const handle = `@${settings.name.toLowerCase().replace(/\s/g, '')}`;
    entries.set(id, { kind: 'bot', id, name: settings.name, handle, ...owner });
  }
  for (const room of listRooms(w)) {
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

export function searchDirectory(w: Workspace, query: string): DirectoryEntry[] {
  const searchText = query.trim().toLowerCase();
  const fits = ({ name, handle = '' }: DirectoryEntry) =>
    `${name} ${handle}`.toLowerCase().includes(searchText);
  return listDirectory(w).filter(fits).slice(0, MAX_RESULTS);
}
