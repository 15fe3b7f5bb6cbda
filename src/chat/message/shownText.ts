import type { Message } from '../../engine/records/types';
import { defaultGreetingText } from '../../i18n/botText';
import { fileMarker } from '../../i18n/messageText';
import { translate } from '../../i18n/translate';

/** What a message says to the reader. Files that stand below the words are not named in them. */
export function shownText({ text, attachments }: Pick<Message, 'text' | 'attachments'>): string {
  if (text === defaultGreetingText) return translate(text);
  if (!attachments || !text.includes('⟦📎 ')) return text;
  const names = new Set(attachments.map(({ name }) => name));
  return text.replace(fileMarker, (marker, name) => (names.has(name) ? '' : marker)).trim();
}
