import type { Room, RoomBot, RoomPerson } from '../../engine/records/roomTypes';

const letters = '[\\p{L}\\p{N}._-]';
const mentionAtEnd = new RegExp(`(?:^|\\s)@(${letters}{0,32})$`, 'u');
const everyMention = new RegExp(`(?<!\\S)@(${letters}+)`, 'gu');

/** The mention that is being typed: where its "@" stands, and what follows. */
export function mentionAtCursor(draft: string, caret: number) {
  const query = mentionAtEnd.exec(draft.slice(0, caret))?.[1];
  return query === undefined ? null : { start: caret - query.length - 1, query };
}

export function mentionSuggestions({ bots, people }: Room, query: string) {
  const wanted = query.trim().toLocaleLowerCase();
  const fits = (name: string) => name.toLocaleLowerCase().includes(wanted);
  return {
    bots: bots.filter(({ handle, name }) => fits(handle) || fits(name)),
    people: people.filter(({ name, isMe }) => !isMe && fits(name)),
  };
}

/** What stands behind the "@" of a bot. */
export const botWord = ({ handle }: RoomBot): string => handle.replace(/^@/, '');
export const personWord = ({ name }: RoomPerson): string => name.split(' ')[0] ?? name;

interface RoomMentions {
  bots: string[];
  people: string[];
  wakesBot: boolean;
}

/** Whom a message names. One that names only people wakes no bot; one that names nobody does. */
export function parseRoomMentions(text: string, room: Room): RoomMentions {
  const words = new Set<string>();
  // A full stop may end the sentence instead of belonging to the name.
  for (const [, word = ''] of text.matchAll(everyMention)) {
    words.add(word.toLowerCase()).add(word.toLowerCase().replace(/[._-]+$/, ''));
  }
  const callsConcierge = [...words].some((word) => word.startsWith('vantrel'));
  const bots = room.bots.filter((bot) => words.has(botWord(bot).toLowerCase()));
  const people = room.people.filter(
    (person) =>
      words.has(personWord(person).toLowerCase()) ||
      (person.role === 'concierge' && callsConcierge),
  );
  return {
    bots: bots.map(({ id }) => id),
    people: people.map(({ id }) => id),
    wakesBot: room.bots.length > 0 && (bots.length > 0 || people.length === 0),
  };
}

/** The draft with the typed mention replaced by the chosen one, and where the caret goes. */
export function insertMention(draft: string, caret: number, word: string) {
  const start = mentionAtCursor(draft, caret)?.start ?? caret;
  const before = `${draft.slice(0, start)}@${word} `;
  return { draft: before + draft.slice(caret).replace(/^ /, ''), caret: before.length };
}
