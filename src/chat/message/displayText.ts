import type { Message } from '../../engine/records/types';
import { defaultGreetingText } from '../../i18n/botText';
import { fileMarkerPattern } from '../../i18n/messageText';
import { translate } from '../../i18n/translate';
import { formatCanvasData } from './formatCanvasData';

/**
 * Returns the text of a message for display. Markers of files that are listed below the text are
 * removed.
 */
export function getDisplayText(message: Pick<Message, 'text' | 'attachments'>): string {
  const { attachments } = message;
  if (message.text === defaultGreetingText) return translate(message.text);
  const text = formatCanvasData(message.text);
  if (!attachments || !text.includes('⟦📎 ')) return text;
  const names = new Set(attachments.map(({ name }) => name));
  return text.replace(fileMarkerPattern, (marker, name) => (names.has(name) ? '' : marker)).trim();
}
