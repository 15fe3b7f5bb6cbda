/** Marks the rendered rows as possible scroll anchors, see ChatFeed.css. */
export function markSettledRows(feed: Element): void {
  // A selector would search through the contents of all messages with each step of a growing
  // answer.
  for (const row of feed.querySelector('.message-list')?.children ?? []) {
    if (!row.hasAttribute('data-settled')) row.setAttribute('data-settled', '');
  }
}

const getOffset = (feed: Element, element: Element) =>
  element.getBoundingClientRect().top + feed.scrollTop;

/** Returns the first visible row and, inside it, the first visible element of each level. */
function findFirstVisible(feed: Element): Element[] {
  const edge = feed.getBoundingClientRect().top + feed.clientTop;
  const isBelow = (element: Element) => element.getBoundingClientRect().bottom > edge;
  const findIn = (parent: Element | null) => [...(parent?.children ?? [])].find(isBelow);
  const visible: Element[] = [];
  let element = findIn(feed.querySelector('.message-list'));
  while (element) {
    visible.push(element);
    const isPartlyHidden = element.getBoundingClientRect().top < edge;
    element = isPartlyHidden ? findIn(element) : undefined;
  }
  return visible;
}

/**
 * Remembers which elements are visible. The returned function scrolls back to them after rows or
 * images above them have changed.
 */
export function keepScrollPosition(feed: Element): () => void {
  const anchors = findFirstVisible(feed).map((element) => ({
    element,
    at: getOffset(feed, element),
  }));
  return () => {
    const anchor = anchors.findLast(({ element }) => element.isConnected);
    const moved = anchor ? getOffset(feed, anchor.element) - anchor.at : 0;
    if (Math.abs(moved) > 0.5) feed.scrollTop += moved;
    for (const savedAnchor of anchors) savedAnchor.at = getOffset(feed, savedAnchor.element);
  };
}
