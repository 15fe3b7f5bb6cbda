import { useEffect, useState } from 'react';

const STEP = 100;

/**
 * True once a condition has held for a while: what passes at once is not worth a word. Counted in
 * steps, because a page that was too busy to hear of the end has not waited for it either.
 */
export function useLasting(holds: boolean, ms: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!holds) return;
    let waited = 0;
    const timer = setInterval(() => {
      waited += STEP;
      if (waited < ms) return;
      clearInterval(timer);
      setHasLasted(true);
    }, STEP);
    return () => {
      clearInterval(timer);
      setHasLasted(false);
    };
  }, [holds, ms]);
  return holds && hasLasted;
}
