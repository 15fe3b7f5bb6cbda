export const mostMatches = 2000;

const containers =
  '.message-list .message-content, .message-list .agent-card8, .message-list [data-agent-card8]';
/** Times, names, controls, and what is shown only once and must not be pointed at. */
const skipped = 'time, button, .message-author, [data-find590-skip]';

/**
 * The text in lower case, and for each of its places the place in the original: some capital
 * letters become two signs.
 */
function lowerCase(text: string): { lower: string; placeOf: (index: number) => number } {
  const lower = text.toLocaleLowerCase();
  if (lower.length === text.length) return { lower, placeOf: (index) => index };
  const places: number[] = [];
  let signs = '';
  let at = 0;
  for (const sign of text) {
    const small = sign.toLocaleLowerCase();
    for (let unit = 0; unit < small.length; unit += 1) places.push(at);
    signs += small;
    at += sign.length;
  }
  return { lower: signs, placeOf: (index) => places[index] ?? text.length };
}

/** The places of a text in another one, without overlaps; `query` is in lower case. */
export function findPlaces(text: string, query: string): [start: number, end: number][] {
  const found: [number, number][] = [];
  const { lower, placeOf } = lowerCase(text);
  let at = query ? lower.indexOf(query) : -1;
  while (at >= 0 && found.length < mostMatches) {
    const next = at + query.length;
    // A match may end inside a sign that has become two; it then covers the whole sign.
    const last = placeOf(next - 1);
    const end = placeOf(next) > last ? placeOf(next) : last + 1;
    found.push([placeOf(at), end]);
    at = lower.indexOf(query, next);
  }
  return found;
}

export const asQuery = (text: string): string => text.trim().toLocaleLowerCase();

/** Every match in the messages that stand in the page, in their order. */
export function findTextRanges(root: ParentNode, text: string): Range[] {
  const query = asQuery(text);
  const ranges: Range[] = [];
  if (!query) return ranges;
  const seen = new Set<Node>();
  for (const container of root.querySelectorAll(containers)) {
    const walker = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) {
      const node = walker.currentNode;
      // One container may stand inside another.
      if (seen.has(node)) continue;
      seen.add(node);
      const places = findPlaces(node.nodeValue ?? '', query);
      if (places.length === 0 || node.parentElement?.closest(skipped)) continue;
      for (const [start, end] of places) {
        const range = document.createRange();
        range.setStart(node, start);
        range.setEnd(node, end);
        ranges.push(range);
        if (ranges.length === mostMatches) return ranges;
      }
    }
  }
  return ranges;
}
