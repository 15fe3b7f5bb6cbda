import { escapeMarkdown } from '../../engine/escapeMarkdown';
import type { Message } from '../../engine/records/types';
import { defaultGreetingText } from '../../i18n/botText';
import { fileMarkerPattern } from '../../i18n/messageText';
import { translate } from '../../i18n/translate';

/** Data that a canvas app has added to a message for the bot: a heading and a fenced code block. */
const canvasDataPattern =
  /^(🧩 .+|\[(?:Canvas context|Контекст Canvas) «.*»\])\n(`{3,})(?:json|text)\n([\s\S]*?)\n\2$/gmu;

function formatValue(value: unknown): string {
  if (Array.isArray(value)) return value.map(formatValue).join(', ') || '–';
  if (typeof value === 'object' && value !== null) return formatEntries(value).join(', ') || '–';
  if (typeof value === 'boolean') return value ? '✓' : '–';
  return escapeMarkdown(String(value ?? '–'));
}

const formatEntries = (value: object): string[] =>
  Array.isArray(value)
    ? value.map(formatValue)
    : Object.entries(value).map(([name, part]) => `${escapeMarkdown(name)}: ${formatValue(part)}`);

function formatData(data: string): string {
  try {
    const value: unknown = JSON.parse(data);
    if (typeof value !== 'object' || value === null) return formatValue(value);
    return formatEntries(value)
      .map((line) => `- ${line}`)
      .join('\n');
  } catch {
    return escapeMarkdown(data);
  }
}

/** Converts the JSON data of canvas apps in a message to a readable list. */
const formatCanvasData = (text: string): string =>
  text.replace(
    canvasDataPattern,
    (_, heading: string, _fence, data: string) => `${heading}\n\n${formatData(data)}`,
  );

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
