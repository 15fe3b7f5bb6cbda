/**
 * Returns the part unchanged if it is not valid URL encoding, for example because of a single
 * "%".
 */
export function decodeUrlPart(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
