import type { Room, RoomBot, RoomPerson } from '../../engine/records/roomTypes';

const handleCharacters = '[\\p{L}\\p{N}._-]';
const mentionAtEnd = new RegExp(`(?:^|\\s)@(${handleCharacters}{0,32})$`, 'u');
const allMentions = new RegExp(`(?<!\\S)@(${handleCharacters}+)`, 'gu');

/** Returns the mention that the user is typing: the position of its "@" and the text after it. */
export function mentionAtCursor(draft: string, caret: number) {
  const query = mentionAtEnd.exec(draft.slice(0, caret))?.[1];
  return query === undefined ? null : { start: caret - query.length - 1, query };
}

export function mentionSuggestions({ bots, people }: Room, query: string) {
  const wanted = query.trim().toLocaleLowerCase();
  const matches = (name: string) => name.toLocaleLowerCase().includes(wanted);
  return {
    bots: bots.filter(({ handle, name }) => matches(handle) || matches(name)),
    people: people.filter(({ name, isMe }) => !isMe && matches(name)),
  };
}

/** Returns the text after the "@" in a mention of the bot. */
export const getBotMention = ({ handle }: RoomBot): string => handle.replace(/^@/, '');
export const getPersonMention = ({ name }: RoomPerson): string => name.split(' ')[0] ?? name;

interface RoomMentions {
  bots: string[];
  people: string[];
  wakesBot: boolean;
}

/**
 * Finds the people and bots that a message mentions. Bots answer if one of them is mentioned or
 * if there is no mention at all.
 */
export function parseRoomMentions(text: string, room: Room): RoomMentions {
  const words = new Set<string>();
  // A final period, hyphen or underscore may belong to the sentence instead of the name.
  for (const [, word = ''] of text.matchAll(allMentions)) {
    words.add(word.toLowerCase()).add(word.toLowerCase().replace(/[._-]+$/, ''));
  }
  const callsConcierge = [...words].some((word) => word.startsWith('vantrel'));
  const bots = room.bots.filter((bot) => words.has(getBotMention(bot).toLowerCase()));
  const people = room.people.filter(
    (person) =>
      words.has(getPersonMention(person).toLowerCase()) ||
      (person.role === 'concierge' && callsConcierge),
  );
  return {
    bots: bots.map(({ id }) => id),
    people: people.map(({ id }) => id),
    wakesBot: room.bots.length > 0 && (bots.length > 0 || people.length === 0),
  };
}

/** Replaces the typed mention with the selected one. Returns the new draft and caret position. */
export function insertMention(draft: string, caret: number, word: string) {
  const start = mentionAtCursor(draft, caret)?.start ?? caret;
  const before = `${draft.slice(0, start)}@${word} `;
  return { draft: before + draft.slice(caret).replace(/^ /, ''), caret: before.length };
}
