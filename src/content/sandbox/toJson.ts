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
