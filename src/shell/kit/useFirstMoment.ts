import { useEffect, useState } from 'react';

/** So long a press may be on its way. */
const MOMENT_MS = 600;

/**
 * True for a moment after what is shown has changed by itself: a press that arrives now was meant for
 * what stood there before. An element with `data-new="true"` lets no press through to its children.
 * What is new from its first drawing on names what stood there `before`.
 */
export function useFirstMoment(shown: unknown, before = shown): boolean {
  const [seen, setSeen] = useState(before);
  useEffect(() => {
    if (seen === shown) return;
    const timer = setTimeout(setSeen, MOMENT_MS, shown);
    return () => clearTimeout(timer);
  }, [seen, shown]);
  return seen !== shown;
}
