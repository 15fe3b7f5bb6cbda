export const byteLength = (text: string): number => new TextEncoder().encode(text).length;

export const collapseWhitespace = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Truncates a text to a maximum number of bytes in UTF-8. */
export function truncateToBytes(text: string, limit: number): string {
  if (byteLength(text) <= limit) return text;
  let fittingLength = 0;
  let excessLength = Math.min(text.length, limit + 1);
  while (excessLength - fittingLength > 1) {
    const middle = (fittingLength + excessLength) >> 1;
    if (byteLength(text.slice(0, middle)) <= limit) fittingLength = middle;
    else excessLength = middle;
  }
  return text.slice(0, fittingLength);
}

/** Returns null if the value cannot be represented as JSON. */
export function toJson(value: unknown): string | null {
  try {
    return JSON.stringify(value) ?? null;
  } catch {
    return null;
  }
}

/** Returns texts unchanged and all other values as JSON. */
export const toJsonText = (value: unknown): string | null =>
  typeof value === 'string' ? value : toJson(value);
