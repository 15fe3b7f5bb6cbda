import { useMemo } from 'react';
import { fitsCard } from './fitsCard';
import { type HtmlSnapshot, sanitizeHtmlSnapshot } from './htmlSnapshot';
import { usePageTheme } from './sandboxTheme';

const emptySnapshot: HtmlSnapshot = { srcDoc: '', links: [] };

/** Returns the static copy of a page in the current theme. */
export function useStaticCopy(html: string): HtmlSnapshot {
  const theme = usePageTheme();
  return useMemo(
    () => (fitsCard(html) ? sanitizeHtmlSnapshot(html, theme) : emptySnapshot),
    [html, theme],
  );
}
