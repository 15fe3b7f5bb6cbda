import type { Message } from '../../engine/records/types';
import { defaultGreetingText } from '../../i18n/botText';
import { fileMarker } from '../../i18n/messageText';
import { translate } from '../../i18n/translate';
import { readCanvasNotes } from './readCanvasNotes';

/** What a message says to the reader. Files that stand below the words are not named in them. */
export function shownText(message: Pick<Message, 'text' | 'attachments'>): string {
  const { attachments } = message;
  if (message.text === defaultGreetingText) return translate(message.text);
  const text = readCanvasNotes(message.text);
  if (!attachments || !text.includes('⟦📎 ')) return text;
  const names = new Set(attachments.map(({ name }) => name));
  return text.replace(fileMarker, (marker, name) => (names.has(name) ? '' : marker)).trim();
}
