import { formatToolName } from '../../integrations/connectors/toolNames';

const MAX_VALUE_LENGTH = 1500;

function formatValue(value: unknown): string {
  if (typeof value === 'string') return value;
  if (Array.isArray(value)) return value.map(formatValue).join(', ');
  if (typeof value === 'object' && value !== null) {
    const parts = Object.entries(value).map(([name, part]) => `${name}: ${formatValue(part)}`);
    return parts.join('; ');
  }
  return String(value);
}

/** Formats the arguments of a tool call, with a line for each. */
export const formatArguments = (input: Record<string, unknown>): string =>
  Object.entries(input)
    .map(([name, value]) => {
      const text = formatValue(value);
      const more = text.length - MAX_VALUE_LENGTH;
      const shown = more > 0 ? `${text.slice(0, MAX_VALUE_LENGTH)} … (+${more})` : text;
      return `${formatToolName(name)}: ${shown}`;
    })
    .join('\n');
