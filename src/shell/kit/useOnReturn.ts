import { useEffect, useEffectEvent } from 'react';

/** Reads something when its page opens, and again when the person comes back to this window: they may
 * have changed it in another one. */
export function useOnReturn(read: () => unknown): void {
  const onReturn = useEffectEvent(() => void read());
  useEffect(() => {
    onReturn();
    const look = () => onReturn();
    window.addEventListener('focus', look);
    return () => window.removeEventListener('focus', look);
  }, []);
}
