import { useEffect, useState } from 'react';

const STEP_MS = 100;

/**
 * Turns true after the condition has been true for `ms` milliseconds, so that short states stay
 * invisible. The time is counted in small steps. A page that was frozen then does not count the
 * time in which it could not notice the end of the condition.
 */
export function useDelayedTrue(condition: boolean, ms: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!condition) return;
    let waited = 0;
    const timer = setInterval(() => {
      waited += STEP_MS;
      if (waited < ms) return;
      clearInterval(timer);
      setHasLasted(true);
    }, STEP_MS);
    return () => {
      clearInterval(timer);
      setHasLasted(false);
    };
  }, [condition, ms]);
  return condition && hasLasted;
}
