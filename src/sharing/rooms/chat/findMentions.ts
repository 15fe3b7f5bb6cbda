import type { Room } from '../../../engine/records/roomTypes';
import { translate } from '../../../i18n/translate';
import { botWord, mentionSuggestions, personWord } from '../mentions';
import { callsConcierge } from '../picking';
import { meIn, roomBotNote } from '../roomRules';

const MOST_SHOWN = 9;

export interface MentionSuggestion {
  kind: 'bot' | 'person' | 'concierge';
  id: string;
  label: string;
  note: string;
  /** What stands behind the "@". */
  word: string;
}

/** Whom the mention that is being typed may mean. */
export function findMentions(room: Room, query: string): MentionSuggestion[] {
  const { bots, people } = mentionSuggestions(room, query);
  const me = meIn(room.people)?.name;
  const online = translate('r20a.online', { name: '' }).replace(/^ · /, '');
  const found: MentionSuggestion[] = [
    ...bots.map((bot) => ({
      kind: 'bot' as const,
      id: bot.id,
      label: bot.handle,
      note: roomBotNote(bot, me),
      word: botWord(bot),
    })),
    ...people
      .filter(({ role }) => role !== 'concierge')
      .map((person) => ({
        kind: 'person' as const,
        id: person.id,
        label: person.name,
        note: person.online ? online : '',
        word: personWord(person),
      })),
  ];
  if (room.concierge && callsConcierge(query)) {
    found.push({
      kind: 'concierge',
      id: 'concierge',
      label: translate('r20a.mention_concierge'),
      note: translate('r20a.mention_concierge_sub'),
      word: 'Vantrel',
    });
  }
  return found.slice(0, MOST_SHOWN);
}
