/*
 * Turns the arguments of a tool call into readable text, nested values included, and cuts each
 * argument separately so that a long one cannot hide the others.
 */
import { wordsOf } from '../../reach/connectors/toolNames';

const LONGEST_VALUE = 1500;

function valueInWords(value: unknown): string {
  if (typeof value === 'string') return value;
  if (Array.isArray(value)) return value.map(valueInWords).join(', ');
  if (typeof value === 'object' && value !== null) {
    const parts = Object.entries(value).map(([name, part]) => `${name}: ${valueInWords(part)}`);
    return parts.join('; ');
  }
  return String(value);
}

/** What a tool is called with, a line for each argument. */
export const argumentsInWords = (input: Record<string, unknown>): string =>
  Object.entries(input)
    .map(([name, value]) => {
      const text = valueInWords(value);
      // With 1600 characters, 100 are cut and “… (+100)” follows; exactly 1500 stay whole.
      const more = text.length - LONGEST_VALUE;
      const shown = more > 0 ? `${text.slice(0, LONGEST_VALUE)} … (+${more})` : text;
      return `${wordsOf(name)}: ${shown}`;
    })
    .join('\n');
