import { isUsableTime } from '../../i18n/isUsableTime';

/** Smaller numbers are seconds. In ms they would mean a time before the spring of 1973. */
const MAX_SECONDS = 1e11;

/**
 * Returns a time in ms. A number that is too large for one counts micro- or nanoseconds. Returns 0
 * if it is no time in these units either.
 */
export const toMilliseconds = (time: number): number =>
  [time, time / 1e3, time / 1e6].map(Math.round).find(isUsableTime) ?? 0;

/** Converts the time formats of all exports to ms. Returns 0 if there is no time. */
export function parseExportTime(value: unknown): number {
  if (typeof value === 'number') return toMilliseconds(value < MAX_SECONDS ? value * 1000 : value);
  if (typeof value === 'string') {
    const text = value.trim();
    if (/^\d+(?:\.\d+)?$/.test(text)) return parseExportTime(Number(text));
    const at = Date.parse(text);
    return isUsableTime(at) ? at : 0;
  }
  if (typeof value !== 'object' || value === null) return 0;
  if ('$date' in value) return parseExportTime(value.$date);
  return '$numberLong' in value ? parseExportTime(Number(value.$numberLong)) : 0;
}
