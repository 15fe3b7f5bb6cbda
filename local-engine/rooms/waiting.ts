import { phrase } from '../base/words/language';
import { sayCard, sayLine } from '../base/words/wording';
import { type Workspace, workspaceOf } from '../context';
import { changeRoom, findRoom, homeOf, type Room } from '../homes/rooms';
import { withFileNames } from '../homes/threads/attachments';
import { markInbox } from '../homes/threads/inbox';
import { tellOfInbox } from '../homes/threads/inboxRows';
import type { MessageRecord } from '../wire';
import { arrivalIdOf, describeArrival, endArrival } from './arrivals';
import { idOfReply } from './describeMessages';
import { isAdmin, listRooms, nameOfPerson, type Place } from './people';

type Mark = 'read' | 'unread' | 'done';

interface Found {
  id: string;
  isUnread: number;
  record: string;
}

/** What bots of a room may do only with the yes of whoever looks after it. */
const listAsked = ({ home, room }: Place): Found[] =>
  home.db.all<Found>(
    `SELECT inbox.id, unread.inboxId IS NOT NULL AS isUnread, record
      FROM requests JOIN inbox USING (messageId) JOIN messages ON messages.id = messageId
      LEFT JOIN unread ON unread.inboxId = inbox.id AND unread.accountId = ?
      WHERE requests.accountId = ? AND requests.threadId = ? AND state = 'open'
        AND requests.kind = 'permission' AND NOT isDone`,
    home.person,
    room.id,
    room.threadId,
  );

const findMention = ({ home, room }: Place): Found[] =>
  home.db.all<Found>(
    `SELECT messages.id, 1 AS isUnread, record FROM members JOIN messages ON messages.id = mentionId
      WHERE home = ? AND person = ?`,
    room.id,
    home.person,
  );

function describe({ home, room }: Place, { id, isUnread, record }: Found) {
  const message: MessageRecord = JSON.parse(record);
  const { id: messageId, at, card, authorId, turnId, wording } = message;
  const text = wording ? sayLine(home, wording) : message.text;
  const { title } = card?.words ? sayCard(home, card.words) : (card ?? {});
  return {
    id,
    kind: 'message',
    title: title ?? nameOfPerson(home, authorId ?? ''),
    text: withFileNames({ ...message, text }),
    at,
    unread: isUnread === 1,
    tab: 'inbox',
    room: {
      id: room.id,
      title: room.settings.title,
      messageId: turnId ? idOfReply(turnId) : messageId,
    },
  };
}

const budgetIdOf = ({ id }: Room): string => `budget-${id}`;

function describeBudgetWish({ home, room }: Place) {
  const { title, budgetAsked } = room.settings;
  if (!budgetAsked) return [];
  const person = nameOfPerson(home, budgetAsked.by);
  const text =
    '**{person}** asks you to raise the spending limit of the room “{room}”. You find it there under “Access & Caps”.';
  return [
    {
      id: budgetIdOf(room),
      kind: 'message',
      title: person,
      text: phrase(home, text, { person, room: title }),
      at: budgetAsked.at,
      unread: !budgetAsked.readBy?.includes(home.person),
      tab: 'inbox',
      room: { id: room.id, title, tab: 'access' },
    },
  ];
}

/** What waits for a person in their rooms: a room into which they were let, a yes that a bot needs, a
 * larger budget, and the newest words that name them where no page of theirs showed the room. */
export const listWaitingInRooms = (w: Workspace) =>
  listRooms(w)
    .map((room) => ({ room, home: homeOf(w, room) }))
    .flatMap((place) => {
      const isLookingAfter = isAdmin(place.home, place.room);
      const asked = isLookingAfter ? listAsked(place) : [];
      return [
        ...describeArrival(place),
        ...[...asked, ...findMention(place)].map((one) => describe(place, one)),
        ...(isLookingAfter ? describeBudgetWish(place) : []),
      ];
    });

/** Notes whom a new message names, unless they have the room open. */
export function noteMentions({ home, room }: Place, messageId: string, named: string[]): void {
  const here = home.events.listenersTo(room.id);
  for (const person of named.filter((one) => one !== home.person && !here.has(one))) {
    const sql = 'UPDATE members SET mentionId = ? WHERE home = ? AND person = ?';
    if (home.db.run(sql, messageId, room.id, person) > 0) tellOfInbox(workspaceOf(home, person));
  }
}

/** A wish for a larger budget waits until the limit is set anew, or an admin is done with it. */
function markBudgetWish(w: Workspace, room: Room, mark: Mark): void {
  const { budgetAsked } = room.settings;
  if (!budgetAsked || mark === 'done') {
    changeRoom(w, room, { budgetAsked: undefined });
    return;
  }
  const others = (budgetAsked.readBy ?? []).filter((one) => one !== w.person);
  const readBy = mark === 'read' ? [...others, w.person] : others;
  changeRoom(w, room, { budgetAsked: { ...budgetAsked, readBy } });
}

/** Marks one of these rows; false for a row that stands elsewhere. */
export function markInRooms(w: Workspace, id: string, mark: Mark): boolean {
  const row = listWaitingInRooms(w).find((one) => one.id === id);
  if (!row) return false;
  w.db.transaction(() => {
    const sql = 'UPDATE members SET mentionId = NULL WHERE person = ? AND mentionId = ?';
    const room = findRoom(w, row.room.id);
    const place = { room, home: homeOf(w, room) };
    if (id === budgetIdOf(room)) markBudgetWish(w, room, mark);
    else if (id === arrivalIdOf(place)) mark === 'unread' || endArrival(place);
    else if (mark === 'unread' || w.db.run(sql, w.person, id) === 0) {
      markInbox(homeOf(w, row.room), id, mark);
    }
    tellOfInbox(w);
  });
  return true;
}
