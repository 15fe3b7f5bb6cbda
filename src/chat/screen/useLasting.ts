import { useEffect, useState } from 'react';

/** True once a condition has held for a while: what passes at once is not worth a word. */
export function useLasting(holds: boolean, ms: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!holds) return;
    const timer = setTimeout(() => setHasLasted(true), ms);
    return () => {
      clearTimeout(timer);
      setHasLasted(false);
    };
  }, [holds, ms]);
  return holds && hasLasted;
}
