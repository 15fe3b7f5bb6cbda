/** Never splits a surrogate pair. */
export function cutText(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  const cut = text.slice(0, maxLength);
  return /[\uD800-\uDBFF]$/.test(cut) ? cut.slice(0, -1) : cut;
}

/** The ellipsis for missing text counts towards `maxLength`. */
export const shortenText = (text: string, maxLength: number): string =>
  text.length > maxLength ? `${cutText(text, maxLength - 1).trimEnd()}…` : text;
