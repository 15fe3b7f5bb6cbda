import type { Workspace } from '../context';
import { listBots } from '../homes/bots/bots';
import { homeOf } from '../homes/rooms';
import { findGrantOf } from '../sharing/grants';
import { listPutOut } from './invites';
import { isAdmin, listMembers, listRooms, nameOfPerson } from './people';
import { listRoomBots } from './roomBots';

interface Entry {
  kind: 'person' | 'bot';
  id: string;
  name: string;
  handle?: string;
  ownerId?: string;
  ownerName?: string;
  ownerIsMe?: boolean;
}

/** Whom and which bots a person knows: those of the rooms that they share, and who was put out of a room
 * that they look after, to be let in again. Nobody else can be found. */
export function listKnown(w: Workspace): Entry[] {
  const known = new Map<string, Entry>();
  const ownerName = nameOfPerson(w, w.person);
  for (const { id, settings } of listBots(w)) {
    if (settings.hidden || findGrantOf(w, id)) continue;
    const owner = { ownerId: w.person, ownerName, ownerIsMe: true };
    const handle = `@${settings.name.toLowerCase().replace(/\s/g, '')}`;
    known.set(id, { kind: 'bot', id, name: settings.name, handle, ...owner });
  }
  for (const room of listRooms(w)) {
    for (const { id, name } of listMembers(w, room)) {
      if (id !== w.person) known.set(id, { kind: 'person', id, name });
    }
    const home = homeOf(w, room);
    for (const id of isAdmin(home, room) ? listPutOut(w, room) : []) {
      known.set(id, { kind: 'person', id, name: nameOfPerson(w, id) });
    }
    for (const { id, bot, handle, ownerId } of listRoomBots(home)) {
      if (known.has(id)) continue;
      const owner = { ownerId, ownerName: nameOfPerson(w, ownerId), ownerIsMe: false };
      known.set(id, { kind: 'bot', id, name: bot.settings.name, handle, ...owner });
    }
  }
  return [...known.values()];
}

const MOST = 50;

export function searchDirectory(w: Workspace, query: string): Entry[] {
  const wanted = query.trim().toLowerCase();
  const fits = ({ name, handle = '' }: Entry) => `${name} ${handle}`.toLowerCase().includes(wanted);
  return listKnown(w).filter(fits).slice(0, MOST);
}
