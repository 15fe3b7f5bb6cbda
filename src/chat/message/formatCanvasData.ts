import { escapeMarkdown } from '../../engine/escapeMarkdown';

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
export const formatCanvasData = (text: string): string =>
  text.replace(
    canvasDataPattern,
    (_, heading: string, _fence, data: string) => `${heading}\n\n${formatData(data)}`,
  );
