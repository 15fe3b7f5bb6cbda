import { useEffect, useState } from 'react';

/**
 * In ms. A click that comes this soon after a change may have been meant for the previous
 * content.
 */
const CLICK_GUARD_MS = 600;

/**
 * Returns true for a moment after the shown content has changed by itself, because a click in
 * this time was meant for the previous content. An element with `data-new="true"` lets no click
 * through to its children. Content that is new from its first render passes the previous value as
 * `before`.
 */
export function useJustChanged(shown: unknown, before = shown): boolean {
  const [seen, setSeen] = useState(before);
  useEffect(() => {
    if (seen === shown) return;
    const timer = setTimeout(setSeen, CLICK_GUARD_MS, shown);
    return () => clearTimeout(timer);
  }, [seen, shown]);
  return seen !== shown;
}
