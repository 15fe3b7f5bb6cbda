import { useCallback, useEffect, useRef, useState } from 'react';
import {
  type DesktopBridgeStatus,
  normalizeBridgeConflict,
  normalizeBridgeStatus,
} from './bridgeStatus';
import { getMacBridge, type MacBridge } from './macBridge';

export interface DesktopBridgeHook {
  bridge: MacBridge | null;
  status: DesktopBridgeStatus | null;
  /** Shows what an action will bring until the app reports it; null shows the app's own words. */
  setOptimistic: (fields: Partial<DesktopBridgeStatus> | null) => void;
  refresh: () => Promise<DesktopBridgeStatus | null>;
}

export async function orNull(call: () => unknown): Promise<unknown> {
  try {
    return await call();
  } catch {
    return null;
  }
}

async function readStatus(bridge: MacBridge): Promise<DesktopBridgeStatus> {
  const [answer, found] = await Promise.all([
    bridge.getStatus(),
    orNull(() => bridge.getConflictStatus?.()),
  ]);
  const status = normalizeBridgeStatus(answer);
  const conflict = normalizeBridgeConflict(found);
  const isSettled = status.status === 'switching' || status.status === 'connected';
  return conflict?.conflict && !isSettled ? { ...status, conflict } : status;
}

/** The app tells of the other bridge once, and afterwards only that there is one. */
function keepConflict(next: DesktopBridgeStatus, last: DesktopBridgeStatus | null) {
  const isSame = next.status === 'conflict' && !next.conflict && last?.conflict?.conflict;
  return isSame ? { ...next, conflict: last.conflict } : next;
}

/** How this computer is linked to the cloud; nothing outside the desktop app. */
export function useDesktopBridge(): DesktopBridgeHook {
  const [bridge] = useState(getMacBridge);
  const [stored, setStored] = useState<DesktopBridgeStatus | null>(null);
  const [optimistic, setOptimistic] = useState<Partial<DesktopBridgeStatus> | null>(null);
  const isMounted = useRef(true);

  const refresh = useCallback(async () => {
    const status = bridge && (await readStatus(bridge).catch(() => null));
    if (status && isMounted.current) setStored(status);
    return status;
  }, [bridge]);

  useEffect(() => {
    if (!bridge) return;
    isMounted.current = true;
    void refresh();
    const stop = bridge.onStatusChange?.((answer) => {
      setStored((last) => keepConflict(normalizeBridgeStatus(answer), last));
      setOptimistic(null);
    });
    window.addEventListener('focus', refresh);
    return () => {
      isMounted.current = false;
      if (typeof stop === 'function') stop();
      window.removeEventListener('focus', refresh);
    };
  }, [bridge, refresh]);

  const status = stored && optimistic ? { ...stored, ...optimistic } : stored;
  return { bridge, status, setOptimistic, refresh };
}
