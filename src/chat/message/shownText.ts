import type { Message } from '../../engine/records/types';
import { defaultGreetingText } from '../../i18n/botText';
import { translate } from '../../i18n/translate';

/** Stands in a message's text in place of each file. */
export const fileMarker = /⟦📎 ([^\n⟧]+)⟧/gu;

/** What a message says to the reader. Files that stand below the words are not named in them. */
export function shownText({ text, attachments }: Pick<Message, 'text' | 'attachments'>): string {
  if (text === defaultGreetingText) return translate(text);
  if (!attachments || !text.includes('⟦📎 ')) return text;
  const names = new Set(attachments.map(({ name }) => name));
  return text.replace(fileMarker, (marker, name) => (names.has(name) ? '' : marker)).trim();
}
