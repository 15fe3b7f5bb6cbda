const MATCHES_NAME = 'tolva-find-590';
const CURRENT_MATCH_NAME = 'tolva-find-590-current';

/**
 * Highlights the matches with the CSS Custom Highlight API. Without its support, the search works
 * without colours.
 */
export function highlightMatches(ranges: Range[], current: Range | undefined): void {
  if (typeof Highlight === 'undefined' || !CSS.highlights) return;
  if (ranges.length > 0) CSS.highlights.set(MATCHES_NAME, new Highlight(...ranges));
  else CSS.highlights.delete(MATCHES_NAME);
  if (current) {
    const highlight = new Highlight(current);
    highlight.priority = 1;
    CSS.highlights.set(CURRENT_MATCH_NAME, highlight);
  } else {
    CSS.highlights.delete(CURRENT_MATCH_NAME);
  }
}
