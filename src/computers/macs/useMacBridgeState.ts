/*
 * Reads the state of the Mac through the bridge adapter on mount, on a timer while the page is
 * visible, when the window gets the focus and when the adapter signals a change. These triggers
 * share `refresh`, which is also returned so that a caller can reload right after its own action.
 */
import { useCallback, useEffect, useState } from 'react';
import { getBridgeAdapter, type MacBridgeState, normalizeMacBridgeState } from './macBridgeAdapter';

const POLL_INTERVAL_MS = 5000;

/** The state of this Mac as the desktop app reports it, or null outside the app. */
export function useMacBridgeState() {
  const [state, setState] = useState<MacBridgeState | null>(null);
  const refresh = useCallback(async () => {
    const adapter = getBridgeAdapter();
    if (!adapter?.getState) return setState(null);
    try {
      setState(normalizeMacBridgeState(await adapter.getState()));
    } catch {
      // A failed read gives the normalized empty state, so null stays reserved for a missing
      // adapter and for the time before the first read.
      setState(normalizeMacBridgeState({}));
    }
  }, []);
  useEffect(() => {
    const update = () => void refresh();
    update();
    const timer = setInterval(() => document.hidden || update(), POLL_INTERVAL_MS);
    window.addEventListener('focus', update);
    const stop = getBridgeAdapter()?.onStatusChange?.(update);
    return () => {
      clearInterval(timer);
      window.removeEventListener('focus', update);
      if (typeof stop === 'function') stop();
    };
  }, [refresh]);
  return { state, refresh };
}
