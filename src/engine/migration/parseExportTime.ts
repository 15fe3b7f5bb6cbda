/** Smaller numbers are seconds. In ms they would mean a time before the spring of 1973. */
const MAX_SECONDS = 1e11;

/** Converts the time formats of all exports to ms. Returns 0 if there is no time. */
export function parseExportTime(value: unknown): number {
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) return 0;
    return Math.round(value < MAX_SECONDS ? value * 1000 : value);
  }
  if (typeof value === 'string') {
    const text = value.trim();
    if (/^\d+(?:\.\d+)?$/.test(text)) return parseExportTime(Number(text));
    return Date.parse(text) || 0;
  }
  if (typeof value !== 'object' || value === null) return 0;
  if ('$date' in value) return parseExportTime(value.$date);
  return '$numberLong' in value ? parseExportTime(Number(value.$numberLong)) : 0;
}
