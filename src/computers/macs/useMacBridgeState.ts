import { useCallback, useEffect, useState } from 'react';
import { getBridgeAdapter, type MacBridgeState, normalizeMacBridgeState } from './macAdapter';

const LOOK_EVERY = 5000;

/** What the desktop app says of this Mac; null outside of it. */
export function useMacBridgeState() {
  const [state, setState] = useState<MacBridgeState | null>(null);
  const refresh = useCallback(async () => {
    const adapter = getBridgeAdapter();
    if (!adapter?.getState) return setState(null);
    try {
      setState(normalizeMacBridgeState(await adapter.getState()));
    } catch {
      setState(normalizeMacBridgeState({}));
    }
  }, []);
  useEffect(() => {
    const look = () => void refresh();
    look();
    const timer = setInterval(() => document.hidden || look(), LOOK_EVERY);
    window.addEventListener('focus', look);
    const stop = getBridgeAdapter()?.onStatusChange?.(look);
    return () => {
      clearInterval(timer);
      window.removeEventListener('focus', look);
      if (typeof stop === 'function') stop();
    };
  }, [refresh]);
  return { state, refresh };
}
