import { useMemo } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { fitsCard } from './fitsCard';
import { type HtmlSnapshot, sanitizeHtmlSnapshot } from './htmlSnapshot';
import { pageLooks } from './pageLooks';
import { usePageTheme } from './theme';
import { usePageKey } from './usePageKey';

const nothing: HtmlSnapshot = { srcDoc: '', links: [] };

/** The still copy of a page, as its user has left it or else as it was written. A copy that is not in
 * sight takes no part in what goes on. */
export function useStillCopy(html: string, isInSight: boolean): HtmlSnapshot {
  const theme = usePageTheme();
  const key = usePageKey(html);
  const look = useStore(pageLooks, (lookOf) => (isInSight ? lookOf(key) : undefined));
  return useMemo(
    () => (fitsCard(html) ? sanitizeHtmlSnapshot(look ?? html, theme) : nothing),
    [html, look, theme],
  );
}
