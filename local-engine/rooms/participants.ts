import { notFound, Refusal } from '../base/http/refusal';
import { workspaceOf } from '../context';
import { lookUpBot } from '../homes/bots/bots';
import { accountOfEmail } from '../people/accounts';
import { borrowBot } from './borrowBot';
import { listKnown } from './directory';
import { addMember, needRoomAdmin, type Place, removeMember } from './people';
import { bringBot, listRoomBots, type Payer, sendBotAway } from './roomBots';

export const participantKinds = ['person', 'bot', 'concierge'] as const;

interface NewParticipant {
  kind: (typeof participantKinds)[number];
  id: string;
  payer: Payer;
  /** Of somebody who may not have an account yet. */
  email?: string | undefined;
}

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;

/** Members bring their own bots; whoever else comes is let in by an admin. */
export function addParticipant(place: Place, { kind, id, payer, email }: NewParticipant): void {
  const { home, room } = place;
  const asker = workspaceOf(home, home.person);
  if (kind === 'concierge') {
    throw new Refusal(503, 'no_concierge', 'This Tolva has no concierge who could be called.');
  }
  if (kind === 'bot' && lookUpBot(asker, id)) {
    // A client does not spend the money of the room on bots that nobody there knows.
    if (payer === 'room' && room.settings.kind === 'client_portal') needRoomAdmin(place);
    bringBot(place, id, payer);
    return;
  }
  needRoomAdmin(place);
  if (kind === 'bot') borrowBot(place, id, payer);
  else if (email) {
    if (!EMAIL.test(email))
      throw new Refusal(400, 'bad_email', 'This is no e-mail address.', 'email');
    addMember(home, room, accountOfEmail(home, email));
  } else {
    const isKnown = listKnown(asker).some((one) => one.kind === 'person' && one.id === id);
    if (!isKnown) throw notFound('person');
    addMember(home, room, id);
  }
}

/** Whoever has come may leave, and take their own bots along. Everybody else is put out by an admin. */
export function removeParticipant(place: Place, id: string): void {
  const { home } = place;
  const bot = listRoomBots(home).find((one) => one.id === id);
  if ((bot?.ownerId ?? id) !== home.person) needRoomAdmin(place);
  if (bot) {
    sendBotAway(place, id);
    return;
  }
  home.db.transaction(() => {
    removeMember(place, id);
    // Nobody is left to answer for them.
    for (const left of listRoomBots(home).filter(({ ownerId }) => ownerId === id)) {
      sendBotAway(place, left.id);
    }
  });
}
