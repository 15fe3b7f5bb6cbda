import { useEffect, useEffectEvent } from 'react';

/**
 * Calls `read` when the component mounts, and whenever the window gets the focus again. The user
 * may have changed the data in another window.
 */
export function useRefreshOnFocus(read: () => unknown): void {
  const refresh = useEffectEvent(() => void read());
  useEffect(() => {
    refresh();
    const onFocus = () => refresh();
    window.addEventListener('focus', onFocus);
    return () => window.removeEventListener('focus', onFocus);
  }, []);
}
