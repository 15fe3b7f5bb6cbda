import { useEffect, useState } from 'react';

const STEP_MS = 100;

/**
 * Returns true once the condition has been true for `ms` milliseconds, so that short
 * interruptions stay invisible. The time is counted in small steps, because a browser may freeze
 * the page. A single timer would then fire before the page notices that the condition is no
 * longer true.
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
