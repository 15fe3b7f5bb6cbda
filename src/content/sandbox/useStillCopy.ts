/*
 * Returns a static copy of a page, empty if the page does not fit a card.
 */
import { useMemo } from 'react';
import { fitsCard } from './fitsCard';
import { type HtmlSnapshot, sanitizeHtmlSnapshot } from './htmlSnapshot';
import { usePageTheme } from './theme';

/**
 * Shared, so the result keeps its identity between pages.
 */
const nothing: HtmlSnapshot = { srcDoc: '', links: [] };

/** The still copy of a page. */
export function useStillCopy(html: string): HtmlSnapshot {
  const theme = usePageTheme();
  return useMemo(
    () => (fitsCard(html) ? sanitizeHtmlSnapshot(html, theme) : nothing),
    [html, theme],
  );
}
