/**
 * Removes differences in case, accents and the letter ё. The result has the same length, so that
 * indexes are valid in both texts.
 */
export function normalizeForSearch(text: string): string {
  const normalized = text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[\u00e0-\u024f\u1e00-\u1eff]/g, (letter) => letter.normalize('NFD').charAt(0));
  return normalized.length === text.length ? normalized : text;
}

/** Returns true if the text contains the search term, ignoring case and accents. */
export const includesText = (text: string, search: string): boolean =>
  normalizeForSearch(text).includes(normalizeForSearch(search.trim()));
