/** Lets the rows that stand in the page now hold the reader's place; see the styles of the feed. */
export function settleRows(feed: Element): void {
  // A selector would go through all that the messages hold, at each step of a growing answer.
  for (const row of feed.querySelector('.message-list')?.children ?? []) {
    if (!row.hasAttribute('data-settled')) row.setAttribute('data-settled', '');
  }
}

const distanceIn = (feed: Element, element: Element) =>
  element.getBoundingClientRect().top + feed.scrollTop;

/** The first row that the reader sees, and inside it the part that he has reached. */
function findSeen(feed: Element): Element[] {
  const edge = feed.getBoundingClientRect().top + feed.clientTop;
  const isBelow = (element: Element) => element.getBoundingClientRect().bottom > edge;
  const findIn = (parent: Element | null) => [...(parent?.children ?? [])].find(isBelow);
  const seen: Element[] = [];
  let element = findIn(feed.querySelector('.message-list'));
  while (element) {
    seen.push(element);
    const isCut = element.getBoundingClientRect().top < edge;
    element = isCut ? findIn(element) : undefined;
  }
  return seen;
}

/**
 * Remembers what the reader has before him. The result puts it back into its place after rows or
 * pictures above it have changed.
 */
export function keepPlace(feed: Element): () => void {
  const seen = findSeen(feed).map((element) => ({ element, at: distanceIn(feed, element) }));
  return () => {
    const still = seen.findLast(({ element }) => element.isConnected);
    const moved = still ? distanceIn(feed, still.element) - still.at : 0;
    if (Math.abs(moved) > 0.5) feed.scrollTop += moved;
    for (const place of seen) place.at = distanceIn(feed, place.element);
  };
}
