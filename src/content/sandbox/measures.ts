export const byteLength = (text: string): number => new TextEncoder().encode(text).length;

export const collapse = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** The longest beginning of a text that fits into so many bytes. */
export function cutToBytes(text: string, limit: number): string {
  if (byteLength(text) <= limit) return text;
  let fits = 0;
  let tooLong = Math.min(text.length, limit + 1);
  while (tooLong - fits > 1) {
    const middle = (fits + tooLong) >> 1;
    if (byteLength(text.slice(0, middle)) <= limit) fits = middle;
    else tooLong = middle;
  }
  return text.slice(0, fits);
}

/** A value as JSON; null when it has none. */
export function toJson(value: unknown): string | null {
  try {
    return JSON.stringify(value) ?? null;
  } catch {
    return null;
  }
}

/** A value as the chat shows it: a text as it is, anything else as JSON. */
export const toJsonText = (value: unknown): string | null =>
  typeof value === 'string' ? value : toJson(value);
