import { workspaceOf } from '../context';
import { reportIncident } from '../homes/threads/incidents';
import { nameOfPerson, type Place } from './people';

/** Asks the owner of a room, once a day, for more money. */
export function askForBudget({ home, room }: Place): void {
  reportIncident(workspaceOf(home, room.ownerId), {
    cause: `room:${room.id}:${room.settings.capUsd}`,
    text: '**{person}** asks you to raise the spending limit of the room “{room}”. You find it there under “Access & Caps”.',
    values: { person: nameOfPerson(home, home.person), room: room.settings.title },
  });
}
