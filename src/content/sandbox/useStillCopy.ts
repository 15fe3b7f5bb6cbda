import { useMemo } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { fitsCard } from './fitsCard';
import { type HtmlSnapshot, sanitizeHtmlSnapshot } from './htmlSnapshot';
import { pageEntries } from './pageEntries';
import { pageLooks } from './pageLooks';
import { usePageTheme } from './theme';
import { usePageKey } from './usePageKey';

const nothing: HtmlSnapshot = { srcDoc: '', links: [] };

/** The still copy of a page, as its user has left it. A copy that is not in sight takes no part in what
 * goes on. */
export function useStillCopy(html: string, isInSight: boolean): HtmlSnapshot {
  const theme = usePageTheme();
  const key = usePageKey(html);
  const entries = useStore(pageEntries, (pages) => (isInSight ? pages[key] : undefined));
  const look = useStore(pageLooks, ({ pages }) => (isInSight ? pages.get(key) : undefined));
  return useMemo(
    () =>
      fitsCard(html)
        ? sanitizeHtmlSnapshot(look ?? html, theme, entries && JSON.parse(entries))
        : nothing,
    [html, look, theme, entries],
  );
}
