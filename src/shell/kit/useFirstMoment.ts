import { useEffect, useState } from 'react';

/** So long a press may be on its way. */
const MOMENT_MS = 600;

/** True for a moment after what is shown has changed by itself: a press that arrives now was meant for what
 * stood there before. */
export function useFirstMoment(shown: unknown): boolean {
  const [seen, setSeen] = useState(shown);
  useEffect(() => {
    if (seen === shown) return;
    const timer = setTimeout(setSeen, MOMENT_MS, shown);
    return () => clearTimeout(timer);
  }, [seen, shown]);
  return seen !== shown;
}
