const all = 'tolva-find-590';
const one = 'tolva-find-590-current';

/** Marks the matches where the platform can; elsewhere the search works without colours. */
export function paintMatches(ranges: Range[], current: Range | undefined): void {
  if (typeof Highlight === 'undefined' || !CSS.highlights) return;
  if (ranges.length > 0) CSS.highlights.set(all, new Highlight(...ranges));
  else CSS.highlights.delete(all);
  if (current) {
    const highlight = new Highlight(current);
    highlight.priority = 1;
    CSS.highlights.set(one, highlight);
  } else {
    CSS.highlights.delete(one);
  }
}
