import { translate } from '../base/texts/language';
import type { TextLine } from '../base/texts/translatableText';
import type { Workspace } from '../context';
import { displayNameOf } from '../people/displayNames';
import { listVisitors } from '../people/visits';
import { findRoom } from '../workspaces/rooms';

const unnamed = { text: 'Owner' };

/** Signs that are invisible or cannot be typed in a mention make no difference. */
const toMention = (word: string): string =>
  word
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}._-]/gu, '') || word;

/** Adds a number to a word if it would mention somebody else. */
export function numberRepeated(word: string, usedMentions: Set<string>): string {
  let result = word;
  for (let next = 2; usedMentions.has(toMention(result)); next += 1) result = `${word}${next}`;
  usedMentions.add(toMention(result));
  return result;
}

/**
 * Returns a function that names people in the workspace `w`, for readers of different languages.
 * In a room the names differ in the first word, by which people are mentioned: the second Anna is
 * called "Anna2". The owner of the room comes first, then everybody in the order in which they
 * joined. People who have left count too, because their messages stay.
 */
export function createNameReader(w: Workspace): (person: string) => TextLine {
  const room = findRoom(w, w.accountId);
  const people = room ? new Set([room.ownerId, ...listVisitors(w, [room.id])]) : [];
  const chosenNames = [...people].map((id) => ({ id, name: displayNameOf(w, id) }));
  const usedMentions = new Set<string>();
  // Nobody may take the name that an owner without one has in another language.
  if (chosenNames.some(({ name }) => name === undefined)) {
    for (const language of ['en', 'ru'] as const)
      numberRepeated(translate({ ...w, language }, unnamed.text), usedMentions);
  }
  const names = new Map(
    chosenNames.map(({ id, name }) => {
      const [first = '', ...others] = name?.split(' ') ?? [];
      return [id, name && [numberRepeated(first, usedMentions), ...others].join(' ')];
    }),
  );
  return (person) => names.get(person) ?? displayNameOf(w, person) ?? unnamed;
}
