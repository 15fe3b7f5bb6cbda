/*
 * Builds the list that appears while the user types a mention in a room. Bots come first, then
 * people, then the concierge, each turned into the same shape with a label to show and a word to
 * insert.
 */
import type { Room } from '../../../engine/records/roomTypes';
import { translate } from '../../../i18n/translate';
import { getBotMention, getPersonMention, mentionSuggestions } from '../mentions';
import { matchesConcierge } from '../roomCandidates';
import { findMe, roomBotNote } from '../roomRules';

const MAX_SHOWN = 9;

export interface MentionSuggestion {
  kind: 'bot' | 'person' | 'concierge';
  id: string;
  label: string;
  note: string;
  /** The text after the "@". */
  word: string;
}

/** Returns the suggestions for the mention that the user is typing. */
export function findMentions(room: Room, query: string): MentionSuggestion[] {
  const { bots, people } = mentionSuggestions(room, query);
  const me = findMe(room.people)?.name;
  // The text is made to follow a name, so the separator in front is cut off: “ · online” becomes
  // “online”.
  const online = translate('r20a.online', { name: '' }).replace(/^ · /, '');
  const found: MentionSuggestion[] = [
    ...bots.map((bot) => ({
      kind: 'bot' as const,
      id: bot.id,
      label: bot.handle,
      note: roomBotNote(bot, me),
      word: getBotMention(bot),
    })),
    ...people
      .filter(({ role }) => role !== 'concierge')
      .map((person) => ({
        kind: 'person' as const,
        id: person.id,
        label: person.name,
        note: person.online ? online : '',
        word: getPersonMention(person),
      })),
  ];
  // The concierge is filtered out of the people above, so that it is not listed twice.
  if (room.concierge && matchesConcierge(query)) {
    found.push({
      kind: 'concierge',
      id: 'concierge',
      label: translate('r20a.mention_concierge'),
      note: translate('r20a.mention_concierge_sub'),
      word: 'Vantrel',
    });
  }
  // The cut falls on the end of the list: with 6 bots and 4 people, the last person and the
  // concierge are left out.
  return found.slice(0, MAX_SHOWN);
}
