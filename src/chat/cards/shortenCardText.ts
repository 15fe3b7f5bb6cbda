import { cutText } from '../../engine/shortenText';

const limits = { values: 40, linesPerValue: 20, textPerValue: 1500 };

/** The engine begins the further lines of a value with "│ ", and each value with a new line. */
const valueBreak = /\n(?!│ )/;

function shortenValue(value: string): string {
  const lines = value.split('\n').slice(0, limits.linesPerValue).join('\n');
  const start = cutText(lines, limits.textPerValue);
  return start === value ? value : `${start} …`;
}

/**
 * Returns the beginning of each value on a card, so that a long one does not hide the others. A
 * short text is returned unchanged.
 */
export function shortenCardText(text: string): string {
  const values = text.split(valueBreak);
  const shown = values.slice(0, limits.values).map(shortenValue);
  return [...shown, ...(values.length > limits.values ? ['…'] : [])].join('\n');
}
