export const MAX_MATCHES = 2000;

const containers =
  '.message-list .message-content, .message-list .agent-card8, .message-list [data-agent-card8]';
/**
 * Elements whose text is not searched: times, names, buttons, and elements that are not part of
 * the messages.
 */
const excludedElements = 'time, button, .message-author, [data-find590-skip]';

/**
 * Returns the text in lower case, and a function that converts its indexes to those of the
 * original. Some capital letters have a longer lower-case form.
 */
function toLowerCaseWithIndex(text: string): { lower: string; placeOf: (index: number) => number } {
  const lower = text.toLocaleLowerCase();
  if (lower.length === text.length) return { lower, placeOf: (index) => index };
  const originalIndexes: number[] = [];
  let result = '';
  let at = 0;
  for (const character of text) {
    const lowered = character.toLocaleLowerCase();
    for (let unit = 0; unit < lowered.length; unit += 1) originalIndexes.push(at);
    result += lowered;
    at += character.length;
  }
  return { lower: result, placeOf: (index) => originalIndexes[index] ?? text.length };
}

/** Returns the start and end of all matches, without overlaps. `query` must be in lower case. */
export function findMatches(text: string, query: string): [start: number, end: number][] {
  const found: [number, number][] = [];
  const { lower, placeOf } = toLowerCaseWithIndex(text);
  let at = query ? lower.indexOf(query) : -1;
  while (at >= 0 && found.length < MAX_MATCHES) {
    const next = at + query.length;
    // A match may end inside a character that has become longer. It then includes the whole
    // character.
    const last = placeOf(next - 1);
    const end = placeOf(next) > last ? placeOf(next) : last + 1;
    found.push([placeOf(at), end]);
    at = lower.indexOf(query, next);
  }
  return found;
}

export const normalizeQuery = (text: string): string => text.trim().toLocaleLowerCase();

/** Returns the ranges of all matches in the rendered messages, in document order. */
export function findTextRanges(root: ParentNode, text: string): Range[] {
  const query = normalizeQuery(text);
  const ranges: Range[] = [];
  if (!query) return ranges;
  const seen = new Set<Node>();
  for (const container of root.querySelectorAll(containers)) {
    const walker = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) {
      const node = walker.currentNode;
      // A container can be inside another one, so its text may have been searched already.
      if (seen.has(node)) continue;
      seen.add(node);
      const places = findMatches(node.nodeValue ?? '', query);
      if (places.length === 0 || node.parentElement?.closest(excludedElements)) continue;
      for (const [start, end] of places) {
        const range = document.createRange();
        range.setStart(node, start);
        range.setEnd(node, end);
        ranges.push(range);
        if (ranges.length === MAX_MATCHES) return ranges;
      }
    }
  }
  return ranges;
}
