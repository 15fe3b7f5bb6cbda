import { notFound, Refusal } from '../base/http/refusal';
import { withdrawRequests } from '../bot/asking/decide';
import { workspaceOf } from '../context';
import { lookUpBot } from '../homes/bots/bots';
import { noteArrival } from './arrivals';
import { borrowBot } from './borrowBot';
import { listKnown } from './directory';
import { openLinksFor, shutLinksFor } from './invites';
import { bringAsMember } from './ownBots';
import { addMember, isAdmin, needRoomAdmin, type Place, removeMember } from './people';
import { bringBot, listRoomBots, type Payer, type RoomBot, sendBotAway } from './roomBots';
import { endBudgetWish } from './topUp';

export const participantKinds = ['person', 'bot', 'concierge'] as const;

interface NewParticipant {
  kind: (typeof participantKinds)[number];
  id: string;
  payer: Payer;
}

/** Members bring their own bots; whoever else comes is let in by an admin. */
export function addParticipant(place: Place, { kind, id, payer }: NewParticipant): void {
  const { home, room } = place;
  const asker = workspaceOf(home, home.person);
  if (kind === 'concierge') {
    throw new Refusal(503, 'no_concierge', 'This Tolva has no concierge who could be called.');
  }
  if (kind === 'bot' && lookUpBot(asker, id)) {
    // A client does not spend the money of the room on bots that nobody there knows.
    if (payer === 'room' && room.settings.kind === 'client_portal') needRoomAdmin(place);
    if (isAdmin(home, room)) bringBot(place, id, payer);
    else bringAsMember(place, id, payer);
    return;
  }
  needRoomAdmin(place);
  if (kind === 'bot') borrowBot(place, id, payer);
  else {
    const isKnown = listKnown(asker).some((one) => one.kind === 'person' && one.id === id);
    home.db.transaction(() => {
      if (!openLinksFor(home, room, id) && !isKnown) throw notFound('person');
      if (addMember(home, room, id)) noteArrival(place, id);
    });
  }
}

/** Nothing is allowed any more to a bot that is gone. */
function sendAway(place: Place, { id, bot }: RoomBot): void {
  place.home.db.transaction(() => {
    withdrawRequests(place.home, place.room.threadId, bot.id);
    sendBotAway(place, id);
  });
}

/** Whoever has come may leave, and take their own bots along. Everybody else is put out by an admin. */
export function removeParticipant(place: Place, id: string): void {
  const { home, room } = place;
  const bot = listRoomBots(home).find((one) => one.id === id);
  if ((bot?.ownerId ?? id) !== home.person) needRoomAdmin(place);
  if (bot) {
    sendAway(place, bot);
    return;
  }
  home.db.transaction(() => {
    removeMember(place, id);
    // Who leaves by themselves may come back.
    if (id !== home.person) shutLinksFor(home, room, id);
    // Nobody is left to answer for them.
    for (const left of listRoomBots(home).filter(({ ownerId }) => ownerId === id)) {
      sendAway(place, left);
    }
    endBudgetWish(place, id);
  });
}
