/*
 * Turns a byte count into short text with a translated unit, dividing by 1024 until the number is
 * small enough or the largest unit is reached.
 */
import { translate } from '../../../i18n/translate';

const units = [
  (value0: string) => translate('{value0} Б', { value0 }),
  (value0: string) => translate('{value0} КБ', { value0 }),
  (value0: string) => translate('{value0} МБ', { value0 }),
  (value0: string) => translate('{value0} ГБ', { value0 }),
];

/** Formats the size of a file, for example "500 B", "1.5 KB" or "10 KB". */
export function formatEntrySize(bytes: number | null): string {
  if (bytes === null) return '';
  let size = bytes;
  let unit = 0;
  while (size >= 1024 && unit < units.length - 1) {
    size /= 1024;
    unit += 1;
  }
  // Whole bytes need no decimals. 1536 becomes 1.5 and shows one decimal, while 10240 becomes 10
  // and shows none.
  const text = unit === 0 ? String(size) : size.toFixed(size < 10 ? 1 : 0);
  return units[unit]?.(text) ?? '';
}
