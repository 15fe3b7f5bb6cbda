/** Below this a figure counts seconds; in milliseconds it would be the spring of 1973. */
const SECONDS_BELOW = 1e11;

/** The time of an export in milliseconds, however its app writes it; 0 for none. */
export function parseExportTime(value: unknown): number {
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) return 0;
    return Math.round(value < SECONDS_BELOW ? value * 1000 : value);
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
