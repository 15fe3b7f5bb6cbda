import { formatToolName } from '../../integrations/connectors/toolNames';

/** A part of a list or an object is quoted if it could be read as several parts. */
const quoteIfUnclear = (text: string): string =>
  /[,;:]\s|["\r\n]/.test(text) ? `"${text.replace(/["\\]/g, '\\$&')}"` : text;

const formatPart = (part: unknown): string =>
  typeof part === 'string' ? quoteIfUnclear(part) : formatValue(part);

function formatValue(value: unknown): string {
  if (Array.isArray(value)) return value.map(formatPart).join(', ');
  if (typeof value === 'object' && value !== null) {
    const parts = Object.entries(value).map(
      ([name, part]) => `${quoteIfUnclear(name)}: ${formatPart(part)}`,
    );
    return parts.join('; ');
  }
  return String(value);
}

/** Formats a named value for a card. */
export const formatField = (name: string, value: string): string =>
  name ? `${name.replace(/\s+/g, ' ')}: ${value}` : value;

/** Formats the arguments of a tool call for a card, each as a line of its own. */
export const formatArguments = (input: Record<string, unknown>): string[] =>
  Object.entries(input).map(([name, value]) =>
    formatField(formatToolName(name), formatValue(value)),
  );
