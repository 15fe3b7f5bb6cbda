/** In bytes. */
const largestCard = 100_000;

/** Whether the chat shows a page as a page. */
export const fitsCard = (html: string): boolean =>
  // No character takes more than three bytes for each of its places.
  html.length * 3 <= largestCard || new TextEncoder().encode(html).length <= largestCard;
